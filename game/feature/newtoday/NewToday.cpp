#include "game/feature/newtoday/NewToday.h"

#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"

namespace features {

const NewThing* NewTodayConfig::Find(const std::string& feature) const {
    const auto found = std::ranges::find(Things, feature, &NewThing::Feature);
    return found == Things.end() ? nullptr : &*found;
}

// ---- What he knows ----

std::string NewTodayState::WhyNot(const NewThing& thing, int today, int level) const {
    if (Knows(thing)) return {};
    if (today - FirstDay + 1 < thing.Day) return fmt::format("it comes on the player's day {}", thing.Day);
    if (level < thing.Level) return fmt::format("it waits for level {}", thing.Level);
    if (!thing.IsQuiet && LatestNew == today) return "something else is new today";
    return {};
}

void NewTodayState::Meet(const NewThing& thing, int today) {
    if (Knows(thing)) return;
    if (!thing.IsQuiet) LatestNew = today;
    if (!thing.ByDate) Met.push_back(thing.Feature);
}

void NewTodayState::MergeFromOther(const NewTodayState& newest, const NewTodayState*) {
    if (newest.FirstDay && (!FirstDay || newest.FirstDay < FirstDay)) FirstDay = newest.FirstDay;
    LatestNew = std::max(LatestNew, newest.LatestNew);
    persistence::MergeLists(Met, newest.Met);
}

// ---- What he may meet ----

NewToday::NewToday(liveops::FeatureManager& features, ConfigurationService& configuration,
                   persistence::UserSettings& settings, const Day& day, const levelplay::MainLevelsManager& levels,
                   const liveops::Placements& placements)
    : features(features),
      config(configuration.GetConfiguration<NewTodayConfig>()),
      state(settings),
      day(day),
      levels(levels),
      placements(placements),
      begun(features.OnFeatureActivated, [this](auto& running) { Meet(running.Feature().Type); }) {
    features.holdsBack = [this](const std::string& type) { return WhyNot(type); };
}

void NewToday::NoteFirstDay() {
    constexpr int longAgo = 365;  // whoever has played before these days were counted is new to nothing
    const int today = day.Today();
    if (!state->FirstDay) state->FirstDay = levels.CurrentLevel() > 0 ? today - longAgo : today;
    state->FirstDay = std::min(state->FirstDay, today);  // his phone's clock was ahead
    state.Save();
}

std::string NewToday::WhyNot(const std::string& feature) const {
    auto* thing = config->Find(feature);
    if (!thing || state->Knows(*thing)) return {};
    const std::string why = WhyNotYet(*thing);
    if (!why.empty() || thing->IsQuiet || thing->ByDate) return why;
    if (SomethingComesByDate()) return "today belongs to what comes by date";
    const std::string first = ReadyBefore(*thing);
    return first.empty() ? "" : first + " comes first";
}

std::string NewToday::WhyNotYet(const NewThing& thing) const {
    return state->WhyNot(thing, day.Today(), levels.GetFarthestUnlockedHumanNumber());
}

std::string NewToday::ReadyBefore(const NewThing& thing) const {
    if (!placements.only.empty()) return {};  // none of them will come up
    for (auto& [name, isReady] : announced) {
        const auto* other = config->Find(name);
        const bool isNew = other && other->Day < thing.Day && !state->Knows(*other) && WhyNotYet(*other).empty();
        if (isNew && isReady()) return name;
    }
    return {};
}

bool NewToday::HasDayCome(const std::string& feature) const {
    const auto* thing = config->Find(feature);
    return !thing || PlayersDay() >= thing->Day;
}

bool NewToday::SomethingComesByDate() const {
    return std::ranges::any_of(config->Things, [this](auto& thing) {
        auto* handler = thing.ByDate ? features.FindHandler(thing.Feature) : nullptr;
        return handler && features.CanActivateFeature(*handler);
    });
}

bool NewToday::Begins(const std::string& feature) {
    if (!WhyNot(feature).empty()) return false;
    Meet(feature);
    return true;
}

void NewToday::Meet(const std::string& feature) {
    const NewThing other{.Feature = feature, .ByDate = true};
    auto* thing = config->Find(feature);
    if (thing && state->Knows(*thing)) return;
    state->Meet(thing ? *thing : other, day.Today());
    state.Save();
}

}  // namespace features
