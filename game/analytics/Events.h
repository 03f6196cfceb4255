#pragma once

// The bases of what Analytics.h tells: all that a header with events of its own needs.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace analytics {

class IAnalytics;

// Of most events.
struct EVENT() BasicEvent {
    std::optional<int> ConfigVersion;
    std::optional<std::string> FlowLocation;  // the flows that are running, the oldest first
    std::optional<std::string> Context;
    std::optional<int> UserLives;
    std::optional<int> UserProgression;  // the highest level that the player can play, counted from 1
    std::optional<bool> IsLoopingMainLevels;
};

// Of what holds at any moment.
struct EVENT() GlobalState {};

}  // namespace analytics
