/*
 * Lets pieces whose visuals contain a FigureTable answer the rules with skeletal animations. The
 * constructor subscribes to the game and its board, and each event becomes a named reaction, which
 * Play hands to the visual's reaction fiber. When a reaction is over, or is cut short, the figure
 * goes back to "Rest". A figure whose piece leaves is taken out of its visual, so that it can
 * finish "Leave" alone. The handlers hold this object and the game by address, so it has to stay
 * in place and the game has to outlive the subscriptions.
 */
#include "game/mergeboard/visual/spare/BoardFigures.h"

#include "game/foundation/FiberHelper.h"

namespace mergeboard {

using match3::FigureTable;
using Type = MergeInputResultType;

// What it has had, in whatever order: "Eat Tea2+Rose1" is "Eat Rose1+Tea2".
static std::string Sorted(const std::string& to) {
    const size_t first = to.find(' ') + 1;
    // Without a blank, find gives npos, and adding one wraps it round to 0: there is no meal to
    // sort.
    if (first == 0) return to;
    std::vector<std::string> eaten;
    std::istringstream pieces(to.substr(first));
    for (std::string piece; std::getline(pieces, piece, '+');) eaten.push_back(piece);
    std::ranges::sort(eaten);
    return to.substr(0, first) + fmt::format("{}", fmt::join(eaten, "+"));
}

// For one that eats, the closest match wins: first a row naming exactly this meal, in whatever
// order, then the same reaction by the number eaten, counting down. After Tea2 and Rose1, "Eat"
// tries "Eat Rose1+Tea2", then 2, 1 and 0.
static bool React(FigureTable& figure, const std::string& to, const Piece& piece) {
    const auto* consumer = piece.Consumer();
    if (!consumer) return figure.React(to);
    const auto& eaten = consumer->ConsumedPiecesIds;
    const std::string meal = Sorted(fmt::format("{} {}", to, fmt::join(eaten, "+")));
    // The row's own spelling goes to the figure, not the sorted one, as the table may list the
    // pieces in another order.
    for (auto& row : figure.reactions)
        if (Sorted(row.to) == meal && figure.React(row.to)) return true;
    for (int amount = static_cast<int>(eaten.size()); amount >= 0; --amount)
        if (figure.React(to, amount)) return true;
    return false;
}

static engine::Tracks& TracksOf(const FigureTable& figure) {
    return figure.GetObject().Get<engine::SkeletalAnimation>()->GetTracks();
}

static Routine<> WaitForEnd(Handle<FigureTable> figure) {
    // Remembers the entry that plays now, so the wait also ends when another takes its place or
    // the figure goes. The figure has to be there when this starts.
    const auto entry = TracksOf(*figure).Current(0);
    while (figure && entry && !entry->IsCompleted() && TracksOf(*figure).Current(0) == entry) co_await Frame{};
}

// Who rests already goes on with it.
static void LetRest(FigureTable& figure, const Piece& piece) {
    const auto before = TracksOf(figure).Current(0);
    if (!React(figure, "Rest", piece) || !before) return;
    const auto now = TracksOf(figure).Current(0);
    // The same animation, looped alike, goes on from its old time; otherwise each call would make
    // the figure jump back to the beginning.
    if (now->animation == before->animation && now->loops == before->loops) now->SetTime(before->Time());
}

static Routine<> ReactAndRest(Handle<FigureTable> figure, std::string to, PiecePtr piece) {
    const bool reacts = React(*figure, to, *piece);
    const auto shown = TracksOf(*figure).Current(0);
    // Runs at the end, on being cut short, and at once if there was no such reaction. If another
    // animation has pushed this one out before its end, that one is left to play.
    OnExit rest{[=] {
        const bool isReplaced = shown && !shown->IsCompleted() && figure && TracksOf(*figure).Current(0) != shown;
        if (figure && !isReplaced) LetRest(*figure, *piece);
    }};
    if (reacts) co_await WaitForEnd(figure);
}

BoardFigures::BoardFigures(Object& board, MergeGame& game)
    : board(&board),
      handled(game.HandledInput,
              [this, &game](const MergeInputResult& result) {
                  // Whoever acts or is tapped is FromPiece, whoever eats is ToPiece, and a merge
                  // shows on what was made.
                  switch (result.Type) {
                      case Type::Merge:
                          return Play(result.Made, "Merge");
                      case Type::Spawn:
                          return Play(result.FromPiece, "Spawn");
                      case Type::NoEnergyForSpawn:
                          return Play(result.FromPiece, "NoEnergy");
                      case Type::NoRoomForSpawn:
                          return Play(result.FromPiece, "NoRoom");
                      case Type::SpawnerCantSpawn:
                          return Play(result.FromPiece, "CantSpawn");
                      case Type::Select:
                          return Play(result.FromPiece, "Select");
                      case Type::SelectedCoveredPiece:
                          // What lies on top answers, not the piece below. A layer with nothing in
                          // it does no harm, as Find returns no figures for null.
                          for (int layer : {Layer::Attachments, Layer::Top})
                              Play(game.GetBoard().Get(result.Info.From, layer), "Covered");
                          return;
                      case Type::Consume:
                          return Play(result.ToPiece, "Eat");
                      case Type::ConsumerCantConsume:
                          return Play(result.ToPiece, "CantEat");
                      case Type::Click:
                          return Play(result.FromPiece, "Tap");
                      default:
                          return;
                  }
              }),
      added(game.GetBoard().PieceAdded, [this](const PiecePtr& piece) { Rest(piece); }),
      removed(game.GetBoard().PieceRemoved,
              [this, &game](const PiecePtr& piece) {
                  // Find looks for the visual below the board, so this works only while it still
                  // hangs there with its piece.
                  PlayLeaving(piece);
                  // Once the last cover has gone, the piece below begins to rest. While IsCovered
                  // still holds, it stays as it is.
                  const bool comesToLight = !piece->IsMain() && !game.GetBoard().IsCovered(piece->At);
                  if (comesToLight) Rest(game.GetBoard().Get(piece->At));
              }),
      restored(game.PieceRestored,
               [this](const PiecePtr& piece) {
                   // Remembered until the selection next changes: then the handler below stops
                   // this reaction, and the figure rests.
                   back = piece;
                   Play(piece, "Restored");
               }),
      selected(game.SelectedPieceChanged, [this] {
          for (auto* figure : Find(std::exchange(back, nullptr)))
              figure->GetObject().FindAbove<VisualMergePiece>()->Stop();
      }) {
    // PieceAdded tells only of what comes later, so those already lying there start here. Covered
    // ones wait for their cover to be removed.
    for (auto& piece : game.GetBoard().Pieces())
        if (!game.GetBoard().IsCovered(piece->At)) Rest(piece);
}

std::vector<FigureTable*> BoardFigures::Find(const PiecePtr& piece) const {
    // One visual belongs to a piece, so the first match is enough. A piece drawn with plain
    // pictures gives an empty list, and the callers then do nothing.
    for (auto* visual : board->FindAllBelow<VisualMergePiece>())
        if (piece && visual->Piece == piece) return visual->GetObject().FindAllBelow<FigureTable>();
    return {};
}

void BoardFigures::Rest(const PiecePtr& piece) {
    for (auto* figure : Find(piece)) LetRest(*figure, *piece);
}

// In place of what the board does with pictures.
void BoardFigures::Play(const PiecePtr& piece, const std::string& to) {
    const auto figures = Find(piece);
    // Without figures the visual's fiber is not touched, and a picture goes on with its bounce.
    if (figures.empty()) return;
    std::vector<Routine<>> reactions;
    for (auto* figure : figures) reactions.push_back(ReactAndRest(figure, to, piece));
    // All figures come from the same visual, so the first one leads to it. They share its one
    // reaction fiber: starting them ends what ran there, and the next reaction ends them together.
    figures[0]->GetObject().FindAbove<VisualMergePiece>()->React(FiberHelper::RunParallel(std::move(reactions)));
}

// The board takes the piece away at once, so the figure stays behind alone.
void BoardFigures::PlayLeaving(const PiecePtr& piece) {
    for (auto* leaving : Find(piece)) {
        // A figure without this reaction stays in its visual and goes with it.
        if (!leaving->React("Leave")) continue;
        // Keeps its place in the world while it changes parents. Below the board it outlasts the
        // visual, but still goes with the board.
        leaving->GetObject().SetParent(&*board, engine::Keep::World);
        foundation::FiberCtrl::Pool.Run(
            [](this auto, Handle<FigureTable> figure) -> Routine<> {
                // The handle is a parameter and so lives in the coroutine itself, after this call
                // has returned. It is tested again because the board may have gone during the
                // wait.
                co_await WaitForEnd(figure);
                if (figure) figure->GetObject().Destroy();
            }(leaving),
            false);
    }
}

}  // namespace mergeboard
