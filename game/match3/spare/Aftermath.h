#pragma once

// Whether the pieces left over after a win are being turned into coins.

#include "game/match3/Entity.h"

namespace match3 {

class AftermathSystem : public System {
public:
    void StartAftermath() {
        isActive = true;
        OnAftermathStart.Raise();
    }
    void EndAftermath() {
        OnAftermathEnd.Raise();
        isActive = false;
    }
    bool IsAftermathActive() const { return isActive; }

    engine::Event<> OnAftermathStart, OnAftermathEnd;

private:
    bool isActive = false;
};

}  // namespace match3
