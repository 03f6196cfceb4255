#pragma once

// Where functions come from: for lists that show them in groups.

#include "engine/types/Type.h"

namespace engine::types {

// The folder of a free function, such as game/devtools; empty for a method.
std::string_view ModuleOf(const Function& function);

}  // namespace engine::types
