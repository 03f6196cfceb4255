#include "game/levelplay/BoosterPlay.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/scene/Template.h"
#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/GameBoard.h"
#include "game/match3/Boosters.h"
#include "game/match3/Shuffle.h"
#include "game/match3/effects/FlyingEffects.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/MaskOverlay.h"
#include "game/views/Presentation.h"

namespace levelplay {

using economy::InventoryItem;
using match3::Point;

namespace {

// What the boosters that start a level become on its board.
struct PowerPiece {
    const char *booster, *piece;
};
constexpr std::array powerPieces{
    PowerPiece{InventoryItem::BoosterRocket, "Rocket"}, PowerPiece{InventoryItem::BoosterBomb, "Bomb"},
    PowerPiece{InventoryItem::BoosterMagic, "Magic"}, PowerPiece{InventoryItem::BoosterHelperMissile, "HelperMissile"},
    PowerPiece{InventoryItem::BoosterCross, "Cross"}};

template <class View> View& CreateView(const char* path) {
    return engine::Resources::Load<engine::Template>(path)->Create<View>();
}

}  // namespace

BoosterRunner::BoosterRunner(BoosterModel& model, BoosterButtonsListener& buttons, economy::InventoryService& inventory,
                             views::IViewPresentation& views, PlayFlowEvents& flows, PlayLevelFactory& playLevels)
    : model(model), buttons(buttons), inventory(inventory), views(views) {
    newGame = On(playLevels.NewGameStarted, [this](PlayLevelImplementation& started) { NewGame(started); });
    flowCreated = On(flows.PlayFlowCreated, [this](CorePlayFlow& flow) {
        flowHooks.clear();
        flowHooks.push_back(flow.LevelStartedHook.Register([this](LevelAttempt&) {
            chosen.clear();
            for (auto& booster : this->model.Boosters())
                if (booster->Selected() && booster->MetaData.preGame)
                    chosen.push_back({booster->Id(), IsPaidFor(*booster)});
            return Routine<>();
        }));
    });
    selected = On(model.BoosterSelected, [this](Booster& booster) { Selected(booster); });
    spent = On(inventory.InventoryChanged, [this](const economy::ItemChangeInfo& change) {
        const auto* booster = this->model.Find(change.Item);
        const auto playing = game.lock();
        if (playing && booster && !booster->MetaData.preGame && change.ChangeByAmount < 0)
            playing->IngameBoostersUsed -= change.ChangeByAmount;
    });
}

void BoosterRunner::NewGame(PlayLevelImplementation& started) {
    model.DeselectAll();
    isInHurry = false;
    gameHooks.clear();
    started.SelectedPregameBoosters = [this] { return Describe(); };
    gameHooks.push_back(started.TutorialCompleted.Register(
        [this](PlayLevelImplementation& playing) { return PlaceSelected(playing); }));
    gameHooks.push_back(On(started.GamePlayStarted, [this](PlayLevelImplementation& playing) {
        game = playing.weak_from_this();
        playing.Board()->Boosters = this;
    }));
    gameHooks.push_back(On(started.GamePlayEnded, [this] { game.reset(); }));
}

std::vector<BoosterInfo> BoosterRunner::Describe() const {
    std::vector<BoosterInfo> all;
    for (auto& booster : model.Boosters())
        all.push_back({.id = booster->Id(),
                       .isFree = booster->Free(),
                       .isUnlimited = booster->IsUnlimited(),
                       .isSelected = booster->Selected(),
                       .isPregame = booster->MetaData.preGame,
                       .inventoryAmount = booster->Amount()});
    return all;
}

// ---- Before play ----

Routine<> BoosterRunner::PlaceSelected(PlayLevelImplementation& playing) {
    for (auto& [id, isPaidFor] : std::exchange(chosen, {})) {
        Booster& booster = *model.Find(id);
        co_await Place(playing, id, isPaidFor);
        if (booster.IsUnlimited()) continue;  // it helps again
        booster.SetSelected(false);
        booster.SetFree(booster.ShouldBeFree());
    }
}

Routine<> BoosterRunner::PlaceOnBoard(PlayLevelImplementation& playing, std::vector<std::string> boosterIds) {
    for (auto& id : boosterIds) co_await Place(playing, id, false);
}

Routine<> BoosterRunner::Place(PlayLevelImplementation& playing, std::string boosterId, bool isPaidFor) {
    GameBoard& board = *playing.Board();
    const auto power = std::ranges::find(powerPieces, boosterId, &PowerPiece::booster);
    if (power == powerPieces.end() || board.IsDecided()) co_return;  // a lesson can win the level
    co_await board.animator->Enable();

    const auto& item = model.Find(boosterId)->MetaData;
    if (!isInHurry) {
        auto& view = Create<PreGameBoosterActivatedView>("Boosters/PreGameBoosterActivatedView");
        view.title->SetText(L::Get(item.Title));
        view.icon->SetSprite(item.IconSpriteName);
        views.ShowView(view);
        views::ScopedView closed(&view);
        On tapped{view.Tapped, [this] { isInHurry = true; }};
        co_await FiberHelper::RunWhile(
            FiberAnimation::ScaleTransform(view.animationPivot, Vec3(0), Vec3(1), view.scaleCurve, 0),
            [this] { return !isInHurry; });
    }

    // It may have been spent elsewhere since it was chosen.
    if (isPaidFor && !item.alwaysUnlocked && inventory.GetAmount(boosterId) < 1) co_return;
    match3::Entity* piece = match3::LevelSimulationBoosterModifer(board.Simulation()).PlacePowerPiece(power->piece);
    if (!piece) co_return;
    if (isPaidFor) inventory.Consume(boosterId, 1, "BoosterUsed");
    const Point place = piece->GetComponent<match3::BoardPosition>()->Position();
    Spawn(board, "PreGamePowerPieceSpawnedEffect", board.VisualLevelSimulation().WorldPositionFromLocation(place));
    audio::Sounds::Play("PowerPiece");
    co_await Wait{0.2f};
}

// ---- During play ----

void BoosterRunner::Selected(Booster& booster) {
    const auto playing = game.lock();
    if (booster.MetaData.preGame || !playing) return;
    if (const auto used = use.lock()) {
        if (used.get() != &booster) booster.SetSelected(false);  // one that has just been bought, say, has to wait
        return;
    }
    // Goes with it, also if it never begins: the board is busy, the level is over, or the player leaves in this moment.
    std::shared_ptr<Booster> held(&booster, [](Booster* one) {
        if (one->Selected()) one->SetSelected(false);
    });
    use = held;
    if (!playing->Board()->IsDecided()) playing->PushLogic(Use(*playing, booster.Id(), std::move(held)));
}

Routine<> BoosterRunner::Use(PlayLevelImplementation& playing, std::string boosterId, std::shared_ptr<void> /*held*/) {
    Booster& booster = *model.Find(boosterId);
    OnExit done([this, &booster] {
        use.reset();
        booster.Disabled = lesson.has_value();
        booster.SetSelected(false);
        booster.SetFree(booster.ShouldBeFree());
    });
    GameBoard& board = *playing.Board();
    auto cell = std::make_shared<std::optional<Point>>();
    co_await FiberHelper::RunWhile(ChooseCell(playing, boosterId, cell), [&booster] { return booster.Selected(); });
    if (!*cell || board.IsDecided()) co_return;

    booster.Disabled = true;  // too late to put it back
    InGameBoosterActivated.Raise(boosterId);
    std::optional<float> duration;
    if (boosterId == InventoryItem::BoosterClearSingle) duration = Hammer(board, **cell);
    if (boosterId == InventoryItem::BoosterClearCross) duration = Rake(board, **cell);
    if (boosterId == InventoryItem::BoosterShuffle) {
        const auto* whirl = Spawn(board, "BoosterShuffle", board.inputArea->GetTransform().Position());
        co_await Wait{whirl ? whirl->timeWhenHit : 0};
        if (!board.IsDecided()) duration = Shuffle(board, **cell);
    }
    if (!duration) co_return;
    // In the frame in which the board has changed.
    if (IsPaidFor(booster) && !(lesson && lesson->isFree)) inventory.Consume(boosterId, 1, "BoosterUsed");
    OnExit finished([this, boosterId] { InGameBoosterActivatedFinishedAnimation.Raise(boosterId); });
    co_await Wait{*duration};
}

std::vector<Point> BoosterRunner::CellsToChoose(const GameBoard& board) const {
    if (lesson && !lesson->cells.empty()) return lesson->cells;
    return match3::LevelSimulationBoosterModifer(board.Simulation()).FindSelectableLocations();
}

Routine<> BoosterRunner::ChooseCell(PlayLevelImplementation& playing, std::string boosterId,
                                    std::shared_ptr<std::optional<Point>> chosenCell) {
    GameBoard& board = *playing.Board();
    auto& visuals = board.VisualLevelSimulation();
    const auto cells = CellsToChoose(board);

    auto& view = Create<BoosterSelectionView>("Boosters/BoosterSelectionView");
    Booster& booster = *model.Find(boosterId);
    view.description->SetText(L::Get(booster.MetaData.Description));
    view.cross->SetActive(!lesson);
    On putBack{view.PutBackClicked, [&booster] { booster.SetSelected(false); }};
    views.ShowView(view);
    views::ScopedView closed(&view);
    co_await Frame{};
    if (!darkness) darkness = std::make_shared<views::MaskOverlay>();
    views::MaskOverlay& dark = *darkness;
    dark.Clear();
    dark.SetDepthAboveView(*playing.View());
    dark.SetAlpha(0.62f);
    const auto camera = views::MaskOverlay::FindCameraFromSceneObject(board.GetObject());
    const auto lightUp = [&] {
        dark.RemoveAllCutoutsFromLayer("");
        const float size = 1.9f * match3::cellSize * visuals.GetObject().transform.Scale().x;
        for (const Point cell : cells) {
            auto& hole = dark.AddCutout();
            hole.SetFromWorldSpace(camera, visuals.WorldPositionFromLocation(cell), Vec2(size));
            hole.SetOval(true);
        }
    };
    lightUp();
    On moved{visuals.AreaFilled, lightUp};
    if (auto* button = buttons.GetButton(booster))
        dark.AddCutout("button").SetOvalFromSceneObject(button->GetObject(), Vec2(150));
    dark.Enable();
    OnExit brighten([dark = darkness] { dark->Disable(); });

    while (!*chosenCell) {
        const Point tapped = co_await board.WaitForClick();
        if (Contains(cells, tapped)) *chosenCell = tapped;
    }
}

match3::SpawnedEffect* BoosterRunner::Spawn(GameBoard& board, const char* effect, Vec3 place,
                                            match3::EffectParameters parameters) const {
    const Object& root = board.VisualLevelSimulation().GetObject();
    return match3::EffectPool::Instance().SpawnEffect(effect, {place, root.layer, root.transform.Scale().x},
                                                      std::move(parameters));
}

// What one sees of the cell.
static match3::Renderable* TopLookAt(const GameBoard& board, Point cell) {
    match3::Renderable* top = nullptr;
    const match3::Cell* there = board.Simulation().FindCellFromPosition(cell);
    if (!there) return nullptr;
    for (const match3::CellElement* element : there->Elements()) {
        match3::Entity* twin = match3::EntityReference::Of(*element->entity);
        auto* look = twin ? twin->GetComponent<match3::Renderable>() : nullptr;
        if (look && (!top || look->Layer > top->Layer)) top = look;
    }
    return top;
}

std::optional<float> BoosterRunner::Hammer(GameBoard& board, Point cell) {
    const Vec3 place = board.VisualLevelSimulation().WorldPositionFromLocation(cell);
    match3::LevelSimulationBoosterModifer modifier(board.Simulation());
    if (!modifier.CanTargetPosition(cell)) {
        const float middle = board.inputArea->GetTransform().Position().x;  // the words need the whole width
        Spawn(board, "FloatingTextEffect", {middle, place.y, place.z},
              {.text = L::Get("The hammer cannot remove this piece!")});
        Spawn(board, "ClickedBoardEffect", place);
        audio::Sounds::Play("Denied");
        return std::nullopt;
    }
    match3::EffectParameters parameters;
    parameters.targets.push_back({place, TopLookAt(board, cell)});
    const auto* swing = Spawn(board, "BoosterClearSingle", place, parameters);
    audio::Sounds::Play("Hammer");
    const float timeWhenHit = swing ? swing->timeWhenHit : 0;
    auto hit = modifier.CreateBooster(cell);
    hit.AddLocation(cell, timeWhenHit);
    hit.Execute();
    return timeWhenHit + 0.3f;
}

// Along the cell's row, and then down its column.
std::optional<float> BoosterRunner::Rake(GameBoard& board, Point cell) {
    const auto& visuals = board.VisualLevelSimulation();
    match3::LevelSimulationBoosterModifer modifier(board.Simulation());
    auto hits = modifier.CreateBooster(cell);
    audio::Sounds::Play("Rake");
    float time = 0;
    for (const bool isRow : {true, false}) {
        const auto line = modifier.GetSortedLocations(
            [&](Point other) { return isRow ? other.y == cell.y : other.x == cell.x; },
            [&](Point first, Point second) { return isRow ? first.x < second.x : first.y > second.y; });
        const Point beyond = isRow ? Point(1, 0) : Point(0, -1);
        const Point start = line.front() - beyond, end = line.back() + beyond;
        match3::EffectParameters parameters{.delay = time};
        parameters.targets.push_back({visuals.WorldPositionFromLocation(end)});
        const auto* rake = dynamic_cast<const match3::BoosterClearCross*>(
            Spawn(board, "BoosterClearCross", visuals.WorldPositionFromLocation(start), parameters));
        if (rake) rake->movementPivot->transform.SetLocalAngles({0, 0, isRow ? 0 : -90});  // head first
        // Each cell is hit as the rake passes it.
        const float duration =
            rake ? rake->Duration(glm::distance(match3::LogicToVisual(start), match3::LogicToVisual(end))) : 0;
        const Curve way = rake && rake->movementCurve.Length() > 0 ? rake->movementCurve : Curve::Linear();
        hits.AddLocations(time, line, duration / way.Length(), start, end, way);
        time += duration;
    }
    hits.Execute();
    return time;
}

std::optional<float> BoosterRunner::Shuffle(GameBoard& board, Point cell) {
    board.Simulation().System<match3::ShuffleSystem>().Shuffle();
    match3::LevelSimulationBoosterModifer(board.Simulation()).CreateBooster(cell).Execute();
    return 0.5f;
}

// ---- Lessons ----

const BoosterButton* BoosterRunner::ButtonOf(const std::string& boosterId) const {
    const Booster* booster = model.Find(boosterId);
    return booster ? buttons.GetButton(*booster) : nullptr;
}

void BoosterRunner::SetLesson(std::optional<Lesson> next) {
    lesson = std::move(next);
    for (auto& booster : model.Boosters()) {
        const bool isTaught = lesson && booster->Id() == lesson->boosterId;
        booster->Disabled = lesson && !isTaught;
        booster->SetFree((isTaught && lesson->isFree) || booster->ShouldBeFree());
    }
}

}  // namespace levelplay
