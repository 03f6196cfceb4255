#pragma once

// What all parts of the teams stand on. Read this first.
//
//   MyTeam.h      the team that the player is in
//   TeamCalls.h   how the service is asked while he waits
//   TeamSystem.h  makes both, and asks which team it is
//   ../window     the button on the map, the window and its tabs; ../chat and others add tabs of their own

#include "game/composition/SystemComposer.h"
#include "game/features/teams/team/MyTeam.h"
#include "game/features/teams/team/TeamAssets.h"
#include "game/features/teams/team/TeamCalls.h"
