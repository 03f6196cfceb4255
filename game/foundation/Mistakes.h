#pragma once

// What a record's JSON says in vain: keys that no member has, values of the wrong kind, names that don't exist. The game
// passes over most of them in silence; whoever checks what was authored tells them with their line.
//
//     FindMistakes(TypeOf<LivesConfig>, json, [&](const std::string& what, const Json& at) { Tell(file, at.Line(), what); });

#include "engine/base/Json.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace foundation {

using MistakeFound = std::function<void(const std::string& what, const Json& at)>;
void FindMistakes(const Type& record, const Json& written, const MistakeFound& tell);
// The same for what a newer version may have written, which has further keys.
void FindMisfits(const Type& record, const Json& written, const MistakeFound& tell);
// One of two equal keys counts, and nobody sees the other.
void FindDoubles(const Json& written, const MistakeFound& tell);

std::vector<const engine::Member*> KeyedMembers(const Type& record);

}  // namespace foundation
