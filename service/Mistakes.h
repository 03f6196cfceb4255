#pragma once

// What somebody has written by hand for a record, and the game could not read or would pass over in silence: a key that the
// record hasn't got, a value of the wrong form, an item that doesn't exist.
//
//     FindMistakes(TypeOf<LivesConfig>, json, [](const std::string& what, const Json& at) { … });

#include "engine/types/Type.h"
#include "game/foundation/JsonSerializer.h"

namespace service {

using foundation::Json;
using TellMistake = std::function<void(const std::string& what, const Json& at)>;

void FindMistakes(const engine::Type& type, const Json& json, const TellMistake& tell);

}  // namespace service
