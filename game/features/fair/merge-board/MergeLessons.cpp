#include "game/features/fair/merge-board/MergeVisit.h"
#include "game/foundation/Localization.h"

namespace features::merge_board {

using namespace mergeboard;
using Type = MergeInputResultType;

namespace {

class Lesson {
public:
    Lesson(Handle<MergeGameView> view, std::string id) : view(view), id(std::move(id)) {}
    ~Lesson() {
        if (!view || !view->Game()) return;
        view->Game()->RestrictTo(std::nullopt);
        view->Game()->RestrictDragging(std::nullopt);
        view->HideLesson();
    }
    bool IsDue() const {
        if (!view || !view->Game()) return false;
        auto& played = Played();
        return std::ranges::find(played, id) == played.end();
    }
    void Done() {
        if (!view || !view->Game()) return;
        Played().push_back(id);
        view->Game()->SaveImmediately();
    }

private:
    std::vector<std::string>& Played() const { return view->Game()->BasicData().TutorialsData.PlayedSequences; }
    Handle<MergeGameView> view;
    const std::string id;
};

bool IsOpen(const Handle<MergeGameView>& view) { return view && view->Game() && !view->IsClosing(); }

PiecePtr FindPiece(const MergeGame& game, const std::function<bool(const Piece&)>& fits) {
    for (auto& piece : game.GetBoard().Pieces())
        if (piece->IsMain() && fits(*piece)) return piece;
    return nullptr;
}

Routine<> TeachMerging(Handle<MergeGameView> view) {
    Lesson lesson(view, "merge");
    const auto hint = lesson.IsDue() ? view->Game()->FindHint() : std::nullopt;
    if (!hint) co_return;
    const Coord from = hint->OnePiece->At, to = hint->OtherPiece->At;
    view->Game()->RestrictTo(Type::Merge);
    view->Game()->RestrictDragging(std::vector{from, to});
    view->ShowLesson(L::Get("Drag the seeds together!"), view->board->WorldPosition(from),
                     view->board->WorldPosition(to));
    bool isMerged = false;
    On merged{view->Game()->HandledInput, [&](auto& result) { isMerged |= result.Type == Type::Merge; }};
    while (IsOpen(view) && !isMerged) co_await Frame{};
    lesson.Done();
}

Routine<> TeachServing(Handle<MergeGameView> view) {
    Lesson lesson(view, "serve");
    if (!lesson.IsDue()) co_return;
    auto& objectives = view->Game()->GetObjectives();
    ObjectiveView* ready = nullptr;
    for (auto& slot : view->objectives)
        if (slot->Objective && objectives.CanBeCompleted(*slot->Objective)) ready = slot.Get();
    if (!ready) co_return;
    view->Game()->RestrictDragging(std::vector<Coord>{});
    const Vec3 button = ready->serve->transform.Position();
    view->ShowLesson(L::Get("That's what he wants. Give it to him!"), button, button);
    const int before = objectives.CompletedCount();
    while (IsOpen(view) && objectives.CompletedCount() == before) co_await Frame{};
    lesson.Done();
}

Routine<> TeachSpawning(Handle<MergeGameView> view) {
    Lesson lesson(view, "spawn");
    if (!lesson.IsDue()) co_return;
    while (IsOpen(view) && view->board->Locks > 0) co_await Frame{};  // somebody is being served
    if (!IsOpen(view)) co_return;
    MergeGame& game = *view->Game();
    const auto shed =
        FindPiece(game, [&](auto& piece) { return piece.Spawner && game.CanMove(piece) && game.CanSpawn(piece); });
    if (!shed || game.World().CurrentEnergy() < 3) co_return;
    game.RestrictDragging(std::vector{shed->At});
    game.Select(shed);  // or the first tap would do no more than that
    const Vec3 place = view->board->WorldPosition(shed->At);
    view->ShowLesson(L::Get("More comes out of the shed. Tap it!"), place, place);
    int made = 0;
    On spawned{game.HandledInput, [&](auto& result) { made += result.Type == Type::Spawn; }};
    while (IsOpen(view) && made < 2) co_await Frame{};
    lesson.Done();
}

// Once something lies free whose twin is under a web.
Routine<> TeachFreeing(Handle<MergeGameView> view) {
    Lesson lesson(view, "web");
    while (IsOpen(view) && lesson.IsDue() && view->Game()->GetObjectives().CompletedCount() < 5) {
        co_await Wait{0.5f};
        if (!IsOpen(view)) co_return;
        MergeGame& game = *view->Game();
        PiecePtr held;
        const PiecePtr hidden = FindPiece(game, [&](auto& piece) {
            if (!game.GetBoard().Get(piece.At, Layer::Top) || !game.IsAvailableForMerge(piece)) return false;
            held = FindPiece(game, [&](auto& twin) { return twin.Id() == piece.Id() && game.CanMove(twin); });
            return held != nullptr;
        });
        if (!hidden || view->board->Locks > 0 || view->board->IsDragging()) continue;
        view->ShowLesson(L::Get("Merge it out of the web!"), view->board->WorldPosition(held->At),
                         view->board->WorldPosition(hidden->At));
        bool hasActed = false;  // whatever it was: who wants to go on may
        On acted{game.HandledInput, [&](auto& result) { hasActed |= result.Type != Type::Select; }};
        while (IsOpen(view) && !hasActed) co_await Frame{};
        lesson.Done();
    }
}

Routine<> TeachShop(Handle<MergeGameView> view, std::function<void()> allowFreebies) {
    Lesson lesson(view, "shop");
    while (IsOpen(view) && lesson.IsDue() &&
           (view->Game()->GetObjectives().CompletedCount() < 5 || view->board->Locks > 0 || view->board->IsDragging()))
        co_await Frame{};
    if (!IsOpen(view) || !lesson.IsDue()) co_return;
    allowFreebies();
    const Vec3 button = view->shopButton->transform.Position();
    view->ShowLesson(L::Get("The stall has something for you!"), button, button);
    bool isOpened = false;
    On opened{view->ShopClicked, [&] { isOpened = true; }};
    On other{view->Game()->HandledInput, [&] { isOpened = true; }};  // who wants to go on may
    while (IsOpen(view) && !isOpened) co_await Frame{};
    lesson.Done();
}

}  // namespace

Routine<> TeachFirstSteps(Handle<MergeGameView> view, std::function<void()> allowFreebies) {
    co_await TeachMerging(view);
    co_await TeachServing(view);
    co_await TeachSpawning(view);
    co_await TeachFreeing(view);
    co_await TeachShop(view, allowFreebies);
}

}  // namespace features::merge_board
