#include "game/foundation/Mistakes.h"

#include "engine/base/Collections.h"
#include "engine/types/Tables.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Schema.h"

namespace foundation {

using engine::Member;
using Kind = Type::Kind;

std::vector<const Member*> KeyedMembers(const Type& record) {
    auto members = record.Members();
    std::erase_if(members, [](auto* member) { return !member->Find("Key"); });
    return members;
}

namespace {

// Where a record reads itself, or may be of a derived class, its members say little.
bool DescribesItself(const Type& type, const Json& json) {
    return type.GetKind() == Kind::Class && !KeyedMembers(type).empty() && json.IsObject() && !json.Has("_type_");
}

// Such as an item that doesn't exist.
bool IsAllowed(const Member& member, const Json& text) {
    static std::map<const Member*, Json> known;
    auto* mark = member.Find("SchemaEnum");
    if (!text.IsText() || text.Text().empty() || (mark && mark->Number(1) != 0)) return true;
    const auto [allowed, isNew] = known.try_emplace(&member);
    if (isNew) allowed->second = AllowedTexts(member);
    return allowed->second.IsNull() || Contains(allowed->second.Items(), text);
}

template <class Range, class Name> std::string NamesOf(const Range& all, Name name) {
    std::vector<std::string_view> names;
    for (auto& one : all) names.push_back(std::invoke(name, one));
    return fmt::format("{}", fmt::join(names, ", "));
}

bool IsNumber(std::string_view text) { return text.find_first_not_of("-.0123456789") == text.npos; }

// Empty if it can.
std::string WhyUnreadable(const Type& type, const Json& json) {
    try {
        if (const auto value = type.Create()) JsonSerializer::DecodeValue(type, value.get(), json);
        return {};
    } catch (const JsonException& error) {
        return error.what();
    }
}

// A list or an object by itself: what is in it has its own turn.
std::string WhyMisfit(const Type& type, const Json& json) {
    const bool holdsMore = json.IsArray() || json.IsObject();
    if (type.GetKind() == Kind::Text && holdsMore) return fmt::format("expected a text, found {}", json.KindName());
    const Json alone = json.IsArray()    ? Json(Json::Array{})
                       : json.IsObject() ? Json(Json::Object{})
                                         : Json::Parse(json.Write());  // its line is told by the place
    const std::string why = WhyUnreadable(type, alone);
    return why.substr(why.empty() ? 0 : why.find(": ") + 2);  // "int: expected …"
}

struct Search {
    const MistakeFound& tell;
    const bool hasFurtherKeys;
    void LookInto(const Type& type, const Json& json, const std::string& name) const;
};

void Search::LookInto(const Type& type, const Json& json, const std::string& name) const {
    const Kind kind = type.GetKind();
    if (kind == Kind::Optional || kind == Kind::Pointer) {
        if (!json.IsNull()) LookInto(type.Element(), json, name);
        return;
    }
    if ((kind == Kind::Integer || kind == Kind::Real) && json.IsText() && !IsNumber(json.Text()))
        return tell(fmt::format("'{}' is no number", json.Text()), json);  // it would be read as 0
    if (kind == Kind::Enumeration && json.IsText() && !IsNumber(json.Text()) && !type.ValueOf(json.Text()))
        return tell(
            fmt::format("'{}' is none of {}", json.Text(), NamesOf(type.Enumerators(), &engine::Enumerator::name)),
            json);
    if (const std::string why = WhyMisfit(type, json); !why.empty())
        return tell(fmt::format("{}: {}", name, why), json);
    if (kind == Kind::List)
        for (auto& item : json.Items()) LookInto(type.Element(), item, name);
    if (kind == Kind::Map)
        for (auto& [key, value] : json.Entries()) LookInto(type.Element(), value, key);
    if (!DescribesItself(type, json)) return;
    const auto members = KeyedMembers(type);
    const auto keyOf = [](const Member* member) { return member->Find("Key")->Text(); };
    for (auto& [key, value] : json.Entries()) {
        const auto member = std::ranges::find(members, key, keyOf);
        if (member == members.end()) {
            if (!hasFurtherKeys)
                tell(fmt::format("{} has no '{}'; it has {}", type.Name(), key, NamesOf(members, keyOf)), value);
        } else if (!IsAllowed(**member, value)) {
            tell(fmt::format("{}: there is no '{}'", key, value.Text()), value);
        } else {
            LookInto(*(*member)->type, value, key);
        }
    }
}

}  // namespace

void FindDoubles(const Json& json, const MistakeFound& tell) {
    for (auto& item : json.Items()) FindDoubles(item, tell);
    std::set<std::string_view> names;
    for (auto& [name, value] : json.Entries()) {
        if (!names.insert(name).second) tell(fmt::format("'{}' stands here for the second time", name), value);
        FindDoubles(value, tell);
    }
}

static void Find(const Type& type, const Json& json, const MistakeFound& tell, bool hasFurtherKeys) {
    bool isRight = true;
    const MistakeFound note = [&](const std::string& what, const Json& at) {
        isRight = false;
        tell(what, at);
    };
    Search{note, hasFurtherKeys}.LookInto(type, json, std::string(type.Name()));
    if (!isRight) return;
    if (const std::string why = WhyUnreadable(type, json); !why.empty()) tell(why, json);
}

void FindMistakes(const Type& type, const Json& json, const MistakeFound& tell) { Find(type, json, tell, false); }
void FindMisfits(const Type& type, const Json& json, const MistakeFound& tell) { Find(type, json, tell, true); }

}  // namespace foundation
