/*
 * Turns a merge piece into the words and pictures that the player reads. A piece on the board is
 * told first by what holds or hides it, then by its live state, while a bare definition is told as
 * if it were fresh. Both ways share the helpers for merging and spawning. Nothing is kept between
 * calls and the game is not changed.
 */
#include "game/mergeboard/visual/PieceTexts.h"

#include "game/foundation/Localization.h"

namespace mergeboard {

// The part of a second is cut off, not rounded: 59.9 gives 00:59, and 3661.5 gives 1:01:01.
std::string ClockText(float seconds) {
    const int left = static_cast<int>(seconds);
    return left >= 3600 ? fmt::format("{}:{:02}:{:02}", left / 3600, left / 60 % 60, left % 60)
                        : fmt::format("{:02}:{:02}", left / 60, left % 60);
}

std::string PieceName(const PieceDefinition& piece) { return L::Get(piece.Name); }

// Set off from the words around it.
static std::string Marked(const PieceDefinition& piece) { return "<name>" + PieceName(piece) + "</name>"; }

// Works on a copy, since sorting must not disturb the definition's own order. A negative
// SpawnsToTell tells everything, zero tells nothing, and equal chances keep their order.
static std::vector<PieceToConsume> ToldOfWhatItGives(const PieceDefinition& spawner) {
    auto spawns = spawner.Spawns;
    if (const int most = spawner.SpawnsToTell; most >= 0 && most < std::ssize(spawns)) {
        std::ranges::stable_sort(spawns, std::greater(), &SpawnChance::Chance);
        spawns.resize(static_cast<size_t>(most));
    }
    std::vector<PieceToConsume> told;
    for (auto& spawn : spawns) told.push_back({spawn.Piece});
    return told;
}

// Counts each food's id among the eaten ones: with an Amount of 3 and two eaten, 1 is still
// missing. The piece must have a consumer part.
std::vector<PieceToConsume> MissingFood(const Piece& consumer) {
    std::vector<PieceToConsume> missing;
    for (auto& food : consumer.Definition->Eats) {
        const auto eaten = static_cast<int>(std::ranges::count(consumer.Consumer()->ConsumedPiecesIds, food.Piece));
        if (eaten < food.Amount) missing.push_back({food.Piece, food.Amount - eaten});
    }
    return missing;
}

// How often it still gives something, and what comes then.
static std::string TapsLeft(const PieceDefinition& spawner, int spawned) {
    const char* text = spawner.IsFinite                ? "Items left: {0}, then it's gone"
                       : !spawner.Eats.empty()         ? "Items left: {0}, then it's hungry"
                       : spawner.DowntimeInSeconds > 0 ? "Items left: {0}, then it rests"
                                                       : "Items left: {0}";
    // An update may have taken some away; one more comes in any case.
    return L::Format(text, std::max(spawner.MaxSpawns - spawned, 1));
}

static PieceDescription WhatItGives(const PieceDefinition& spawner, int spawned) {
    if (spawner.IsFinite) return {TapsLeft(spawner, spawned)};  // a surprise
    return {TapsLeft(spawner, spawned), ToldOfWhatItGives(spawner)};
}

static std::string DescribeKind(const PieceSet& pieces, const PieceDefinition& piece) {
    if (auto* next = pieces.MergeResult(piece.Id)) return L::Format("Merge two: {0}!", Marked(*next));
    return pieces.IsFinalPiece(piece.Id) ? L::Get("Nothing could be finer!") : "";
}

// Waiting is asked first, so a resting piece never lists food. Only one that can spawn now tells
// what is left.
static PieceDescription DescribeSpawner(const MergeGame& game, const Piece& piece) {
    if (game.IsWaiting(piece)) return {L::Get("Needs a little rest.")};
    if (!game.CanSpawn(piece)) return {L::Get("Still wants:"), MissingFood(piece)};
    return WhatItGives(*piece.Definition, piece.Spawner->SpawnCount);
}

static PieceDescription WithKind(const PieceSet& pieces, const PieceDefinition& piece, PieceDescription does) {
    const std::string kind = DescribeKind(pieces, piece);
    if (!kind.empty()) does.Text = kind + "\n" + does.Text;  // the pictures belong to the last words
    return does;
}

// A role of Consumer skips the fixed description. With no live piece at hand, nothing counts as
// spawned or eaten, so the whole of Eats is shown.
PieceDescription DescribePiece(const PieceSet& pieces, const PieceDefinition& piece) {
    // Who eats says how he is just now.
    if (piece.Role != PieceRole::Consumer && !piece.Description.empty()) return {L::Get(piece.Description)};
    if (!piece.IsSpawner()) return {DescribeKind(pieces, piece)};
    return WithKind(pieces, piece,
                    piece.Eats.empty() ? WhatItGives(piece, 0) : PieceDescription{L::Get("Still wants:"), piece.Eats});
}

PieceDescription DescribePiece(const MergeGame& game, const Piece& piece) {
    const Board& board = game.GetBoard();
    if (auto crate = board.Get(piece.At, Layer::Attachments)) return {L::Get(crate->Definition->Description)};
    // A bubble that need not be bought falls through, and the piece inside is described.
    if (auto bubble = game.BubbleOver(piece); bubble && bubble->Bubble->ShouldWaitUntilBought)
        return {L::Get("It's a gift for you!")};  // and stays
    if (auto cover = board.CoverOf(piece.At)) return {L::Get(cover->Definition->Description)};
    if (piece.Is(PieceRole::RewardBox)) {
        // The box gives from the end of its list, so back() is the next gift; GiftsInBox must be
        // above zero before it is read.
        auto& waiting = const_cast<MergeGame&>(game).World().RewardedPieces();
        const auto* next = game.GiftsInBox() > 0 ? game.Pieces().Find(waiting.back()) : nullptr;
        if (!next) return {L::Get(piece.Definition->Description)};
        return {L::Format("Tap it: {0}!", Marked(*next)), {{next->Id}}};
    }
    // Live state is told for a spawner that also eats, or one without a description of its own.
    if (!piece.Spawner || (!piece.Consumer() && !piece.Definition->Description.empty()))
        return DescribePiece(game.Pieces(), *piece.Definition);
    return WithKind(game.Pieces(), *piece.Definition, DescribeSpawner(game, piece));
}

}  // namespace mergeboard
