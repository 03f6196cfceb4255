#pragma once

// The last thing that a game does with its routines: all end, also those of the pool, while what they use is still there.

namespace foundation {

void TerminateAllFibers();

}  // namespace foundation
