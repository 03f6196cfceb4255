#include "game/foundation/JsonSerializer.h"

#include <simdjson.h>

#include "engine/base/DateTime.h"
#include "engine/base/Math.h"

namespace foundation {

using engine::Member;
using engine::types::Shape;
using Kind = Type::Kind;

namespace {

constexpr const char* typeKey = "_type_";
constexpr const char* oldTypeKey = "$type";
constexpr const char* dateFormat = "MM/dd/yyyy HH:mm:ss";

// ---- What is known about a class, found out once for each thread ----

struct Key {
    std::string name, quoted;  // quoted: as an entry begins, "name":
    const Member* member;
    bool omitIfNull;
};
using Keys = std::vector<Key>;

bool OmitsByDefault(const Type& type) {
    if (type.GetKind() == Kind::Pointer || &type == &TypeOf<Json>) return true;
    if (type.GetKind() != Kind::Optional) return false;
    return type.Element().GetKind() != Kind::List && type.Element().GetKind() != Kind::Map;
}

Keys FindKeys(const Type& type) {
    Keys keys;
    for (auto* member : type.Members()) {
        auto* mark = member->Find("Key");
        if (!mark || (member->owner != &type && member->access == engine::Access::Private)) continue;
        const std::string name(mark->Text());
        if (std::ranges::find(keys, name, &Key::name) != keys.end())
            throw DuplicateSerializableNameException(
                fmt::format("Type: {} contains duplicate keys for: {}", type.FullName(), name));
        std::string quoted;
        engine::AppendQuoted(quoted, name);
        const auto option = static_cast<NullOmissionOption>(mark->Number(1));
        keys.push_back({name, quoted + ":", member,
                        option == NullOmissionOption::DefaultBehavior ? OmitsByDefault(*member->type)
                                                                      : option == NullOmissionOption::AlwaysOmitNull});
    }
    return keys;
}

const Keys& KeysOf(const Type& type) {
    thread_local std::unordered_map<const Type*, Keys> known;
    auto found = known.find(&type);
    return found != known.end() ? found->second : known.emplace(&type, FindKeys(type)).first->second;
}

std::string_view IdOf(const Type& type) {
    auto* mark = type.Find("JsonType");
    return mark ? mark->Text() : std::string_view();
}

// The classes with a type id, and all from which such a class derives.
struct Polymorphism {
    std::vector<std::pair<std::string_view, const Type*>> named;
    std::unordered_set<const Type*> bases;

    static const Polymorphism& Get() {
        static const Polymorphism all;
        return all;
    }
    const Type* Find(std::string_view id, const Type& base) const {
        for (auto& [name, type] : named)
            if (name == id && type->Is(base)) return type;
        return nullptr;
    }

private:
    Polymorphism() {
        for (auto* type : Type::Marked("JsonType")) {
            if (IdOf(*type).empty()) continue;
            named.emplace_back(IdOf(*type), type);
            for (auto* base : type->Bases()) bases.insert(base);
        }
    }
};

IJsonSerializationCallback* CallbackOf(const Type& type, const void* object) {
    return static_cast<IJsonSerializationCallback*>(
        type.Cast(const_cast<void*>(object), TypeOf<IJsonSerializationCallback>));
}

// ---- Writing: the same walk makes a tree, or text at once ----

struct TreeOut {
    Json result;

    void Put(Json value) {
        if (open.empty()) {
            result = std::move(value);
        } else if (open.back().isList) {
            open.back().items.push_back(std::move(value));
        } else {
            open.back().entries.emplace_back(std::move(key), std::move(value));
        }
    }
    void Name(const Key& entry) { key = entry.name; }
    void Name(const std::string& name) { key = name; }
    void Begin(bool isList) { open.push_back({isList, std::move(key), {}, {}}); }
    void End(bool) {
        Open done = std::move(open.back());
        open.pop_back();
        key = std::move(done.key);
        Put(done.isList ? Json(std::move(done.items)) : Json(std::move(done.entries)));
    }

private:
    struct Open {
        bool isList;
        std::string key;  // that it has itself
        Json::Array items;
        Json::Object entries;
    };
    std::vector<Open> open;
    std::string key;
};

struct TextOut {
    std::string result;

    void Put(const std::string& text) {
        Separate();
        engine::AppendQuoted(result, text);
    }
    void Put(int64_t number) {
        Separate();
        char digits[24];
        result.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
    }
    void Put(double number) {
        Separate();
        result += GeneralNumberText(number);
    }
    void Put(bool value) {
        Separate();
        result += value ? "true" : "false";
    }
    void Put(const Json& value) {
        if (value.IsText()) return Put(value.Text());
        if (value.IsInt()) return Put(value.Int());
        if (value.IsNumber()) return Put(value.Number());
        if (value.IsBool()) return Put(value.Bool());
        Separate();
        if (value.IsNull()) {
            result += "null";
        } else {
            result += value.IsArray() ? '[' : '{';
            for (auto& item : value.Items()) Put(item);
            for (auto& [name, entry] : value.Entries()) {
                Name(name);
                Put(entry);
            }
            result += value.IsArray() ? ']' : '}';
        }
    }
    void Name(const Key& entry) {
        Separate();
        result += entry.quoted;
    }
    void Name(const std::string& name) {
        Put(name);
        result += ':';
    }
    void Begin(bool isList) {
        Separate();
        result += isList ? '[' : '{';
    }
    void End(bool isList) { result += isList ? ']' : '}'; }

private:
    // Texts end with a quotation mark, so that these three stand last only where no comma may follow.
    void Separate() {
        if (result.empty()) return;
        const char last = result.back();
        if (last != '[' && last != '{' && last != ':') result += ',';
    }
};

bool IsNull(const Type& type, const void* value) {
    if (&type == &TypeOf<Json>) return static_cast<const Json*>(value)->IsNull();
    const Kind kind = type.GetKind();
    if (kind != Kind::Optional && kind != Kind::Pointer) return false;
    const void* held = type.Operations().held(value);
    return !held || (kind == Kind::Optional && IsNull(type.Element(), held));
}

int64_t WholeNumber(const Shape& shape, const void* value) {
    if (shape.size == 4 && shape.isSigned) return *static_cast<const int32_t*>(value);
    int64_t number = 0;
    memcpy(&number, value, shape.size);
    const int unused = 64 - static_cast<int>(shape.size) * 8;
    if (unused == 0 && !shape.isSigned && number < 0)
        throw JsonException(fmt::format("{} is too large for JSON", static_cast<uint64_t>(number)));
    return shape.isSigned ? number << unused >> unused : number;
}

std::string ColorText(const engine::Color& color) {
    std::string text;
    for (float channel : {color.r, color.g, color.b, color.a}) {
        const int byte = static_cast<int>(std::clamp(std::nearbyint(channel * 255), 0.f, 255.f));
        for (int digit : {byte >> 4, byte & 15}) text += "0123456789ABCDEF"[digit];
    }
    return text;
}

template <class Out> struct Writer {
    Out out;

    void Value(const Type& type, const void* value) {
        switch (type.GetKind()) {
            case Kind::Bool:
                return out.Put(*static_cast<const bool*>(value));
            case Kind::Integer:
            case Kind::Enumeration:
                return out.Put(WholeNumber(type.Operations(), value));
            case Kind::Real: {
                const double number =
                    type.Size() == 4 ? *static_cast<const float*>(value) : *static_cast<const double*>(value);
                return out.Put(std::isfinite(number) ? number : 0.0);
            }
            case Kind::Text:
                return out.Put(*static_cast<const std::string*>(value));
            case Kind::List:
                return List(type.Operations(), value);
            case Kind::Map:
                return Map(type.Operations(), value);
            case Kind::Optional:
                if (const void* held = type.Operations().held(value)) return Value(type.Element(), held);
                return out.Put(Json());
            case Kind::Pointer:
                return Pointee(type.Element(), type.Operations().held(value), false);
            case Kind::Class:
                if (&type == &TypeOf<Json>) return out.Put(*static_cast<const Json*>(value));
                if (&type == &TypeOf<JsonTreeValue>)
                    return Tree(static_cast<const JsonTreeValue*>(value)->IncomingValue);
                if (&type == &TypeOf<engine::Color>)
                    return out.Put(ColorText(*static_cast<const engine::Color*>(value)));
                if (&type == &TypeOf<engine::DateTime>)
                    return out.Put(static_cast<const engine::DateTime*>(value)->Format(dateFormat));
                return Object(type, value, "");
            case Kind::Unknown:
                throw JsonException(fmt::format("No encoder found! ({})", type.FullName()));
        }
    }

    void Object(const Type& type, const void* object, std::string_view id) {
        if (auto* callback = CallbackOf(type, object)) callback->PreSerialize();
        out.Begin(false);
        if (!id.empty()) {
            out.Name(typeKey);
            out.Put(std::string(id));
        }
        for (auto& key : KeysOf(type)) {
            const Type& declared = *key.member->type;
            key.member->Read(type.Cast(const_cast<void*>(object), *key.member->owner), [&](const void* value) {
                if (key.omitIfNull && IsNull(declared, value)) return;
                out.Name(key);
                Value(declared, value);
            });
        }
        out.End(false);
    }

private:
    void Tree(const Json& json) {
        if (json.IsNull()) throw JsonException("JsonTreeValue data cannot be null");
        if (!json.IsArray() && !json.IsObject())
            throw JsonException("JsonTreeValue expects data to be either ArrayList or Hashtable");
        out.Put(json);
    }

    void List(const Shape& shape, const void* list) {
        out.Begin(true);
        const size_t count = shape.count(list);
        for (size_t i = 0; i < count; ++i) Element(*shape.element, shape.at(const_cast<void*>(list), i));
        out.End(true);
    }

    void Map(const Shape& shape, const void* map) {
        struct Context {
            Writer& writer;
            const Shape& shape;
        } context{*this, shape};
        out.Begin(false);
        shape.each(map, &context, [](void* with, const void* key, const void* value) {
            auto& [writer, shape] = *static_cast<Context*>(with);
            writer.out.Name(shape.key->GetKind() == Kind::Text
                                ? *static_cast<const std::string*>(key)
                                : JsonSerializer::WriteText(JsonSerializer::EncodeValue(*shape.key, key)));
            writer.Element(*shape.element, value);
        });
        out.End(false);
    }

    void Element(const Type& type, const void* value) {
        if (type.GetKind() == Kind::Pointer) return Pointee(type.Element(), type.Operations().held(value), true);
        Value(type, value);
    }

    // Writes the members of the object's own class where it can be read back, and those of the declared one elsewhere.
    void Pointee(const Type& declared, const void* object, bool isElement) {
        if (!object) return out.Put(Json());
        if (!declared.IsPolymorphic() || (!isElement && !Polymorphism::Get().bases.contains(&declared)))
            return Value(declared, object);
        // The address is that of some class with virtual functions, whichever that is.
        auto& callable = *static_cast<const IJsonSerializationCallback*>(object);
        const Type& exact = Type::Of(callable);
        if (&exact == &declared || !exact.IsKnown()) return Value(declared, object);
        if (isElement && !exact.Find("JsonType"))
            throw JsonException(
                "Attempting to serialize a derived class without a JsonType attribute or JsonOmitValidation "
                "attribute! This will break during deserialization.");
        const std::string_view id = IdOf(exact);
        Object(exact, Type::Whole(callable), id != IdOf(declared) ? id : "");
    }
};

// ---- Reading: the same walk takes a tree, or text at once ----

// A value that does not fit. Each list and object on the way out puts its part before the place.
struct Misfit {
    std::string place, fault;
};

struct Number {
    bool isWhole = false;
    int64_t whole = 0;  // else without its fraction
    double real = 0;
};

class TreeIn {
public:
    explicit TreeIn(const Json& json) : json(json) {}

    bool IsNull() const { return json.IsNull(); }
    bool IsBool() const { return json.IsBool(); }
    bool IsNumber() const { return json.IsNumber(); }
    bool IsText() const { return json.IsText(); }
    bool IsList() const { return json.IsArray(); }
    bool IsObject() const { return json.IsObject(); }

    bool TakeBool() { return json.Bool(); }
    Number TakeNumber() { return {json.IsInt(), json.Int(), json.Number()}; }
    std::string_view TakeText() { return json.Text(); }
    Json TakeTree() { return json; }
    template <class F> void EachItem(F use) {
        for (auto& item : json.Items()) {
            TreeIn in(item);
            use(in);
        }
    }
    template <class F> void EachEntry(F use) {
        for (auto& [name, entry] : json.Entries()) {
            TreeIn in(entry);
            use(std::string_view(name), in);
        }
    }
    void Skip() {}

    // The class that the object names, or the declared one; none for a name that no class below the declared one has.
    const Type* ClassOf(const Type& declared) const {
        const Json* id = json.Find(oldTypeKey);
        if (!id) id = json.Find(typeKey);
        return id ? Polymorphism::Get().Find(id->Text(), declared) : &declared;
    }
    [[noreturn]] void Fail(std::string_view expected) const {
        const std::string line = json.Line() > 1 ? fmt::format(" in line {}", json.Line()) : "";
        throw Misfit{"", fmt::format("expected {}, found {}{}", expected, json.KindName(), line)};
    }

private:
    const Json& json;
};

// Reads forwards only, and each value once. Where it is in doubt it gives up, and the tree decides: so it answers at
// most what the tree would, and never has to explain an error.
class TextIn {
public:
    struct GivesUp {};
    using Kind = simdjson::ondemand::json_type;

    TextIn(simdjson::ondemand::value& value, int depth) : value(value), kind(value.type()), depth(depth) {
        if (depth > 200) throw GivesUp();
    }

    bool IsNull() {
        if (kind != Kind::null) return false;
        if (!value.is_null()) throw GivesUp();
        return true;
    }
    bool IsBool() const { return kind == Kind::boolean; }
    bool IsNumber() const { return kind == Kind::number; }
    bool IsText() const { return kind == Kind::string; }
    bool IsList() const { return kind == Kind::array; }
    bool IsObject() const { return kind == Kind::object; }

    bool TakeBool() { return value.get_bool(); }
    Number TakeNumber() {
        const simdjson::ondemand::number number = value.get_number();
        if (number.is_int64()) return {true, number.get_int64(), static_cast<double>(number.get_int64())};
        if (number.is_uint64()) throw GivesUp();
        const double real = number.get_double();
        return {false, std::abs(real) < 9.2e18 ? static_cast<int64_t>(real) : 0, real};
    }
    std::string_view TakeText() {
        if (!IsText()) throw GivesUp();
        return value.get_string();
    }
    Json TakeTree() {
        if (IsNull()) return {};
        if (IsBool()) return TakeBool();
        if (IsText()) return TakeText();
        if (IsNumber()) {
            const Number number = TakeNumber();
            return number.isWhole ? Json(number.whole) : Json(number.real);
        }
        if (IsList()) {
            Json::Array items;
            EachItem([&](TextIn& item) { items.push_back(item.TakeTree()); });
            return items;
        }
        Json::Object entries;
        EachEntry([&](std::string_view name, TextIn& entry) {
            entries.emplace_back(name, Json());  // the name lasts only until its value is read
            entries.back().second = entry.TakeTree();
        });
        return entries;
    }
    template <class F> void EachItem(F use) {
        for (auto item : value.get_array()) {
            if (item.error()) throw GivesUp();
            TextIn in(item.value_unsafe(), depth + 1);
            use(in);
        }
    }
    template <class F> void EachEntry(F use) {
        if (!object) object = value.get_object();
        for (auto entry : *object) {
            if (entry.error()) throw GivesUp();
            const std::string_view name = entry.value_unsafe().unescaped_key();
            if (isUntyped && (name == typeKey || name == oldTypeKey)) throw GivesUp();  // written with escapes
            TextIn in(entry.value_unsafe().value(), depth + 1);
            use(name, in);
        }
    }
    const Type* ClassOf(const Type& declared) {
        object = value.get_object();
        auto id = object->find_field_unordered(oldTypeKey);
        if (id.error() == simdjson::NO_SUCH_FIELD) id = object->find_field_unordered(typeKey);
        isUntyped = id.error() == simdjson::NO_SUCH_FIELD;
        // As it stands there: the parser has room to take each text once.
        std::string_view token = isUntyped ? "" : id.raw_json_token().value();
        token = token.substr(0, token.find_last_not_of(" \t\r\n") + 1);
        if (!isUntyped && (!token.starts_with('"') || token.contains('\\'))) throw GivesUp();
        if (object->reset().error()) throw GivesUp();
        return isUntyped ? &declared : Polymorphism::Get().Find(token.substr(1, token.size() - 2), declared);
    }
    [[noreturn]] void Fail(std::string_view) const { throw GivesUp(); }

    // What nobody wants must be sound too: a text that was cut short is none.
    void Skip() {
        if (IsList()) return EachItem([](TextIn& item) { item.Skip(); });
        if (IsObject()) return EachEntry([](std::string_view, TextIn& entry) { entry.Skip(); });
        if (IsNumber()) TakeNumber();
        if (IsText()) TakeText();
        if (IsBool()) TakeBool();
        IsNull();
    }

private:
    simdjson::ondemand::value& value;
    std::optional<simdjson::ondemand::object> object;
    Kind kind;
    int depth;
    bool isUntyped = false;
};

engine::Color ColorOf(std::string text) {
    for (std::string_view part : {"0x", "#"})
        for (size_t at; (at = text.find(part)) != text.npos;) text.erase(at, part.size());
    if (text.size() == 6) text += "FF";
    float channels[4];
    for (int i = 0; i < 4; ++i) {
        unsigned byte = 0;
        if (text.size() < 8 || std::from_chars(&text[i * 2], &text[i * 2 + 2], byte, 16).ptr != &text[i * 2 + 2])
            return {0, 0, 0, 0};
        channels[i] = byte / 255.f;
    }
    return {channels[0], channels[1], channels[2], channels[3]};
}

template <class N> std::optional<N> Parsed(std::string_view text) {
    N number{};
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (text.empty() || read.ec != std::errc() || read.ptr != text.data() + text.size()) return std::nullopt;
    return number;
}

template <class In> uint64_t ReadWhole(In& in, const Shape& shape) {
    const bool isLong = shape.size == 8;
    if (isLong && in.IsNull()) return 0;
    if (!isLong && shape.isSigned && in.IsText()) return Parsed<int>(in.TakeText()).value_or(0);
    if (!in.IsNumber()) in.Fail("a whole number");
    const Number number = in.TakeNumber();
    if (isLong && number.isWhole && (shape.isSigned || number.whole >= 0)) return number.whole;
    if (shape.size == 4 && shape.isSigned && number.isWhole && number.whole == static_cast<int32_t>(number.whole))
        return number.whole;
    const double rounded = std::nearbyint(number.real);
    const double beyond = std::ldexp(1, static_cast<int>(shape.size) * 8 - shape.isSigned);
    if (!(rounded >= (shape.isSigned ? -beyond : 0) && rounded < beyond))
        throw Misfit{"", fmt::format("{} does not fit", GeneralNumberText(number.real))};
    return shape.isSigned ? static_cast<int64_t>(rounded) : static_cast<uint64_t>(rounded);
}

template <class In> int64_t ReadEnumeration(const Type& type, In& in) {
    std::string_view name;
    std::optional<int64_t> number;
    if (in.IsNumber()) {
        number = in.TakeNumber().whole;
    } else if (in.IsText()) {
        name = in.TakeText();
        number = Parsed<int64_t>(name);
    } else {
        in.Fail("a name or number");
    }
    if (number) return type.Find("Flags") || !type.NameOf(*number).empty() ? *number : 0;
    if (auto value = type.ValueOf(name)) return *value;
    return type.ValueOf("Unknown").value_or(0);
}

template <class In> engine::DateTime ReadDate(In& in) {
    const auto date = in.IsText() ? engine::DateTime::ParseAny(in.TakeText()) : std::nullopt;
    if (!date) in.Fail("a date");
    return *date;
}

template <class In> std::string ReadText(In& in) {
    if (in.IsText()) return std::string(in.TakeText());
    const Json json = in.TakeTree();
    return json.IsBool() ? (json.Bool() ? "True" : "False") : json.IsNumber() ? JsonSerializer::WriteText(json) : "";
}

template <class In> void ReadValue(const Type& type, void* value, In& in);

template <class In> void ReadObject(const Type& type, void* object, In& in) {
    if (in.IsNull()) return;
    if (!in.IsObject()) in.Fail("an object");
    const Keys& keys = KeysOf(type);
    size_t next = 0;  // what we wrote ourselves comes in order
    in.EachEntry([&](std::string_view name, In& entry) {
        size_t tried = 0;
        while (tried < keys.size() && keys[next].name != name) next = (next + 1) % keys.size(), ++tried;
        if (tried == keys.size()) return entry.Skip();
        const Member& member = *keys[next].member;
        next = (next + 1) % keys.size();
        void* owner = type.Cast(object, *member.owner);
        try {
            if (!member.IsProperty()) {
                ReadValue(*member.type, member.Address(owner), entry);
            } else if (!member.IsReadOnly()) {
                auto temporary = member.type->Create();
                ReadValue(*member.type, temporary.get(), entry);
                member.Write(owner, temporary.get());
            } else {
                entry.Skip();
            }
        } catch (Misfit& misfit) {
            misfit.place = fmt::format(".{}{}", name, misfit.place);
            throw;
        }
    });
    if (auto* callback = CallbackOf(type, object)) callback->PostDeserialize();
}

template <class In> void ReadList(const Shape& shape, void* list, In& in) {
    if (!in.IsList() && !in.IsNull()) in.Fail("a list");
    if (!shape.append) throw Misfit{"", "its elements can't be made without arguments"};
    shape.clear(list);
    if (!in.IsList()) return;
    size_t i = 0;
    in.EachItem([&](In& item) {
        try {
            ReadValue(*shape.element, shape.append(list), item);
            ++i;
        } catch (Misfit& misfit) {
            misfit.place = fmt::format("[{}]{}", i, misfit.place);
            throw;
        }
    });
}

template <class In> void ReadMap(const Shape& shape, void* map, In& in) {
    if (!in.IsObject() && !in.IsNull()) in.Fail("an object");
    shape.clear(map);
    if (!in.IsObject()) return;
    in.EachEntry([&](std::string_view name, In& entry) {
        try {
            if (shape.key->GetKind() == Kind::Text) {
                const std::string key(name);
                ReadValue(*shape.element, shape.insert(map, &key), entry);
            } else {
                auto key = shape.key->Create();
                const auto number = Parsed<int64_t>(name);
                const Json json = number ? Json(*number) : Json(name);
                TreeIn from(json);
                ReadValue(*shape.key, key.get(), from);
                ReadValue(*shape.element, shape.insert(map, key.get()), entry);
            }
        } catch (Misfit& misfit) {
            misfit.place = fmt::format("[{}]{}", name, misfit.place);
            throw;
        }
    });
}

template <class In> void ReadPointer(const Shape& shape, void* pointer, In& in) {
    shape.clear(pointer);
    if (in.IsNull()) return;
    if (!shape.owns) return in.Skip();
    if (!in.IsObject()) in.Fail("an object");
    const Type* made = in.ClassOf(*shape.element);
    if (!made) return in.Skip();
    if (!made->CanCreate()) throw Misfit{"", fmt::format("{} can't be made without arguments", made->FullName())};
    void* object = made->New();
    shape.take(pointer, made->Cast(object, *shape.element));
    ReadObject(*made, object, in);
}

template <class In> void ReadValue(const Type& type, void* value, In& in) {
    switch (type.GetKind()) {
        case Kind::Bool:
            if (!in.IsBool()) in.Fail("true or false");
            *static_cast<bool*>(value) = in.TakeBool();
            break;
        case Kind::Integer: {
            const uint64_t number = ReadWhole(in, type.Operations());
            memcpy(value, &number, type.Size());
            break;
        }
        case Kind::Enumeration: {
            const int64_t number = ReadEnumeration(type, in);
            memcpy(value, &number, type.Size());
            break;
        }
        case Kind::Real: {
            const bool isNone = type.Size() == 8 && in.IsNull();
            if (!isNone && !in.IsNumber()) in.Fail("a number");
            const double number = isNone ? 0 : in.TakeNumber().real;
            if (type.Size() == 4) {
                *static_cast<float*>(value) = static_cast<float>(number);
            } else {
                *static_cast<double*>(value) = number;
            }
            break;
        }
        case Kind::Text:
            *static_cast<std::string*>(value) = ReadText(in);
            break;
        case Kind::List:
            return ReadList(type.Operations(), value, in);
        case Kind::Map:
            return ReadMap(type.Operations(), value, in);
        case Kind::Optional:
            if (in.IsNull()) return type.Operations().clear(value);
            return ReadValue(type.Element(), type.Operations().put(value), in);
        case Kind::Pointer:
            return ReadPointer(type.Operations(), value, in);
        case Kind::Class:
            if (&type == &TypeOf<Json>) {
                *static_cast<Json*>(value) = in.TakeTree();
            } else if (&type == &TypeOf<JsonTreeValue>) {
                static_cast<JsonTreeValue*>(value)->IncomingValue = in.TakeTree();
            } else if (&type == &TypeOf<engine::Color>) {
                if (in.IsNull()) in.Fail("a colour");
                *static_cast<engine::Color*>(value) = ColorOf(std::string(in.TakeText()));
            } else if (&type == &TypeOf<engine::DateTime>) {
                *static_cast<engine::DateTime*>(value) = ReadDate(in);
            } else {
                ReadObject(type, value, in);
            }
            break;
        case Kind::Unknown:
            throw Misfit{"", fmt::format("no decoder for {}", type.FullName())};
    }
}

// For the world outside: "PiggyBankState.gifts[2].cc: expected …".
template <class F> void Guarded(const Type& type, F read) {
    try {
        read();
    } catch (const Misfit& misfit) {
        throw JsonException(fmt::format("{}{}: {}", type.Name(), misfit.place, misfit.fault));
    }
}

}  // namespace

std::string JsonSerializer::EncodeText(const Type& exact, const void* object, bool withTypeKey) {
    Writer<TextOut> writer;
    if (withTypeKey && !IdOf(exact).empty()) {
        writer.Object(exact, object, IdOf(exact));
    } else {
        writer.Value(exact, object);
    }
    return std::move(writer.out.result);
}

Json JsonSerializer::EncodeValue(const Type& exact, const void* object) {
    Writer<TreeOut> writer;
    writer.Value(exact, object);
    return std::move(writer.out.result);
}

void JsonSerializer::DecodeValue(const Type& declared, void* value, const Json& json) {
    Guarded(declared, [&] {
        TreeIn in(json);
        ReadValue(declared, value, in);
    });
}

void JsonSerializer::ApplyObject(const Type& exact, void* object, const Json& json) {
    Guarded(exact, [&] {
        TreeIn in(json);
        ReadObject(exact, object, in);
    });
}

bool JsonSerializer::DecodeText(const Type& declared, void* value, std::string_view text) {
    // Large documents are rare: what they need is not kept.
    thread_local std::optional<simdjson::ondemand::parser> kept;
    std::optional<simdjson::ondemand::parser> parser = std::exchange(kept, std::nullopt);
    if (!parser) parser.emplace();
    try {
        const simdjson::padded_string padded(text);
        simdjson::ondemand::document document = parser->iterate(padded);
        simdjson::ondemand::value root = document.get_value();
        TextIn in(root, 0);
        ReadValue(declared, value, in);
        const bool isWhole = document.current_location().error() == simdjson::OUT_OF_BOUNDS;
        if (text.size() < 1 << 20) kept = std::move(parser);
        return isWhole;
    } catch (const simdjson::simdjson_error&) {
    } catch (const TextIn::GivesUp&) {
    } catch (const Misfit&) {
    }
    return false;
}

// ---- Text ----

std::string GeneralNumberText(double number) {
    if (number == 0) return "0";
    char buffer[40];
    constexpr auto form = std::chars_format::scientific;
    std::string_view written(buffer, std::to_chars(buffer, std::end(buffer), number, form).ptr);  // reads back exactly
    if (written.find('e') > 16u + (number < 0))  // 15 digits and the point
        written = {buffer, std::to_chars(buffer, std::end(buffer), number, form, 14).ptr};
    const size_t e = written.find('e');
    const int exponent = std::atoi(std::string(written.substr(e + 1)).c_str());

    std::string digits;
    for (char c : written.substr(0, e))
        if (isdigit(static_cast<unsigned char>(c))) digits += c;
    digits.erase(digits.find_last_not_of('0') + 1);
    const int count = static_cast<int>(digits.size());
    const std::string sign = number < 0 ? "-" : "";
    if (exponent < -4 || exponent >= 15)
        return fmt::format("{}{}{}{}E{}{:02}", sign, digits[0], count > 1 ? "." : "", digits.substr(1),
                           exponent < 0 ? '-' : '+', std::abs(exponent));
    if (exponent < 0) return sign + "0." + std::string(-exponent - 1, '0') + digits;
    if (count <= exponent + 1) return sign + digits + std::string(exponent + 1 - count, '0');
    return sign + digits.substr(0, exponent + 1) + "." + digits.substr(exponent + 1);
}

std::string JsonSerializer::WriteText(const Json& json) {
    TextOut out;
    out.Put(json);
    return std::move(out.result);
}

std::optional<Json> JsonSerializer::ParseText(std::string_view text) {
    try {
        return Json::Parse(text);
    } catch (const engine::JsonError&) {
        return std::nullopt;
    }
}

}  // namespace foundation
