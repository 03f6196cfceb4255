#pragma once

// What must happen unseen joins here: the screen is black after a fade, and stays so until all have ended.
//
//     On preparing = views::FadedToBlack().Register([this] { return Prepare(); });

#include "game/foundation/HookList.h"

namespace views {

foundation::HookList<>& FadedToBlack();

}  // namespace views
