/*
 * Keeps the tree of scene objects, their components and the messages sent to them. Each object is
 * owned by a unique_ptr in its parent's children or, without a parent, in Scene::Roots(), and
 * moves between these lists through TakeFromParent. Whether it is live depends on its own flag and
 * its parent, while objects in templates are not live at all; changes of that go through
 * Scene::Activate and Scene::Deactivate. Add brings in the components that a class requires, and
 * SendMessage finds handlers by name in the type tables.
 */
#include "engine/scene/Object.h"

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"

namespace engine {

namespace {
int lastId = 0;
}

Object::Object(std::string name, Object* parent, bool isTemplate)
    : name(std::move(name)), id(++lastId), parent(parent), isTemplate(isTemplate) {
    hierarchyChanged = true;
}

// Members are destroyed only after this body, so every component has been told to Forget before
// the first of them is deleted. Components then go before the children, in reverse order of
// declaration.
Object::~Object() {
    Forget();
    for (auto& component : components) component->Forget();
}

// A child takes over its parent's layer and belongs to a template if the parent does.
// Scene::Activate is not needed here, since there are no components yet; Add activates each one
// later if isLive is set.
Object& Object::Create(std::string name, Object* parent) {
    std::unique_ptr<Object> object(new Object(std::move(name), parent, parent && parent->isTemplate));
    Object& created = *object;
    if (parent) {
        created.layer = parent->layer;
        parent->children.push_back(std::move(object));
    } else {
        const_cast<std::vector<std::unique_ptr<Object>>&>(Scene::Roots()).push_back(std::move(object));
    }
    created.isLive = !created.isTemplate && (!parent || parent->isLive);
    return created;
}

// Hands ownership to the caller, who must put the object into another list or it is deleted on
// return. `parent` still names the old parent afterwards.
std::unique_ptr<Object> Object::TakeFromParent() {
    hierarchyChanged = true;
    auto& siblings = parent ? parent->children : const_cast<std::vector<std::unique_ptr<Object>>&>(Scene::Roots());
    auto place = std::ranges::find_if(siblings, [&](auto& sibling) { return sibling.get() == this; });
    if (place == siblings.end()) return nullptr;
    auto taken = std::move(*place);
    siblings.erase(place);
    return taken;
}

void Object::SetParent(Object* to, Keep keep) {
    if (to == parent) return;
    // IsBelow counts the object itself, so this also refuses to make it its own parent.
    if (to && to->IsBelow(*this)) return LogError("'{}' can't be put below itself", Path());
    // Read before the move, as the world values depend on the parent that is about to change.
    const Vec3 position = transform.Position(), scale = transform.Scale();
    const Quaternion rotation = transform.Rotation();
    auto self = TakeFromParent();
    parent = to;
    (to ? to->children : const_cast<std::vector<std::unique_ptr<Object>>&>(Scene::Roots())).push_back(std::move(self));
    transform.Changed();
    if (keep == Keep::World) {
        transform.SetPosition(position);
        transform.SetRotation(rotation);
        // The local scale is the old world scale divided by that of the new parent: 2 below a
        // parent of 4 becomes 0.5. An axis on which the parent has 0 gets 1 instead of a division
        // by zero.
        const Vec3 above = to ? to->transform.Scale() : Vec3(1);
        transform.SetLocalScale(
            {above.x ? scale.x / above.x : 1, above.y ? scale.y / above.y : 1, above.z ? scale.z / above.z : 1});
    }
    // Comes last, so that what gets activated already finds its new parent and place.
    const bool live = isActive && !isTemplate && (!parent || parent->isLive);
    if (live && !isLive) Scene::Activate(*this);
    if (!live && isLive) Scene::Deactivate(*this);
}

int Object::SiblingIndex() const {
    auto& siblings = parent ? parent->children : Scene::Roots();
    return static_cast<int>(std::ranges::find_if(siblings, [&](auto& one) { return one.get() == this; }) -
                            siblings.begin());
}

// The index counts without the object itself: moving the first of a, b, c to 1 gives b, a, c.
// Values out of range end up at the nearer end.
void Object::SetSiblingIndex(int index) {
    auto self = TakeFromParent();
    auto& siblings = parent ? parent->children : const_cast<std::vector<std::unique_ptr<Object>>&>(Scene::Roots());
    siblings.insert(siblings.begin() + std::clamp<int>(index, 0, static_cast<int>(siblings.size())), std::move(self));
}

bool Object::IsBelow(const Object& other) const {
    for (auto* object = this; object; object = object->parent)
        if (object == &other) return true;
    return false;
}

// Several children may share a name. If the rest of the path isn't found below the first, the
// search goes on with the next: "a/b" is found even if only the second "a" has a "b".
Object* Object::FindChild(std::string_view path) const {
    const size_t slash = path.find('/');
    const std::string_view first = path.substr(0, slash);
    for (auto& child : children) {
        if (child->name != first) continue;
        if (slash == path.npos) return child.get();
        if (auto* found = child->FindChild(path.substr(slash + 1))) return found;
    }
    return nullptr;
}

// Goes depth first, so a match deep below the first child wins over the second child itself.
Object* Object::FindAnywhereBelow(std::string_view wanted) const {
    for (auto& child : children) {
        if (child->name == wanted) return child.get();
        if (auto* found = child->FindAnywhereBelow(wanted)) return found;
    }
    return nullptr;
}

std::string Object::Path() const { return parent ? parent->Path() + "/" + name : name; }

void Object::SetLayerBelow(int to) {
    layer = to;
    for (auto& child : children) child->SetLayerBelow(to);
}

void Object::SetActive(bool active) {
    if (isActive == active) return;
    isActive = active;
    // Below a parent that isn't live only the flag changes, because the object is not live with
    // either value.
    if (isTemplate || (parent && !parent->isLive)) return;
    if (active) {
        Scene::Activate(*this);
    } else {
        Scene::Deactivate(*this);
    }
}

Component& Object::Add(const Type& type) {
    return Add(type, [&]() -> Component* {
        auto* made = static_cast<Component*>(type.Cast(type.New(), TypeOf<Component>));
        if (!made) throw std::logic_error(fmt::format("'{}' is no component that can be made", type.FullName()));
        return made;
    });
}

// Companions are added before the component itself, so they exist by the time it is activated. One
// that is already there, or a class derived from it, will do. As the new component isn't listed
// yet while its companions are made, classes must not require each other in a circle.
Component& Object::Add(const Type& type, const std::function<Component*()>& make) {
    auto addCompanions = [&](const Type& declaring) {
        for (auto& mark : declaring.AllMarks()) {
            if (mark.name != "Requires" || mark.arguments.empty()) continue;
            const Type& companion = *mark.arguments[0].type;
            if (std::ranges::none_of(components, [&](auto& one) { return Type::Of(*one).Is(companion); }))
                Add(companion);
        }
    };
    for (auto* base : type.Bases()) addCompanions(*base);
    addCompanions(type);
    // If make throws, nothing is appended, but companions added before it stay.
    Component& component = *components.emplace_back(make());
    component.object = this;
    if (isLive) Scene::Activate(component);
    return component;
}

Object& Object::Copy(Object* newParent) const { return Template::CopyTree(*this, newParent, nullptr); }

Object& Object::Copy(const Vec3& position, const Quaternion& rotation) const {
    return Template::CopyTree(*this, nullptr, [&](Object& copy) {
        copy.transform.SetLocalPosition(position);
        copy.transform.SetLocalRotation(rotation);
    });
}

void Object::DestroyChildren() {
    // Goes by index and asks for the size each time, so the list may grow during the loop.
    for (size_t i = 0; i < children.size(); ++i) children[i]->Destroy();
}

bool Object::SendMessage(std::string_view message, void* argument, const Type* type) {
    static const Type& plainEvent = TypeOf<Event<>>;
    // Holds, for each message name, the classes found to have no handler, so their tables are
    // searched once. Handlers may send messages themselves and add names here; `known` stays
    // valid, as inserting into a std::map does not move its entries.
    static std::map<std::string, std::set<const Type*>, std::less<>> deaf;  // most classes are so, to most messages
    auto known = deaf.find(message);
    if (known == deaf.end()) known = deaf.try_emplace(std::string(message)).first;
    bool handled = false;
    Handle<Object> self = this;
    // A handler may destroy this object or add components, hence the handle, tested before each
    // access to the list, and the index in place of an iterator.
    for (size_t i = 0; self && i < components.size(); ++i) {
        Component& component = *components[i];
        if ((!component.wasCreated && !isTemplate) || component.isGone) continue;
        const Type& owner = Type::Of(component);
        if (known->second.contains(&owner)) continue;
        bool hasHandler = false;
        auto tryClass = [&](const Type& declaring) {
            for (auto& function : declaring.Functions()) {
                if (function.name != message || !function.Find("Handler") || function.parameters.size() > 1) continue;
                hasHandler = true;
                // Argument types must be the same, without conversion: an int does not reach a
                // handler that takes a float. The class is not noted as deaf then, since it would
                // take the message with another argument.
                if (!function.parameters.empty() && function.parameters[0].type != type) {
                    LogError("'{}' of {} got a message with an argument that it does not take", message,
                             declaring.Name());
                    continue;
                }
                void* arguments[] = {argument};
                function.call(owner.Cast(Type::Whole(component), declaring), arguments, nullptr);
                return true;
            }
            for (auto& member : declaring.OwnMembers()) {
                auto* button = member.Find("Button");
                if (!button || button->Text() != message || member.type != &plainEvent) continue;
                static_cast<Event<>*>(member.Address(owner.Cast(Type::Whole(component), declaring)))->Raise();
                return true;
            }
            return false;
        };
        try {
            bool done = tryClass(owner);
            // The class itself comes before its bases, and the first that takes the message ends
            // the search, so each component handles it at most once.
            for (auto* base : owner.Bases()) done = done || tryClass(*base);
            if (!done && !hasHandler) known->second.insert(&owner);
            handled |= done;
        } catch (...) {
            // If Guard takes charge of the failure, the remaining components still get the
            // message; otherwise the exception goes on to the sender.
            if (!Guard::FailedIn(owner.Module())) throw;
        }
    }
    return handled;
}

}  // namespace engine
