/*
 * Ties together the rules simulation, its picture, the move counter and the session for one level.
 * Initialize comes first, since it creates the session and simulation that the play needs.
 * PlayTutorial and PlayLevel then let touches from InputArea through to the simulation and watch
 * IsDecided to learn when to stop, while Step moves the picture on. End drops the simulation but
 * keeps the session, so results have to be written before it. The free functions at the bottom
 * find the running board in the scene.
 */
#include "game/levelplay/GameBoard.h"

#include "engine/base/Clock.h"
#include "engine/scene/Scene.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/BoosterPlay.h"
#include "game/levelplay/Tutorial.h"
#include "game/match3/Goals.h"
#include "game/match3/Headless.h"
#include "game/match3/Matching.h"
#include "game/match3/Shuffle.h"
#include "game/ui/UICamera.h"

namespace levelplay {

void InputArea::OnPress(bool pressed) {
    auto* touch = ui::UICamera::CurrentTouch();
    // Without a camera that took the press, the screen position can't be turned into a place in
    // the world, so neither event is raised.
    if (!touch || !touch->pressedCam) return;
    (pressed ? TouchDown : TouchUp).Raise(touch->pressedCam->ScreenToWorld({touch->pos, 0}));
}

GameBoard::~GameBoard() = default;

void GameBoard::Initialize(LevelProxy level) {
    // Loaded on the first call and shared by every later board.
    static const auto pieces = match3::EntityTemplateDatabase::FromResources();
    const match3::Level& asset = level.LevelAsset();
    // One that has come from a newer build may want pieces that this one lacks: it would be won at once, or never.
    if (!level.LocationData().AssetBundleName.empty())
        if (const auto faults = asset.Check(pieces); !faults.empty()) throw std::runtime_error(faults.front());

    session = std::make_unique<LevelSession>(level, StartingMoves);
    session->Reset(-1);
    session->SetState(SessionState::Playing);
    levelEndResult = {LevelEndState::Abandoned};  // whoever leaves in a lesson
    simulation = std::make_unique<match3::LevelSimulation>(pieces);
    if (!ClusterPowers.empty()) simulation->ClusterPowers = ClusterPowers;
    turnsWorth.emplace(*simulation);
    MakeRoom();
    visualLevelSimulation->Initialize(*simulation);
    animator->Initialize();
    movesCounter->Initialize(*session, *animator);

    // The subscriptions live in the vector until End clears it. They are made before LoadLevel, so
    // a shuffle that starts while the level loads is counted too.
    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(session->MovesChanged, [this] { movesCounter->UpdateMovesLeft(); });
    listen(simulation->System<match3::ShuffleSystem>().ShuffleStarted, [this] { ++session->Shuffles; });

    // The first two levels show what one tap does, without clusters that make more of it.
    const bool isFirst = level.Database() == "Main" && level.HumanNumber() <= 2;
    simulation->LoadLevel(asset, session->LevelSeed, isFirst ? 2 : 0);
    simulation->ComeToRest();
    visualLevelSimulation->Step(0);
    // The counter shows at 199 moves and is hidden from 200 on.
    movesCounter->GetObject().SetActive(session->MovesLeft < 200);  // as good as without limit
    movesCounter->UpdateMovesLeft();
    if (levelNoLabel) levelNoLabel->SetText(L::Format("Level {0}", level.DisplayName()));
}

// Fits the board between the elements above and below, shrinking it if needed but never beyond its
// designed height. With upper 489 and lower -389 there is room for 878: a designed height of 900
// becomes 878 with its middle at 50, while one of 700 stays, its middle kept between -39 and 139.
void GameBoard::MakeRoom() {
    constexpr float frame = 11;  // round the cells
    // Side -1 gives the lower edge of an element and 1 its upper edge, in this board's own
    // coordinates.
    const auto edge = [this](const ui::UIElement& element, float side) {
        return GetTransform().PointFromWorld(element.GetTransform().Position()).y + side * element.Size().y / 2;
    };
    const float upper = edge(*above, -1) - frame, lower = edge(*below, 1) + frame;
    auto& board = *ui::GetElement(visualLevelSimulation->GetObject());
    auto& place = animator->scaleTransform->transform;
    // Remembered the first time only. Measured again later, a board once shrunk would pass for the
    // designed one and could not grow back.
    if (designedHeight == 0) {
        designedHeight = board.Size().y;
        designedMiddle = place.LocalPosition().y;
    }
    madeRoomIn = ui::GetElementSize(GetObject());
    const float height = std::min(designedHeight, upper - lower);
    board.SetSize({board.Size().x, height});
    const float middle = std::clamp(designedMiddle, lower + height / 2, upper - height / 2);
    place.SetLocalPosition({place.LocalPosition().x, middle, place.LocalPosition().z});
}

// Also called by Destroyed, so a second call has to find nothing to do.
void GameBoard::End() {
    if (!simulation) return;
    DisablePieceClicking();
    subscriptions.clear();
    movesCounter->End();
    visualLevelSimulation->End();
    // It was built on the simulation, so it goes first.
    turnsWorth.reset();
    simulation.reset();
}

void GameBoard::Step() {
    if (!simulation) return;
    // A changed window waits until the animator is at rest, so that the new place doesn't cut into
    // a running animation.
    if (animator->IsAtRest() && madeRoomIn != ui::GetElementSize(GetObject())) {
        MakeRoom();
        visualLevelSimulation->FillArea();
    }
    visualLevelSimulation->Step(engine::Clock::FrameTime());
}

void GameBoard::SetClusterPowers(std::vector<match3::ClusterPower> powers) {
    // Before Initialize there is nothing to change here; Initialize reads the ClusterPowers field
    // instead.
    if (!simulation) return;
    simulation->ClusterPowers = std::move(powers);
    // What comes down later does not depend on when the character was chosen.
    const match3::Random random = simulation->Random;
    simulation->System<match3::ColorableMatchSystem>().ForcedUpdate();
    // Puts back the copy, so whatever the update drew leaves the random sequence where it was.
    simulation->Random = random;
}

// Says nothing about moves: with none left the simulation may still be running, which is why
// OnTouch asks IsDecided as well.
bool GameBoard::IsBoardInteractable() const {
    return simulation && !visualLevelSimulation->EventRunner().AnyPending() && !visualLevelSimulation->IsShuffling() &&
           simulation->GetResult() == match3::LevelSimulation::SimulationResult::Running;
}

void GameBoard::EnablePieceClicking() {
    touched = On(inputArea->TouchDown, [this](Vec3 position) { OnTouch(position); });
}

void GameBoard::OnTouch(const Vec3& position) {
    constexpr double doubleClick = 0.35;  // nobody can have seen yet what has come down there
    if (!IsBoardInteractable() || IsDecided()) return;
    const match3::Point location = visualLevelSimulation->LocationFromWorldPosition(position);
    const double now = engine::Clock::RealTime();
    // A tap at 10.0 s that made a move blocks the same cell at 10.3 s, but not at 10.4 s, nor
    // another cell at any time.
    if (lastMove && lastMove->location == location && now - lastMove->time < doubleClick) return;
    // The callback runs when the tap sets something off, so an idle tap neither uses a move nor
    // starts the double-click time.
    simulation->Simulate(location, [&] {
        lastMove = {location, now};
        if (session->MovesLeft > 0) session->UseMove();
    });
    if (!IsDecided()) movesCounter->TellOfLastMoves();
}

// Gives back the cell of the next touch without simulating anything there.
Routine<match3::Point> GameBoard::WaitForClick() {
    std::optional<match3::Point> clicked;
    On touch;
    const auto listen = [&] {
        touch = On(inputArea->TouchDown,
                   [&](const Vec3& position) { clicked = visualLevelSimulation->LocationFromWorldPosition(position); });
    };
    listen();
    OnLeave pause([&] { touch.End(); });  // what lies above has the taps
    OnEnter resume(listen);
    while (!clicked) co_await Frame{};
    co_return *clicked;
}

// A goal that the last move completes wins; no match left counts before no move left.
LevelEndResult GameBoard::Decide() const {
    using enum match3::LevelSimulation::SimulationResult;
    const auto result = simulation->GetResult();
    if (result == GoalComplete || isWonByCheat) return {LevelEndState::Completed};
    if (result == NoPossibleMatches) return {LevelEndState::Failed, true};
    if (session->MovesLeft <= 0) return {LevelEndState::Failed};
    // The default result has to read as Undetermined, because IsDecided compares with that.
    return {};
}

// Abandoned stands until the loop has a decision, so leaving the level midway reports just that.
// The decision is stored before the closing animations, and the board may go on moving after it.
Routine<> GameBoard::PlayLevel() {
    levelEndResult = {LevelEndState::Abandoned};
    co_await animator->Enable();
    {
        // No taps while something else runs above this play.
        EnablePieceClicking();
        OnExit disable([this] { DisablePieceClicking(); });
        OnLeave pause([this] { DisablePieceClicking(); });
        OnEnter resume([this] { EnablePieceClicking(); });
        // Local to this call, so playing on after a continue announces itself again.
        bool isAnnounced = false;
        while (!IsDecided()) {
            if (!isAnnounced && IsBoardInteractable()) {
                isAnnounced = true;
                InteractionEnabled.Raise();
            }
            co_await Frame{};
        }
        levelEndResult = Decide();
        // Raised after the result is stored, so listeners can already read EndResult.
        session->Ended.Raise();
    }
    if (levelEndResult.unableToContinue) {  // with moves to spare, but weeds have taken what there was to pick
        co_await WaitForBoardAnimations();
        movesCounter->Say(L::Get("Nothing left to pick!"));
        co_await Wait{1.2f};
    }
    co_await animator->DisableBeforeSimulationCompleted();
    co_await WaitForBoardAnimations();
    if (levelEndResult.state == LevelEndState::Completed && LevelCompleteFunction) {
        co_await LevelCompleteFunction();
        // Whatever speed the celebration left behind, the rest runs at normal time.
        engine::Clock::SetTimeScale(1);
    }
    std::vector<Routine<>> rest;
    rest.push_back(animator->DisableAfterSimulationCompleted());
    rest.push_back(WaitForBoardAnimations());
    rest.push_back(FiberHelper::Wait(0.4f));  // the next view doesn't jump at the player
    co_await FiberHelper::RunParallel(std::move(rest));
}

// The flag is read again each frame, so setting it during the wait ends the wait.
Routine<> GameBoard::WaitForBoardAnimations() {
    while (!SkipVisualEndState && !visualLevelSimulation->IsAtRest()) co_await Frame{};
}

Routine<> GameBoard::PlayTutorial(views::IViewPresentation& views) {
    const auto tutorial = TutorialFlow::Find(session->Level);
    if (!tutorial) co_return;
    if (Boosters) Boosters->SetLesson(BoosterRunner::Lesson{});
    OnExit free([this] {
        if (Boosters) Boosters->SetLesson(std::nullopt);
    });
    co_await animator->Enable();
    // Taps in a lesson go through OnTouch like any others, so they use moves.
    EnablePieceClicking();
    OnExit disable([this] { DisablePieceClicking(); });
    TutorialFlow flow(views, *visualLevelSimulation, {&movesCounter->GetObject()}, Boosters);
    flow.ChooseCharacter = ChooseCharacter;
    // A lesson's tap may already reach the goal: then there is nothing more to teach.
    const auto goesOn = [this] { return !IsDecided(); };
    // Afterwards the board is given time to become interactable, unless the level is already
    // decided; then PlayLevel finds the decision at once.
    co_await FiberHelper::RunWhile(flow.Run(tutorial), goesOn);
    while (goesOn() && !IsBoardInteractable()) co_await Frame{};
}

void GameBoard::GiveContinue(int moves, const std::string& continueType) {
    const bool isPaid = continueType == ContinueType::Coins || continueType == ContinueType::Purchase;
    // Coins and purchases count as one source, ads as another; any other type is passed on under
    // its own name.
    session->AddExtraMoves(moves, isPaid                              ? ExtraMovesSource::Continue
                                  : continueType == ContinueType::Ads ? ExtraMovesSource::ContinueAds
                                                                      : continueType);
}

// Needs the simulation and turnsWorth, so it has to run before End.
void GameBoard::WriteToPlayedLevelResult(LevelPlayedInfo& result) const {
    auto& goals = simulation->System<match3::CollectSlotAssignSystem>();
    // Leaving before the first move counts as Undetermined; after one move it is Abandoned.
    const bool isUntouched = levelEndResult.state == LevelEndState::Abandoned && session->MovesUsed < 1;
    result.EndState = isUntouched ? LevelEndState::Undetermined : levelEndResult.state;
    result.LevelSeed = session->LevelSeed;
    result.Score = session->Points;
    // One star for a win, otherwise none.
    result.Stars = result.EndState == LevelEndState::Completed;
    result.GoalPiecesCollected = goals.GetTotalGoalProgress();
    result.MovesLeftBeforeAftermath = session->MovesLeft;
    result.MovesUsed = session->MovesUsed;
    result.Shuffles = session->Shuffles;
    result.TotalUselessMoves = turnsWorth->TotalUselessMoves;
    result.BiggestStreakOfUselessMoves = turnsWorth->BiggestStreakOfUselessMoves;
    result.GoalsDistancePerMove = turnsWorth->GoalsDistancePerMove;
    result.extraMovesAdded = session->ExtraMoves();
    result.GoalsLeft.clear();
    const std::vector<match3::RemainingGoal> work = match3::GetRemainingGoals(*simulation);
    // Both lists are read with the same index, so they must keep the goals in the same order.
    for (size_t i = 0; i < work.size(); ++i)
        result.GoalsLeft.push_back({work[i].goal.id, goals.Goals()[i]->AmountLeft(), work[i].remaining});
}

// The loss comes from Decide finding no moves, so a goal already completed still wins.
void GameBoard::CheatFail() {
    session->MovesLeft = 0;
    session->MovesChanged.Raise();
}

static GameBoard& RunningBoard() {
    if (auto* board = engine::Scene::FindFirst<GameBoard>()) return *board;
    throw std::runtime_error("No level is being played");
}

std::string WinLevel() {
    RunningBoard().CheatComplete();
    return "The level is won.";
}

std::string PlayMove() {
    // The fixed seed makes the choices repeatable from one run of the program to the next.
    static match3::Random choice(1);
    GameBoard& board = RunningBoard();
    const auto tap = match3::ChooseTap(board.Simulation(), choice);
    if (!tap) return "No tap does anything.";
    // Raised as a touch, so the command is bound by the same checks as a finger. The returned cell
    // tells where it tapped, not that a move was used.
    board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(*tap));
    return tap->ToString();
}

std::string LoseLevel() {
    RunningBoard().CheatFail();
    return "The level is lost.";
}

}  // namespace levelplay
