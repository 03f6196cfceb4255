#include "engine/base/Collections.h"
#include "game/features/fair/merge-board/MergeVisit.h"
#include "game/foundation/Localization.h"
#include "game/tutorials/Tutorials.h"
#include "game/views/ViewManager.h"

namespace features::merge_board {

using namespace mergeboard;
using Type = MergeInputResultType;

namespace {

bool IsOpen(const Handle<MergeGameView>& view) { return view && view->Game() && !view->IsClosing(); }

// He looks at the board, nobody is being served, and the lesson before has left.
bool IsQuiet(MergeGameView& view) {
    return view.board->Locks == 0 && !view.board->IsDragging() && !view.lesson->IsActive() &&
           views::UIViewManager::Instance()->GetTopLayerView() == &view;
}
Routine<> UntilQuiet(Handle<MergeGameView> view, std::function<bool()> hasLanded = [] { return true; }) {
    while (IsOpen(view) && !(IsQuiet(*view) && hasLanded())) co_await Frame{};
}

class Lesson {
public:
    Lesson(Handle<MergeGameView> view, std::string id) : view(view), id(std::move(id)) {}
    ~Lesson() {
        if (!view || !view->Game()) return;
        view->RestButtons(false);
        view->Game()->RestrictTo(std::nullopt);
        view->Game()->RestrictDragging(std::nullopt);
        view->HideLesson();
    }
    bool IsDue() const { return IsDue(view, id); }
    static bool IsDue(const Handle<MergeGameView>& view, const std::string& id) {
        return view && view->Game() && !Contains(Played(*view), id);
    }
    void Done() {  // who has left in the middle is taught again the next time
        if (!IsOpen(view)) return;
        Played(*view).push_back(id);
        view->Game()->SaveImmediately();
    }
    static std::vector<std::string>& Played(MergeGameView& view) {
        return view.Game()->BasicData().TutorialsData.PlayedSequences;
    }

private:
    Handle<MergeGameView> view;
    const std::string id;
};

PiecePtr FindPiece(const MergeGame& game, const std::function<bool(const Piece&)>& fits) {
    for (auto& piece : game.GetBoard().Pieces())
        if (piece->IsMain() && fits(*piece)) return piece;
    return nullptr;
}

Routine<> TeachMerging(Handle<MergeGameView> view) {
    co_await UntilQuiet(view);
    Lesson lesson(view, "merge");
    const auto hint = lesson.IsDue() ? view->Game()->FindHint() : std::nullopt;
    if (!hint) co_return;
    const Coord from = hint->OnePiece->At, to = hint->OtherPiece->At;
    view->Game()->RestrictTo(Type::Merge);
    view->Game()->RestrictDragging(std::vector{from, to});
    view->RestButtons(true);
    view->ShowLesson(L::Get("Drag the seeds together!"), PlaceOf(view->board, from), PlaceOf(view->board, to));
    bool isMerged = false;
    On merged{view->Game()->HandledInput, [&](auto& result) { isMerged |= result.Type == Type::Merge; }};
    while (IsOpen(view) && !isMerged) co_await Frame{};
    lesson.Done();
}

Routine<> TeachServing(Handle<MergeGameView> view) {
    co_await UntilQuiet(view);
    Lesson lesson(view, "serve");
    if (!lesson.IsDue()) co_return;
    auto& objectives = view->Game()->GetObjectives();
    if (objectives.CompletedCount() > 0) co_return lesson.Done();  // he was faster
    ObjectiveView* ready = nullptr;
    for (auto& slot : view->objectives)
        if (slot->Objective && objectives.CanBeCompleted(*slot->Objective)) ready = slot.Get();
    if (!ready) co_return;
    view->Game()->RestrictDragging(std::vector<Coord>{});
    view->RestButtons(true);
    view->ShowLesson(L::Get("That's what he wants. Give it to him!"), PlaceOf(ready->serve));
    const int before = objectives.CompletedCount();
    while (IsOpen(view) && objectives.CompletedCount() == before) co_await Frame{};
    lesson.Done();
}

Routine<> TeachSpawning(Handle<MergeGameView> view, std::function<bool()> hasLanded) {
    co_await UntilQuiet(view, hasLanded);
    Lesson lesson(view, "spawn");
    if (!lesson.IsDue()) co_return;
    MergeGame& game = *view->Game();
    const auto shed = FindPiece(
        game, [&](auto& piece) { return piece.Id() == "Shed" && game.CanMove(piece) && game.CanSpawn(piece); });
    if (!shed || game.World().CurrentEnergy() < 3) co_return;
    game.RestrictTo(Type::Spawn);  // it stays where the hand points
    game.RestrictDragging(std::vector{shed->At});
    view->RestButtons(true);
    game.Select(shed);  // or the first tap would do no more than that
    view->ShowLesson(L::Get("More comes out of the shed. Tap it!"), PlaceOf(view->board, shed->At));
    int made = 0;
    On spawned{game.HandledInput, [&](auto& result) {
                   const bool isOver = result.Type == Type::NoRoomForSpawn || result.Type == Type::SpawnerCantSpawn;
                   made += isOver ? 2 : result.Type == Type::Spawn;
               }};
    while (IsOpen(view) && made < 2) co_await Frame{};
    lesson.Done();
}

// ---- At the moment of need ----

struct Pointed {
    Place from, to;  // as for ShowLesson
};
struct Need {
    const char* id;
    std::string text;
    std::function<std::optional<Pointed>(MergeGameView&)> due;
    std::optional<PieceRole> frees{};  // until one of these has gone it comes again at each visit
};

std::optional<Pointed> At(MergeGameView& view, const PiecePtr& piece) {
    if (!piece) return std::nullopt;
    return Pointed{PlaceOf(view.board, piece->At), {}};
}

// Something lies free whose twin is under a web, and nobody waits for it.
std::optional<Pointed> FindTwins(MergeGameView& view) {
    MergeGame& game = *view.Game();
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
                       const bool isTapped = shown && shown->Game() && shown->Game()->SelectedPiece() == gift;
                       return isTapped ? button() : bubble();
                   },
                   {}};
}

std::vector<Need> Needs(std::function<void()> allowFreebies) {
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
                 allowFreebies();
                 return Pointed{PlaceOf(view.shopButton), {}};
             }}};
}

// One after the other, each once, and only while he looks at a quiet board. Whatever he does then: who wants to go on may.
Routine<> TeachWhatIsNeeded(Handle<MergeGameView> view, std::vector<Need> needs, std::function<bool()> hasLanded) {
    std::set<const Need*> taught;
    while (IsOpen(view)) {
        co_await Wait{1};
        if (!IsOpen(view) || !IsQuiet(*view) || !hasLanded()) continue;
        for (auto& need : needs) {
            if (taught.contains(&need) || !Lesson::IsDue(view, need.id)) continue;
            const auto pointed = need.due(*view);
            if (!pointed) continue;
            Lesson lesson(view, need.id);
            view->ShowLesson(need.text, pointed->from, pointed->to);
            bool hasActed = false;
            On acted{view->Game()->HandledInput, [&](auto& result) {
                         hasActed |= result.Type != Type::Select && result.Type != Type::SelectedCoveredPiece;
                     }};
            On opened{view->ShopClicked, [&] { hasActed = true; }};
            while (IsOpen(view) && !hasActed && need.due(*view)) co_await Frame{};  // who rested may have been paid for
            if (!need.frees) lesson.Done();
            taught.insert(&need);
            break;
        }
    }
}

}  // namespace

Routine<> TeachFirstSteps(Handle<mergeboard::MergeGameView> view, std::function<void()> allowFreebies,
                          std::function<bool()> hasLanded) {
    if (!tutorials::AreTutorialsAllowed() || !IsOpen(view)) co_return;
    const auto needs = Needs(allowFreebies);
    // Who does it by himself, at any time until he leaves, knows how. It is saved with the board that he has changed.
    On freed{view->Game()->GetBoard().PieceRemoved, [&](const PiecePtr& piece) {
                 for (auto& need : needs)
                     if (need.frees == piece->Definition->Role && Lesson::IsDue(view, need.id))
                         Lesson::Played(*view).push_back(need.id);
             }};
    co_await TeachMerging(view);
    co_await TeachServing(view);
    co_await TeachSpawning(view, hasLanded);
    co_await TeachWhatIsNeeded(view, needs, hasLanded);
}

}  // namespace features::merge_board
