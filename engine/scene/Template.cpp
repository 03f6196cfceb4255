/*
 * Turns JSON or outline text into trees of objects and copies such trees. A text is first merged
 * with the templates it extends; then TemplateReader builds all objects and components, and fills
 * their fields in a second pass. CopyTree also needs two passes: it copies the tree with its
 * fields, then turns references into the source towards the copy, and activates last. The readers
 * registered at the end serve raw sources apart from finished templates, since extending needs the
 * unmerged JSON.
 */
#include "engine/scene/Template.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/scene/Fields.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Scene.h"
#include "engine/types/Tables.h"

namespace engine {

namespace {

// ---- "extends" ----

const std::string& NameIn(const Json& json, const char* key) { return json[key].Text(); }

// Templates are large, and copied at each of their levels they take long: so each level takes what it is given.
Json Merged(Json base, const Json& over, const FieldReader& reader);

// Entries of one name (the first not yet taken) are merged, others added at the end.
Json MergedList(Json base, const Json& over, const char* nameKey, const FieldReader& reader) {
    // With two Lamp entries in the base and two in over, the first meets the first and the second
    // the second. The length of taken stays that of the base list, so entries added below are no
    // candidates for later ones.
    Json::Array items = base.TakeItems();
    std::vector<bool> taken(items.size(), false);
    for (auto& item : over.Items()) {
        size_t i = 0;
        while (i < taken.size() && (taken[i] || NameIn(items[i], nameKey) != NameIn(item, nameKey))) ++i;
        if (i < taken.size()) {
            taken[i] = true;
            // A removed entry becomes null and keeps its place until the end, so that the indices
            // still fit those of taken.
            items[i] = item["remove"].Bool() ? Json() : Merged(std::move(items[i]), item, reader);
        } else if (item["remove"].Bool()) {
            reader.PassOver(item, fmt::format("there is no '{}' to remove", NameIn(item, nameKey)));
        } else {
            items.push_back(item);
        }
    }
    std::erase_if(items, [](auto& item) { return item.IsNull(); });
    return items;
}

// Values of over win key by key. Only components and children are merged entry by entry; any other
// list or nested object replaces the base's value as a whole.
Json Merged(Json base, const Json& over, const FieldReader& reader) {
    for (auto& [key, value] : over.Entries()) {
        if (key == "components") {
            base[key] = MergedList(std::move(base[key]), value, "class", reader);
        } else if (key == "children") {
            base[key] = MergedList(std::move(base[key]), value, "name", reader);
        } else if (key != "extends") {
            base[key] = value;
        }
    }
    return base;
}

// Null if nothing can be loaded from the path. The pointer leads into the loaded asset, so it must
// not be used after that asset is unloaded.
const Json* FindSource(const std::string& path) {
    auto source = Resources::Load<TemplateSource>(path);
    return source ? &source->json : nullptr;
}

// Children are expanded first, so that a merge sees finished entries. If A extends B and B extends
// C, the values of C are overlaid with B's, then with A's. A source is copied into the parameter,
// so the loaded one stays unchanged for other templates.
Json Expanded(Json json, const FieldReader& reader, int depth) {
    if (auto* children = json.Find("children"); children && children->IsArray()) {
        Json::Array all = children->TakeItems();
        for (auto& child : all) child = Expanded(std::move(child), reader, depth);
        *children = std::move(all);
    }
    const Json* extended = json.Find("extends");
    if (!extended) return json;
    // The depth grows with each "extends" followed, also from within children, so a template whose
    // child extends that same template ends here too. Depths 0 to 20 may extend further, 21 may
    // not.
    if (depth > 20) reader.Fail(*extended, "templates extend each other in a ring");
    auto* source = FindSource(extended->Text());
    if (!source) reader.Fail(*extended, fmt::format("there is no template '{}'", extended->Text()));
    return Merged(Expanded(*source, reader, depth + 1), json, reader);
}

}  // namespace

// ---- Reading ----

class TemplateReader {
public:
    TemplateReader(Object& root, const std::string& file) : reader(file, &root) {}

    // All objects and components first, so that fields may refer to any of them.
    void Build(Object& object, const Json& json) {
        if (!json.IsObject())
            reader.Fail(json, fmt::format("expected an object of the scene, found {}", json.KindName()));
        // Two numbers are enough for a vector: position [3, 4] gets z 0, scale [3, 4] gets z 1. A
        // single number scales all axes. An entry with "remove" set to false still has that key,
        // so it is let through.
        for (auto& [key, value] : json.Entries()) {
            if (key == "name")
                object.name = value.Text();
            else if (key == "layer")
                object.layer = Layer(value);
            else if (key == "active")
                object.isActive = value.Bool(true);
            else if (key == "hideFlags")
                object.hideFlags = static_cast<int>(value.Int());
            else if (key == "position")
                object.transform.SetLocalPosition(Vector(value, 0));
            else if (key == "angles")
                object.transform.SetLocalAngles(Vector(value, 0));
            else if (key == "scale")
                object.transform.SetLocalScale(value.IsNumber() ? Vec3(static_cast<float>(value.Number()))
                                                                : Vector(value, 1));
            else if (key != "components" && key != "children" && key != "remove")
                reader.PassOver(value, fmt::format("objects have no '{}'", key));
        }
        for (auto& entry : json["components"].Items()) BuildComponent(object, entry);
        for (auto& child : json["children"].Items()) {
            Object& made = Object::Create("", &object);
            Build(made, child);
        }
    }

    // Whoever has written it hears of all faults, a line for each.
    void Fill() {
        // One failing component does not keep the next from being read. AfterLoad runs right after
        // a component's own fields, when those of later components are still unread.
        std::vector<std::string> faults;
        for (auto& [component, type, json] : fields) try {
                reader.here = &component->GetObject();
                reader.ReadFields(*type, Type::Whole(*component), *json, {"class", "enabled", "remove"});
                End(*component, *json);
            } catch (const std::exception& error) {
                faults.emplace_back(error.what());
            }
        if (!faults.empty()) throw std::runtime_error(fmt::format("{}", fmt::join(faults, "\n")));
    }

private:
    void End(Component& component, const Json& json) const {
        try {
            component.AfterLoad();
        } catch (const std::exception& error) {
            reader.Fail(json, error.what());
        }
    }
    int Layer(const Json& json) const {
        if (!json.IsInt() || json.Int() < 0 || json.Int() > 31) reader.Fail(json, "a layer is a number from 0 to 31");
        return static_cast<int>(json.Int());
    }
    Vec3 Vector(const Json& json, float z) {
        if (json.Items().size() == 2) return {json.Items()[0].Number(), json.Items()[1].Number(), z};
        Vec3 vector;
        reader.ReadValue(TypeOf<Vec3>, &vector, json);
        return vector;
    }

    void BuildComponent(Object& object, const Json& json) {
        const std::string& name = json["class"].Text();
        const Type* type = Type::FindByName(name, "Component");
        if (!type || !type->Is(TypeOf<Component>) || !type->CanCreate()) {
            if (name.empty()) reader.Fail(json, "expected a component with a \"class\"");
            LogWarning("{}:{}: there is no component class '{}'", reader.file, json.Line(), name);
            // The placeholder remembers the name, so the rest of the template can still be built.
            // It gets no entry in fields, so what was authored for it is not read.
            auto& missing = static_cast<MissingComponent&>(object.Add(TypeOf<MissingComponent>));
            missing.className = name;
            return;
        }
        // A companion that the class brought along may be authored too: then it takes these fields.
        Component* component = nullptr;
        // Only a component of exactly this type without an entry in fields is reused. After
        // Breaks, an authored Early takes over the one that Breaks requires; of two authored
        // Early, the second finds the first claimed and adds another.
        for (auto& existing : object.components)
            if (&Type::Of(*existing) == type &&
                std::ranges::none_of(fields, [&](auto& one) { return one.component == existing.get(); }))
                component = existing.get();
        if (!component) component = &object.Add(*type);
        component->isEnabled = json["enabled"].Bool(true);
        fields.push_back({component, type, &json});
    }

    struct Entry {
        Component* component;
        const Type* type;
        // Points into the expanded JSON, which therefore has to outlive Fill.
        const Json* json;
    };
    FieldReader reader;
    std::vector<Entry> fields;
};

Template::~Template() = default;

void Template::FailWithout(const Type& component) const {
    throw std::runtime_error(fmt::format("{}: the template has no {}", file.empty() ? name : file, component.Name()));
}

const Template& Template::At(std::string_view path) {
    if (const Template* found = Resources::Load<Template>(path).Get()) return *found;
    throw std::runtime_error(fmt::format("There is no template '{}'", path));
}

Object& Create(std::string_view path, Object* parent) { return Template::At(path).Create(parent); }

std::optional<Json> Template::Source(const std::string& path) {
    auto* source = FindSource(path);
    return source ? std::optional(Expanded(*source, FieldReader(path), 0)) : std::nullopt;
}

std::unique_ptr<Template> Template::Make(std::string name) {
    auto made = std::make_unique<Template>();
    made->root.reset(new Object(std::move(name), nullptr, true));
    return made;
}

std::unique_ptr<Template> Template::Read(const Json& json, const std::string& file) {
    auto made = Make("");
    made->file = file;
    const Json whole = Expanded(json, FieldReader(file), 0);
    TemplateReader reader(*made->root, file);
    reader.Build(*made->root, whole);
    reader.Fill();
    return made;
}

// Replaces the root inside each loaded template, so references to the Template itself stay valid.
// The sources are unloaded first, or FindSource would hand back the old ones. Paths lose their
// ending: lamps/big.json is looked up as lamps/big. If one fails to read, the exception leaves the
// remaining templates as they were.
size_t Template::ReadAllAnew() {
    const auto all = Resources::Loaded(TypeOf<Template>);
    for (Asset* source : Resources::Loaded(TypeOf<TemplateSource>)) Resources::Unload(*source);
    for (Asset* asset : all) {
        auto& old = static_cast<Template&>(*asset);
        if (auto* source = FindSource(old.file.substr(0, old.file.rfind('.'))))
            old.root = std::move(Read(*source, old.file)->root);
    }
    return all.size();
}

// ---- Copying ----

namespace {

// Finds the copy of what a reference points to. A reference may point into a component, to one of its interfaces: then
// the copy's is at the same distance from its start.
class Copies {
public:
    void Add(const void* source, size_t size, void* copy) { places[source] = {size, copy}; }
    // Takes the last range that starts at or before the target. With 64 bytes at 1000 copied to
    // 5000, a reference to 1016 gives 5016, while 1064 lies outside and gives null.
    void* Find(const void* target) const {
        auto place = places.upper_bound(target);
        if (place == places.begin()) return nullptr;
        --place;
        const ptrdiff_t distance = static_cast<const char*>(target) - static_cast<const char*>(place->first);
        return distance < static_cast<ptrdiff_t>(place->second.size) ? static_cast<char*>(place->second.copy) + distance
                                                                     : nullptr;
    }

private:
    struct Copy {
        size_t size;
        void* copy;
    };
    std::map<const void*, Copy> places;
};

// Works on the copy's own values, in place. A target outside the copied tree has no entry in
// copies, so that reference stays as it is and is shared with the source.
void Remap(const Type& type, void* value, const Copies& copies) {
    if (!type.HasOperations()) return;
    const types::Shape& shape = type.Operations();
    switch (shape.kind) {
        case Type::Kind::Pointer:
            if (void* held = shape.owns ? nullptr : shape.held(value))
                if (void* copy = copies.Find(held)) shape.take(value, copy);
            break;
        case Type::Kind::List:
            // Relies on the order of Type::Kind: lists whose element kind comes before Class are
            // not walked.
            if (!shape.element->HasOperations() || shape.element->GetKind() < Type::Kind::Class)
                break;  // such as numbers
            for (size_t i = 0, count = shape.count(value); i < count; ++i)
                Remap(*shape.element, shape.at(value, i), copies);
            break;
        case Type::Kind::Optional:
            if (void* held = shape.held(value)) Remap(*shape.element, held, copies);
            break;
        case Type::Kind::Class:
            for (auto* member : type.Members())
                if (member->Find("Field") && !member->IsProperty())
                    Remap(*member->type, type.MemberAddress(value, *member), copies);
            break;
        default:
            break;
    }
}

// Between two components of this type.
void CopyFields(const Type& type, void* source, void* copy) {
    for (auto* member : type.Members()) {
        if (!member->Find("Field")) continue;
        void* owner = type.Cast(copy, *member->owner);
        member->Read(type.Cast(source, *member->owner), [&](const void* value) { member->Write(owner, value); });
    }
}

}  // namespace

// Remapping has to wait for the whole tree, because a component may refer to an object further
// down that has no copy yet. The place function gets the finished copy before activation, so
// SetActive(false) in there, as SpawnPool does it, keeps the copy from coming to life.
Object& Template::CopyTree(const Object& source, Object* parent, const std::function<void(Object&)>& place) {
    Copies copies;
    std::vector<Component*> made;

    std::function<void(const Object&, Object&)> copyInto = [&](const Object& from, Object& to) {
        to.layer = from.layer;
        to.hideFlags = from.hideFlags;
        to.isActive = from.isActive;
        // Keeps the copy dormant while it is half built, even below a live parent.
        to.isLive = false;
        to.transform.SetLocalPosition(from.transform.LocalPosition());
        to.transform.SetLocalRotation(from.transform.LocalRotation());
        to.transform.SetLocalScale(from.transform.LocalScale());
        copies.Add(&from, sizeof(Object), &to);
        for (auto& component : from.components) {
            if (component->isGone) continue;
            const Type& type = Type::Of(*component);
            void* fresh = type.New();
            if (!fresh)
                throw std::logic_error(fmt::format("'{}' on '{}' can't be copied", type.FullName(), from.Path()));
            auto* copy = static_cast<Component*>(type.Cast(fresh, TypeOf<Component>));
            // The object owns the component from here on. It bypasses Add, as companions stand in
            // the source's own list and are copied from there.
            to.components.emplace_back(copy);
            copy->object = &to;
            copy->isEnabled = component->isEnabled;
            void* whole = Type::Whole(*component);
            CopyFields(type, whole, fresh);
            copies.Add(whole, type.Size(), fresh);
            made.push_back(copy);
        }
        if (auto* missing = from.Get<MissingComponent>()) to.Get<MissingComponent>()->className = missing->className;
        for (auto& child : from.children)
            if (!child->isGone) copyInto(*child, Object::Create(child->name, &to));
    };

    Object& copy = Object::Create(source.name + "(Clone)", parent);
    copyInto(source, copy);
    for (auto* component : made) Remap(Type::Of(*component), Type::Whole(*component), copies);
    if (place) place(copy);
    // Without a parent the copy is activated too; below a parent that is not live, or as part of a
    // template, it is not.
    if (copy.isActive && !copy.isTemplate && (!parent || parent->isLive)) Scene::Activate(copy);
    return copy;
}

namespace {

// The constant exists for its initialiser, which registers the reader at program start. This
// reader declines a file with a "class" and the next one declines a file without, so a .json file
// suits only one of the two.
const bool templateReader = AssetSource::AddReader(TypeOf<Template>, {".json", ".view"}, [](auto& bytes, auto& path) {
    const Json json = path.ends_with(".view") ? ReadOutline(bytes, path) : Json::Parse(bytes, path);
    return json.Has("class") ? nullptr : Template::Read(json, path);  // that would be a data asset
});

const bool dataAssetReader = AssetSource::AddReader(TypeOf<DataAsset>, {".json"}, [](auto& bytes, auto& path) {
    const Json json = Json::Parse(bytes, path);
    if (!json.Has("class")) return std::unique_ptr<Asset>();
    FieldReader reader(path);
    const std::string& name = json["class"].Text();
    const Type* type = Type::FindByName(name, "Asset");
    if (!type || !type->Is(TypeOf<DataAsset>) || !type->CanCreate())
        reader.Fail(json, fmt::format("expected the \"class\" of a data asset, found '{}'", name));
    void* made = type->New();
    // Owned before any field is read, so an exception while reading frees the asset.
    std::unique_ptr<Asset> asset(static_cast<Asset*>(type->Cast(made, TypeOf<Asset>)));
    AssetSource::Announce(*asset);
    reader.ReadFields(*type, made, json, {"class"});
    static_cast<DataAsset&>(*asset).AfterLoad();
    return asset;
});

// Last: whoever asks for any asset means one of the others.
const bool sourceReader =
    AssetSource::AddReader(TypeOf<TemplateSource>, {".json", ".view"}, [](auto& bytes, auto& path) {
        // Stored without following "extends", so that each template building on it can merge it
        // afresh.
        auto source = std::make_unique<TemplateSource>();
        source->json = path.ends_with(".view") ? ReadOutline(bytes, path) : Json::Parse(bytes, path);
        return source;
    });

}  // namespace

}  // namespace engine
