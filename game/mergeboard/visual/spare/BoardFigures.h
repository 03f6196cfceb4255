#pragma once

// Pieces of the merge board that are figures with bones: each has a table (FigureTable.h) somewhere below its template,
// which hears what happens to the piece. There may be several, such as one more for the sign that it costs energy.
//
//     BoardFigures figures(board.GetObject(), game);            // once the board shows the game
//
//     figure body data=Skeletons/Sheep +FigureTable reactions=[{"to":"Eat","animation":"Chew"},{"to":"Rest","amount":0,"animation":"Hungry","loops":true},{"to":"Rest Rose1+Tea2","animation":"Dance","loops":true}]
//
// Merge, Spawn, NoEnergy, NoRoom, CantSpawn, Select, Covered, Eat, CantEat and Tap play once, and so does Restored, until
// something else is selected; Rest comes after them. Whoever eats has rows by what he has had, or else by how much: beyond the
// last one that stays. Leave plays when the piece has gone already.

#include "game/match3/effects/spare/FigureTable.h"
#include "game/mergeboard/visual/VisualMergeBoard.h"

namespace mergeboard {

class BoardFigures {
public:
    BoardFigures(Object& board, MergeGame& game);

private:
    std::vector<match3::FigureTable*> Find(const PiecePtr& piece) const;
    void Rest(const PiecePtr& piece);
    void Play(const PiecePtr& piece, const std::string& to);
    void PlayLeaving(const PiecePtr& piece);
    Handle<Object> board;
    PiecePtr back;  // the one that was restored, while it is selected
    On handled, added, removed, restored, selected;
};

}  // namespace mergeboard
