#pragma once

// The player's day, for all that he gets or may do once a day:
//
//     if (day.Today() > state->LastDay) …                       // a later one: he may turn the wheel
//     state->LastDay = day.Today();
//     Countdown(day.SecondsLeft());                             // until the next one
//
// A day begins at midnight where the phone is, by the service's clock, so that nobody gains by setting his own. Whoever flies west,
// or has a second phone there, lives through none twice. From one answer of the service to the next the phone's clock goes on
// alone, and a day that only this has said may be taken back. So who gives something keeps the day of it, and gives nothing
// until a later one.
//
// A pause between two things has nothing to do with days, and counts real seconds, wherever the phone is meanwhile:
//
//     state->LatestFilm = day.Utc();
//     if (day.SecondsSince(state->LatestFilm) >= 1800) …

#include "engine/scene/Application.h"
#include "game/persistence/Saved.h"

namespace engine {
class DateTime;
}
namespace liveops {
class FeatureManager;
struct FeatureManagerPersistableState;
}  // namespace liveops

namespace features {

struct RECORD("day") DayState {
    KEY("d") int Latest = 0;  // that he has seen, by the service's clock
    void MergeFromOther(const DayState& newest, const DayState*) { Latest = std::max(Latest, newest.Latest); }
};

class Day {
public:
    Day(const liveops::FeatureManager& features, persistence::UserSettings& settings)
        : features(features), service(settings), state(settings) {}

    int Today() const;        // days since 1 January 2014, as in game/foundation/Dates.h
    DateTime Now() const;     // the local time within today
    int SecondsLeft() const;  // at least 1

    DateTime Utc() const;
    double SecondsSince(DateTime utc) const;  // what lies ahead was written by a wrong clock, and counts as long ago
    double SecondsSince(DateTime utc, DateTime local) const;  // older records have only the local time

private:
    DateTime LocalTime() const;
    int Known() const;
    const liveops::FeatureManager& features;
    const persistence::Saved<liveops::FeatureManagerPersistableState> service;
    const persistence::Saved<DayState> state;
    int dayOfLeaving = 0;  // in this run
    const On left{engine::Application::FocusChanged, [this](bool isBack) {
                      if (!isBack) dayOfLeaving = Today();
                  }};
};

}  // namespace features
