#include "game/analytics/Definitions.h"

#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/types/Tables.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Texts.h"

namespace analytics {

namespace {

enum Family { Integers, Reals, Decisions, Moments, Texts, Count };
constexpr std::array<std::pair<const char*, int>, Count> families{
    {{"i_param", 100}, {"f_param", 50}, {"b_param", 50}, {"ts_param", 50}, {"s_param", 100}}};

Family FamilyOf(const Type& type) {
    using Kind = Type::Kind;
    if (&type == &TypeOf<DateTime>) return Moments;
    switch (type.GetKind()) {
        case Kind::Optional:
            return FamilyOf(type.Element());
        case Kind::Integer:
            return Integers;
        case Kind::Real:
            return Reals;
        case Kind::Bool:
            return Decisions;
        case Kind::Text:
            return Texts;
        default:
            throw std::invalid_argument(fmt::format("no event can tell a {}", type.Name()));
    }
}

const std::vector<std::string>& States() {
    static const auto all = [] {
        std::vector<std::string> names;
        for (const Type* state : Type::Marked("Event"))
            if (std::string name(state->Find("Event")->Text()); !name.empty() && state->Is(TypeOf<GlobalState>))
                names.push_back(std::move(name));
        return names;
    }();
    return all;
}

// Who reads the numbers later must find somebody to ask.
void CheckChange(const Type& event) {
    constexpr std::array problems{
        "Reason cannot be null or empty. You need to provide a description of why this event changed",
        "Developer cannot be null or empty. You need to provide the name of the person who made the change",
        "Stakeholder cannot be null or empty. You need to provide the name of the person who requested the change"};
    auto* change = event.Find("EventChanged");
    for (size_t i = 0; change && i < problems.size(); ++i)
        if (Trim(change->Text(i)).empty()) throw std::invalid_argument(problems[i]);
}

}  // namespace

EventDefinition Define(const Type& event) {
    CheckChange(event);
    EventDefinition definition{.eventName = std::string(event.Find("Event")->Text())};
    std::string all = definition.eventName;
    std::array<int, Count> used{};
    auto add = [&](std::vector<EventDefinition::Column>& columns, Family family, std::string_view name) {
        auto [prefix, most] = families[family];
        if (++used[family] > most)
            throw std::invalid_argument(fmt::format("'{}' has more than {} {}", definition.eventName, most, prefix));
        columns.push_back({prefix + std::to_string(used[family]), std::string(name)});
        all += fmt::format(" {}={}", columns.back().encodedName, name);
    };
    for (auto* member : event.Members()) add(definition.parameters, FamilyOf(*member->type), member->name);
    definition.isState = event.Is(TypeOf<GlobalState>);
    definition.isPersonal = event.Find("PersonalData") != nullptr;
    if (!definition.isState)
        for (auto& state : States()) add(definition.states, Integers, state);
    definition.hash = engine::ToHex(engine::Md5(all));
    return definition;
}

const std::map<std::string, EventDefinition, std::less<>>& Definitions() {
    static const auto all = [] {
        std::map<std::string, EventDefinition, std::less<>> definitions;
        for (const Type* event : Type::Marked("Event"))
            if (const std::string name(event->Find("Event")->Text()); !name.empty())
                if (!definitions.emplace(name, Define(*event)).second)
                    throw std::logic_error(fmt::format("Two events are named '{}'", name));
        return definitions;
    }();
    return all;
}

Json EventDefinition::Encode(const Json& given) const {
    Json record = Json::Object{};
    for (auto& [encodedName, parameterName] : parameters)
        if (auto* value = given.Find(parameterName)) record[encodedName] = *value;
    return record;
}

Json EventDefinition::Record(const Json& given, double time) const {
    Json record = Encode(given);
    record["eventName"] = eventName;
    record["eventTimestamp"] = time;
    record["eventSchemaHash"] = hash;
    return record;
}

Json EventDefinition::Decode(const Json& record) const {
    Json given = Json::Object{};
    for (auto& [encodedName, parameterName] : parameters)
        if (auto* value = record.Find(encodedName)) given[parameterName] = *value;
    return given;
}

}  // namespace analytics
