#pragma once

// Cells in five layers and the pieces in them. Every cell has a piece in its main layer, a free one the empty piece; what
// lies above covers it. The board knows no rules: MergeGame.h has them.

#include "engine/base/Event.h"
#include "game/mergeboard/LevelData.h"

namespace mergeboard {

using engine::Event;
using engine::On;

struct Piece {
    const PieceDefinition* Definition;
    int Number;  // of this board, never used again
    Coord At;
    std::shared_ptr<SpawnerRuntimeState> Spawner;  // also of a consumer
    std::shared_ptr<BubbleRuntimeState> Bubble;
    std::vector<std::shared_ptr<RuntimeState>> Others;  // of whoever builds on the board; kept and saved

    template <class T> T* FindState() const {
        for (auto& state : Others)
            if (auto* found = dynamic_cast<T*>(state.get())) return found;
        return nullptr;
    }
    std::vector<std::shared_ptr<RuntimeState>> States() const;  // copies of all
    const std::string& Id() const { return Definition->Id; }
    bool Is(PieceRole role) const { return Definition->Role == role; }
    bool IsMain() const { return !Definition->IsCover(); }
    ConsumerRuntimeState* Consumer() const { return dynamic_cast<ConsumerRuntimeState*>(Spawner.get()); }
};
using PiecePtr = std::shared_ptr<Piece>;  // a removed piece stays readable for whoever still shows it

class Board {
public:
    Board(const PieceSet& pieces, const BoardData& data);
    Board(const Board&) = delete;

    Event<const PiecePtr&> PieceAdded;
    Event<const PiecePtr&> PieceRemoved;  // it has left its cell, and still knows where it was

    int Columns() const { return columns; }
    int Rows() const { return rows; }
    bool HasCell(Coord at) const {
        return at.x >= 0 && at.x < columns && at.y >= 0 && at.y < rows && cells[Slot(at)].exists;
    }
    const PieceSet& Set() const { return set; }
    std::vector<Coord> Cells() const;  // row by row from below

    PiecePtr Get(Coord at, int layer = Layer::Main) const {
        return HasCell(at) ? cells[Slot(at)].layers[layer] : nullptr;
    }
    PiecePtr CoverOf(Coord at) const;  // the highest one
    bool IsCovered(Coord at) const { return CoverOf(at) != nullptr; }
    bool IsEmpty(Coord at) const;                                   // free for a new piece
    const std::vector<PiecePtr>& Pieces() const { return pieces; }  // in the order of their creation
    int CountUncovered(const std::string& id) const;

    // None, with a word in the log, if there is no such piece or its place is taken.
    PiecePtr Create(const std::string& id, Coord at, std::vector<std::shared_ptr<RuntimeState>> states = {});
    void Remove(const PiecePtr& piece, bool replaceWithEmptyPiece = true);  // of a cover nothing is left
    void SwapMainPieces(Coord a, Coord b);
    // In growing squares round it, each from its upper right; none where a whole square lies beyond the board.
    std::optional<Coord> NearestEmptyCell(Coord from, int radius = 1) const;

    BoardData Save() const;                                           // shares no piece with the board
    std::map<Coord, std::vector<std::shared_ptr<CellTrait>>> Traits;  // kept and saved

private:
    struct Cell {
        bool exists = false;
        std::array<PiecePtr, Layer::Count> layers;
    };
    size_t Slot(Coord at) const { return static_cast<size_t>(at.y * columns + at.x); }
    PiecePtr Make(const std::string& id, Coord at, const std::vector<std::shared_ptr<RuntimeState>>& states);

    const PieceSet& set;
    int columns, rows;
    std::vector<Cell> cells;
    std::vector<PiecePtr> pieces;
    int lastNumber = 0;
};

}  // namespace mergeboard
