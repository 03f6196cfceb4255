/*
 * Plays short lessons over an open merge board: a sentence, and a hand that points at pieces or
 * buttons. TeachFirstSteps goes through the fixed steps in order, then round the lessons of need
 * until the view closes. Teach asks whether a lesson is due, lets Point show it and wait, and then
 * notes its id in the saved PlayedSequences. What a goal restricts in the game is given back by
 * Point. The view may go away during a wait, so it is held by Handle and checked with IsOpen
 * before use.
 */
#include "game/features/fair/merge-board/MergeLessons.h"

#include "engine/base/Collections.h"
#include "game/foundation/Localization.h"
#include "game/tutorials/Tutorials.h"
#include "game/views/ViewManager.h"

namespace features::merge_board {

using namespace mergeboard;
using Type = MergeInputResultType;

// A live handle isn't enough: the view may still exist while its game is gone or while it is
// closing.
bool IsOpen(const Handle<MergeGameView>& view) { return view && view->Game() && !view->IsClosing(); }

// Nothing else can be done until he has, so often, and only these pieces can be taken.
static Routine<> UntilHeHas(Handle<MergeGameView> view, Type input, std::vector<Coord> pieces, int times) {
    // The view must be open here. The restrictions below aren't lifted in this routine; the OnExit
    // in Point does that, so a goal has to be run from there.
    MergeGame& game = *view->Game();
    game.RestrictTo(input);
    game.RestrictDragging(std::move(pieces));
    view->RestButtons(true);
    int done = 0;
    On handled{game.HandledInput, [&](auto& result) {
                   const bool isOver = result.Type == Type::NoRoomForSpawn || result.Type == Type::SpawnerCantSpawn;
                   // A spawn that can't happen counts as the full number, or he would be held here
                   // for good. With times 2, one spawn and then NoRoomForSpawn give 1 + 2 = 3,
                   // which ends the wait. Other inputs add 0.
                   done += isOver ? times : result.Type == input;
               }};
    while (IsOpen(view) && done < times) co_await Frame{};
}
std::optional<Pointed> PointAtMerge(MergeGameView& view, const std::string& piece) {
    const auto hint = view.Game()->FindHint(piece);
    if (!hint) return std::nullopt;
    const Coord from = hint->OnePiece->At, to = hint->OtherPiece->At;
    // Nothing is restricted until Point calls the goal, so asking whether the lesson is due
    // changes nothing. The goal keeps a Handle and not the reference, because it runs later.
    return Pointed{PlaceOf(view.board, from), PlaceOf(view.board, to),
                   [=, shown = Handle<MergeGameView>(&view)] { return UntilHeHas(shown, Type::Merge, {from, to}, 1); }};
}
std::optional<Pointed> PointAtSpawner(MergeGameView& view, const std::string& spawner, int times) {
    const PiecePtr found = view.Game()->FindSpawner(spawner);
    if (!found) return std::nullopt;
    return Pointed{PlaceOf(view.board, found->At), {}, [=, shown = Handle<MergeGameView>(&view)] {
                       shown->Game()->Select(found);
                       return UntilHeHas(shown, Type::Spawn, {found->At}, times);  // it stays where the hand points
                   }};
}

static Routine<> UntilHeHasServed(Handle<MergeGameView> view) {
    const auto& objectives = view->Game()->GetObjectives();
    // An empty list lets nothing be dragged, whereas the nullopt in Point lifts the restriction.
    view->Game()->RestrictDragging(std::vector<Coord>{});
    view->RestButtons(true);
    // Just the count is compared, so another order than the one pointed at ends the wait as well.
    const int before = objectives.CompletedCount();
    while (IsOpen(view) && objectives.CompletedCount() == before) co_await Frame{};
}
std::optional<Pointed> PointAtOrder(MergeGameView& view) {
    for (auto& slot : view.objectives)
        if (slot->Objective && view.Game()->GetObjectives().CanBeCompleted(*slot->Objective))
            return Pointed{
                PlaceOf(slot->serve), {}, [shown = Handle<MergeGameView>(&view)] { return UntilHeHasServed(shown); }};
    return std::nullopt;
}

namespace {

// He looks at the board, nobody is being served, and the lesson before has left.
bool IsQuiet(MergeGameView& view) {
    // Dereferences the view's parts, so IsOpen has to be asked first, as the callers here do.
    return view.board->Locks == 0 && !view.board->IsDragging() && !view.lesson->IsActive() &&
           views::UIViewManager::Instance()->GetTopLayerView() == &view;
}

// A reference into the game's own data: an id pushed here is kept with the next save.
std::vector<std::string>& Played(MergeGameView& view) { return view.Game()->BasicData().TutorialsData.PlayedSequences; }

// Gives the first main piece that fits, or null, which At turns into "not due".
PiecePtr FindPiece(const MergeGame& game, const std::function<bool(const Piece&)>& fits) {
    for (auto& piece : game.GetBoard().Pieces())
        if (piece->IsMain() && fits(*piece)) return piece;
    return nullptr;
}

// ---- The lessons that everybody gets ----

std::vector<Lesson> FirstSteps() {
    // PlayedSequences keeps these ids, so a lesson whose id is changed is taught again to those
    // who have had it.
    return {{"merge", L::Get("Drag the seeds together!"), [](auto& view) { return PointAtMerge(view); }},
            {.id = "serve",
             .text = L::Get("That's what he wants. Give it to him!"),
             .due = PointAtOrder,
             .isKnown = [](auto& game) { return game.GetObjectives().CompletedCount() > 0; }},
            {"spawn", L::Get("More comes out of the shed. Tap it!"), [](auto& view) {
                 // He is asked to spawn twice. With an energy of 2 or less the step isn't due and
                 // is left for another visit.
                 return view.Game()->World().CurrentEnergy() < 3 ? std::nullopt : PointAtSpawner(view, "Shed", 2);
             }}};
}

std::optional<Pointed> At(MergeGameView& view, const PiecePtr& piece) {
    if (!piece) return std::nullopt;
    return Pointed{PlaceOf(view.board, piece->At), {}};
}

// Something lies free whose twin is under a web, and nobody waits for it.
std::optional<Pointed> FindTwins(MergeGameView& view) {
    MergeGame& game = *view.Game();
    // Set by the inner search as a side effect. The outer search stops at its first hit, so held
    // is then the twin of hidden. After a miss it may be null, which is why hidden is tested
    // before either is used.
    PiecePtr held;
    const PiecePtr hidden = FindPiece(game, [&](auto& piece) {
        if (!game.GetBoard().Get(piece.At, Layer::Top) || !game.IsAvailableForMerge(piece)) return false;
        if (game.GetObjectives().IsWanted(piece.Id())) return false;
        held = FindPiece(game, [&](auto& twin) { return twin.Id() == piece.Id() && game.CanMove(twin); });
        return held != nullptr;
    });
    if (!hidden) return std::nullopt;
    return Pointed{PlaceOf(view.board, held->At), PlaceOf(view.board, hidden->At)};
}

// The bubble, and once he has tapped that the button which opens it.
std::optional<Pointed> FindGift(MergeGameView& view) {
    const PiecePtr gift = FindPiece(*view.Game(), [&](auto& piece) {
        const auto bubble = view.Game()->BubbleOver(piece);
        return bubble && bubble->Bubble->ShouldWaitUntilBought;
    });
    if (!gift) return std::nullopt;
    const Place bubble = PlaceOf(view.board, gift->At), button = PlaceOf(&view.info->pay->GetObject());
    return Pointed{[=, shown = Handle<MergeGameView>(&view)] {
                       // The answer follows the selection: first the bubble, then the pay button.
                       // Selecting doesn't end the wait in UntilHeActs, so the lesson is still
                       // there for the second tap.
                       const bool isTapped = shown && shown->Game() && shown->Game()->SelectedPiece() == gift;
                       return isTapped ? button() : bubble();
                   },
                   {}};
}

// Each at the moment of need.
std::vector<Lesson> Needs(const std::function<void()>& allowFreebies) {
    // The role at the end fills frees: the lesson returns at later visits until a web has been
    // removed.
    return {{"web", L::Get("Put them together, and the web is gone!"), FindTwins, PieceRole::Web},
            {"bubble", L::Get("A bonus! Tap the bubble, it's yours."), FindGift},
            {"chest", L::Get("A gift is waiting in the chest. Tap it!"),
             [](auto& view) {
                 return At(view, FindPiece(*view.Game(), [&](auto& piece) {
                               return piece.Is(PieceRole::RewardBox) && view.Game()->CanSpawn(piece);
                           }));
             }},
            {"rest", L::Get("It needs a rest. Look what the others have!"),
             [](auto& view) -> std::optional<Pointed> {
                 if (!view.Game()->FindSpawner()) return std::nullopt;  // nor have they, without energy
                 return At(view, FindPiece(*view.Game(), [&](auto& piece) {
                               return piece.Spawner && !piece.Consumer() && view.Game()->IsWaiting(piece);
                           }));
             }},
            {"sheep", L::Get("The sheep is hungry. It thanks you with wool!"),
             [](auto& view) {
                 return At(view, FindPiece(*view.Game(), [&](auto& piece) {
                               return piece.Consumer() && view.Game()->CanMove(piece) &&
                                      !piece.Consumer()->WasMaxLevelReached;
                           }));
             }},
            {"shop", L::Get("The stall has something for you!"), [allowFreebies](auto& view) -> std::optional<Pointed> {
                 if (view.Game()->GetObjectives().CompletedCount() < 5) return std::nullopt;
                 // UntilHeActs asks due again in each frame while the lesson is shown, so
                 // allowFreebies is called over and over and has to bear that.
                 allowFreebies();
                 return Pointed{PlaceOf(view.shopButton), {}};
             }}};
}

// ---- How they are given ----

Routine<> UntilHeActs(Handle<MergeGameView> view, Lesson lesson) {
    // The wait ends with an input that isn't a mere selection, a click on the shop, a closing
    // view, or a lesson that is no longer due.
    bool hasActed = false;
    On acted{view->Game()->HandledInput, [&](auto& result) {
                 hasActed |= result.Type != Type::Select && result.Type != Type::SelectedCoveredPiece;
             }};
    On opened{view->ShopClicked, [&] { hasActed = true; }};
    while (IsOpen(view) && !hasActed && lesson.due(*view)) co_await Frame{};  // who rested may have been paid for
}

Routine<> Point(Handle<MergeGameView> view, Lesson lesson, Pointed pointed) {
    // Set up before the goal restricts anything, so that the board is given back when the routine
    // ends. Without it he could go on with nothing but the input of the last lesson.
    OnExit over{[view] {
        if (!view || !view->Game()) return;
        view->RestButtons(false);
        view->Game()->RestrictTo(std::nullopt);
        view->Game()->RestrictDragging(std::nullopt);
        view->HideLesson();
    }};
    view->ShowLesson(lesson.text, pointed.from, pointed.to);
    co_await (pointed.goal ? pointed.goal() : UntilHeActs(view, lesson));
}

// False: it isn't due, or he has had it.
Routine<bool> Teach(Handle<MergeGameView> view, Lesson lesson) {
    if (Contains(Played(*view), lesson.id)) co_return false;
    // If he knows it already, nothing is shown and the lesson goes straight on to be noted.
    if (!lesson.isKnown(*view->Game())) {
        const auto pointed = lesson.due(*view);
        if (!pointed) co_return false;
        co_await Point(view, lesson, *pointed);
        for (auto& then : lesson.then) {
            while (IsOpen(view) && !IsQuiet(*view)) co_await Frame{};
            // A follow-up with nothing to point at is skipped, and the one after it still gets its
            // turn.
            if (const auto next = IsOpen(view) ? then(*view) : std::nullopt) co_await Point(view, lesson, *next);
        }
    }
    // A lesson with frees isn't noted here; the PieceRemoved handler in TeachFirstSteps does it
    // once such a piece goes.
    if (lesson.frees || !IsOpen(view)) co_return true;  // who has left in the middle is taught again the next time
    Played(*view).push_back(lesson.id);
    view->Game()->SaveImmediately();
    co_return true;
}

}  // namespace

Routine<> TeachFirstSteps(Handle<MergeGameView> view, std::function<void()> allowFreebies,
                          std::function<bool()> hasLanded) {
    if (!tutorials::AreTutorialsAllowed() || !IsOpen(view)) co_return;
    const auto canBegin = [&] { return IsQuiet(*view) && hasLanded(); };
    const auto steps = FirstSteps();
    auto needs = Needs(allowFreebies);
    // The list has to be complete after this: taught keeps pointers to its elements, which a later
    // push_back could make invalid.
    for (auto* more : view->GetObject().FindAllBelow<IBoardLesson>()) needs.push_back(more->Make(allowFreebies));
    // Who does it by himself, at any time until he leaves, knows how. It is saved with the board that he has changed.
    On freed{view->Game()->GetBoard().PieceRemoved, [&](const PiecePtr& piece) {
                 // An empty frees equals no role, so lessons without one are passed over.
                 for (auto& need : needs)
                     if (need.frees == piece->Definition->Role && !Contains(Played(*view), need.id))
                         Played(*view).push_back(need.id);
             }};
    // The answer of Teach is ignored: a step that isn't due is passed over for this visit, and the
    // next one is tried.
    for (auto& step : steps) {
        while (IsOpen(view) && !canBegin()) co_await Frame{};
        if (IsOpen(view)) co_await Teach(view, step);
    }
    std::set<const Lesson*> taught;  // each once in a visit
    while (IsOpen(view)) {
        // Needed when nothing is due: Teach could then return without a pause, and the loop would
        // let no frame go by.
        co_await Wait{1};
        // What wasn't due is asked again in the next round. What was given goes into taught, which
        // keeps the web lesson from coming twice in a visit. The board is checked anew before
        // each, as the lesson before may have changed it.
        for (auto& need : needs)
            if (!taught.contains(&need) && IsOpen(view) && canBegin() && co_await Teach(view, need))
                taught.insert(&need);
    }
}

}  // namespace features::merge_board
