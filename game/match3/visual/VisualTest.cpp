#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/match3/Goals.h"
#include "game/match3/Headless.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/match3/visual/GoalFlights.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/match3/visual/PieceMotion.h"
#include "game/match3/visual/VisualSimulation.h"

namespace match3 {
namespace {

TEST(EventRunner, PlaysInLogicTimeAndInTheOrderOfRecording) {
    EventRunner runner;
    std::string played;
    const auto play = [&](char name) { return [&played, name] { played += name; }; };
    runner.SyncronizeLogicTime();
    runner.Run(play('a'));
    runner.IncrementLogicTime(0.3f);
    runner.Run(play('c'));
    runner.Run(play('b'), -0.3f);
    EXPECT_EQ(played, "");
    runner.Update(0);
    EXPECT_EQ(played, "ab");
    EXPECT_TRUE(runner.AnyPending());
    runner.Paused = true;
    runner.Update(1);
    EXPECT_EQ(played, "ab");
    runner.Paused = false;
    runner.Update(0.31f);
    EXPECT_EQ(played, "abc");
    EXPECT_FALSE(runner.AnyRunning());
}

TEST(EventRunner, WhatItPlaysMayRecordAndClear) {
    EventRunner runner;
    int played = 0;
    runner.Run([&] { runner.Run([&] { ++played; }); });
    runner.Update(0);
    EXPECT_EQ(played, 1);

    runner.Run([&] { ++played; }, 5);
    runner.Run([&] {
        runner.Clear();
        runner.Run([&] { played += 10; });
    });
    runner.Update(0);
    EXPECT_EQ(played, 11);
    EXPECT_FALSE(runner.AnyRunning());
}

TEST(CollectGoals, PiecesOfOneMomentFlyAsOneReads) {
    using Order = CollectGoalAnimator::CollectedPieceOrder;
    std::vector<std::shared_ptr<Order>> pieces;
    for (auto [x, y, step] :
         {std::tuple(50, 100, 1), std::tuple(10, 103, 1), std::tuple(0, 40, 1), std::tuple(9, 9, 2)})
        pieces.push_back(std::make_shared<Order>(Vec2(x, y), step));
    CollectGoalAnimator::Order(pieces);
    std::vector<std::pair<float, float>> found;
    for (auto& piece : pieces) found.emplace_back(piece->StartPosition.x, piece->Delay);
    EXPECT_EQ(found, (std::vector<std::pair<float, float>>{{10, 0}, {50, 0.1f}, {0, 0.2f}, {9, 0}}));

    for (int x = 0; x < 80; ++x) pieces.push_back(std::make_shared<Order>(Vec2(x, 0), 3));
    CollectGoalAnimator::Order(pieces);
    EXPECT_LT(pieces.back()->Delay, 2) << "a whole board, and the player wants to see the next one";
}

class OnScreen : public testing::Test {
protected:
    OnScreen() { engine::Clock::MakeVirtual(); }
    ~OnScreen() override { engine::Scene::Clear(); }
};

TEST_F(OnScreen, AShadowStaysBetweenThePieceAndItsGoal) {
    auto& flight = Object::Create("flight").Add<CollectGoalBezierAnimator>();
    flight.shadow = "Shadow";
    flight.startTangent = {0, 160};
    flight.endTangent = {-60, -120};
    flight.movementCurve = Curve::Linear(0, 0, 1, 1);
    Object& panel = Object::Create("panel");
    for (const float across : {5.f, 200.f}) {
        Object& piece = Object::Create("piece", &panel);
        piece.Add<ui::UISprite>();
        Fiber flying(flight.Animate({.piece = &piece, .startPosition = {0, 0, 0}, .endPosition = {across, 500, 0}}));
        for (int frame = 0; frame < 50; ++frame) {
            engine::Application::Step(1 / 60.f);
            const Vec3 shadow = panel.Children().back()->transform.Position();
            EXPECT_GE(shadow.y, 0) << "it would run down over the board";
            EXPECT_LE(shadow.y, 500);
        }
        flying.Terminate();
        piece.DestroyNow();
    }
}

class BoardOnScreen : public OnScreen, public testing::WithParamInterface<int> {
protected:
    BoardOnScreen() {
        Object& panel = Object::Create("Panel");
        auto& area = Object::Create("Slots", &panel).Add<ui::UIElement>();
        area.SetSize({390, 92});
        goals = &Object::Create("Goals", &board.GetObject()).Add<CollectGoalAnimator>();
        goals->area = &area;
        goals->slotTemplate = Resources::Load<engine::Template>("Board/GoalSlot");
        goals->defaultCollectAnimator = &goals->GetObject().Add<CollectGoalBezierAnimator>();
        board.Initialize(shown);
    }
    ~BoardOnScreen() override { board.End(); }

    void Advance(float time) {
        engine::Application::Step(time);
        board.Step(time);
    }
    void ComeToRest() {
        for (int frame = 0; frame < 2000 && !board.IsAtRest(); ++frame) Advance(1 / 60.f);
        ASSERT_TRUE(board.IsAtRest());
        for (int frame = 0; frame < 60; ++frame) Advance(1 / 60.f);
    }
    void ComparePictures(const std::string& when);

    const EntityTemplateDatabase pieces = EntityTemplateDatabase::FromResources();
    LevelSimulation shown{pieces}, blind{pieces};
    BlastVisualLevelSimulation& board = Create<BlastVisualLevelSimulation>("Board/Board");
    CollectGoalAnimator* goals;
};

// Of each piece that lies there: is it seen, in its cell, and as what it is? And does the panel tell how many are left?
void BoardOnScreen::ComparePictures(const std::string& when) {
    int seen = 0;
    for (Entity* piece : shown.World().Entities()) {
        Entity* twin = EntityReference::Of(*piece);
        if (!twin || piece->IsRemoved()) continue;
        ++seen;
        const Vec2 place = twin->GetComponent<Transform2d>()->Position;
        const Point point = piece->GetComponent<BoardPosition>()->Position();
        const std::string which = fmt::format("{} at {} {}", piece->Id(), point.ToString(), when);
        EXPECT_LT(glm::distance(place, LogicToVisual(point)), 1) << which;
        const auto& renderable = *twin->GetComponent<Renderable>();
        EXPECT_TRUE(renderable.Visible) << which;
        ASSERT_TRUE(renderable.SceneObject) << which;
        EXPECT_TRUE(renderable.SceneObject->IsActiveInHierarchy()) << which;
        if (auto* look = renderable.SceneObject->Get<VisualPieceSprite>())
            EXPECT_EQ(look->sprite->SpriteName, VisualPieceSprite::SpriteName(*look->sprite->Atlas, *piece)) << which;
        if (auto* look = renderable.SceneObject->Get<VisualNormalPiece>()) {
            const auto* merge = piece->GetComponent<ClusterMergeInfo>();
            EXPECT_EQ(look->nakedIcon->SpriteName, look->setup->GetPieceInfo(look->CurrentColor())->sprite) << which;
            EXPECT_EQ(look->mergeIcon->GetObject().IsActive(),
                      merge && !look->setup->GetPowerIcon(merge->groupMergeType, merge->directionType).empty())
                << which;
            if (look->mergeIcon->GetObject().IsActive())
                EXPECT_FLOAT_EQ(look->mergeIcon->GetTransform().LocalScale().x, 1) << which;
        }
    }
    EXPECT_GT(seen, 20);
    EXPECT_EQ(board.VisualWorld().Entities().size(), static_cast<size_t>(seen));
    const auto wanted = shown.System<CollectSlotAssignSystem>().Goals();
    const auto slots = goals->GetCollectGoalCenters();
    ASSERT_EQ(slots.size(), wanted.size());
    for (size_t i = 0; i < slots.size(); ++i)
        EXPECT_EQ(slots[i]->Get<CollectGoalSlot>()->ShownAmount(), wanted[i]->AmountLeft())
            << wanted[i]->GoalType.id << " " << when;
}

// The picture changes nothing about the game, whatever the frames are like, and tells the truth whenever it rests: also
// when the player taps quickly, and after shuffles.
TEST_P(BoardOnScreen, FollowsTheRules) {
    const auto level = Resources::Load<Level>(fmt::format("Levels/{:03}", GetParam()));
    ASSERT_TRUE(level);
    for (auto* simulation : {&shown, &blind}) {
        simulation->LoadLevel(*level, 7);
        simulation->Step(0);
    }
    Random choice(3), frames(11);
    for (int taps = 1; taps <= 30; ++taps) {
        const auto tap = ChooseTap(blind, choice);
        if (!tap) break;
        blind.Simulate(*tap);
        shown.Simulate(*tap);
        ASSERT_EQ(ToText(shown), ToText(blind)) << "after tap " << taps;
        // The next tap comes as soon as it may, or later; much still falls then.
        for (int frame = frames.Range(0, 40); frame > 0 || board.EventRunner().AnyPending() || board.IsShuffling();
             --frame)
            Advance(frames.Range(0, 9) == 0 ? 0.33f : 0.002f + 0.12f * frames.Value());
        if (taps % 6 != 0) continue;
        ASSERT_NO_FATAL_FAILURE(ComeToRest());
        ASSERT_NO_FATAL_FAILURE(ComparePictures(fmt::format("after tap {}", taps)));
        for (auto* simulation : {&shown, &blind}) {
            simulation->System<ShuffleSystem>().Shuffle();
            simulation->Simulate(std::nullopt);
        }
        ASSERT_NO_FATAL_FAILURE(ComeToRest());
        ASSERT_NO_FATAL_FAILURE(ComparePictures(fmt::format("after the shuffle that followed tap {}", taps)));
    }
}

class GoalsOnScreen : public BoardOnScreen {
protected:
    void Open(const Level& level) {
        shown.LoadLevel(level, 7);
        shown.Step(0);
        ComeToRest();
    }
};

// Weeds grow, so their goal counts those that are left, and not those that are gone.
TEST_F(GoalsOnScreen, TheLastWeedIsHeardAsItLands) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0, "Blue": 1, "Yellow": 2},
        "goals": [{"piece": "Weed", "count": 1}, {"piece": "Cookie", "count": 99}],
        "legend": {"W": "Weed"}, "board": ["Wrr", "bbr", "yyr"]})");
    Open(*level);
    const auto& weeds = *goals->GetCollectGoalCenters().front()->Get<CollectGoalSlot>();
    EXPECT_EQ(weeds.ShownAmount(), 1);
    int landed = 0, done = 0;
    On lands{goals->PieceLanded, [&] { landed += weeds.ShownAmount() == 0 ? 1 : 0; }};
    On completes{goals->GoalCompleted, [&] { ++done; }};
    shown.Simulate(Point{1, 2});
    ComeToRest();
    EXPECT_EQ(weeds.ShownAmount(), 0);
    EXPECT_GE(landed, 1);
    EXPECT_EQ(done, 1);
}

TEST_F(GoalsOnScreen, TheNumberGoesDownWithEachPieceThatLands) {
    const auto level =
        Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "color": "Red", "count": 6}],
        "board": ["grgrb", "rrrrb", "gbgbg"]})");
    Open(*level);
    const auto& red = *goals->GetCollectGoalCenters().front()->Get<CollectGoalSlot>();
    std::vector<int> numbers;
    On lands{goals->PieceLanded, [&] { numbers.push_back(red.ShownAmount()); }};
    shown.Simulate(Point{2, 1});
    ComeToRest();
    EXPECT_EQ(numbers, (std::vector{5, 4, 3, 2, 1, 0}));
}

TEST_F(GoalsOnScreen, APieceLeavesForItsGoalWholeAndAsLargeAsItLay) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0},
        "goals": [{"piece": "BubbleDispenser3x3", "count": 1}, {"piece": "LayerCake", "count": 1}],
        "legend": {"D": {"piece": "BubbleDispenser3x3", "Health": {"Hitpoints": 1}},
                   "L": {"piece": "LayerCake", "Health": {"Hitpoints": 1}}},
        "board": ["b___g", "g___b", "bD__L", "rrrrr"]})");
    Open(*level);
    goals->GetObject().Get<CollectGoalBezierAnimator>()->movementCurve = Curve({{0, 0}, {3, 1}});
    const auto& panel = goals->area->GetObject().Parent()->Children();
    const size_t before = panel.size();
    shown.Simulate(Point{0, 0});
    const std::pair<Vec2, float> places[]{{{2, 2}, 3}, {{4, 1}, 1}};  // the middle, and how many cells wide
    for (size_t i = 0; i < 2; ++i) {
        for (int frame = 0; frame < 60 && panel.size() <= before + i; ++frame) Advance(1 / 60.f);
        ASSERT_GT(panel.size(), before + i);
        const auto& picture = *panel[before + i]->Get<ui::UISprite>();
        EXPECT_EQ(picture.SpriteName, goals->GetCollectGoalCenters()[i]->Get<CollectGoalSlot>()->picture->SpriteName);
        const auto& [middle, width] = places[i];
        const float scale = board.GetObject().transform.Scale().x;
        EXPECT_NEAR(picture.Size().x * picture.GetTransform().Scale().x, width * cellSize * scale, scale);
        const Vec3 start = board.GetObject().transform.PointToWorld({middle * cellSize, 0});
        EXPECT_LT(glm::distance(Vec2(picture.GetTransform().Position()), Vec2(start)), 5 * scale) << i;
    }
}

TEST_F(GoalsOnScreen, WhatIsCollectedLaterFliesAboveTheRest) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "board": ["gbg", "bgb", "rrr", "yyy"]})");
    Open(*level);
    goals->GetObject().Get<CollectGoalBezierAnimator>()->movementCurve = Curve({{0, 0}, {3, 1}});
    const auto& panel = goals->area->GetObject().Parent()->Children();
    float nearest = 0;
    for (int tap = 0; tap < 2; ++tap) {
        const size_t before = panel.size();
        shown.Simulate(Point{0, 0});
        for (int frame = 0; frame < 60 && panel.size() < before + 3; ++frame) Advance(1 / 60.f);
        ASSERT_EQ(panel.size(), before + 3);
        const float above = nearest;
        for (size_t i = before; i < panel.size(); ++i) {
            const float depth = panel[i]->transform.Position().z;
            EXPECT_LT(depth, above);
            nearest = std::min(nearest, depth);
        }
    }
}

// A lantern goes off a moment after the tap: by then the goal has taken in the weeds that the tap itself has hit.
TEST_F(GoalsOnScreen, WeedsThatGoOneAfterTheOtherAreAllCounted) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Weed", "count": 7}],
        "legend": {"W": "Weed", "L": "Lantern"}, "board": ["gWWWb", "bWLWg", "gWrrb", "b   W"]})");
    Open(*level);
    const auto& weeds = *goals->GetCollectGoalCenters().front()->Get<CollectGoalSlot>();
    EXPECT_EQ(weeds.ShownAmount(), 7);
    shown.Simulate(Point{2, 1});
    ComeToRest();
    EXPECT_EQ(weeds.ShownAmount(), 1) << ToText(shown);
}

// All pieces are about to go, so the flower bed puts its seeds in the place of one that is hit only after that.
TEST_F(GoalsOnScreen, APieceMayBeReplacedBeforeItIsCollected) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 9}],
        "legend": {"F": "FlowerBed", "M": {"piece": "Magic", "color": "Red"}}, "board": ["FMMgb"]})");
    Open(*level);
    shown.Simulate(Point{1, 0});
    ComeToRest();
    const auto& wanted = *shown.System<CollectSlotAssignSystem>().Goals().front();
    EXPECT_EQ(goals->GetCollectGoalCenters().front()->Get<CollectGoalSlot>()->ShownAmount(), wanted.AmountLeft());
    EXPECT_EQ(wanted.AmountLeft(), 7);
}

TEST_F(GoalsOnScreen, WhatALevelLetsFallIsSeenToFall) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 9}],
        "legend": {"R": {"piece": "Rock", "Health": {"Hitpoints": 2}, "Gravity": {}}}, "board": ["Rg", "rr", "bb"]})");
    Open(*level);
    shown.Simulate(Point{0, 1});
    ComeToRest();
    const Entity& rock = **std::ranges::find(shown.World().Entities(), "Rock", &Entity::Id);
    EXPECT_EQ(EntityReference::Of(rock)->GetComponent<Transform2d>()->Position, Vec2(0, 100));
}

TEST_F(GoalsOnScreen, SignsComeWithTheGroupsThatAShuffleHasMade) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "board": ["yybrbr", "rbrbrb", "brbrbr", "rbrbrb", "brbrbr"]})");
    Open(*level);
    const auto signs = [this] {
        const auto looks = board.GetObject().FindAllBelow<VisualNormalPiece>();
        return std::ranges::count_if(looks, [](auto* look) { return look->mergeIcon->GetObject().IsActive(); });
    };
    shown.Simulate(Point{0, 4});
    ASSERT_TRUE(board.IsShuffling());
    for (; board.IsShuffling(); Advance(1 / 60.f)) EXPECT_EQ(signs(), 0);
    EXPECT_GT(signs(), 4);
}

TEST_F(GoalsOnScreen, ABoardMayStayAsItIsSeen) {
    const auto level = Resources::Load<Level>("Levels/010");
    Open(*level);
    const size_t seen = board.VisualWorld().Entities().size();
    Random choice(3);
    for (const bool stops : {false, true}) {
        board.StopIncomingVisualChanges(stops);
        shown.Simulate(*ChooseTap(shown, choice));
        ComeToRest();
        EXPECT_EQ(board.VisualWorld().Entities().size(), seen);
        const auto isHidden = [](Entity* piece) {
            return piece->HasComponent<CellElement>() && !EntityReference::Of(*piece);
        };
        EXPECT_EQ(std::ranges::any_of(shown.World().Entities(), isHidden), stops) << "what came from above";
    }
}

TEST_F(OnScreen, AColourMayShowWithoutDelay) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Level::FromJson(R"({"colors": ["Red"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"P": {"piece": "PaintBucket", "color": "Blue"}}, "board": ["rrP"]})");
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 7);
    board.Step(0);
    Entity& bucket = **std::ranges::find(simulation.World().Entities(), "PaintBucket", &Entity::Id);
    const auto& twin = *EntityReference::Of(bucket);
    const auto& shown = *twin.GetComponent<Renderable>()->SceneObject->Get<VisualPieceSprite>()->sprite;
    bucket.GetComponent<Colorable>()->SetColor(ColorType::Red);
    EXPECT_EQ(shown.SpriteName, "PaintBucketBlue") << "playback has not come there";
    bucket.GetComponent<Colorable>()->SetColourNoVisualDelay(ColorType::Green);
    EXPECT_EQ(shown.SpriteName, "PaintBucketGreen");
    board.End();
}

TEST_F(OnScreen, AnEditorSeesEachPieceInItsPlace) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Level::FromJson(R"({"colors": ["Red"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"R": "Rock"}, "board": ["rgR", "_b_"]})");
    LevelSimulation simulation(pieces, nullptr, LevelSimulation::Mode::Show);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation, true);
    simulation.LoadLevel(*level, 7);
    board.Step(0);
    int seen = 0;
    for (const Entity* piece : simulation.World().Entities()) {
        const Entity* twin = EntityReference::Of(*piece);
        if (!twin) continue;
        ++seen;
        EXPECT_TRUE(twin->GetComponent<Renderable>()->Visible);
        EXPECT_EQ(twin->GetComponent<Transform2d>()->Position,
                  LogicToVisual(piece->GetComponent<BoardPosition>()->Position()));
    }
    EXPECT_EQ(seen, 4);
    const Vec3 place = board.GetObject().transform.LocalPosition();
    simulation.CreatePieceAt("Cell", {5, 0});
    simulation.Step(0);
    EXPECT_NE(board.GetObject().transform.LocalPosition(), place) << "a new cell is framed at once";
    board.End();
}

TEST_F(OnScreen, EachHitOfATapTakesItsOwnPartOfAPiece) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Level::FromJson(R"({"colors": ["Red"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"R": {"piece": "Rock", "Health": {"Hitpoints": 3}, "CellElement": {"size": {"x": 2, "y": 1}}}},
        "board": ["rrR_"]})");
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 7);
    board.Step(0);
    Entity& rock = **std::ranges::find(simulation.World().Entities(), "Rock", &Entity::Id);
    const auto& look = *EntityReference::Of(rock)->GetComponent<Renderable>()->SceneObject;
    const auto& shown = *look.Get<VisualPieceSprite>()->sprite;
    EXPECT_EQ(shown.SpriteName, "Rock3");
    EXPECT_EQ(ui::GetElementSize(shown.GetObject()), Vec2(200, 100)) << "over both its cells";
    rock.GetComponent<Health>()->DoDamage(1, false);
    board.EventRunner().IncrementLogicTime(0.3f);
    rock.GetComponent<Health>()->DoDamage(1, false);
    board.Step(0.1f);
    EXPECT_EQ(shown.SpriteName, "Rock2");
    board.Step(0.3f);
    EXPECT_EQ(shown.SpriteName, "Rock1");
    board.End();
}

// The rules shuffle at once; on screen the pieces fall to where they were then, and only now fly to their new cells.
TEST_F(OnScreen, AShuffleWaitsForWhatFalls) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "board": ["ggy", "byb", "gbg", "yrr"]})");
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 7);
    simulation.Step(0);
    board.Step(0);
    std::map<Entity*, Point> places;
    On shuffled{simulation.System<ShuffleSystem>().ShuffleStarted, [&](const std::vector<Entity*>& shuffledPieces) {
                    for (Entity* piece : shuffledPieces)
                        places[piece] = piece->GetComponent<BoardPosition>()->Position();
                }};
    bool hasFlown = false;
    On flying{board.GetObject().Get<VisualShufflerAnimator>()->ShuffleAnimationStarted, [&] {
                  hasFlown = true;
                  for (auto& [piece, place] : places) {
                      const Vec2 shown = EntityReference::Of(*piece)->GetComponent<Transform2d>()->Position;
                      EXPECT_LT(glm::distance(shown, LogicToVisual(place)), 1) << place.ToString();
                  }
              }};
    simulation.Simulate(Point{1, 0});
    EXPECT_EQ(places.size(), 10u);
    for (int frame = 0; frame < 300 && !board.IsAtRest(); ++frame) {
        engine::Application::Step(1 / 60.f);
        board.Step(1 / 60.f);
        EXPECT_TRUE(board.IsShuffling() || board.IsAtRest());
    }
    EXPECT_TRUE(hasFlown && board.IsAtRest());
    board.End();
}

// The board of another level may come in the middle of it.
TEST_F(GoalsOnScreen, AShuffleEndsWithItsLevel) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0, "Blue": 1, "Green": 1},
        "goals": [{"piece": "Cookie", "count": 99}], "board": ["gbgbg", "bgbgb", "gbgbg", "bgbgb", "rrgbg"]})");
    for (const int frames : {0, 5, 20}) {
        Open(*level);
        shown.System<ShuffleSystem>().Shuffle();
        shown.Simulate(std::nullopt);
        EXPECT_TRUE(board.IsShuffling());
        for (int i = 0; i < frames; ++i) Advance(1 / 60.f);
        shown.LoadLevel(*level, 8);
        shown.Step(0);
        EXPECT_FALSE(board.IsShuffling()) << "after " << frames << " frames";
        ComeToRest();
        ASSERT_NO_FATAL_FAILURE(ComparePictures("after another level has come"));
    }
}

// Into a portal a piece vanishes, and a stream carries it in sight; over a gap it can only vanish too.
TEST_F(GoalsOnScreen, APortalIsNoStream) {
    for (auto& [rows, legend, portals, vanishes] : std::vector<std::tuple<std::string, std::string, int, bool>>{
             {R"("g ", "T_")", R"("T": ["Cookie", {"piece": "Teleport", "Teleport": {"target": {"x": 1, "y": 0}}}])", 2,
              true},
             {R"("g ", ">_")", R"(">": [{"piece": "Cell", "Gravitation": {"Direction": "Right"}}, "Cookie"])", 0,
              false},
             {R"("g  ", "> _")", R"(">": [{"piece": "Cell", "Gravitation": {"Direction": "Right"}}, "Cookie"])", 0,
              true}}) {
        const auto level =
            Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}], "legend": {)" +
                            legend + R"(}, "board": [)" + rows + "]}");
        int flashes = 0;
        On in{board.System<BlastVisualGravitySystem>()->PieceTeleportingInAt, [&] { ++flashes; }};
        On out{board.System<BlastVisualGravitySystem>()->PieceTeleportingOutAt, [&] { ++flashes; }};
        shown.LoadLevel(*level, 7);
        shown.Step(0);
        shown.Simulate(std::nullopt);
        bool shrinks = false;
        for (int i = 0; i < 200; ++i) {
            Advance(1 / 60.f);
            for (Entity* piece : shown.World().Entities())
                if (Entity* twin = piece->HasComponent<Gravity>() ? EntityReference::Of(*piece) : nullptr)
                    shrinks |= twin->GetComponent<Transform2d>()->Scale.y < 0.5f;
        }
        EXPECT_EQ(flashes, portals) << rows;
        EXPECT_EQ(shrinks, vanishes) << rows;
    }
}

// It comes from above and is gone to a higher place, all within one long frame.
TEST_F(GoalsOnScreen, APieceThatAPortalTakesUpAtOnceIsSeenThere) {
    const auto level = Level::FromJson(R"({"colors": ["Red"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"=": {"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 0}},
                   "T": {"piece": "Teleport", "Teleport": {"target": {"x": 0, "y": 2}}}}, "board": ["_", "=", "T"]})");
    shown.LoadLevel(*level, 7);
    shown.Simulate(std::nullopt);
    for (int frame = 0; frame < 9; ++frame) Advance(0.33f);
    ComeToRest();
    int seen = 0;
    for (const Entity* piece : shown.World().Entities())
        if (piece->Id() == "Cookie" && piece->HasComponent<CellElement>())
            seen += EntityReference::Of(*piece)->GetComponent<Renderable>()->Visible;
    EXPECT_EQ(seen, 3);
}

TEST_F(GoalsOnScreen, ALargePieceWobblesWhereverItIsTapped) {
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"D": "BubbleDispenser3x3"}, "board": ["gbgbg", "b___b", "g___g", "bD__b", "gbgbg"]})");
    Open(*level);
    std::string wobbled;
    On wobbles{board.System<PieceClickWobblerSystem>()->Wobbled, [&](Entity& piece) { wobbled += piece.Id()[0]; }};
    for (const Point cell : {Point(1, 1), Point(2, 2), Point(3, 3), Point(4, 2), Point(3, 4)}) {
        shown.Simulate(cell);
        for (int frame = 0; frame < 30; ++frame) Advance(1 / 60.f);
    }
    EXPECT_EQ(wobbled, "BBBCC");
}

TEST_F(GoalsOnScreen, PiecesFlyAlsoWhereNothingSaysHow) {
    goals->defaultCollectAnimator = nullptr;
    goals->movementCurve = Curve::Linear(0, 0, 0.6f, 1);
    goals->downwardsMovement = -50;
    const auto level =
        Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "color": "Red", "count": 3}],
        "board": ["gbg", "rrr"]})");
    Open(*level);
    const auto& red = *goals->GetCollectGoalCenters().front()->Get<CollectGoalSlot>();
    int landed = 0;
    On lands{goals->PieceLanded, [&] { ++landed; }};
    shown.Simulate(Point{1, 0});
    ComeToRest();
    EXPECT_EQ(landed, 3);
    EXPECT_EQ(red.ShownAmount(), 0);
    EXPECT_TRUE(red.goalCompletePivot->IsActive());
}

INSTANTIATE_TEST_SUITE_P(Levels, BoardOnScreen, testing::Range(1, 101));

}  // namespace
}  // namespace match3
