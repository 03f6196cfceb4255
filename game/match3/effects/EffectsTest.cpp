#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Random.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/match3/Headless.h"
#include "game/match3/effects/EffectPool.h"
#include "game/match3/effects/SpecialPieces.h"
#include "game/match3/effects/spare/PieceEffects.h"
#include "game/match3/effects/spare/ScaleEffects.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/match3/visual/VisualGravity.h"
#include "game/match3/visual/VisualSimulation.h"
#include "game/ui/Label.h"

using namespace match3;

namespace {

// With the effects of the game.
class Effects : public testing::Test {
protected:
    Effects() {
        engine::Files::SetAssetFolder(PACKED_ASSETS);
        engine::Clock::MakeVirtual();
        engine::GlobalRandom::Seed(1);
    }
    ~Effects() override { engine::Scene::Clear(); }

    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::Application::Step(1 / 60.0f);
    }
    static size_t Copies() {
        auto* owner = engine::Scene::Find("[EffectPool]");
        return owner ? owner->Children().size() : 0;
    }

    // On the screen, until this is gone.
    struct PlayedLevel {
        explicit PlayedLevel(const char* json) : level(Level::FromJson(json)) {
            board.Initialize(simulation);
            simulation.LoadLevel(*level, 1, 0);
        }
        ~PlayedLevel() { board.End(); }
        void Step() const {
            board.Step(1 / 60.0f);
            Frames(1);
        }
        int CountAfterTap(const std::string& effect) {  // on the first cell
            int count = 0;
            On spawned{EffectPool::EffectSpawned,
                       [&](const std::string& name, SpawnedEffect&) { count += name == effect; }};
            simulation.Simulate(Point(0, 0));
            for (int i = 0; i < 100; ++i) Step();
            return count;
        }
        const std::unique_ptr<Level> level;
        const EntityTemplateDatabase pieces = EntityTemplateDatabase::FromResources();
        BlastVisualLevelSimulation& board = Create<BlastVisualLevelSimulation>("Board/Board");
        LevelSimulation simulation{pieces};
    };
};

TEST_F(Effects, OneThatHasGrownBursts) {
    Object &object = Object::Create("Pop"), &pivot = Object::Create("Pivot", &object);
    auto& effect = object.Add<ScaleAndPlayParticleEffect>();
    effect.scalePivot = &pivot;
    effect.scaleCurve = Curve::Linear(0, 0, 0.5f, 1);
    effect.particles = &object.Add<engine::ParticleSystem>();
    effect.StartEffect(false, {});
    Frames(15);
    EXPECT_NEAR(pivot.transform.LocalScale().x, 0.5f, 0.05f);
    Frames(18);
    EXPECT_TRUE(!pivot.IsActive() && effect.IsRunning());
    Frames(static_cast<int>(effect.particles->TotalTime() * 60) + 2);
    EXPECT_FALSE(effect.IsRunning());
}

TEST_F(Effects, ComeBackHoweverTheyEnd) {
    auto& pool = EffectPool::Instance();
    EXPECT_FALSE(pool.SpawnEffect("NoSuchEffect", {}));
    const auto spawn = [&](Vec3 place = {}) -> SpawnedEffect& {
        return *pool.SpawnEffect("BombEffect", {place, 3, 2});
    };

    int finished = 0;
    auto& first = spawn({5, 6, 700});
    first.onFinished = [&] { ++finished; };
    EXPECT_EQ(first.GetTransform().Position(), Vec3(5, 6, -10));
    EXPECT_EQ(first.GetObject().layer, 3);
    EXPECT_FLOAT_EQ(spawn().GetTransform().Position().z, -10.1f);
    EXPECT_EQ(pool.CountPlaying("BombEffect"), 2);
    Frames(90);
    EXPECT_EQ(finished, 1);
    EXPECT_FALSE(pool.AnyEffectsPlaying());
    EXPECT_FALSE(first.GetObject().IsActive());

    auto& cut = spawn();
    cut.onFinished = [&] { ++finished; };
    cut.Terminate();
    EXPECT_FALSE(pool.AnyEffectsPlaying());
    spawn().GetObject().Destroy();  // with something that it was attached to
    Frames(1);
    EXPECT_FALSE(pool.AnyEffectsPlaying());
    spawn();
    spawn();
    pool.TerminateAllRunningEffects();
    EXPECT_FALSE(pool.AnyEffectsPlaying());
    Frames(90);
    EXPECT_EQ(finished, 1);
}

TEST_F(Effects, AllEndWithinThreeSecondsAndAreUsedAgain) {
    auto& pool = EffectPool::Instance();
    size_t copies = 0;
    for (int round = 0; round < 3; ++round) {
        for (auto& path : engine::Resources::List("Effects")) {
            const std::string name = path.substr(path.rfind('/') + 1);
            pool.SpawnEffect(name, {}, {.color = ColorType::Pink, .targets = {{{200, 300, 0}}}});
            Frames(180);
            EXPECT_FALSE(pool.AnyEffectsPlaying()) << name;
        }
        if (round > 0) EXPECT_EQ(Copies(), copies);
        copies = Copies();
    }
    EXPECT_GT(copies, 30u);
}

// One tap on the middle of a small board, and all that bursts and flies after it.
TEST_F(Effects, BelongToWhatATapDoes) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    using Counts = std::map<std::string, int>;
    for (auto& [rows, expected] : std::vector<std::pair<std::string, Counts>>{
             {R"("bgb", "grr", "bgb")", {{"ParticlesCookie", 2}}},
             {R"("bgb", "rRg", "gbr")", {{"RocketEffect", 1}, {"ParticlesCookie", 2}, {"AttackIndicatorEffect", 3}}},
             {R"("bgb", "gOg", "bgr")", {{"BombEffect", 1}, {"ParticlesCookie", 8}, {"AttackIndicatorEffect", 9}}},
             {R"("rgb", "gMg", "bgr")",
              {{"MagicEffect", 1},
               {"MagicRayEffect", 2},
               {"MagicHitEffect", 2},
               {"MagicExplodeEffect", 1},
               {"ParticlesCookie", 2},
               {"AttackIndicatorEffect", 1}}},
             {R"("bgb", "Prr", "gXg")",
              {{"ParticlesCookie", 2},
               {"ParticlesPaintBucket", 1},
               {"PaintMixerDropsEffect", 5},
               {"PaintSplashEffect", 5},
               {"ParticlesBox", 1}}}}) {
        const auto level = Level::FromJson(
            R"({"colors": ["Green", "Blue"], "goals": [{"piece": "Cookie", "color": "Red", "count": 99}], "legend": {
                "M": {"piece": "Magic", "color": "Red"}, "P": {"piece": "PaintBucket", "color": "Red"}, "X": "Box",
                "R": "Rocket", "O": "Bomb"},
                "board": [)" +
            rows + "]}");
        LevelSimulation simulation(pieces);
        auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
        board.Initialize(simulation);
        simulation.LoadLevel(*level, 1, 0);
        Counts counts;
        On counted{EffectPool::EffectSpawned, [&](const std::string& name, auto&) { ++counts[name]; }};
        simulation.Simulate(Point(1, 1));
        for (int i = 0; i < 200; ++i) {
            board.Step(1 / 60.0f);
            Frames(1);
        }
        EXPECT_EQ(counts, expected) << rows;
        board.GetObject().DestroyNow();
    }
}

// Taps as soon as the board takes them, long frames, and levels that are left in the middle.
TEST_F(Effects, LeaveNothingBehindOnAnyLevel) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    Random random(7);
    size_t copies = 0;
    int spawned = 0;
    On counted{EffectPool::EffectSpawned, [&] { ++spawned; }};
    for (int round = 0; round < 2; ++round) {
        for (auto& path : engine::Resources::List("Levels")) {
            const auto level = engine::Resources::Load<Level>(path);
            ASSERT_TRUE(level) << path;
            LevelSimulation simulation(pieces);
            auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
            board.Initialize(simulation);
            simulation.LoadLevel(*level, 1, 0);
            for (int taps = 0, frames = 0; taps < 12 && frames < 3000; ++frames) {
                if (!board.EventRunner().AnyPending()) {
                    const auto tap = ChooseTap(simulation, random);
                    if (!tap) break;
                    simulation.Simulate(*tap);
                    ++taps;
                }
                const float dt = frames % 50 == 0 ? 0.3f : 1 / 60.0f;
                board.Step(dt);
                engine::Application::Step(dt);
                ASSERT_LT(frames, 2999) << path << " is stuck";
            }
            board.GetObject().Destroy();
            Frames(1);
            EXPECT_FALSE(EffectPool::Instance().AnyEffectsPlaying()) << path;
        }
        if (round > 0) EXPECT_LE(Copies(), copies * 5 / 4);
        copies = Copies();
    }
    EXPECT_GT(spawned, 3000);
}

// The screen of a level that has been left is still there for a moment.
TEST_F(Effects, EndWithTheLevelWhosePiecesTheyHold) {
    std::optional<PlayedLevel> level(std::in_place, R"({"colors": ["Green"], "goals": [{"piece": "Cookie", "count": 9}],
        "legend": {"S": {"piece": "SpaceRocket",
                         "Gatherer": {"gathererGoalType": {"id": "Cookie"}, "gathererGoal": 5}}},
        "board": ["brr", "gSb"]})");
    level->simulation.Simulate(Point(1, 1));
    for (int i = 0; i < 60 && EffectPool::Instance().CountPlaying("GatheredPieceEffect") == 0; ++i) level->Step();
    ASSERT_GT(EffectPool::Instance().CountPlaying("GatheredPieceEffect"), 0);
    level.reset();
    EXPECT_FALSE(EffectPool::Instance().AnyEffectsPlaying());
}

TEST_F(Effects, ALockOpensWhenAllThatOpensItHasArrived) {
    PlayedLevel level(R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"K": ["Cookie", {"piece": "Lock", "Gatherer": {"gathererGoal": 3}}]}, "board": ["KKbrr", "KKgbr"]})");
    level.board.Step(0);
    int opened = 0;
    std::vector<On> removed;
    for (const Entity* piece : level.simulation.World().Entities())
        if (piece->Id() == "Lock")
            removed.emplace_back(EntityReference::Of(*piece)->Removed, [&] {
                ++opened;
                EXPECT_EQ(EffectPool::Instance().CountPlaying("GatheredPieceEffect"), 0);
            });
    level.simulation.Simulate(Point(4, 0));
    int seen = 0;
    for (int i = 0; i < 200; ++i) {
        level.Step();
        if (i == 20) EXPECT_TRUE(level.board.EventRunner().AnyPending());  // no taps through it
        seen = std::max(seen, EffectPool::Instance().CountPlaying("GatheredPieceEffect"));
    }
    EXPECT_EQ(seen, 3);
    EXPECT_EQ(opened, 4);
}

TEST_F(Effects, ARocketIsFilledBeforeItSetsOut) {
    PlayedLevel level(R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"S": {"piece": "SpaceRocket", "Gatherer": {"gathererGoalType": {"id": "Cookie"}, "gathererGoal": 4}}},
        "board": ["Sbybyrrrr"]})");
    level.board.Step(0);
    int rockets = 0;
    On heard{EffectPool::EffectSpawned, [&](const std::string& name, SpawnedEffect&) {
                 if (name != "SpaceRocketEffect") return;
                 ++rockets;
                 EXPECT_EQ(EffectPool::Instance().CountPlaying("GatheredPieceEffect"), 0);
             }};
    level.simulation.Simulate(Point(8, 0));
    for (int i = 0; i < 100; ++i) level.Step();
    EXPECT_EQ(rockets, 1);
}

// Two that are tapped together become something else, and neither flies.
TEST_F(Effects, ABeeFliesOnlyWhenItStingsSomebody) {
    for (const bool isAlone : {true, false}) {
        PlayedLevel level(isAlone ? R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
            "legend": {"H": "HelperMissile"}, "board": ["Hyby"]})"
                                  : R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
            "legend": {"H": "HelperMissile"}, "board": ["HHby"]})");
        level.board.Step(0);
        EXPECT_EQ(level.CountAfterTap("HelperMissileEffect"), isAlone);
    }
}

TEST_F(Effects, ABeeHasItsWingsAboveItWhereverItFlies) {
    for (const float side : {-500.0f, 500.0f}) {
        auto& bee = *EffectPool::Instance().SpawnEffect("HelperMissileEffect", {}, {.targets = {{{side, 0, 0}}}});
        Frames(30);
        const auto& body = bee.GetObject().FindBelow<ui::UISprite>()->GetTransform();
        EXPECT_GT(body.PointToWorld({0, 1, 0}).y, body.PointToWorld({0, 0, 0}).y) << side;
        EXPECT_GT((body.PointToWorld({1, 0, 0}).x - body.PointToWorld({0, 0, 0}).x) * side, 0) << "it looks ahead";
        bee.Terminate();
    }
}

TEST_F(Effects, AWireRunsBehindTheLampsThatItJoins) {
    for (const std::string rows : {R"("LL")", R"("L", "L")"}) {
        const std::string json = R"({"colors": ["Green"], "goals": [{"piece": "Cookie", "count": 99}],
            "legend": {"L": "ContiguousBlocker"}, "board": [)" +
                                 rows + "]}";
        PlayedLevel level(json.c_str());
        for (int i = 0; i < 3; ++i) level.Step();
        float lamps = -100, wires = -100;
        for (auto* lamp : level.board.GetObject().FindAllBelow<VisualContiguousBlocker>()) {
            lamps = std::max(lamps, lamp->GetTransform().Position().z);
            if (lamp->wire->GetObject().IsActive()) wires = lamp->wire->GetTransform().Position().z;
        }
        EXPECT_GT(wires, lamps) << rows;
    }
}

TEST_F(Effects, ALampOfOneFruitShowsItUntilItIsLit) {
    PlayedLevel level(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"L": {"piece": "ContiguousBlocker", "color": "Red"}, "l": "ContiguousBlocker"},
        "board": ["rrLll"]})");
    const auto pictures = [&] {
        std::set<std::string> names;
        for (auto* lamp : level.board.GetObject().FindAllBelow<VisualContiguousBlocker>())
            names.insert(lamp->sprite->SpriteName);
        return names;
    };
    for (int i = 0; i < 3; ++i) level.Step();
    EXPECT_EQ(pictures(), (std::set<std::string>{"ContiguousBlockerRed", "ContiguousBlockerOff"}));
    level.simulation.Simulate(Point(0, 0));
    for (int i = 0; i < 100; ++i) level.Step();
    EXPECT_EQ(pictures(), (std::set<std::string>{"ContiguousBlocker", "ContiguousBlockerOff"}));
}

TEST_F(Effects, EachFruitBecomesABombAsItIsHit) {
    PlayedLevel level(R"({"colors": ["Yellow"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"M": "Magic", "B": "Bomb"}, "board": ["MByyy"]})");
    level.board.Step(0);
    level.simulation.Simulate(Point(0, 0));
    std::set<std::ptrdiff_t> seen;
    for (int i = 0; i < 100; ++i) {
        level.Step();
        seen.insert(std::ranges::count_if(level.board.VisualWorld().Entities(), [](const Entity* twin) {
            auto* look = twin->GetComponent<Renderable>();
            return look && look->TemplateId == "Bomb" && look->Visible;
        }));
    }
    EXPECT_TRUE(seen.contains(1) && seen.contains(2)) << fmt::format("{}", fmt::join(seen, " "));
}

TEST_F(Effects, ARocketFromAboveComesWithoutAFlash) {
    PlayedLevel level(R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "spawn": [{"piece": "Rocket", "weight": 1}], "board": ["rr"]})");
    level.board.Step(0);
    EXPECT_EQ(level.CountAfterTap("PowerPieceSpawnedEffect"), 0);
    EXPECT_TRUE(level.simulation.FindCellFromPosition({0, 0})->FindComponentInCell<Rotatable>());
}

TEST_F(Effects, APieceThatStillFallsIsGatheredWhenItHasLanded) {
    PlayedLevel level(R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"S": {"piece": "SpaceRocket", "Gatherer": {"gathererGoalType": {"id": "Cookie"}, "gathererGoal": 9}}},
        "board": ["gg", "rr", "rrS"]})");
    level.board.Step(0);
    level.simulation.Simulate(Point(0, 0));
    for (int i = 0; i < 5; ++i) level.Step();
    ASSERT_EQ(EffectPool::Instance().CountPlaying("GatheredPieceEffect"), 4);
    std::vector<const Entity*> falling;
    for (int x : {0, 1})
        falling.push_back(
            EntityReference::Of(*level.simulation.FindCellFromPosition({x, 0})->Elements().front()->entity));
    int gathered = 0;
    On heard{EffectPool::EffectSpawned, [&](const std::string& name, SpawnedEffect&) {
                 if (name != "GatheredPieceEffect") return;
                 EXPECT_LE(++gathered, std::ranges::count_if(falling, &Entity::IsRemoved));
             }};
    level.simulation.Simulate(Point(0, 0));
    for (int i = 0; i < 60; ++i) level.Step();
    EXPECT_EQ(gathered, 2);
}

TEST_F(Effects, APieceKeepsItsColourUntilThePaintArrives) {
    PlayedLevel level(R"({"colors": ["Red", "Green", "Blue", "Yellow"], "goals": [{"piece": "Butterfly", "count": 9}],
        "legend": {"P": {"piece": "PaintMixer", "color": "Pink", "Counter": {"startValue": 1}}},
        "board": ["......", "......", "......", "......", "..PP..", "......"]})");
    const std::array<Point, 10> besideMixers{
        {{1, 1}, {4, 1}, {2, 2}, {3, 2}, {2, 0}, {3, 0}, {0, 0}, {5, 0}, {0, 3}, {5, 3}}};
    int painted = 0;
    for (int tap = 0; tap < 12; ++tap) {
        const auto tapped = std::ranges::find_if(besideMixers, [&](Point place) {
            return level.simulation.FindCellFromPosition(place)->FindComponentInCell<Matchable>()->GroupSize() > 1;
        });
        if (tapped == besideMixers.end()) break;
        level.simulation.Simulate(*tapped);
        std::map<const Entity*, std::vector<std::string>> looks;
        for (int i = 0; i < 200; ++i) {
            level.Step();
            for (const Entity* piece : level.simulation.World().Entities()) {
                const Entity* twin = EntityReference::Of(*piece);
                auto* look = twin ? twin->GetComponent<Renderable>() : nullptr;
                auto* shown = look && look->SceneObject ? look->SceneObject->FindBelow<VisualNormalPiece>() : nullptr;
                if (!shown) continue;
                auto& seen = looks[piece];
                if (seen.empty() || seen.back() != shown->nakedIcon->SpriteName)
                    seen.push_back(shown->nakedIcon->SpriteName);
                const bool isPainted = seen.back() == shown->setup->GetPieceInfo(shown->CurrentColor())->sprite;
                EXPECT_TRUE(isPainted || !shown->mergeIcon->GetObject().IsActive()) << "the sign of its next group";
            }
        }
        for (auto& [piece, seen] : looks) {
            painted += seen.size() > 1;
            EXPECT_LE(seen.size(), 2u) << "tap " << tap << ": " << fmt::format("{}", fmt::join(seen, ", "));
        }
    }
    EXPECT_GT(painted, 9);
}

TEST_F(Effects, WordsAreNotHiddenByAPadlock) {
    PlayedLevel level(R"({"colors": {"Green": 0}, "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"K": ["Cookie", {"piece": "Lock", "Gatherer": {"gathererGoal": 3}}]}, "board": ["KKb", "KKg"]})");
    for (int i = 0; i < 2; ++i) level.Step();
    float nearest = 0;
    for (auto* part : level.board.GetObject().FindAllBelow<ui::UIWidget>())
        nearest = std::min(nearest, part->GetTransform().Position().z);
    EXPECT_LT(nearest, -10);
    for (auto* words : {"FloatingTextEffect", "GameMessage", "DriftingTournamentProgress"}) {
        const auto* effect = EffectPool::Instance().SpawnEffect(words, {}, {.text = "Locked"});
        Frames(10);
        EXPECT_LT(effect->GetObject().FindBelow<ui::UILabel>()->GetTransform().Position().z, nearest) << words;
    }
}

TEST_F(Effects, ARayKnowsItsWayAndANewPieceTakesItsEffectAlong) {
    World logic, visual;
    Entity &piece = logic.CreateEntity(), &twin = visual.CreateEntity();
    auto& place = *twin.AddComponent<Transform2d>();
    auto& attacker = *piece.AddComponent<Attacker>();
    auto ray = std::make_unique<ForwardRayTargetGroup>();
    ray->Direction = {-1, 0};
    Attacker::GroupList groups;
    groups.push_back(std::move(ray));
    attacker.SetGroups(std::move(groups));
    EventRunner runner;
    runner.LogicStep = 1;
    Object& object = Object::Create("Piece", &Object::Create("Board"));
    std::map<std::string, Handle<SpawnedEffect>> spawned;
    On heard{EffectPool::Instance().EffectSpawned,
             [&](const std::string& name, SpawnedEffect& effect) { spawned[name] = &effect; }};

    auto& rocket = object.Add<VisualColoredAttackRayEffectSpawner>();
    rocket.EffectToSpawn = "SpaceRocketEffect";
    rocket.Bind(runner, twin, piece);
    auto& arriving = object.Add<VisualCreationSpawner>();
    arriving.effectName = "BombEffect";
    arriving.trackPositionDuration = 0.2f;
    arriving.Bind(runner, twin, piece);
    piece.AddComponent<Rotatable>()->SetDirection(DirectionType::Up);
    piece.AddComponent<Health>()->SetHitpoints(2);
    auto& splinters = object.Add<VisualHitSpawner>();
    splinters.effects = {{.EffectName = "ParticlesBox"}};
    splinters.Bind(runner, twin, piece);
    piece.GetComponent<Health>()->DoDamage(1, false);
    attacker.Attack(0);
    runner.Update(0.1f);
    ASSERT_TRUE(spawned["SpaceRocketEffect"] && spawned["BombEffect"]);
    EXPECT_NEAR(std::abs(spawned["SpaceRocketEffect"]->GetTransform().LocalAngles().z), 90, 0.1f);
    ASSERT_TRUE(spawned["ParticlesBox"]);
    EXPECT_NEAR(spawned["ParticlesBox"]->GetTransform().LocalAngles().z, 90, 0.1f) << "the piece stands upright";
    place.Position = {300, 0};
    Frames(3);
    EXPECT_EQ(spawned["BombEffect"]->GetTransform().Position().x, 300);
    Frames(15);
    place.Position = {0, 0};
    Frames(3);
    EXPECT_EQ(spawned["BombEffect"]->GetTransform().Position().x, 300) << "it is on its own now";
}

// One mesh for all of a kind: it has gone as soon as the next level has none.
TEST_F(Effects, PiecesOfAKindAreJoined) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    const auto quads = [&](const std::string& what, const std::string& rows) {
        simulation.LoadLevel(*Level::FromJson(R"({"colors": ["Green", "Blue"], "goals": [{"piece": "Box", "count": 1}],
            "legend": {"W": "Weed", "B": {"piece": "Bubble"}}, "board": [)" +
                                              rows + "]}"),
                             1, 0);
        for (int i = 0; i < 5; ++i) {
            board.Step(1 / 60.0f);
            Frames(1);
        }
        size_t vertices = 0;
        for (auto* mesh : board.GetObject().FindChild(what)->FindAllBelow<engine::MeshRenderer>())
            vertices += mesh->mesh.vertices.size();
        return vertices / 4;
    };
    EXPECT_EQ(quads("Carpet", R"("bgb", "WWg", "bgW")"), 12u);
    EXPECT_EQ(quads("Carpet", R"("bgb", "gbg", "bgW")"), 4u);
    EXPECT_EQ(quads("Carpet", R"("bgb", "gbg", "bgb")"), 0u);
    EXPECT_EQ(quads("Bubbles", R"("BBb", "gBg", "bgB")"), 2u);

    const auto rightEnd = [&] {
        auto* joints = board.GetObject().FindChild("Bubbles")->FindBelow<engine::MeshRenderer>();
        float end = 0;
        for (auto& vertex : joints->mesh.vertices) end = std::max(end, vertex.position.x);
        return end;
    };
    const float atRest = rightEnd();
    board.System<ForceSystem>()->AddRadialForce({0, 100}, 900, 400);
    for (int i = 0; i < 4; ++i) board.Step(1 / 60.0f);
    EXPECT_GT(rightEnd(), atRest + 5) << "a push takes the joints along";
}

// While the rocket that has hit it flies on.
TEST_F(Effects, ACarpetGoesWithItsWeed) {
    PlayedLevel level(R"({"colors": ["Green"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"R": {"piece": "Rocket", "Rotatable": {"Direction": "Right"}}, "W": "Weed"}, "board": ["RWbrbrbrb"]})");
    const auto isThere = [&](bool carpet) {
        if (carpet) {
            auto* mesh = level.board.GetObject().FindChild("Carpet")->FindBelow<engine::MeshRenderer>();
            return mesh && !mesh->mesh.vertices.empty();
        }
        return std::ranges::any_of(level.board.VisualWorld().Entities(),
                                   [](Entity* twin) { return twin->GetComponent<Renderable>()->TemplateId == "Weed"; });
    };
    level.Step();
    level.Step();
    ASSERT_TRUE(isThere(true));
    level.simulation.Simulate(Point(0, 0));
    for (int i = 0; i < 60 && isThere(false); ++i) level.Step();
    for (int i = 0; i < 2; ++i) level.Step();
    EXPECT_FALSE(isThere(true));
}

// A window may change its size in the middle of an explosion.
TEST_F(Effects, TheBoardComesBackFromTremblingToWhereItBelongs) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Level::FromJson(R"({"colors": ["Green"], "goals": [{"piece": "Cookie", "count": 99}],
        "legend": {"O": "Bomb"}, "board": ["bgb", "gOg", "bgr"]})");
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 1, 0);
    const Vec3 place = board.GetTransform().LocalPosition();
    const auto play = [&](int frames) {
        for (int i = 0; i < frames; ++i) {
            board.Step(1 / 60.0f);
            Frames(1);
        }
    };
    simulation.Simulate(Point(1, 1));
    for (int i = 0; i < 60 && board.GetTransform().LocalPosition() == place; ++i) play(1);
    EXPECT_NE(board.GetTransform().LocalPosition(), place);
    board.FillArea();
    play(120);
    EXPECT_LT(glm::distance(board.GetTransform().LocalPosition(), place), 0.01f);
    board.GetObject().DestroyNow();
}

TEST_F(Effects, AnArrowFollowsTheWayOut) {
    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Milk", "count": 1}],
        "legend": {"M": "Milk", "C": {"piece": "LayerCake", "Health": {"Hitpoints": 1}}},
        "board": ["M  ", "gbb", "Crr"]})");
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 1, 0);
    const auto arrows = [&] {
        std::string rows;
        for (int i = 0; i < 100; ++i) {
            board.Step(1 / 60.0f);
            Frames(1);
            rows.clear();
            for (auto& object : board.GetObject().Children()) {
                if (!object->name.starts_with("ExitArrow")) continue;
                rows += fmt::format("{} ", object->transform.LocalPosition().y);
                EXPECT_LT(object->Children()[0]->transform.LocalPosition().y, -40) << "on the piece, in frame " << i;
            }
        }
        return rows;
    };
    EXPECT_EQ(arrows(), "100 ");
    simulation.Simulate(Point(1, 0));
    EXPECT_EQ(arrows(), "0 ") << "the cake has gone";
    board.GetObject().DestroyNow();
}

// What the level says of a piece is read after it has been made.
TEST_F(Effects, NuggetsAreNotAllAlike) {
    PlayedLevel level(R"({"colors": {"Red": 0}, "goals": [{"piece": "GoldNugget", "count": 12}],
        "legend": {"N": "GoldNugget"}, "board": ["NNNNNN", "NNNNNN", "rrrrrr"]})");
    for (int i = 0; i < 3; ++i) level.Step();
    std::set<std::string> looks;
    for (auto* nugget : level.board.GetObject().FindAllBelow<VisualGoldNugget>())
        looks.insert(nugget->sprite->SpriteName);
    EXPECT_EQ(looks.size(), 3u);
}

TEST_F(Effects, AWeedGrowsAsItWillLie) {
    PlayedLevel level(R"({"colors": {"Red": 0}, "goals": [{"piece": "Weed", "count": 1}],
        "legend": {"W": "Weed"}, "board": ["W____", "rr___"]})");
    level.Step();
    level.simulation.Simulate(Point(0, 0));
    std::vector<VisualHittableShaker*> grown;
    for (int x = 1; x < 5; ++x) {
        Entity& weed = *level.simulation.CreatePieceAt("Weed", {x, 1});
        weed.GetComponent<CellElement>()->SetCell(level.simulation.FindCellFromPosition({x, 1}));
        const auto& look = EntityReference::Of(weed)->GetComponent<Renderable>()->SceneObject;
        grown.push_back(look->FindBelow<VisualHittableShaker>(engine::Inactive::Include));
    }
    const auto directions = [&](int frames) {
        for (int i = 0; i < frames; ++i) level.Step();
        std::vector<long> turns;
        for (auto* one : grown) turns.push_back(std::lround(one->shakePivot->transform.LocalAngles().z / 90) % 4);
        return turns;
    };
    const auto growing = directions(6);
    EXPECT_LT(grown[0]->shakePivot->transform.LocalScale().x, 0.9f);
    EXPECT_EQ(directions(60), growing);
    EXPECT_NE(growing, std::vector<long>(4, growing[0]));
}

TEST_F(Effects, ARocketIsPulledIntoAnotherAsItLies) {
    PlayedLevel level(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 9}],
        "legend": {"R": {"piece": "Rocket", "Rotatable": {"Direction": "Left"}}}, "board": ["RRgbg"]})");
    level.Step();
    level.simulation.Simulate(Point(0, 0));
    std::set<long> directions;
    for (int frame = 0; frame < 40; ++frame) {
        level.Step();
        for (auto* rocket : level.board.GetObject().FindAllBelow<VisualRotatable>())
            if (rocket->GetObject().name.starts_with("Rocket("))
                directions.insert(std::lround(rocket->pivot->transform.LocalAngles().z / 90) % 4);
    }
    EXPECT_EQ(directions.size(), 1u);
}

// Also where the level wants pieces of any colour.
TEST_F(Effects, EveryGoalHasAPicture) {
    const auto atlas = engine::Resources::Load<ui::UIAtlas>("Atlases/Pieces");
    for (auto& path : engine::Resources::List("Levels")) {
        for (auto& goal : engine::Resources::Load<Level>(path)->collectGoals) {
            const auto piece = EntityType{goal.type.id, ""}.GetEntity();
            EXPECT_TRUE(atlas->GetSprite(VisualPieceSprite::WholeSpriteName(*atlas, *piece))) << goal.type.id;
        }
    }
}

// Else nobody could tell what a magic flower will clear. What two power pieces become has no time to be looked at.
TEST_F(Effects, WhatLiesThereAndHasAColorShowsIt) {
    const auto atlas = engine::Resources::Load<ui::UIAtlas>("Atlases/Pieces");
    const auto pieces = EntityTemplateDatabase::FromResources();
    int colored = 0;
    for (auto& [id, piece] : pieces.Templates()) {
        if (!piece.HasComponent<Colorable>() || !piece.HasComponent<Gravity>()) continue;
        ++colored;
        for (auto* color : {"Red", "Green", "Blue", "Yellow", "Pink", "Purple"})
            EXPECT_TRUE(atlas->GetSprite(id + color)) << id << color;
    }
    EXPECT_GE(colored, 4);
}

TEST_F(Effects, AMagicFlowerWithoutTargetsFailsBeforeItGoes) {
    auto& pool = EffectPool::Instance();
    const Object& effect = pool.SpawnEffect("MagicEffect", {}, {.color = ColorType::Blue})->GetObject();
    Frames(20);
    const Object& flower = *effect.FindChild("flower");
    EXPECT_TRUE(flower.IsActive());
    EXPECT_TRUE(flower.FindChild("Blue")->IsActive());
    EXPECT_FALSE(flower.FindChild("Red")->IsActive());
    EXPECT_EQ(pool.CountPlaying("MagicFailEffect"), 0);
    Frames(25);
    EXPECT_EQ(pool.CountPlaying("MagicFailEffect"), 1);
    EXPECT_FALSE(flower.IsActive());
}

TEST_F(Effects, ANewArrowDoesNotWaitForAnOldOneToGo) {
    PlayedLevel level(R"({"colors": {"Red": 0}, "goals": [{"piece": "Milk", "count": 1}],
        "legend": {"M": "Milk"}, "board": ["Mgbb", "gbbg", "brrb"]})");
    const auto arrows = [&](int frames) {
        for (int i = 0; i < frames; ++i) level.Step();
        std::set<float> columns;
        for (auto& object : level.board.GetObject().Children())
            if (object->name.starts_with("ExitArrow")) columns.insert(object->transform.LocalPosition().x);
        return columns;
    };
    EXPECT_EQ(arrows(5), std::set{0.f});
    const auto& pieces = level.simulation.World().Entities();
    Entity& first = **std::ranges::find(pieces, "Milk", &Entity::Id);
    Entity& second = *level.simulation.CreatePieceAt("Milk", {3, 2});
    second.GetComponent<CellElement>()->SetCell(level.simulation.FindCellFromPosition({3, 2}));
    first.Remove();
    level.simulation.Step(0);
    EXPECT_TRUE(arrows(3).contains(300));
    EXPECT_EQ(arrows(70), std::set{300.f});
}

}  // namespace
