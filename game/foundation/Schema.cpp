#include "game/foundation/Schema.h"

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Math.h"
#include "game/foundation/JsonSerializer.h"

namespace foundation {

namespace {

using Kind = Type::Kind;

Json ValueOf(const engine::Argument& argument) {
    switch (argument.kind) {
        case engine::Argument::Kind::Text:
            return argument.text;
        case engine::Argument::Kind::Real:
            return argument.real;
        default:
            return argument.number;
    }
}

// The marks that go into the schema as they stand, and under which name.
struct Plain {
    std::string_view mark;
    const char* key;
    const Type* names = nullptr;  // the enumeration of its argument
    bool isList = false;
};
const Plain plainMarks[] = {
    {"Title", "title"},
    {"Description", "description"},
    {"Minimum", "minimum"},
    {"Maximum", "maximum"},
    {"Format", "format", &TypeOf<schema::Format>},
    {"DevelopmentState", "developmentStates", &TypeOf<schema::DevelopmentState>, true},
    {"Platform", "platforms", &TypeOf<schema::Platform>, true},
    {"GridColumns", "gridColumns"},
    {"ArrayFormat", "arrayFormat", &TypeOf<schema::ArrayFormat>},
    {"HeaderTemplate", "headerTemplate"},
};

void AddPlainMarks(Json& to, std::span<const engine::Mark> marks) {
    for (auto& plain : plainMarks) {
        for (auto& mark : marks) {
            if (mark.name != plain.mark || mark.arguments.empty()) continue;
            Json value = plain.names ? Json(plain.names->NameOf(mark.Number())) : ValueOf(mark.arguments[0]);
            if (plain.isList) {
                to[plain.key].Append(std::move(value));
            } else {
                to[plain.key] = std::move(value);
            }
        }
    }
}

Json::Array ConstantsOf(const Type& type) {
    Json::Array texts;
    for (auto* member : type.Members()) {
        if (!member->IsStatic() || member->type != &TypeOf<std::string>) continue;
        member->Read(nullptr, [&](const void* value) {
            if (auto& text = *static_cast<const std::string*>(value); !text.empty()) texts.emplace_back(text);
        });
    }
    return texts;
}

void AddAllowedTexts(Json& to, const engine::Member& member) {
    if (auto* mark = member.Find("SchemaEnum")) {
        to["enumIdentifier"] = mark->Text();
        to["autocomplete"] = mark->Number(1) != 0;
    }
    if (Json texts = AllowedTexts(member); !texts.IsNull()) to["enum"] = std::move(texts);
}

// Each class is described once, so that records may hold others of their own kind.
struct Writer {
    Json definitions{Json::Object{}};

    Json Reference(const Type& type) {
        if (!definitions.Has(type.FullName())) {
            definitions[type.FullName()] = Json::Object{};
            Json described = Record(type);
            definitions[type.FullName()] = std::move(described);
        }
        return Json::Object{{"$ref", fmt::format("#/$defs/{}", type.FullName())}};
    }

    Json Value(const Type& type) {
        switch (type.GetKind()) {
            case Kind::Bool:
                return Json::Object{{"type", "boolean"}};
            case Kind::Integer:
                return Json::Object{{"type", "integer"}};
            case Kind::Real:
                return Json::Object{{"type", "number"}};
            case Kind::Text:
                return Json::Object{{"type", "string"}};
            case Kind::Enumeration:
                return Enumeration(type);
            case Kind::List:
                return Json::Object{{"type", "array"}, {"items", Value(type.Element())}};
            case Kind::Map:
                return Json::Object{{"type", "object"}, {"additionalProperties", Value(type.Element())}};
            case Kind::Optional:
                return Value(type.Element());
            case Kind::Pointer:
                return Pointee(type.Element());
            case Kind::Class:
                if (&type == &TypeOf<Json> || &type == &TypeOf<JsonTreeValue>) return Json::Object{};
                if (&type == &TypeOf<engine::Color> || &type == &TypeOf<engine::DateTime>)
                    return Json::Object{{"type", "string"}};
                return Reference(type);
            case Kind::Unknown:
                break;
        }
        throw JsonException(fmt::format("{} has no form in JSON", type.FullName()));
    }

private:
    static Json Enumeration(const Type& type) {
        Json result = Json::Object{{"type", "integer"}};
        const char* values = type.Find("Flags") ? "examples" : "enum";  // there other numbers may stand too
        for (auto& [name, value] : type.Enumerators()) {
            result[values].Append(value);
            result["enumNames"].Append(name);
        }
        return result;
    }

    // The declared class, or one derived from it that its type key names.
    Json Pointee(const Type& declared) {
        Json::Array choices;
        if (!declared.IsAbstract()) choices.push_back(Value(declared));
        for (auto* type : Type::Marked("JsonType")) {
            const std::string_view id = type->Find("JsonType")->Text();
            if (id.empty() || type == &declared || !type->Is(declared)) continue;
            Json choice = Reference(*type);
            choice["properties"]["_type_"]["const"] = id;
            choice["required"].Append("_type_");
            choices.push_back(std::move(choice));
        }
        return choices.size() == 1 ? choices[0] : Json(Json::Object{{"anyOf", std::move(choices)}});
    }

    // An event tells a moment as seconds since 1970, a record as text.
    static bool IsMoment(const Type& type) {
        return &type == &TypeOf<engine::DateTime> || (type.GetKind() == Kind::Optional && IsMoment(type.Element()));
    }

    Json Record(const Type& type) {
        Json result = Json::Object{{"type", "object"}}, properties = Json::Object{}, required;
        AddPlainMarks(result, type.AllMarks());
        const bool isEvent = type.Find("Event");           // its parameters have no keys
        const auto* ofBase = type.Find("RequiredOfBase");  // by keys, where its siblings can do without them
        const auto isRequired = [&](auto& member, std::string_view name) {
            return member.Find("Required") || (ofBase && Contains(ofBase->arguments, name, &engine::Argument::text));
        };
        if (type.Find("ValidationRequired")) result["validationRequired"] = false;  // who reads all others checks them
        Json defaults;
        if (type.CanCreate() && !isEvent) defaults = JsonSerializer::EncodeValue(type, type.Create().get());
        for (auto* member : type.Members()) {
            auto* key = member->Find("Key");
            if (!(key || isEvent) || member->Find("IgnoreProperty")) continue;
            const std::string_view name = isEvent ? member->name : key->Text();
            Json property =
                isEvent && IsMoment(*member->type) ? Json(Json::Object{{"type", "number"}}) : Value(*member->type);
            AddPlainMarks(property, member->marks);
            AddAllowedTexts(property, *member);
            if (member->Find("PersonalData")) property["personalData"] = true;
            Json value = std::as_const(defaults)[name];
            if (auto* proposed = member->Find("Proposed"))
                value = value.IsBool() ? Json(proposed->Number() != 0) : ValueOf(proposed->arguments[0]);
            const bool isEmpty = value.IsNull() || (value.IsArray() && value.Items().empty());
            if (!isEmpty && !value.IsObject()) property["default"] = value;
            properties[name] = std::move(property);
            const bool isAlwaysTold = isEvent && member->type->GetKind() != Kind::Optional;
            if (isAlwaysTold || type.Find("RequireAll") || isRequired(*member, name)) required.Append(name);
        }
        result["properties"] = std::move(properties);
        if (!required.IsNull()) result["required"] = std::move(required);
        return result;
    }
};

}  // namespace

Json AllowedTexts(const engine::Member& member) {
    if (auto* mark = member.Find("ConstantEnum")) return ConstantsOf(*mark->arguments[0].type);
    Json texts;
    if (auto* mark = member.Find("StringEnum")) {
        if (mark->arguments.empty()) throw std::invalid_argument("enums");
        for (auto& text : mark->arguments) texts.Append(ValueOf(text));
    }
    if (auto* mark = member.Find("SchemaEnum"))
        for (auto* function : Type::FunctionsMarked("EnumValues")) {
            if (function->Find("EnumValues")->Text() != mark->Text()) continue;
            std::vector<std::string> given;
            if (function->result != &TypeOf<std::vector<std::string>> || !function->parameters.empty())
                throw std::logic_error(fmt::format("{} gives no list of texts", function->name));
            function->call(nullptr, nullptr, &given);
            for (auto& text : given) texts.Append(text);
        }
    return texts;
}

Json SchemaOf(const Type& record) {
    Writer writer;
    Json result = writer.Reference(record);
    result["$defs"] = std::move(writer.definitions);
    return result;
}

// The names by which whoever runs the game knows settings and events go before those of classes.
static const Type* FindDescribed(const std::string& name) {
    for (const char* mark : {"Config", "Event"})
        for (auto* type : Type::Marked(mark))
            if (type->Find(mark)->Text() == name) return type;
    return Type::FindByName(name);
}

std::string PrintSchema(const std::string& name) {
    const Type* type = FindDescribed(name);
    return type && type->GetKind() == Kind::Class ? SchemaOf(*type).WriteIndented()
                                                  : fmt::format("There is no record or event '{}'", name);
}

}  // namespace foundation
