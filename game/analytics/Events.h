#pragma once

// The bases of what Analytics.h tells: all that a header with events of its own needs.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

#define PERSONALDATA MARK("PersonalData")  // of a parameter: it says who the player is
// Of an event that means something else than before: why, who has changed it, and who has asked for that.
#define EVENTCHANGED(reason, developer, stakeholder) MARK("EventChanged", reason, developer, stakeholder)

namespace analytics {

class IAnalytics;

// Of what happens in play. All other events begin with parameters of their own.
struct EVENT() BasicEvent {
    REQUIRED std::optional<int> ConfigVersion;  // The version number of the current game configuration.
    DESCRIPTION("A path of flows, that contains all currently active flows for the user")
    std::optional<std::string> FlowLocation;      // the oldest first
    std::optional<std::string> Context;           // The current context in which the user has started playing the game.
    REQUIRED std::optional<int> UserLives;        // The amount of lives the user has.
    REQUIRED std::optional<int> UserProgression;  // The highest level human number that the user can play.
    DESCRIPTION("Did the player complete all main levels and are now replaying levels.")
    REQUIRED std::optional<bool> IsLoopingMainLevels;
};

// Of what holds at any moment.
struct EVENT() GlobalState {};

}  // namespace analytics
