#pragma once

// What a player may show of himself to others. The game asks before it sends or fetches it, the service before it keeps it.

#include "game/foundation/Names.h"

namespace backend {

// Nobody calls himself, or his team, like those who run the game; nor so that it only looks like that.
bool SeemsToBeTheTeam(std::string_view name);
bool HasNothingToSee(std::string_view name);  // but blanks, and signs that have no look
// The only place from which the phones of others fetch his picture: he could name any, to see who looks at him.
bool IsPictureOfGoogle(std::string_view url);

}  // namespace backend
