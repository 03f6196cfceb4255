#pragma once

// What a team keeps besides its name and emblem, for features that have something to note there. None has yet. Only the
// owner may change it.
//
//     const Json all = co_await PatchSettings(calls, Json::Object{{"cake", 3}}, Json::Object{{"bread", true}});

#include "game/features/teams/team/TeamCalls.h"

namespace features::teams {

// Sets some, and removes those that `unset` names. Gives all that there are then; nothing if it failed.
Routine<Json> PatchSettings(TeamCalls& calls, Json set, Json unset = {});

}  // namespace features::teams
