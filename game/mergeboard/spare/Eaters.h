#pragma once

// Who eats something, for whoever shows it beside a piece.

#include "game/mergeboard/Pieces.h"

namespace mergeboard {

inline std::vector<const PieceDefinition*> WhoEats(const PieceSet& pieces, const std::string& food) {
    std::vector<const PieceDefinition*> found;
    for (auto& [_, chain] : pieces.Chains())
        for (auto* all : {&chain.Chain, &chain.Others})
            for (auto& piece : *all)
                if (piece.CountPieceToConsume(food) > 0) found.push_back(&piece);
    return found;
}

}  // namespace mergeboard
