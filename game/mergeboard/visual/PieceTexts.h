#pragma once

// What the player is told about a piece: made of what it is and of what it does at this moment.

#include "game/mergeboard/MergeGame.h"

namespace mergeboard {

std::string ClockText(float seconds);  // 01:05, 1:00:00
std::string PieceName(const PieceDefinition& piece);

struct PieceDescription {
    std::string Text;
    std::vector<PieceToConsume> Pictures;  // all that it gives, or that it still wants
};
std::vector<PieceToConsume> MissingFood(const Piece& consumer);
PieceDescription DescribePiece(const MergeGame& game, const Piece& piece);
PieceDescription DescribePiece(const PieceSet& pieces, const PieceDefinition& piece);  // as it will come onto the board

}  // namespace mergeboard
