#include "game/mergeboard/visual/PieceTexts.h"

#include "game/foundation/Localization.h"

namespace mergeboard {

std::string PieceName(const PieceDefinition& piece) { return L::Get(piece.Name); }

static std::string With(const std::string& text, const std::string& name) {
    return fmt::format(fmt::runtime(text), name);
}

// What it gives most often.
static const PieceDefinition& TopSpawn(const PieceSet& pieces, const PieceDefinition& spawner) {
    return pieces.Get(std::ranges::max_element(spawner.Spawns, {}, &SpawnChance::Chance)->Piece);
}

std::string DescribePiece(const PieceSet& pieces, const PieceDefinition& piece) {
    if (!piece.Description.empty()) return L::Get(piece.Description);
    if (!piece.Spawns.empty()) return With(L::Get("Tap it: {0}!"), PieceName(TopSpawn(pieces, piece)));
    if (auto* next = pieces.MergeResult(piece.Id)) return With(L::Get("Merge two: {0}!"), PieceName(*next));
    return pieces.IsFinalPiece(piece.Id) ? L::Get("Nothing can be finer!") : "";
}

std::string DescribePiece(const MergeGame& game, const Piece& piece) {
    const Board& board = game.GetBoard();
    if (auto crate = board.Get(piece.At, Layer::Attachments)) return L::Get(crate->Definition->Description);
    if (auto cover = board.CoverOf(piece.At)) return L::Get(cover->Definition->Description);
    if (piece.Is(PieceRole::RewardBox)) {
        auto& waiting = const_cast<MergeGame&>(game).World().RewardedPieces();
        return waiting.empty() ? L::Get(piece.Definition->Description)
                               : With(L::Get("Tap it: {0}!"), PieceName(game.Pieces().Get(waiting.back())));
    }
    if (piece.Spawner && game.IsWaiting(piece)) return L::Get("Needs a little rest.");
    if (piece.Consumer() && game.CanSpawn(piece))
        return With(L::Get("Tap it: {0}!"), PieceName(TopSpawn(game.Pieces(), *piece.Definition)));
    return DescribePiece(game.Pieces(), *piece.Definition);
}

}  // namespace mergeboard
