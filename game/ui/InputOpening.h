#pragma once

// While this lives, the player can answer although others hold locks (UICamera.h). Those that are still held count again
// afterwards.

namespace ui {

class [[nodiscard]] InputOpening {
public:
    InputOpening();
    InputOpening(const InputOpening&) = delete;
    ~InputOpening();
};

}  // namespace ui
