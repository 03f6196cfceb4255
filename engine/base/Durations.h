#pragma once

// Lengths of time that have a name, in seconds.

namespace engine {

constexpr int oneDay = 86'400;

}  // namespace engine
