#include "game/match3/EntityJson.h"

#include <charconv>

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/types/Tables.h"
#include "game/foundation/JsonSerializer.h"
#include "game/match3/Attacks.h"

namespace match3 {

namespace {

struct KeyedMember {
    std::string key;
    const Member* member;
    const Type* owner;
};

const std::vector<KeyedMember>& KeyedMembers(const Type& type) {
    static thread_local std::unordered_map<const Type*, std::vector<KeyedMember>> known;
    auto [place, isNew] = known.try_emplace(&type);
    if (isNew) {
        for (const Member* member : type.Members())
            if (auto* key = member->Find("Key"))
                place->second.push_back({std::string(key->Text()), member, member->owner});
    }
    return place->second;
}

std::optional<std::string> TextOf(const Json& json) {
    if (json.IsText()) return json.Text();
    if (json.IsNull()) return std::nullopt;
    return json.Write();
}

template <class T> std::optional<T> Parse(std::string_view text) {
    const size_t start = text.find_first_not_of(" +");
    if (start == text.npos) return std::nullopt;
    text = text.substr(start, text.find_last_not_of(' ') + 1 - start);
    T number;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

std::optional<int64_t> WholeNumber(const Json& json) {
    if (json.IsInt()) return json.Int();
    const auto number = json.IsText()     ? Parse<double>(json.Text())
                        : json.IsNumber() ? std::optional(json.Number())
                                          : std::nullopt;
    const bool isWhole = number && std::abs(*number) < 9e18 && std::trunc(*number) == *number;
    return isWhole ? std::optional(static_cast<int64_t>(*number)) : std::nullopt;
}

std::optional<double> RealNumber(const Json& json) {
    if (json.IsNumber()) return json.Number();
    std::string text = json.Text();
    std::ranges::replace(text, ',', '.');
    return Parse<double>(text);
}

std::optional<bool> Truth(const Json& json) {
    if (json.IsBool()) return json.Bool();
    std::string text = json.Text();
    for (char& c : text) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    return text == "true" ? std::optional(true) : text == "false" ? std::optional(false) : std::nullopt;
}

std::optional<int64_t> EnumerationValue(const Json& json, const Type& type) {
    if (auto number = WholeNumber(json)) return type.NameOf(*number).empty() ? std::nullopt : number;
    auto value = type.ValueOf(json.Text());
    return value ? value : type.ValueOf("Unknown");
}

bool StoreWhole(void* value, const Type& type, int64_t number) {
    auto store = [&]<class T>(T) {
        if (number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max()) return false;
        *static_cast<T*>(value) = static_cast<T>(number);
        return true;
    };
    switch (type.Size()) {
        case 1:
            return store(int8_t());
        case 2:
            return store(int16_t());
        case 4:
            return store(int32_t());
        default:
            return store(int64_t());
    }
}

int64_t LoadWhole(const void* value, const Type& type) {
    switch (type.Size()) {
        case 1:
            return *static_cast<const int8_t*>(value);
        case 2:
            return *static_cast<const int16_t*>(value);
        case 4:
            return *static_cast<const int32_t*>(value);
        default:
            return *static_cast<const int64_t*>(value);
    }
}

// The shortest number that reads back as the same float.
double Shortest(float number) {
    char digits[32];
    auto end = std::to_chars(digits, std::end(digits), number).ptr;
    return Parse<double>({digits, end}).value_or(0);
}

// No piece has any yet: they are written as in saved records.
bool IsAsInRecords(const Type& type) {
    return type.GetKind() == Type::Kind::Map || &type == &TypeOf<Json> || &type == &TypeOf<engine::DateTime>;
}

bool ReadAsInRecords(void* value, const Type& type, const Json& json) {
    const auto read = type.Create();
    try {
        JsonSerializer::DecodeValue(type, read.get(), json);
    } catch (const JsonException&) {
        return false;
    }
    type.Assign(value, read.get());
    return true;
}

// False when the value does not convert; it is then unchanged.
bool ReadValue(void* value, const Type& type, const Json& json) {
    if (IsAsInRecords(type)) return ReadAsInRecords(value, type, json);
    switch (type.GetKind()) {
        case Type::Kind::Bool: {
            const auto read = Truth(json);
            if (read) *static_cast<bool*>(value) = *read;
            return read.has_value();
        }
        case Type::Kind::Integer: {
            const auto read = WholeNumber(json);
            return read && StoreWhole(value, type, *read);
        }
        case Type::Kind::Enumeration: {
            const auto read = EnumerationValue(json, type);
            return read && StoreWhole(value, type, *read);
        }
        case Type::Kind::Real: {
            const auto read = RealNumber(json);
            if (!read) return false;
            if (type.Size() == sizeof(float))
                *static_cast<float*>(value) = static_cast<float>(*read);
            else
                *static_cast<double*>(value) = *read;
            return true;
        }
        case Type::Kind::Text:
            *static_cast<std::string*>(value) = TextOf(json).value_or("");
            return true;
        case Type::Kind::List: {
            auto& list = type.Operations();
            const auto& items = json.Items();
            list.resize(value, items.size());
            for (size_t i = 0; i < items.size(); ++i) ReadValue(list.at(value, i), type.Element(), items[i]);
            return true;
        }
        case Type::Kind::Class: {
            const auto fresh = type.Create();
            if (!fresh) return false;
            if (json.IsObject()) ReadJson(fresh.get(), type, json);
            type.Assign(value, fresh.get());
            return true;
        }
        case Type::Kind::Optional:
            type.Operations().clear(value);
            return json.IsNull() || ReadValue(type.Operations().put(value), type.Element(), json);
        default:
            throw std::logic_error(fmt::format("{} can't be read from entity JSON", type.FullName()));
    }
}

Json WriteValue(const void* value, const Type& type) {
    if (IsAsInRecords(type)) return JsonSerializer::EncodeValue(type, value);
    switch (type.GetKind()) {
        case Type::Kind::Bool:
            return *static_cast<const bool*>(value);
        case Type::Kind::Integer:
        case Type::Kind::Enumeration:
            return LoadWhole(value, type);
        case Type::Kind::Real:
            if (type.Size() == sizeof(float)) return Shortest(*static_cast<const float*>(value));
            return *static_cast<const double*>(value);
        case Type::Kind::Text:
            return *static_cast<const std::string*>(value);
        case Type::Kind::List: {
            auto& list = type.Operations();
            Json::Array items;
            for (size_t i = 0; i < list.count(value); ++i) {
                items.push_back(WriteValue(list.at(const_cast<void*>(value), i), type.Element()));
            }
            return items;
        }
        case Type::Kind::Class:
            return ToJson(value, type);
        case Type::Kind::Optional: {
            const void* held = type.Operations().held(value);
            return held ? WriteValue(held, type.Element()) : Json();
        }
        default:
            throw std::logic_error(fmt::format("{} can't be written as entity JSON", type.FullName()));
    }
}

IJsonSerializationCallback* CallbackOf(void* object, const Type& type) {
    return static_cast<IJsonSerializationCallback*>(type.Cast(object, TypeOf<IJsonSerializationCallback>));
}

Json ComponentToJson(const IComponent& component, const Type& type) {
    const IComponent* written = &component;
    std::unique_ptr<IComponent> copy;
    if (type.Is(TypeOf<IJsonSerializationCallback>)) {
        copy = ComponentHelper::CreateComponent(component.TypeIndex());
        copy->CloneInternal(component);
        written = copy.get();
    }
    return ToJson(Type::Whole(*written), type);
}

}  // namespace

Json ToJson(const void* object, const Type& type) {
    void* own = const_cast<void*>(object);
    if (auto* callback = CallbackOf(own, type)) callback->PreSerialize();
    Json::Object entries;
    for (auto& [key, member, owner] : KeyedMembers(type)) {
        member->Read(type.Cast(own, *owner),
                     [&](const void* value) { entries.emplace_back(key, WriteValue(value, *member->type)); });
    }
    return entries;
}

void ReadJson(void* object, const Type& type, const Json& json) {
    if (!json.IsObject()) return;
    for (auto& [key, member, owner] : KeyedMembers(type)) {
        const Json* found = json.Find(key);
        if (!found) continue;
        void* own = type.Cast(object, *owner);
        if (!member->IsProperty()) {
            ReadValue(member->Address(own), *member->type, *found);
        } else if (const auto value = member->type->Create(); ReadValue(value.get(), *member->type, *found)) {
            member->Write(own, value.get());
        }
    }
    if (auto* callback = CallbackOf(object, type)) callback->PostDeserialize();
}

std::string ToJson(const Entity& entity) {
    Json::Object components;
    for (IComponent* component : entity.GetComponents()) {
        const Type& type = ComponentHelper::TypeAt(component->TypeIndex());
        if (&type != &TypeOf<Identifiable>) components.emplace_back(type.Name(), ComponentToJson(*component, type));
    }
    return Json(std::move(components)).Write();
}

void DeserializeComponentsFromJson(Entity& entity, std::string_view json, bool addMissing) {
    if (json.empty()) return;
    const Json components = Json::Parse(json, entity.Id());
    if (!components.IsObject()) throw JsonError(fmt::format("{}: entity JSON must be an object", entity.Id()));
    if (addMissing) {
        for (auto& [name, values] : components.Entries()) {
            const int index = ComponentHelper::FindIndex(name);
            if (index >= 0 && !entity.GetComponent(index)) entity.AddComponent(index);
        }
    }
    for (IComponent* component : entity.GetComponents()) {
        const Type& type = ComponentHelper::TypeAt(component->TypeIndex());
        if (const Json* values = components.Find(type.Name())) ReadJson(Type::Whole(*component), type, *values);
    }
    entity.Deserialized.Raise(entity);
}

namespace {

class SlipFinder {
public:
    std::vector<Slip> slips;

    void CheckComponents(const std::string& place, const Json& components) {
        for (auto& [name, values] : components.Entries()) {
            const int index = ComponentHelper::FindIndex(name);
            if (index < 0)
                AddName(place + name, values, "means nothing");
            else
                CheckMembers(place + name, ComponentHelper::TypeAt(index), values);
        }
    }

private:
    void Add(const std::string& member, const Json& where, std::string fault) {
        slips.push_back({member, std::move(fault), where.Line()});
    }
    void AddName(const std::string& name, const Json& where, std::string fault) {
        Add(name, where, std::move(fault));
        slips.back().isName = true;
    }

    void CheckMembers(const std::string& name, const Type& type, const Json& json) {
        if (!json.IsObject()) return Add(name, json, fmt::format("must be an object, not {}", json.Write()));
        const auto& members = KeyedMembers(type);
        for (auto& [key, value] : json.Entries()) {
            auto found = std::ranges::find(members, key, &KeyedMember::key);
            const std::string place = name + "." + key;
            if (found == members.end())
                AddName(place, value, "means nothing; there are: " + NamesOf(members, &KeyedMember::key));
            else
                CheckValue(place, *found->member->type, value);
        }
        if (&type == &TypeOf<EntityType>) CheckComponents(name + ".d.", Held(json["d"]));
        if (&type == &TypeOf<Attacker::ObjectAsJson>) CheckTargets(name, json);
    }

    void CheckTargets(const std::string& name, const Json& json) {
        const auto kinds = Type::Implementing(TypeOf<AttackTargetGroup>);
        const auto kind = std::ranges::find_if(kinds, [&](const Type* type) {
            auto* mark = type->Find("JsonType");
            return mark && mark->Text() == json["id"].Text();
        });
        if (kind == kinds.end()) return Add(name + ".id", json, fmt::format("can't be {}", json["id"].Write()));
        if (json.Has("d")) CheckMembers(name + ".d", **kind, Held(json["d"]));
    }

    // JSON may also stand in a text.
    static Json Held(const Json& json) {
        try {
            return json.IsText() && !json.Text().empty() ? Json::Parse(json.Text()) : json;
        } catch (const JsonError&) {
            return json;
        }
    }

    void CheckValue(const std::string& name, const Type& type, const Json& json) {
        using enum Type::Kind;
        const Type::Kind kind = IsAsInRecords(type) ? Unknown : type.GetKind();
        if (kind == Class) return CheckMembers(name, type, json);
        if (kind == Optional) return json.IsNull() ? void() : CheckValue(name, type.Element(), json);
        if (kind == List && json.IsArray()) {
            for (const Json& item : json.Items()) CheckValue(name, type.Element(), item);
        } else if (kind == List || !ReadValue(type.Create().get(), type, json)) {
            Add(name, json, fmt::format("must be {}, not {}", FormOf(type), json.Write()));
        }
    }

    static std::string NamesOf(const auto& things, auto name) {
        return fmt::format("{}", fmt::join(things | std::views::transform(name), ", "));
    }

    static std::string FormOf(const Type& type) {
        switch (type.GetKind()) {
            case Type::Kind::Bool:
                return "true or false";
            case Type::Kind::Integer:
                return "a whole number";
            case Type::Kind::Real:
                return "a number";
            case Type::Kind::List:
                return "a list";
            case Type::Kind::Enumeration:
                return "one of " + NamesOf(type.Enumerators(), &engine::Enumerator::name);
            default:
                return "of another kind";
        }
    }
};

}  // namespace

std::vector<Slip> FindSlips(const Json& entityJson) {
    SlipFinder finder;
    finder.CheckComponents("", entityJson);
    return std::move(finder.slips);
}

}  // namespace match3
