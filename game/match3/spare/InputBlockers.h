#pragma once

// Pieces that keep the player from tapping for a while.

#include "game/match3/Clicks.h"
#include "game/match3/Entity.h"

namespace match3 {

class BoardInputBlocker {
public:
    // The clock gives seconds.
    explicit BoardInputBlocker(std::function<float()> clock) : clock(std::move(clock)), blockedTime(this->clock()) {}

    bool IsInputBlocked() const { return blockedTime > clock(); }
    // A short block never cuts a longer one.
    void BlockInputForDuration(float duration) { blockedTime = std::max(blockedTime, clock() + duration); }

private:
    std::function<float()> clock;
    float blockedTime;
};

class InputBlockerSystem : public SystemOf<InputBlocker> {
public:
    explicit InputBlockerSystem(BoardInputBlocker& board) : board(board) {}

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;

private:
    BoardInputBlocker& board;
};

}  // namespace match3
