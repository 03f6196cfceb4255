/*
 * Watches a running board frame by frame until the moment for one lesson has come, and builds the
 * steps which that lesson goes through. Update compares the board with what it noted in `seen`;
 * once HasCome agrees, `hasCome` stays set and the watching ends. Make hands out a Lesson whose
 * steps answer nothing until then. After that they ask PointAt where the finger goes and which
 * routine waits for the player.
 */
#include "game/features/fair/merge-board/spare/BoardLesson.h"

#include "engine/base/Collections.h"
#include "engine/input/Input.h"
#include "game/foundation/Localization.h"
#include "game/ui/Button.h"

namespace features::merge_board {

using namespace mergeboard;

// ---- When it comes ----

void BoardLesson::Update() {
    const auto* view = GetObject().FindAbove<MergeGameView>();
    if (hasCome || !view || !view->Game()) return;
    MergeGame& game = *view->Game();
    Seen now{game.World().CurrentEnergy(), game.GetObjectives().CompletedCount(), game.SelectedPiece()};
    if (AreRequirementsMet(game)) {
        // A choice counts when it differs from the one noted before, and only while the
        // requirements are met. A, B and A again make three; choosing nothing adds none, but A
        // after that counts anew.
        selections += seen && now.selected && now.selected != seen->selected;
        hasCome = HasCome(game, now);
    } else if (view->lesson->IsActive()) {
        return;  // it may be waiting for just that one: what happens meanwhile counts
    }
    // Keeps the lowest energy so far, not the latest, so a slow rise still counts as growth. With
    // a maximum of 50, a lowest of 48 and then 49, 50, 51, EnergyOverflow comes at 51. A board
    // that opens at 60 doesn't set it off by itself: it needs 61, or 58 and then 59.
    if (seen) now.energy = std::min(now.energy, seen->energy);  // since when it has grown
    seen = now;
}

// With no lessons named and no orders asked for, this holds from the first frame.
bool BoardLesson::AreRequirementsMet(MergeGame& game) const {
    const auto& played = game.BasicData().TutorialsData.PlayedSequences;
    return game.GetObjectives().CompletedCount() >= completedObjectivesAmountPreRequirement &&
           std::ranges::all_of(preRequirementSequencesGuids, [&](auto& lesson) { return Contains(played, lesson); });
}

// Works out the answers for all targets and picks one by its number, so the array has to keep the
// order of Target. An order for 1 of one piece and 3 of another gives `two` and `any` but not
// `all`: the first, second and fourth targets match.
static bool Wants(const ObjectiveDefinition& order, BoardLesson::Target target) {
    const auto isSeveral = [](auto& goal) { return goal.Amount > 1; };
    const bool any = std::ranges::any_of(order.Goals, isSeveral), all = std::ranges::all_of(order.Goals, isSeveral);
    const bool two = order.Goals.size() > 1;
    return std::array{two, two && any, two && all, any, all}[static_cast<size_t>(target)];
}

bool BoardLesson::HasCome(MergeGame& game, const Seen& now) const {
    const Board& board = game.GetBoard();
    const auto& orders = game.GetObjectives().Current();
    const auto isMeant = [this](const std::string& piece) { return pieces.empty() || Contains(pieces, piece); };
    const bool isFree = now.selected && !board.IsCovered(now.selected->At);
    switch (trigger) {
        case Trigger::FirstRun:
            // `seen` is empty only until Update first stores it. If the requirements fail in that
            // frame and no lesson is active, this can't come any more.
            return !seen;
        case Trigger::EnergyAmount:
            // In the order of Comparision: with a `value` of 10 and an energy of 9, Less and
            // LessOrEqual hold.
            return std::array{now.energy == value, now.energy<value, now.energy <= value, now.energy> value,
                              now.energy >= value}[static_cast<size_t>(comparision)];
        case Trigger::EnergyOverflow:
            return seen && now.energy > seen->energy && now.energy > game.World().MaxEnergy();
        case Trigger::ObjectiveReady:
            return std::ranges::any_of(orders, [&](auto* one) { return game.GetObjectives().CanBeCompleted(*one); });
        case Trigger::ObjectiveCompleted:
            // Update leaves `seen` as it is while another lesson is active and the requirements
            // are unmet, so an order served in that time still counts afterwards.
            return seen && now.served > seen->served;
        case Trigger::PieceSpawned:
        case Trigger::PieceOnBoard:
            return std::ranges::any_of(board.Pieces(), [&](auto& piece) {
                return isMeant(piece->Id()) && (trigger == Trigger::PieceOnBoard || !board.IsCovered(piece->At));
            });
        case Trigger::RewardBoxPieceAdded:
            return !game.World().RewardedPieces().empty() && isMeant(game.World().RewardedPieces().back());
        case Trigger::MultipleGoalsRequirements:
            return std::ranges::any_of(orders, [this](auto* one) { return Wants(*one, triggerTarget); });
        case Trigger::SelectedAvailablePieceWithSet:
            return isFree && selections >= value && game.Pieces().HasSet(now.selected->Id());
        case Trigger::FirstTimePieceCooldown:
            return isFree && now.selected->Spawner && game.IsWaiting(*now.selected);
        case Trigger::TutorialSequenceFinished:
            return true;
    }
    return false;
}

// ---- What it waits for ----

static Routine<> UntilTapped(Handle<MergeGameView> view, float wait) {
    // A press that begins in this time is not noticed. The one that counts must also be let go
    // before the routine ends.
    co_await Wait{wait};
    while (IsOpen(view) && !engine::Input::MouseWentDown()) co_await Frame{};
    while (IsOpen(view) && engine::Input::MouseHeld()) co_await Frame{};
}
static Routine<> UntilSelected(Handle<MergeGameView> view, std::string piece) {
    // Clears the choice first, so a piece that was already chosen has to be chosen again. Ids are
    // compared, so another piece with the same id will do.
    view->Game()->Select(nullptr);
    view->Game()->RestrictTo(MergeInputResultType::Select);
    const auto isSelected = [&] {
        const PiecePtr& selected = view->Game()->SelectedPiece();
        return selected && selected->Id() == piece;
    };
    while (IsOpen(view) && !isSelected()) co_await Frame{};
}
static Routine<> UntilPressed(Handle<MergeGameView> view, Handle<ui::UIButton> button) {
    bool isPressed = false;
    On pressed{button->Clicked, [&] { isPressed = true; }};
    while (IsOpen(view) && !isPressed) co_await Frame{};
}

std::optional<Pointed> BoardLesson::PointAt(MergeGameView& view, const Step& step) const {
    const Handle<MergeGameView> shown = &view;
    if (step.goal == Goal::Merge) return PointAtMerge(view, step.goalPiece);
    if (step.goal == Goal::ObjectiveCompleted) return PointAtOrder(view);
    if (step.goal == Goal::SpawnerUsed) {
        auto spawner = PointAtSpawner(view, step.goalPiece);
        // Wraps the spawner's own goal, so the piece is forced when the goal starts and not
        // already when the finger is placed.
        if (spawner && !step.forcedSpawnedPiece.empty())
            spawner->goal = [shown, piece = step.forcedSpawnedPiece, use = spawner->goal] {
                shown->Game()->ForceNextSpawn(piece);
                return use();
            };
        return spawner;
    }
    const bool isButton = step.goal == Goal::ButtonClicked;
    const Board& board = view.Game()->GetBoard();
    const auto found = std::ranges::find_if(board.Pieces(), [&](auto& piece) {
        return piece->Id() == step.goalPiece && (isButton || !board.IsCovered(piece->At));
    });
    const PiecePtr piece = found == board.Pieces().end() ? nullptr : *found;
    // A piece that is named but not found leaves nothing to point at; with none named, the finger
    // goes to the component's own object.
    if (!piece && !step.goalPiece.empty()) return std::nullopt;
    const auto choose = [=] {
        if (piece) shown->Game()->Select(piece);
    };
    if (isButton) {
        const Handle<ui::UIButton> button = GetObject().FindAbove<ui::UIButton>();
        // With a piece, an inactive button will do, since the goal chooses the piece before it
        // waits for the press. Without one, nothing here would make the button active.
        if (!button || (!piece && !button->GetObject().IsActiveInHierarchy())) return std::nullopt;
        return Pointed{PlaceOf(&GetObject()), {}, [=] {
                           choose();  // some buttons are about what he has chosen
                           return UntilPressed(shown, button);
                       }};
    }
    return Pointed{piece ? PlaceOf(view.board, piece->At) : PlaceOf(&GetObject()),
                   {},
                   [=, goal = step.goal, wait = minimumWaitInSecondsUntilEnablingInteraction] {
                       // Here he has to choose the piece himself; for the other goals it is chosen
                       // for him and a tap is enough.
                       if (piece && goal == Goal::PieceSelected) return UntilSelected(shown, piece->Id());
                       choose();
                       return UntilTapped(shown, wait);
                   }};
}

Lesson BoardLesson::Make(std::function<void()> allowFreebies) {
    const auto pointAt = [&](Step step) {
        // The lesson outlives this call, so the step and the callback are copied. The component is
        // held by handle: once it is gone, the step answers nothing.
        return [=, self = Handle<BoardLesson>(this)](MergeGameView& view) {
            auto pointed = self && self->hasCome ? self->PointAt(view, step) : std::nullopt;
            const bool isAboutStall = self && step.goal == Goal::ButtonClicked && view.shopButton &&
                                      self->GetObject().IsBelow(*view.shopButton);
            if (pointed && isAboutStall) allowFreebies();
            return pointed;
        };
    };
    Lesson lesson{guid, L::Get(lessonText), pointAt({goal, goalPiece, forcedSpawnedPiece})};
    for (auto& step : goals) lesson.then.push_back(pointAt(step));
    return lesson;
}

}  // namespace features::merge_board
