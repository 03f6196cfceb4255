#include "game/foundation/JsonSerializer.h"

#include "engine/base/Collections.h"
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
        if (Contains(keys, name, &Key::name))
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
            throw JsonException(fmt::format(
                "Attempting to serialize a derived class without a JsonType attribute or JsonOmitValidation "
                "attribute! This will break during deserialization. ({0}: JSONTYPE(\"id\") reads back as one, "
                "JSONTYPE() "
                "as a {1})",
                exact.FullName(), declared.Name()));
        const std::string_view id = IdOf(exact);
        Object(exact, Type::Whole(callable), id != IdOf(declared) ? id : "");
    }
};

// ---- Reading ----

// A value that does not fit. Each list and object on the way out puts its part before the place.
struct Misfit {
    std::string place, fault;
};

[[noreturn]] void Fail(const Json& json, std::string_view expected) {
    const std::string line = json.Line() > 1 ? fmt::format(" in line {}", json.Line()) : "";
    throw Misfit{"", fmt::format("expected {}, found {}{}", expected, json.KindName(), line)};
}

// The class that the object names, or the declared one; none for a name that no class below the declared one has.
const Type* ClassOf(const Json& json, const Type& declared) {
    const Json* id = json.Find(oldTypeKey);
    if (!id) id = json.Find(typeKey);
    return id ? Polymorphism::Get().Find(id->Text(), declared) : &declared;
}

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

uint64_t ReadWhole(const Json& json, const Shape& shape) {
    const bool isLong = shape.size == 8;
    if (isLong && json.IsNull()) return 0;
    if (!isLong && shape.isSigned && json.IsText()) return Parsed<int>(json.Text()).value_or(0);
    if (!json.IsNumber()) Fail(json, "a whole number");
    const int64_t whole = json.Int();
    if (isLong && json.IsInt() && (shape.isSigned || whole >= 0)) return whole;
    if (shape.size == 4 && shape.isSigned && json.IsInt() && whole == static_cast<int32_t>(whole)) return whole;
    const double rounded = std::nearbyint(json.Number());
    const double beyond = std::ldexp(1, static_cast<int>(shape.size) * 8 - shape.isSigned);
    if (!(rounded >= (shape.isSigned ? -beyond : 0) && rounded < beyond))
        throw Misfit{"", fmt::format("{} does not fit", GeneralNumberText(json.Number()))};
    return shape.isSigned ? static_cast<int64_t>(rounded) : static_cast<uint64_t>(rounded);
}

std::string ReadText(const Json& json) {
    if (json.IsBool()) return json.Bool() ? "True" : "False";
    return json.IsNumber() ? JsonSerializer::WriteText(json) : json.Text();
}

// None for a value that it doesn't have.
std::optional<int64_t> ReadEnumeration(const Type& type, const Json& json) {
    if (json.IsNull()) Fail(json, "a name or number");
    const std::string text = ReadText(json);
    if (const auto number = Parsed<int>(text)) {
        if (type.Find("Flags") || !type.NameOf(*number).empty()) return *number;
        return std::nullopt;
    }
    if (const auto value = type.ValueOf(text)) return *value;
    return type.ValueOf("Unknown");
}

engine::DateTime ReadDate(const Json& json) {
    const auto date = json.IsText() ? engine::DateTime::ParseAny(json.Text()) : std::nullopt;
    if (!date) Fail(json, "a date");
    return *date;
}

void ReadValue(const Type& type, void* value, const Json& json);

void ReadMember(const Member& member, void* owner, const Json& json) {
    if (!member.IsProperty()) return ReadValue(*member.type, member.Address(owner), json);
    if (member.IsReadOnly()) return;
    auto temporary = member.type->Create();
    ReadValue(*member.type, temporary.get(), json);
    member.Write(owner, temporary.get());
}

void ReadObject(const Type& type, void* object, const Json& json) {
    if (json.IsNull()) return;
    if (!json.IsObject()) Fail(json, "an object");
    const Keys& keys = KeysOf(type);
    size_t next = 0;  // what we wrote ourselves comes in order
    for (auto& [name, entry] : json.Entries()) {
        size_t tried = 0;
        while (tried < keys.size() && keys[next].name != name) next = (next + 1) % keys.size(), ++tried;
        if (tried == keys.size()) continue;
        const Member& member = *keys[next].member;
        next = (next + 1) % keys.size();
        try {
            ReadMember(member, type.Cast(object, *member.owner), entry);
        } catch (Misfit& misfit) {
            misfit.place = fmt::format(".{}{}", name, misfit.place);
            throw;
        }
    }
    if (auto* callback = CallbackOf(type, object)) callback->PostDeserialize();
}

void ReadList(const Shape& shape, void* list, const Json& json) {
    if (!json.IsArray() && !json.IsNull()) Fail(json, "a list");
    if (!shape.append) throw Misfit{"", "its elements can't be made without arguments"};
    shape.clear(list);
    for (size_t i = 0; i < json.Items().size(); ++i) {
        try {
            ReadValue(*shape.element, shape.append(list), json.Items()[i]);
        } catch (Misfit& misfit) {
            misfit.place = fmt::format("[{}]{}", i, misfit.place);
            throw;
        }
    }
}

void ReadMap(const Shape& shape, void* map, const Json& json) {
    if (!json.IsObject() && !json.IsNull()) Fail(json, "an object");
    shape.clear(map);
    for (auto& [name, entry] : json.Entries()) {
        try {
            if (shape.key->GetKind() == Kind::Text) {
                ReadValue(*shape.element, shape.insert(map, &name), entry);
            } else {
                auto key = shape.key->Create();
                const auto number = Parsed<int64_t>(name);
                ReadValue(*shape.key, key.get(), number ? Json(*number) : Json(name));
                ReadValue(*shape.element, shape.insert(map, key.get()), entry);
            }
        } catch (Misfit& misfit) {
            misfit.place = fmt::format("[{}]{}", name, misfit.place);
            throw;
        }
    }
}

void ReadPointer(const Shape& shape, void* pointer, const Json& json) {
    shape.clear(pointer);
    if (json.IsNull() || !shape.owns) return;
    if (!json.IsObject()) Fail(json, "an object");
    const Type* made = ClassOf(json, *shape.element);
    if (!made) return;
    if (!made->CanCreate()) throw Misfit{"", fmt::format("{} can't be made without arguments", made->FullName())};
    void* object = made->New();
    shape.take(pointer, made->Cast(object, *shape.element));
    ReadObject(*made, object, json);
}

void ReadValue(const Type& type, void* value, const Json& json) {
    switch (type.GetKind()) {
        case Kind::Bool:
            if (!json.IsBool()) Fail(json, "true or false");
            *static_cast<bool*>(value) = json.Bool();
            break;
        case Kind::Integer: {
            const uint64_t number = ReadWhole(json, type.Operations());
            memcpy(value, &number, type.Size());
            break;
        }
        case Kind::Enumeration: {
            const int64_t number = ReadEnumeration(type, json).value_or(0);
            memcpy(value, &number, type.Size());
            break;
        }
        case Kind::Real:
            if (!json.IsNumber() && !(type.Size() == 8 && json.IsNull())) Fail(json, "a number");
            if (type.Size() == 4) {
                *static_cast<float*>(value) = static_cast<float>(json.Number());
            } else {
                *static_cast<double*>(value) = json.Number();
            }
            break;
        case Kind::Text:
            *static_cast<std::string*>(value) = ReadText(json);
            break;
        case Kind::List:
            return ReadList(type.Operations(), value, json);
        case Kind::Map:
            return ReadMap(type.Operations(), value, json);
        case Kind::Optional:
            if (json.IsNull() ||
                (type.Element().GetKind() == Kind::Enumeration && !ReadEnumeration(type.Element(), json)))
                return type.Operations().clear(value);
            return ReadValue(type.Element(), type.Operations().put(value), json);
        case Kind::Pointer:
            return ReadPointer(type.Operations(), value, json);
        case Kind::Class:
            if (&type == &TypeOf<Json>) {
                *static_cast<Json*>(value) = json;
            } else if (&type == &TypeOf<JsonTreeValue>) {
                static_cast<JsonTreeValue*>(value)->IncomingValue = json;
            } else if (&type == &TypeOf<engine::Color>) {
                if (json.IsNull()) Fail(json, "a colour");
                *static_cast<engine::Color*>(value) = ColorOf(ReadText(json));
            } else if (&type == &TypeOf<engine::DateTime>) {
                *static_cast<engine::DateTime*>(value) = ReadDate(json);
            } else {
                ReadObject(type, value, json);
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
    Guarded(declared, [&] { ReadValue(declared, value, json); });
}

void JsonSerializer::ApplyObject(const Type& exact, void* object, const Json& json) {
    Guarded(exact, [&] { ReadObject(exact, object, json); });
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
