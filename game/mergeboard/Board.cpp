/*
 * Holds the pieces twice, by place and layer in cells and by age in pieces, and keeps the two in
 * step. Make fills both, for the constructor without an event and for Create with one; Remove
 * clears both. SwapMainPieces touches only the cells and the pieces' own coordinates. Save turns
 * the state into plain data, from which the constructor can build a board again.
 */
#include "game/mergeboard/Board.h"

#include "game/foundation/Logging.h"

namespace mergeboard {

static constexpr auto category = "MergeBoard";
static constexpr int largest = 20;  // columns or rows that make sense

// A size outside 0 to 20 is clamped, and what then lies beyond the edge is left out.
Board::Board(const PieceSet& pieces, const BoardData& data)
    : set(pieces),
      columns(std::clamp(data.width, 0, largest)),
      rows(std::clamp(data.height, 0, largest)),
      cells(static_cast<size_t>(columns * rows)) {
    // Data that lists no cells means a full rectangle.
    if (data.cells.empty())
        for (Cell& cell : cells) cell.exists = true;
    for (auto& cell : data.cells) {
        const Coord at = cell;
        // Slot doesn't check its range: with 5 columns, x = 5 and y = 0 would give slot 5, which
        // is the cell at 0,1.
        if (at.x < 0 || at.x >= columns || at.y < 0 || at.y >= rows) continue;
        cells[Slot(at)].exists = true;
        if (cell.Traits) Traits[at] = *cell.Traits;
    }
    for (auto& piece : data.pieces) Make(piece.id, {piece.x, piece.y}, piece.states);
}

std::vector<std::shared_ptr<RuntimeState>> Piece::States() const {
    std::vector<std::shared_ptr<RuntimeState>> states;
    if (Spawner) states.push_back(Spawner->CreateCopy());
    if (Bubble) states.push_back(Bubble->CreateCopy());
    for (auto& other : Others) states.push_back(other->CreateCopy());
    return states;
}

std::vector<Coord> Board::Cells() const {
    std::vector<Coord> found;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x)
            if (HasCell({x, y})) found.push_back({x, y});
    return found;
}

PiecePtr Board::CoverOf(Coord at) const {
    for (int layer = Layer::Count - 1; layer > Layer::Main; --layer)
        if (auto cover = Get(at, layer)) return cover;
    return nullptr;
}
bool Board::IsEmpty(Coord at) const {
    auto piece = Get(at);
    return piece && piece->Is(PieceRole::Empty) && !IsCovered(at);
}
int Board::CountUncovered(const std::string& id) const {
    return static_cast<int>(std::ranges::count_if(
        pieces, [&](auto& piece) { return piece->Id() == id && piece->IsMain() && !IsCovered(piece->At); }));
}

// Checks everything before it changes anything, so that a refusal leaves the board as it was.
PiecePtr Board::Make(const std::string& id, Coord at, const std::vector<std::shared_ptr<RuntimeState>>& states) {
    const auto* definition = set.Find(id);
    if (!definition || !HasCell(at)) {
        const char* reason = definition ? "no cell" : "there is no such piece";
        Log::Error(category, "Left out '{}' at [{},{}]: {}", id, at.x, at.y, reason);
        return nullptr;
    }
    const int layer = definition->BoardLayer();
    if (const PiecePtr there = Get(at, layer)) {
        Log::Error(category, "Attaching piece {} at layer {}:[{},{}] already occupied by {}", id, layer, at.x, at.y,
                   there->Id());
        return nullptr;
    }
    auto piece = std::make_shared<Piece>(definition, ++lastNumber, at);
    if (definition->Role == PieceRole::Spawner) piece->Spawner = std::make_shared<SpawnerRuntimeState>();
    if (definition->Role == PieceRole::Consumer) piece->Spawner = std::make_shared<ConsumerRuntimeState>();
    if (definition->Role == PieceRole::Bubble) piece->Bubble = std::make_shared<BubbleRuntimeState>();
    for (auto& state : states) {  // what the piece can't have any more is dropped
        const auto copy = state ? state->CreateCopy() : nullptr;
        const auto spawner = std::dynamic_pointer_cast<SpawnerRuntimeState>(copy);
        const bool isConsumer = std::dynamic_pointer_cast<ConsumerRuntimeState>(copy) != nullptr;
        // A consumer's state passes the cast to a spawner's as well, so the kinds are compared
        // too: a plain spawner's state isn't given to a consumer, nor the other way round.
        if (spawner && piece->Spawner && isConsumer == (piece->Consumer() != nullptr)) piece->Spawner = spawner;
        const auto bubble = std::dynamic_pointer_cast<BubbleRuntimeState>(copy);
        if (bubble && piece->Bubble) piece->Bubble = bubble;
        if (copy && !spawner && !bubble) piece->Others.push_back(copy);
    }
    cells[Slot(at)].layers[layer] = piece;
    pieces.push_back(piece);
    return piece;
}

PiecePtr Board::Create(const std::string& id, Coord at, std::vector<std::shared_ptr<RuntimeState>> states) {
    auto piece = Make(id, at, states);
    if (piece) PieceAdded.Raise(piece);
    return piece;
}

void Board::Remove(const PiecePtr& removed, bool replaceWithEmptyPiece) {
    const PiecePtr piece = removed;  // the reference may be our own list's
    auto& place = cells[Slot(piece->At)].layers[piece->Definition->BoardLayer()];
    // A piece that is no longer in its place, as at a second Remove, ends it here without an
    // event.
    if (place != piece) return;
    place = nullptr;
    std::erase(pieces, piece);
    // Raised when the piece has left both its cell and the list, but before an empty one takes the
    // cell.
    PieceRemoved.Raise(piece);
    if (replaceWithEmptyPiece && piece->IsMain()) Create(PieceDefinition::EmptyPiece, piece->At);
}

// Covers stay where they are, and no event is raised. Both coordinates have to be on the board,
// for Slot isn't checked here.
void Board::SwapMainPieces(Coord a, Coord b) {
    auto &first = cells[Slot(a)].layers[Layer::Main], &second = cells[Slot(b)].layers[Layer::Main];
    std::swap(first, second);
    // Remove finds a piece's place by At, so it has to follow.
    if (first) first->At = a;
    if (second) second->At = b;
}

std::optional<Coord> Board::NearestEmptyCell(Coord from, int radius) const {
    for (;; ++radius) {
        bool anyCell = false;
        for (int x = radius; x >= -radius; --x) {
            for (int y = radius; y >= -radius; --y) {
                // Only the rim of the square counts: 8 places at radius 1, 16 at radius 2.
                if (std::max(std::abs(x), std::abs(y)) < radius) continue;
                const Coord at = from + Coord{x, y};
                if (IsEmpty(at)) return at;
                anyCell |= HasCell(at);
            }
        }
        // The board is finite, so a growing rim has no cell on it at last, and the loop ends.
        if (!anyCell) return std::nullopt;
    }
}

BoardData Board::Save() const {
    BoardData data{columns, rows, {}, {}};
    for (Coord at : Cells()) {
        auto& cell = data.cells.emplace_back(at.x, at.y);
        if (const auto found = Traits.find(at); found != Traits.end()) cell.Traits = found->second;
    }
    for (auto& piece : pieces) {
        // A board built from this data has nothing in the main layer of its free cells, until
        // somebody creates empty pieces there.
        if (piece->Is(PieceRole::Empty)) continue;
        data.pieces.emplace_back(piece->At.x, piece->At.y, piece->Id(), piece->States());
    }
    return data;
}

}  // namespace mergeboard
