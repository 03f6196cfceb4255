#include "game/mergeboard/visual/PieceTexts.h"

#include "game/foundation/Localization.h"

namespace mergeboard {

std::string ClockText(float seconds) {
    const int left = static_cast<int>(std::ceil(seconds));
    return left >= 3600 ? fmt::format("{}:{:02}:{:02}", left / 3600, left / 60 % 60, left % 60)
                        : fmt::format("{}:{:02}", left / 60, left % 60);
}

std::string PieceName(const PieceDefinition& piece) { return L::Get(piece.Name); }

static std::string With(const std::string& text, const std::string& name) {
    return fmt::format(fmt::runtime(text), name);
}

// What it gives most often, as much as a line holds: "Nail, Trowel"
static std::string TapToSpawn(const PieceSet& pieces, const PieceDefinition& spawner) {
    auto spawns = spawner.Spawns;
    std::ranges::stable_sort(spawns, std::greater(), &SpawnChance::Chance);
    std::string names;
    for (auto& spawn : spawns | std::views::take(2))
        names += (names.empty() ? "" : ", ") + PieceName(pieces.Get(spawn.Piece));
    return With(L::Get("Tap it: {0}!"), names);
}

// "2 Sprout, 1 Strawberry"
static std::string MissingFood(const PieceSet& pieces, const Piece& consumer) {
    std::string missing;
    for (auto& food : consumer.Definition->Eats) {
        const auto eaten = std::ranges::count(consumer.Consumer()->ConsumedPiecesIds, food.Piece);
        if (eaten >= food.Amount) continue;
        missing +=
            fmt::format("{}{} {}", missing.empty() ? "" : ", ", food.Amount - eaten, PieceName(pieces.Get(food.Piece)));
    }
    return missing;
}

std::string DescribePiece(const PieceSet& pieces, const PieceDefinition& piece) {
    if (!piece.Description.empty()) return L::Get(piece.Description);
    if (!piece.Spawns.empty()) return TapToSpawn(pieces, piece);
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
    const bool isSurprise = piece.Definition->IsFinite && !piece.Definition->Description.empty();
    if (!piece.Spawner || isSurprise) return DescribePiece(game.Pieces(), *piece.Definition);
    if (!game.CanSpawn(piece)) return With(L::Get("Still wants: {0}"), MissingFood(game.Pieces(), piece));
    const int left = piece.Definition->MaxSpawns - piece.Spawner->SpawnCount;
    return fmt::format("{} ({})", TapToSpawn(game.Pieces(), *piece.Definition),
                       With(L::Get("{0} left"), std::to_string(left)));
}

}  // namespace mergeboard
