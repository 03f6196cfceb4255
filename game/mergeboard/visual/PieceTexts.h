#pragma once

// What the player is told about a piece: made of what it is and of what it does at this moment.

#include "game/mergeboard/MergeGame.h"

namespace mergeboard {

std::string ClockText(float seconds);  // 1:05, 1:00:00
std::string PieceName(const PieceDefinition& piece);
std::string DescribePiece(const MergeGame& game, const Piece& piece);             // on the board
std::string DescribePiece(const PieceSet& pieces, const PieceDefinition& piece);  // anywhere else

}  // namespace mergeboard
