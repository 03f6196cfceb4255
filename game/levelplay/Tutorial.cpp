#include "game/levelplay/Tutorial.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/BoosterPlay.h"
#include "game/levelplay/PlayLevel.h"
#include "game/match3/Clicks.h"
#include "game/match3/Collectables.h"
#include "game/match3/Regions.h"
#include "game/ui/UICamera.h"
#include "game/views/ViewManager.h"

namespace levelplay {

void TutorialStepView::Initialize(const TutorialStep& step) {
    message->SetText(L::Get(step.message));
    message->SetTypingProgress(step.message.empty() ? 1 : 0);
    bubble->SetActive(!step.message.empty());
    messagePlace = (step.customMessagePosition - 0.5f) * messageRange;
    finger->SetActive(false);
    downArrow->SetActive(false);
    using enum TutorialDismissType;
    dismissArea->SetActive(step.dismissType == TapToContinue || step.dismissType == HighlightGoals ||
                           step.dismissType == HighlightMoves);
}

void TutorialStepView::PointAt(const Vec3& place, const Object& shownWith) {
    const Vec3 here = ui::UICamera::MovePosition(place, shownWith, GetObject());
    finger->transform.SetPosition({here.x, here.y, finger->transform.Position().z});
    // At the lower edge of the screen the hand has no room below, and comes from the right.
    constexpr float roomForHand = 140;
    const bool isLow = finger->transform.LocalPosition().y < roomForHand - HalfHeight();
    finger->transform.SetLocalAngles({0, 0, isLow ? 90.0f : 0.0f});
    finger->SetActive(true);
}

void TutorialStepView::CreateDownArrow(const Vec3& place, const Object& shownWith) {
    Object& arrow = engine::Template::CopyTree(*downArrow, &GetObject(), {});
    const Vec3 here = ui::UICamera::MovePosition(place, shownWith, GetObject());
    arrow.transform.SetPosition({here.x, here.y, arrow.transform.Position().z});
    arrow.SetActive(true);
    arrows.emplace_back(&arrow);
}

void TutorialStepView::ForgetPlaces() {
    lit.clear();
    free.clear();
    for (auto& arrow : std::exchange(arrows, {}))
        if (arrow) arrow->Destroy();
}

void TutorialStepView::Dismiss() {
    if (message->typingProgress < 1) {
        message->SetTypingProgress(1);
    } else if (!IsClosing()) {
        Close();
    }
}

float TutorialStepView::HalfHeight() const { return ui::GetElementSize(*dismissArea).y / 2; }

Vec2 TutorialStepView::PlaceOf(const Vec3& place, const Object& shownWith) const {
    return GetTransform().PointFromWorld(ui::UICamera::MovePosition(place, shownWith, GetObject()));
}

void TutorialStepView::KeepVisible(const Vec3& place, const Object& shownWith) {
    lit.push_back(PlaceOf(place, shownWith));
}

void TutorialStepView::KeepFree(const Vec3& place, const Object& shownWith) {
    free.push_back(PlaceOf(place, shownWith));
}

// Within the screen, and as near as can be to where it is meant to be. Rather a little smaller than over the goals.
void TutorialStepView::PlaceBubble() {
    const float half = HalfHeight();
    const auto place = [&](float size, bool keepsAllFree) {
        bubble->transform.SetLocalScale({size, size, 1});
        const float lower = 90 * size, upper = 105 * size;  // half of it; the head of who speaks is higher
        const float lowest = lower - half, highest = half - upper;
        const auto covers = [&](float height, const std::vector<Vec2>& places, float margin) {
            const Vec2 room = Vec2(270 * size, upper) + margin;
            return std::ranges::any_of(
                places, [&](Vec2 one) { return std::abs(one.x) < room.x && std::abs(one.y - height) < room.y; });
        };
        const float wanted = std::clamp(messagePlace, lowest, highest);
        for (float away = 0; away < highest - lowest; away += 10)
            for (const float height : {wanted + away, wanted - away}) {
                if (height < lowest || height > highest || covers(height, lit, 40)) continue;
                if (keepsAllFree && covers(height, free, 60)) continue;
                bubble->transform.SetLocalPosition({0, height, -10});
                return true;
            }
        bubble->transform.SetLocalPosition({0, wanted, -10});
        return false;
    };
    for (const float size : {1.f, 0.9f, 0.8f})
        if (place(size, true)) return;
    place(1, false);
}

void TutorialStepView::Update() {
    if (!dismissArea->IsActive() && views::UIViewManager::Instance()->IsEscapeKeyDownAndAvailable(GetObject().layer))
        BackPressed.Raise();
    PlaceBubble();
    // The finger taps.
    finger->transform.SetLocalScale(1 + 0.08f * static_cast<float>(std::sin(engine::Clock::Time() * 7)));
}

static bool areExplained = true;
void EnableGameboardTutorials(bool enable) { areExplained = enable; }
bool AreGameboardTutorialsEnabled() { return areExplained; }

// Levels that have come after the game was built bring their lessons: what is at a place may be another level now.
static engine::Bundle* BundleWithLessons(const LevelProxy& level) {
    const auto database = LevelDatabaseCollection::GetLevelDatabase(level.Database());
    auto* bundle = database ? database->AssetBundle.get() : nullptr;
    return bundle && !bundle->List("Tutorials").empty() ? bundle : nullptr;
}

static std::string PathOf(const LevelProxy& level) {
    const std::string folder = level.Database() == "Main" ? "" : level.Database() + "/";
    return fmt::format("Tutorials/{}{:03}", folder, level.HumanNumber());
}

Handle<TutorialAsset> TutorialFlow::Find(const LevelProxy& level) {
    if (level.Database().empty()) return nullptr;
    auto* bundle = BundleWithLessons(level);
    const auto lesson =
        bundle ? bundle->Load<TutorialAsset>(PathOf(level)) : engine::Resources::Load<TutorialAsset>(PathOf(level));
    return lesson && !lesson->steps.empty() ? lesson : nullptr;
}

std::string TutorialFlow::TextOf(const LevelProxy& level) {
    if (!Find(level)) return {};
    auto* bundle = BundleWithLessons(level);
    const auto text =
        bundle ? bundle->ReadFile(PathOf(level), ".json") : engine::Resources::ReadFile(PathOf(level), ".json");
    return text ? Json::Parse(*text).Write() : "";
}

bool TutorialFlow::IsStillNeeded(const TutorialAsset& tutorial, const LevelProxy& level, int farthestMainLevel) {
    return areExplained && (level.Database() == "Main" || !tutorial.skippableBasedOnMainLevelProgress ||
                            farthestMainLevel < tutorial.skipAfterThisMainLevelHumanNumber);
}

Routine<> TutorialFlow::Run(Handle<TutorialAsset> tutorial) {
    // Between the steps no tap is taken, and whatever ends the tutorial gives them all back.
    auto& clicks = board.Simulation().System<match3::ClickSystem>();
    OnExit restore([&clicks] { clicks.Predicate = nullptr; });
    views::MaskOverlay dark;
    dark.Tint = {0.1f, 0.05f, 0.1f, 1};
    dark.SetAlpha(0.75f);
    if (auto* game = board.GetObject().FindAbove<views::UIView>()) dark.SetDepthAboveView(*game);
    for (auto& step : tutorial->steps) {
        const auto* regions = board.Simulation().World().GetSystem<match3::RegionSystem>();
        const auto comesLater = [&] { return regions && regions->GetActiveRegionIndex() < step.region; };
        if (comesLater()) clicks.Predicate = nullptr;  // he has to play on to get there
        while (comesLater()) co_await Frame{};
        clicks.Predicate = [](match3::Entity&) { return false; };
        while (!board.IsAtRest()) co_await Frame{};
        if (step.dismissType == TutorialDismissType::ChooseCharacter) {
            if (ChooseCharacter) co_await ChooseCharacter(step.characterToChoose);
            continue;
        }
        co_await DoStep(step, dark);
        if (&step == &tutorial->steps.back()) clicks.Predicate = nullptr;  // he plays on while it gets light
        co_await Wait{step.delayAfterDismiss > 0 ? step.delayAfterDismiss : TutorialStep().delayAfterDismiss};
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
        return Contains(cells, piece.GetComponent<match3::BoardPosition>()->Position());
    };
}

int TutorialFlow::GroupAt(match3::Point location) const {
    auto* cell = board.Simulation().FindCellFromPosition(location);
    auto* matchable = cell ? cell->FindComponentInCell<match3::Matchable>() : nullptr;
    return matchable ? matchable->MatchGroup() : 0;
}

static bool UsesBooster(const TutorialStep& step) {
    return step.dismissType == TutorialDismissType::UseBooster ||
           step.dismissType == TutorialDismissType::UseSwapBooster;
}

match3::Entity* TutorialFlow::FindPower() const {
    const auto& pieces = board.Simulation().World().Entities();
    const auto found =
        std::ranges::find_if(pieces, [](match3::Entity* piece) { return piece->HasComponent<match3::Power>(); });
    return found == pieces.end() ? nullptr : *found;
}

// All but what the step is about gets dark, and what is to be tapped is pointed at.
void TutorialFlow::LightUp(const TutorialStep& step, TutorialStepView& view, views::MaskOverlay& dark) {
    using enum TutorialDismissType;
    constexpr float margin = 1.2f;
    const float cell = match3::cellSize * board.GetObject().transform.Scale().x;
    dark.RemoveAllCutoutsFromLayer("");
    view.ForgetPlaces();
    std::vector<std::pair<Vec3, float>> places;
    // Those of a booster are lit once it is taken.
    const auto activeCells = UsesBooster(step) ? std::vector<TutorialCell>() : step.activeCells;
    for (match3::Point point : activeCells) places.emplace_back(board.WorldPositionFromLocation(point), cell * 1.5f);
    for (auto& [place, size] : places) view.KeepVisible(place, board.GetObject());
    std::optional<Vec3> pointed;
    if (step.fingerLocation) pointed = board.WorldPositionFromLocation(*step.fingerLocation);
    for (auto& goal : board.System<match3::CollectGoalAnimator>()->GetCollectGoalCenters()) {
        view.KeepFree(goal->transform.Position(), *goal);
        if (step.dismissType != HighlightGoals) continue;
        dark.AddCutout().SetOvalFromSceneObject(*goal, Vec2(140 * margin));
        view.KeepVisible(goal->transform.Position(), *goal);
    }
    for (auto& moves : movesPositions) {
        view.KeepFree(moves->transform.Position(), *moves);
        if (step.dismissType == HighlightMoves) dark.AddCutout().SetOvalFromSceneObject(*moves, Vec2(200 * margin));
    }
    if (auto* power = step.dismissType == TapPowerPiece ? FindPower() : nullptr) {
        pointed = board.WorldPositionFromLocation(power->GetComponent<match3::BoardPosition>()->Position());
        places.emplace_back(*pointed, cell * 2);
    }
    if (const Handle<const BoosterButton> booster = boosters ? boosters->ButtonOf(step.boosterId) : nullptr) {
        dark.AddCutout().SetOvalFromSceneObject(booster->GetObject(), Vec2(140));
        if (step.dismissType == HighlightBooster)
            view.PointAt(booster->GetTransform().Position(), booster->GetObject());
    }
    for (auto& [place, size] : places) {
        auto& hole = dark.AddCutout();
        hole.SetFromWorldSpace(views::MaskOverlay::FindCameraFromSceneObject(board.GetObject()), place,
                               Vec2(size * margin));
        hole.SetOval(true);
    }
    if (pointed && !UsesBooster(step)) view.PointAt(*pointed, board.GetObject());
    for (match3::Point point : activeCells) {
        const auto* lit = board.Simulation().FindCellFromPosition(point);
        const auto* collectable = lit ? lit->FindComponentInCell<match3::Collectable>() : nullptr;
        if (!collectable) continue;
        const bool isLarge = collectable->entity->GetComponent<match3::CellElement>()->IsMega();
        const Vec3 first = board.WorldPositionFromLocation(point);
        const Vec3 last = board.WorldPositionFromLocation(point + match3::Point(isLarge ? 1 : 0, 0));
        view.CreateDownArrow((first + last) / 2.0f, board.GetObject());
    }
}

Routine<> TutorialFlow::DoStep(TutorialStep step, views::MaskOverlay& dark) {
    using enum TutorialDismissType;
    if (step.dismissType == HighlightBooster) {  // where he uses it is up to him
        step.activeCells.clear();
        step.fingerLocation.reset();
    }
    // Who plays as somebody else has made none, and there is nothing to wait for.
    if (step.dismissType == TapPowerPiece && !FindPower()) co_return;
    const Handle<const BoosterButton> booster = boosters ? boosters->ButtonOf(step.boosterId) : nullptr;
    if (booster && !booster->Booster()->IsUnlocked()) co_return;  // this build has it from a later level on
    auto& view = Create<TutorialStepView>("LevelPlaying/TutorialStepView");
    view.Initialize(step);
    auto state = views.ShowView(view);
    views::ScopedView closed(&view);
    co_await Frame{};  // its camera is there now
    LightUp(step, view, dark);
    On moved{board.AreaFilled, [&, shown = Handle<TutorialStepView>(&view)] {
                 if (shown) LightUp(step, *shown, dark);
             }};
    dark.Enable();
    OnExit brighten{[&dark] { dark.Disable(); }};

    auto& clicks = board.Simulation().System<match3::ClickSystem>();
    clicks.Predicate = AllowedPieces(step);
    // It pauses the game, but not while he aims with a booster, and not where any press leads on.
    const On back{view.BackPressed, [&] {
                      const bool isTaken = booster && booster->Booster()->Selected();
                      auto* game = board.GetObject().FindAbove<GameView>();
                      if (game && !isTaken && step.dismissType != HighlightBooster) game->PauseButtonClicked.Raise();
                  }};
    if (step.dismissType == HighlightBooster && booster) {
        // He may try it at once.
        boosters->SetLesson(BoosterRunner::Lesson{.boosterId = step.boosterId, .isFree = false});
        OnExit end([this] { boosters->SetLesson(BoosterRunner::Lesson{}); });
        int framesSinceTap = -1;
        while (booster && !booster->Booster()->Selected() && !state->ClosingResult.has_value()) {
            if (framesSinceTap >= 0 || engine::Input::AnythingWentDown()) ++framesSinceTap;
            if (framesSinceTap == 3) {  // its button would have heard of the tap by now
                view.Dismiss();
                framesSinceTap = -1;
            }
            co_await Frame{};
        }
        if (!booster || !booster->Booster()->Selected()) co_return;
    }
    if (UsesBooster(step) || step.dismissType == HighlightBooster) co_return co_await UseBoosterOnce(step, dark, view);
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
    const Handle<const BoosterButton> button = boosters ? boosters->ButtonOf(step.boosterId) : nullptr;
    if (!button) co_return;  // there are none in a level that is only tried
    BoosterRunner::Lesson lesson{step.boosterId, {step.activeCells.begin(), step.activeCells.end()}};
    if (step.fingerLocation && !lesson.cells.empty() && step.dismissType != TutorialDismissType::UseSwapBooster)
        lesson.cells = {*step.fingerLocation};
    lesson.isFree = UsesBooster(step);
    boosters->SetLesson(std::move(lesson));
    OnExit end([this] { boosters->SetLesson(BoosterRunner::Lesson{}); });
    bool isUsed = false;
    On used{boosters->InGameBoosterActivatedFinishedAnimation, [&] { isUsed = true; }};
    const Booster& booster = *button->Booster();
    const Handle<TutorialStepView> shown = &view;
    for (bool wasSelected = true; !isUsed && button && shown; co_await Frame{}) {
        const bool isSelected = booster.Selected();
        if (!isSelected && !UsesBooster(step)) co_return;  // he has put it back: it was only shown to him
        if (!isSelected) {                                 // in each frame: it moves when the window changes
            view.PointAt(button->GetTransform().Position(), button->GetObject());
        } else if (step.fingerLocation && !booster.Disabled) {  // until it is at work
            view.PointAt(board.WorldPositionFromLocation(*step.fingerLocation), board.GetObject());
        } else {
            view.finger->SetActive(false);
        }
        if (std::exchange(wasSelected, isSelected) == isSelected) continue;
        view.bubble->SetActive(!isSelected && !step.message.empty());
        isSelected ? dark.Disable() : dark.Enable();
    }
}

}  // namespace levelplay
