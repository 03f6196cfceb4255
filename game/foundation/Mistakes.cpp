#include "game/foundation/Mistakes.h"

#include "engine/base/Collections.h"
#include "engine/types/Tables.h"
#include "game/foundation/Schema.h"

namespace foundation {

using engine::Member;
using Kind = Type::Kind;

std::vector<const Member*> KeyedMembers(const Type& record) {
    auto members = record.Members();
    std::erase_if(members, [](auto* member) { return !member->Find("Key"); });
    return members;
}

// Where a record reads itself, or may be of a derived class, its members say little.
static bool DescribesItself(const Type& type, const Json& json) {
    return type.GetKind() == Kind::Class && !KeyedMembers(type).empty() && json.IsObject() && !json.Has("_type_");
}

// Such as an item that doesn't exist.
static bool IsAllowed(const Member& member, const Json& text) {
    static std::map<const Member*, Json> known;
    auto* mark = member.Find("SchemaEnum");
    if (!text.IsText() || text.Text().empty() || (mark && mark->Number(1) != 0)) return true;
    const auto [allowed, isNew] = known.try_emplace(&member);
    if (isNew) allowed->second = AllowedTexts(member);
    return allowed->second.IsNull() || Contains(allowed->second.Items(), text);
}

template <class Range, class Name> static std::string NamesOf(const Range& all, Name name) {
    std::vector<std::string_view> names;
    for (auto& one : all) names.push_back(std::invoke(name, one));
    return fmt::format("{}", fmt::join(names, ", "));
}

static bool IsNumber(const Json& json) {
    return json.IsNumber() || (json.IsText() && json.Text().find_first_not_of("-.0123456789") == std::string::npos);
}

// Why a value can't be of that type; none if it can.
static std::string FaultOf(const Type& type, const Json& json) {
    const Kind kind = type.GetKind();
    if ((kind == Kind::Integer && !IsNumber(json)) || (kind == Kind::Real && !json.IsNumber())) return "is no number";
    if (kind == Kind::Bool && !json.IsBool()) return "is neither true nor false";
    if (kind == Kind::List && !json.IsArray()) return "is no list";
    if (kind == Kind::Class && !json.IsObject() && !KeyedMembers(type).empty()) return "is no object";
    if (kind == Kind::Enumeration && !IsNumber(json) && !type.ValueOf(json.Text()))
        return "is none of " + NamesOf(type.Enumerators(), &engine::Enumerator::name);
    return "";
}

void FindMistakes(const Type& type, const Json& json, const MistakeFound& tell) {
    const Kind kind = type.GetKind();
    if (json.IsNull()) return;
    if (kind == Kind::Optional || kind == Kind::Pointer) return FindMistakes(type.Element(), json, tell);
    if (const std::string fault = FaultOf(type, json); !fault.empty())
        return tell(fmt::format("'{}' {}", json.IsText() ? json.Text() : json.Write(), fault), json);
    if (kind == Kind::List)
        for (auto& item : json.Items()) FindMistakes(type.Element(), item, tell);
    if (kind == Kind::Map && json.IsObject())
        for (auto& [key, value] : json.Entries()) FindMistakes(type.Element(), value, tell);
    if (!DescribesItself(type, json)) return;
    const auto members = KeyedMembers(type);
    const auto keyOf = [](const Member* member) { return member->Find("Key")->Text(); };
    for (auto& [key, value] : json.Entries()) {
        const auto member = std::ranges::find(members, key, keyOf);
        if (member == members.end()) {
            tell(fmt::format("{} has no '{}'; it has {}", type.Name(), key, NamesOf(members, keyOf)), value);
        } else if (!IsAllowed(**member, value)) {
            tell(fmt::format("{}: there is no '{}'", key, value.Text()), value);
        } else {
            FindMistakes(*(*member)->type, value, tell);
        }
    }
}

}  // namespace foundation
