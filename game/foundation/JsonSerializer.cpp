#include "game/foundation/JsonSerializer.h"

#include "engine/base/DateTime.h"
#include "engine/base/Log.h"
#include "engine/base/Math.h"
#include "engine/types/Tables.h"

namespace foundation {

using engine::Member;
using engine::types::Shape;
using Kind = Type::Kind;

namespace {

constexpr const char* typeKey = "_type_";
constexpr const char* oldTypeKey = "$type";
constexpr const char* dateFormat = "MM/dd/yyyy HH:mm:ss";

[[noreturn]] void Fail(const Json& json, std::string_view expected) {
    throw JsonException(fmt::format("expected {}, found {}", expected, json.KindName()));
}

// ---- What is known about a class, found out once for each thread ----

struct Key {
    std::string name;
    const Member* member;
    const Type* owner;
    bool omitIfNull;
};
using Keys = std::vector<Key>;

bool OmitsByDefault(const Type& type) {
    if (type.GetKind() == Kind::Pointer) return true;
    if (type.GetKind() != Kind::Optional) return false;
    return type.Element().GetKind() != Kind::List && type.Element().GetKind() != Kind::Map;
}

const Keys& KeysOf(const Type& type) {
    thread_local std::unordered_map<const Type*, Keys> known;
    if (auto found = known.find(&type); found != known.end()) return found->second;
    Keys keys;
    for (auto* member : type.Members()) {
        auto* mark = member->Find("Key");
        if (!mark || (member->owner != &type && member->access == engine::Access::Private)) continue;
        const std::string name(mark->Text());
        if (std::ranges::find(keys, name, &Key::name) != keys.end())
            throw DuplicateSerializableNameException(
                fmt::format("Type: {} contains duplicate keys for: {}", type.FullName(), name));
        const auto option = static_cast<NullOmissionOption>(mark->Number(1));
        keys.push_back({name, member, member->owner,
                        option == NullOmissionOption::DefaultBehavior ? OmitsByDefault(*member->type)
                                                                      : option == NullOmissionOption::AlwaysOmitNull});
    }
    return known.emplace(&type, std::move(keys)).first->second;
}

std::string_view IdOf(const Type& type) {
    auto* mark = type.Find("JsonType");
    return mark ? mark->Text() : std::string_view();
}

const Type* TypeById(std::string_view id, const Type& declared) {
    static const std::vector<const Type*> named = Type::Marked("JsonType");
    for (auto* type : named)
        if (IdOf(*type) == id && type->Is(declared)) return type;
    return nullptr;
}

IJsonSerializationCallback* CallbackOf(const Type& type, void* object) {
    return static_cast<IJsonSerializationCallback*>(type.Cast(object, TypeOf<IJsonSerializationCallback>));
}

// ---- Writing ----

Json EncodeObject(const Type& type, const void* object, std::string_view id) {
    if (auto* callback = CallbackOf(type, const_cast<void*>(object))) callback->PreSerialize();
    Json::Object entries;
    if (!id.empty()) entries.emplace_back(typeKey, std::string(id));
    for (auto& key : KeysOf(type)) {
        const void* owner = type.Cast(const_cast<void*>(object), *key.owner);
        key.member->Read(owner, [&](const void* value) {
            Json json = JsonSerializer::EncodeValue(*key.member->type, value);
            if (!json.IsNull() || !key.omitIfNull) entries.emplace_back(key.name, std::move(json));
        });
    }
    return entries;
}

// What a pointer holds: the exact class if the declared one can tell it.
Json EncodePointee(const Type& declared, void* object) {
    const Type* exact = &declared;
    void* whole = object;
    if (declared.facts && declared.facts->id) {  // it has virtual functions
        auto* callable = static_cast<IJsonSerializationCallback*>(object);
        exact = &Type::Of(*callable);
        whole = Type::Whole(*callable);
        if (!exact->facts) exact = &declared, whole = object;
    }
    const bool isDerived = exact != &declared;
    if (isDerived && IdOf(*exact).empty() && !exact->Find("JsonOmitValidatingPolymorphism"))
        throw JsonException(
            "Attempting to serialize a derived class without a JsonType attribute or JsonOmitValidation attribute! "
            "This will break during deserialization.");
    return EncodeObject(*exact, whole, isDerived && IdOf(*exact) != IdOf(declared) ? IdOf(*exact) : "");
}

int64_t WholeNumber(const Shape& shape, const void* value) {
    int64_t number = 0;
    memcpy(&number, value, shape.size);
    const int unused = 64 - static_cast<int>(shape.size) * 8;
    return shape.isSigned ? number << unused >> unused : number;
}

std::string ColorText(const engine::Color& color) {
    std::string text;
    for (float channel : {color.r, color.g, color.b, color.a})
        text += fmt::format("{:02X}", static_cast<int>(std::clamp(std::nearbyint(channel * 255), 0.f, 255.f)));
    return text;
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

// ---- Reading ----

int64_t ReadWhole(const Json& json, const Shape& shape) {
    double number = 0;
    if (json.IsInt()) {
        const int64_t whole = json.Int();
        if (shape.size == 8) return whole;
        number = static_cast<double>(whole);
    } else if (json.IsNumber()) {
        number = std::nearbyint(json.Number());
    } else if (json.IsText() && shape.isSigned) {
        int parsed = 0;
        auto read = std::from_chars(json.Text().data(), json.Text().data() + json.Text().size(), parsed);
        return read.ptr == json.Text().data() + json.Text().size() ? parsed : 0;
    } else {
        Fail(json, "a whole number");
    }
    const double bits = static_cast<double>(shape.size) * 8;
    const double low = shape.isSigned ? -std::pow(2, bits - 1) : 0,
                 high = std::pow(2, shape.isSigned ? bits - 1 : bits);
    if (!(number >= low && number < high)) throw JsonException(fmt::format("{} does not fit", number));
    return static_cast<int64_t>(number);
}

int64_t ReadEnumeration(const Type& type, const Json& json) {
    const bool isFlags = type.Find("Flags");
    auto known = [&](int64_t number) { return isFlags || !type.NameOf(number).empty(); };
    if (json.IsNumber()) return known(json.Int()) ? json.Int() : 0;
    if (!json.IsText()) Fail(json, "an enumerator");
    int number = 0;
    const std::string& text = json.Text();
    if (std::from_chars(text.data(), text.data() + text.size(), number).ptr == text.data() + text.size() &&
        !text.empty())
        return known(number) ? number : 0;
    if (auto value = type.ValueOf(text)) return *value;
    return type.ValueOf("Unknown").value_or(0);
}

engine::DateTime ReadDate(const Json& json) {
    for (const char* format : {dateFormat, "yyyy-MM-ddTHH:mm:ss.fffZ", "yyyy-MM-ddTHH:mm:ssZ", "yyyy-MM-ddTHH:mm:ss",
                               "yyyy-MM-dd HH:mm:ss", "yyyy-MM-dd"})
        if (auto date = engine::DateTime::Parse(json.Text(), format)) return *date;
    Fail(json, "a date");
}

}  // namespace

Json JsonSerializer::EncodeValue(const Type& type, const void* value) {
    if (&type == &TypeOf<Json>) return *static_cast<const Json*>(value);
    if (&type == &TypeOf<engine::Color>) return ColorText(*static_cast<const engine::Color*>(value));
    if (&type == &TypeOf<engine::DateTime>) return static_cast<const engine::DateTime*>(value)->Format(dateFormat);
    if (!type.HasOperations()) {
        if (!type.OwnMembers().empty()) return EncodeObject(type, value, "");
        throw JsonException(fmt::format("No encoder found! ({})", type.FullName()));
    }
    const Shape& shape = type.Operations();
    switch (shape.kind) {
        case Kind::Bool:
            return *static_cast<const bool*>(value);
        case Kind::Integer:
        case Kind::Enumeration:
            return WholeNumber(shape, value);
        case Kind::Real: {
            const double number =
                shape.size == 4 ? *static_cast<const float*>(value) : *static_cast<const double*>(value);
            return std::isfinite(number) ? number : 0.0;
        }
        case Kind::Text:
            return *static_cast<const std::string*>(value);
        case Kind::List: {
            Json::Array items;
            const size_t count = shape.count(value);
            items.reserve(count);
            for (size_t i = 0; i < count; ++i)
                items.push_back(EncodeValue(*shape.element, shape.at(const_cast<void*>(value), i)));
            return items;
        }
        case Kind::Map: {
            struct Context {
                Json::Object entries;
                const Shape& shape;
            } context{{}, shape};
            shape.each(value, &context, [](void* to, const void* key, const void* held) {
                auto& [entries, shape] = *static_cast<Context*>(to);
                const Json name = EncodeValue(*shape.key, key);
                entries.emplace_back(name.IsText() ? name.Text() : name.Write(), EncodeValue(*shape.element, held));
            });
            return std::move(context.entries);
        }
        case Kind::Optional: {
            const void* held = shape.held(value);
            return held ? EncodeValue(*shape.element, held) : Json();
        }
        case Kind::Pointer: {
            void* held = shape.held(value);
            return held ? EncodePointee(*shape.element, held) : Json();
        }
        default:
            return EncodeObject(type, value, "");
    }
}

Json JsonSerializer::EncodeWhole(const Type& exact, const void* object) {
    if (exact.HasOperations() && exact.GetKind() != Kind::Class) return EncodeValue(exact, object);
    return EncodeObject(exact, object, IdOf(exact));
}

void JsonSerializer::DecodeValue(const Type& type, void* value, const Json& json) {
    if (&type == &TypeOf<Json>) {
        *static_cast<Json*>(value) = json;
        return;
    }
    if (&type == &TypeOf<engine::Color>) {
        if (json.IsNull()) Fail(json, "a colour");
        *static_cast<engine::Color*>(value) = ColorOf(json.Text());
        return;
    }
    if (&type == &TypeOf<engine::DateTime>) {
        *static_cast<engine::DateTime*>(value) = ReadDate(json);
        return;
    }
    if (!type.HasOperations()) return ApplyObject(type, value, json);
    const Shape& shape = type.Operations();
    switch (shape.kind) {
        case Kind::Bool:
            if (!json.IsBool()) Fail(json, "true or false");
            *static_cast<bool*>(value) = json.Bool();
            break;
        case Kind::Integer: {
            const int64_t number = json.IsNull() && shape.size == 8 ? 0 : ReadWhole(json, shape);
            memcpy(value, &number, shape.size);
            break;
        }
        case Kind::Enumeration: {
            const int64_t number = ReadEnumeration(type, json);
            memcpy(value, &number, shape.size);
            break;
        }
        case Kind::Real:
            if (!json.IsNumber() && !(json.IsNull() && shape.size == 8)) Fail(json, "a number");
            if (shape.size == 4) {
                *static_cast<float*>(value) = static_cast<float>(json.Number());
            } else {
                *static_cast<double*>(value) = json.Number();
            }
            break;
        case Kind::Text:
            *static_cast<std::string*>(value) = json.IsText()     ? json.Text()
                                                : json.IsBool()   ? (json.Bool() ? "True" : "False")
                                                : json.IsNumber() ? GeneralNumberText(json.Number())
                                                                  : "";
            break;
        case Kind::List:
            if (!json.IsArray() && !json.IsNull()) Fail(json, "a list");
            shape.resize(value, json.Items().size());
            for (size_t i = 0; i < json.Items().size(); ++i)
                DecodeValue(*shape.element, shape.at(value, i), json.Items()[i]);
            break;
        case Kind::Map:
            if (!json.IsObject() && !json.IsNull()) Fail(json, "an object");
            shape.clear(value);
            for (auto& [name, entry] : json.Entries()) {
                auto key = shape.key->Create();
                DecodeValue(*shape.key, key.get(), name);
                DecodeValue(*shape.element, shape.insert(value, key.get()), entry);
            }
            break;
        case Kind::Optional:
            if (json.IsNull()) {
                shape.clear(value);
            } else {
                DecodeValue(*shape.element, shape.put(value), json);
            }
            break;
        case Kind::Pointer: {
            shape.clear(value);
            if (json.IsNull() || !shape.owns) return;
            if (!json.IsObject()) Fail(json, "an object");
            const Type* made = &*shape.element;
            for (const char* key : {oldTypeKey, typeKey})
                if (auto* id = json.Find(key)) {
                    made = TypeById(id->Text(), *shape.element);
                    break;
                }
            if (!made || !made->CanCreate()) return;
            void* object = made->New();
            shape.take(value, made->Cast(object, *shape.element));
            ApplyObject(*made, object, json);
            break;
        }
        default:
            ApplyObject(type, value, json);
    }
}

void JsonSerializer::ApplyObject(const Type& type, void* object, const Json& json) {
    if (json.IsNull()) return;
    if (!json.IsObject()) Fail(json, fmt::format("an object for {}", type.Name()));
    auto& keys = KeysOf(type);
    for (auto& [name, entry] : json.Entries()) {
        auto key = std::ranges::find(keys, name, &Key::name);
        if (key == keys.end()) continue;
        void* owner = type.Cast(object, *key->owner);
        try {
            if (!key->member->IsProperty()) {
                DecodeValue(*key->member->type, key->member->Address(owner), entry);
            } else if (!key->member->IsReadOnly()) {
                auto temporary = key->member->type->Create();
                DecodeValue(*key->member->type, temporary.get(), entry);
                key->member->Write(owner, temporary.get());
            }
        } catch (const DuplicateSerializableNameException&) {
            throw;
        } catch (const JsonException& error) {
            throw JsonException(fmt::format("{}.{}: {}", type.Name(), name, error.what()));
        }
    }
    if (auto* callback = CallbackOf(type, object)) callback->PostDeserialize();
}

std::shared_ptr<void> JsonSerializer::DecodeObject(const Type& declared, const Json& json, const Type** madeType) {
    const Type* made = &declared;
    if (auto* id = json.Find(json.Has(oldTypeKey) ? oldTypeKey : typeKey)) made = TypeById(id->Text(), declared);
    if (!made || json.IsNull()) return nullptr;
    auto object = made->Create();
    if (!object) throw JsonException(fmt::format("{} can't be made without arguments", made->FullName()));
    ApplyObject(*made, object.get(), json);
    if (madeType) *madeType = made;
    return object;
}

// ---- Text ----

std::string GeneralNumberText(double number) {
    if (number == 0) return "0";
    std::string text = fmt::format("{:.14e}", number);
    const size_t e = text.find('e');
    const int exponent = std::atoi(text.c_str() + e + 1);
    if (exponent >= -4 && exponent < 15) {
        text = fmt::format("{:.{}f}", number, 14 - exponent);
        if (text.contains('.')) {
            text.erase(text.find_last_not_of('0') + 1);
            if (text.back() == '.') text.pop_back();
        }
        return text;
    }
    text.resize(e);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return fmt::format("{}E{}{:02}", text, exponent < 0 ? '-' : '+', std::abs(exponent));
}

namespace {
void WriteTo(std::string& to, const Json& json) {
    if (json.IsInt()) {
        to += std::to_string(json.Int());
    } else if (json.IsNumber()) {
        to += GeneralNumberText(json.Number());
    } else if (json.IsArray()) {
        to += '[';
        for (bool first = true; auto& item : json.Items()) {
            if (!std::exchange(first, false)) to += ',';
            WriteTo(to, item);
        }
        to += ']';
    } else if (json.IsObject()) {
        to += '{';
        for (bool first = true; auto& [key, value] : json.Entries()) {
            if (!std::exchange(first, false)) to += ',';
            engine::AppendQuoted(to, key);
            to += ':';
            WriteTo(to, value);
        }
        to += '}';
    } else if (json.IsText()) {
        engine::AppendQuoted(to, json.Text());
    } else {
        to += json.IsNull() ? "null" : json.Bool() ? "true" : "false";
    }
}
}  // namespace

std::string JsonSerializer::WriteText(const Json& json) {
    std::string text;
    WriteTo(text, json);
    return text;
}

std::optional<Json> JsonSerializer::ParseText(std::string_view text) {
    try {
        return Json::Parse(text);
    } catch (const engine::JsonError&) {
        return std::nullopt;
    }
}

}  // namespace foundation
