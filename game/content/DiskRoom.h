#pragma once

// Downloads leave a part of the disk to what the player has and will have: without it nothing could be saved.

#include "game/foundation/Names.h"

namespace content {

inline int64_t keptFree = 50 << 20;
bool HasRoomForDownloads();

}  // namespace content
