#pragma once

// For boards on which a short swipe swaps two neighbours, in place of dragging a piece to its cell:
//
//     if (const auto swipe = swipes.Detect(isHeld, board->InputToCoord())) game.HandleInput(*swipe);    // each frame

#include "game/mergeboard/MergeGame.h"

namespace mergeboard {

class SwipeDetector {
public:
    // As soon as the finger is released, or on another cell than at first. None if that is no neighbour.
    std::optional<MergeInputInfo> Detect(bool isHeld, Coord at) {
        if (isHeld && !std::exchange(wasHeld, isHeld)) start = at;
        wasHeld = isHeld;
        if (!start || (isHeld && at == *start)) return std::nullopt;
        const Coord from = *std::exchange(start, std::nullopt), way = at - from;
        return std::abs(way.x) + std::abs(way.y) > 1 ? std::nullopt : std::optional(MergeInputInfo{from, at});
    }

private:
    bool wasHeld = false;
    std::optional<Coord> start;
};

}  // namespace mergeboard
