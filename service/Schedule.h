#pragma once

#include "game/foundation/Names.h"

namespace service {

// "2d", "90m", "1h 30m": seconds. Throws for anything else.
double ReadDuration(std::string_view text);

}  // namespace service
