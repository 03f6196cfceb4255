#include "game/levelplay/Tutorial.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/BoosterPlay.h"
#include "game/match3/Clicks.h"
#include "game/match3/Collectables.h"
#include "game/ui/UICamera.h"

namespace levelplay {

void TutorialStepView::Initialize(const TutorialStep& step) {
    message->SetText(L::Get(step.message));
    message->SetTypingProgress(0);
    bubble->SetActive(!step.message.empty());
    bubble->transform.SetLocalPosition({0, (step.customMessagePosition - 0.5f) * messageRange, -10});
    finger->SetActive(false);
    downArrow->SetActive(false);
    using enum TutorialDismissType;
    dismissArea->SetActive(step.dismissType != TapCluster && step.dismissType != TapPowerPiece &&
                           step.dismissType != UseBooster);
}

void TutorialStepView::PointAt(const Vec3& place, const Object& shownWith) {
    const Vec3 here = ui::UICamera::MovePosition(place, shownWith, GetObject());
    finger->transform.SetPosition({here.x, here.y, finger->transform.Position().z});
    finger->SetActive(true);
}

void TutorialStepView::CreateDownArrow(const Vec3& place, const Object& shownWith) {
    Object& arrow = engine::Template::CopyTree(*downArrow, &GetObject(), {});
    const Vec3 here = ui::UICamera::MovePosition(place, shownWith, GetObject());
    arrow.transform.SetPosition({here.x, here.y, arrow.transform.Position().z});
    arrow.SetActive(true);
}

void TutorialStepView::Dismiss() {
    if (message->typingProgress < 1) {
        message->SetTypingProgress(1);
    } else if (!IsClosing()) {
        Close();
    }
}

void TutorialStepView::Update() {
    // The finger taps.
    finger->transform.SetLocalScale(1 + 0.08f * static_cast<float>(std::sin(engine::Clock::Time() * 7)));
}

static bool areExplained = true;
void EnableGameboardTutorials(bool enable) { areExplained = enable; }
bool AreGameboardTutorialsEnabled() { return areExplained; }

Handle<TutorialAsset> TutorialFlow::Find(const LevelProxy& level) {
    if (level.Database() != "Main" || !areExplained) return nullptr;
    return engine::Resources::Load<TutorialAsset>(fmt::format("Tutorials/{:03}", level.HumanNumber()));
}

Routine<> TutorialFlow::Run(Handle<TutorialAsset> tutorial) {
    // Between the steps no tap is taken, and whatever ends the tutorial gives them all back.
    auto& clicks = board.Simulation().System<match3::ClickSystem>();
    OnExit restore([&clicks] { clicks.Predicate = nullptr; });
    views::MaskOverlay dark;
    dark.Tint = {0.1f, 0.05f, 0.1f, 1};
    dark.SetAlpha(0.72f);
    if (auto* game = board.GetObject().FindAbove<views::UIView>()) dark.SetDepthAboveView(*game);
    for (auto& step : tutorial->steps) {
        clicks.Predicate = [](match3::Entity&) { return false; };
        while (!board.IsAtRest()) co_await Frame{};
        co_await DoStep(step, dark);
        co_await Wait{step.delayAfterDismiss};
    }
}

std::function<bool(match3::Entity&)> TutorialFlow::AllowedPieces(const TutorialStep& step) const {
    using enum TutorialDismissType;
    if (step.dismissType == TapPowerPiece)
        return [](match3::Entity& piece) { return piece.HasComponent<match3::Power>(); };
    if (step.dismissType != TapCluster) return [](match3::Entity&) { return false; };
    // The finger shows one piece of a cluster; a tap on another one that is lit does the same.
    std::vector<match3::Point> cells(step.activeCells.begin(), step.activeCells.end());
    if (step.fingerLocation) {
        const int group = GroupAt(*step.fingerLocation);
        std::erase_if(cells, [&](match3::Point cell) { return group == 0 || GroupAt(cell) != group; });
        cells.push_back(*step.fingerLocation);
    }
    return [cells](match3::Entity& piece) {
        return std::ranges::find(cells, piece.GetComponent<match3::BoardPosition>()->Position()) != cells.end();
    };
}

int TutorialFlow::GroupAt(match3::Point location) const {
    auto* cell = board.Simulation().FindCellFromPosition(location);
    auto* matchable = cell ? cell->FindComponentInCell<match3::Matchable>() : nullptr;
    return matchable ? matchable->MatchGroup() : 0;
}

Routine<> TutorialFlow::DoStep(TutorialStep step, views::MaskOverlay& dark) {
    auto& view = Create<TutorialStepView>("LevelPlaying/TutorialStepView");
    view.Initialize(step);
    auto state = views.ShowView(view);
    views::ScopedView closed(&view);
    co_await Frame{};  // its camera is there now

    const float cell = match3::cellSize * board.GetObject().transform.Scale().x;
    std::vector<std::pair<Vec3, float>> places;
    for (match3::Point point : step.activeCells)
        places.emplace_back(board.WorldPositionFromLocation(point), cell * 1.5f);
    std::optional<Vec3> pointed;
    if (step.fingerLocation) pointed = board.WorldPositionFromLocation(*step.fingerLocation);
    using enum TutorialDismissType;
    if (step.dismissType == HighlightGoals)
        for (auto& goal : board.System<match3::CollectGoalAnimator>()->GetCollectGoalCenters())
            places.emplace_back(goal->transform.Position(), 140.0f);
    if (step.dismissType == HighlightMoves)
        for (auto& moves : movesPositions) places.emplace_back(moves->transform.Position(), 200.0f);
    if (step.dismissType == TapPowerPiece)
        for (match3::Entity* piece : board.Simulation().World().Entities())
            if (piece->HasComponent<match3::Power>() && !pointed) {
                pointed = board.WorldPositionFromLocation(piece->GetComponent<match3::BoardPosition>()->Position());
                places.emplace_back(*pointed, cell * 2);
            }
    dark.RemoveAllCutoutsFromLayer("");
    const auto* booster = boosters ? boosters->ButtonOf(step.boosterId) : nullptr;
    if (booster) dark.AddCutout().SetOvalFromSceneObject(booster->GetObject(), Vec2(140));
    for (auto& [place, size] : places) {
        auto& hole = dark.AddCutout();
        hole.SetFromWorldSpace(views::MaskOverlay::FindCameraFromSceneObject(board.GetObject()), place,
                               Vec2(size * 1.2f));
        hole.SetOval(true);
    }
    dark.Enable();
    OnExit brighten{[&dark] { dark.Disable(); }};
    if (pointed && step.dismissType != UseBooster) view.PointAt(*pointed, board.GetObject());
    for (match3::Point point : step.activeCells)
        if (auto* lit = board.Simulation().FindCellFromPosition(point);
            lit && lit->FindComponentInCell<match3::Collectable>())
            view.CreateDownArrow(board.WorldPositionFromLocation(point), board.GetObject());

    auto& clicks = board.Simulation().System<match3::ClickSystem>();
    clicks.Predicate = AllowedPieces(step);
    if (step.dismissType == UseBooster) co_return co_await UseBoosterOnce(step, dark, view);
    bool isTapped = false;
    clicks.Clicked = [&isTapped] { isTapped = true; };
    OnExit forget([&clicks] {
        clicks.Clicked = nullptr;
        clicks.Predicate = [](match3::Entity&) { return false; };
    });
    while (!isTapped && !state->ClosingResult.has_value()) co_await Frame{};
}

// First its button, then a cell: both are shown, and nothing else is taken.
Routine<> TutorialFlow::UseBoosterOnce(TutorialStep step, views::MaskOverlay& dark, TutorialStepView& view) {
    const auto* button = boosters ? boosters->ButtonOf(step.boosterId) : nullptr;
    if (!button) co_return;  // there are none in a level that is only tried
    BoosterRunner::Lesson lesson{step.boosterId, {step.activeCells.begin(), step.activeCells.end()}};
    if (step.fingerLocation) lesson.cells = {*step.fingerLocation};
    boosters->SetLesson(std::move(lesson));
    OnExit end([this] { boosters->SetLesson(std::nullopt); });
    bool isUsed = false;
    On used{boosters->InGameBoosterActivatedFinishedAnimation, [&] { isUsed = true; }};
    const Booster& booster = *button->Booster();
    for (bool wasSelected = true; !isUsed; co_await Frame{}) {
        if (std::exchange(wasSelected, booster.Selected()) == wasSelected) continue;
        view.bubble->SetActive(!wasSelected && !step.message.empty());
        wasSelected ? dark.Disable() : dark.Enable();
        if (!wasSelected) {
            view.PointAt(button->GetTransform().Position(), button->GetObject());
        } else if (step.fingerLocation) {
            view.PointAt(board.WorldPositionFromLocation(*step.fingerLocation), board.GetObject());
        }
    }
}

}  // namespace levelplay
