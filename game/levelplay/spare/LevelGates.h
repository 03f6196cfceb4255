#pragma once

// Gates and rewards among the levels of a database: which number they have, and which number a level has without the gates.

#include "game/levelplay/Levels.h"

namespace levelplay {

int GetGateIndex(const LevelDatabase& database, int entry);  // -1: it is none
const LevelStub* GetGateStubFromIndex(const LevelDatabase& database, int gateIndex);
// Its place among the rewards of its group. Of a level that is none: how many the group has.
int GetRewardAssetIndex(const LevelDatabase& database, int entry);
int NonGateIndexToDotIndex(const LevelDatabase& database, int level);
int DotIndexToNonGateIndex(const LevelDatabase& database, int entry);

// Of groups that are played one at a time, by turns: the level of that place.
LevelProxy GetLevelOfSequence(const LevelDatabase& database, int sequenceIndex, int place);

}  // namespace levelplay
