#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/match3/effects/Shockwave.h"
#include "game/match3/effects/SpecialPieces.h"
#include "game/match3/effects/spare/GoalShow.h"
#include "game/match3/effects/spare/HeldFigures.h"
#include "game/match3/effects/spare/PieceExtras.h"
#include "game/match3/effects/spare/PieceFigure.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/ui/UICamera.h"

using namespace match3;
using engine::SkeletalAnimation;

namespace {

// Pieces without a board: their objects listen to components that the test changes.
class PieceShow : public testing::Test {
protected:
    PieceShow() {
        engine::Clock::MakeVirtual();
        engine::GlobalRandom::Seed(1);
        twin.AddComponent<Renderable>();
    }
    ~PieceShow() override { engine::Scene::Clear(); }

    void Seconds(float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) {
            engine::Application::Step(1 / 60.0f);
            runner.Update(1 / 60.0f);
        }
    }
    SkeletalAnimation& Figure(Object& object) const {
        auto& figure = object.Add<SkeletalAnimation>();
        figure.data = *skeleton;
        figure.Initialize(true);
        return figure;
    }

    const std::unique_ptr<engine::SkeletonData> skeleton = engine::SkeletonData::Parse(
        "animation 2 { }; Idle 1 { }; Duck 0.5 { }; Two 1 { }; One 2 { ShakeStart 0.5, ShakeEnd 1 }; skin red; bone B",
        "Snail");
    World logic, visual;
    Entity &piece = logic.CreateEntity(), &twin = visual.CreateEntity();
    EventRunner runner;
};

TEST_F(PieceShow, APieceTurnsWithItsDirectionOrAsItsTemplateSays) {
    auto& rotatable = *piece.AddComponent<Rotatable>();
    rotatable.SetDirection(DirectionType::Right);
    Object& object = Object::Create("Arrow");
    auto& shown = object.Add<VisualRotatable>();
    shown.pivot = &object;
    shown.overrideDirections = {{"Up", 45}};
    shown.Bind(runner, twin, piece);
    EXPECT_NEAR(std::abs(object.transform.LocalAngles().z), 180, 0.01f);
    rotatable.SetDirection(DirectionType::Up);
    Seconds(0.1f);
    EXPECT_NEAR(object.transform.LocalAngles().z, 45, 0.01f);
}

TEST_F(PieceShow, APieceMayShowHowLargeItsGroupIs) {
    VisualNormalPiecesSetup setup;
    setup.groupSizes = {7, 5};
    const VisualNormalPiecesSetup::PieceInfo apple{.sprite = "Apple", .groupSprites = {"Heap", "Bowl"}};
    for (auto& [size, sprite] : std::map<int, std::string>{{1, "Apple"}, {4, "Apple"}, {5, "Bowl"}, {9, "Heap"}})
        EXPECT_EQ(setup.GetSprite(apple, size), sprite) << size;
}

TEST_F(PieceShow, AClosedButterflyStandsUprightThoughItsObjectWasTakenWhileFluttering) {
    auto& butterfly = *piece.AddComponent<SwitchCollectable>();
    Object& object = Object::Create("Butterfly");
    auto& shown = object.Add<VisualSwitchCollectable>();
    shown.sprite = &Object::Create("Picture", &object).Add<ui::UISprite>();
    const auto angle = [&] { return shown.sprite->GetTransform().LocalAngles().z; };
    shown.Bind(runner, twin, piece);
    butterfly.TurnsLeftToSwitch.Raise(1);
    for (int i = 0; i < 100 && std::abs(angle()) < 1; ++i) Seconds(0.02f);
    ASSERT_GT(std::abs(angle()), 1);
    shown.Bind(runner, twin, piece);
    Seconds(0.1f);
    EXPECT_NEAR(angle(), 0, 0.01f);
}

TEST_F(PieceShow, AButterflyOfALevelIsClosedUntilItsTurnComes) {
    piece.AddComponent<Identifiable>()->Id = "Butterfly";
    auto& butterfly = *piece.AddComponent<SwitchCollectable>();
    auto& shown = Create<VisualSwitchCollectable>("Board/Pieces/Butterfly");
    for (auto* part : shown.GetObject().FindAllBelow<VisualComponentBase>()) part->Bind(runner, twin, piece);
    piece.Deserialized.Raise(piece);
    EXPECT_EQ(shown.sprite->SpriteName, "ButterflyClosed");
    const auto& dust = *shown.GetObject().FindBelow<engine::ParticleSystem>();
    Seconds(0.5f);
    EXPECT_FALSE(dust.IsPlaying());
    butterfly.ActiveStateChanged.Raise(true);
    Seconds(0.1f);
    EXPECT_EQ(shown.sprite->SpriteName, "Butterfly");
    EXPECT_TRUE(dust.IsPlaying());
    butterfly.ActiveStateChanged.Raise(false);
    Seconds(2);
    EXPECT_FALSE(dust.IsPlaying());
}

TEST_F(PieceShow, APetalIsSeenLeavingAndTheNextFlowerHasAllOfThem) {
    auto& colors = *piece.AddComponent<MultiColorable>();
    colors.SetColors({ColorType::Red, ColorType::Blue});
    auto& flower = Create<VisualMultiColorFlower>("Board/Pieces/MultiColorBlocker");
    flower.Bind(runner, twin, piece);
    const Object& petal = flower.petals[0]->GetObject();
    colors.RemoveColor(ColorType::Red);
    Seconds(0.1f);
    EXPECT_TRUE(petal.IsActive());
    EXPECT_NE(petal.transform.LocalScale().x, 1);
    Seconds(0.4f);
    EXPECT_FALSE(petal.IsActive());

    colors.SetColors({ColorType::Green, ColorType::Blue});
    colors.RemoveColor(ColorType::Green);
    Seconds(0.1f);
    colors.SetColors({ColorType::Green, ColorType::Blue});
    Seconds(0.5f);
    EXPECT_TRUE(petal.IsActive());
    EXPECT_EQ(petal.transform.LocalScale().x, 1);
}

TEST_F(PieceShow, PartsOfAPieceMayBelongToOneColour) {
    auto& colorable = *piece.AddComponent<Colorable>();
    auto& shown = Object::Create("Glass").Add<VisualColorable>();
    shown.pivot = &shown.GetObject();
    const Object &red = Object::Create("Red", &shown.GetObject()), &blue = Object::Create("Blue", &shown.GetObject());
    shown.Bind(runner, twin, piece);
    EXPECT_TRUE(red.IsActive() && !blue.IsActive());
    colorable.SetColor(ColorType::Blue);
    EXPECT_TRUE(red.IsActive()) << "playback has not come there";
    Seconds(0.1f);
    EXPECT_TRUE(blue.IsActive() && !red.IsActive());
    colorable.SetColourNoVisualDelay(ColorType::Random);
    EXPECT_FALSE(red.IsActive() || blue.IsActive());
}

TEST_F(PieceShow, AFlaskThatTheLevelHasBrokenGlowsFromTheStart) {
    auto& blocker = *piece.AddComponent<ContiguousBlocker>();
    auto& shown = Create<VisualContiguousBlocker>("Board/Pieces/ContiguousBlocker");
    shown.Bind(runner, twin, piece);
    blocker.SetBroken(true);
    piece.Deserialized.Raise(piece);
    EXPECT_EQ(shown.sprite->SpriteName, "ContiguousBlocker");
}

TEST_F(PieceShow, AFigureWithBonesFollowsItsTable) {
    piece.AddComponent<Health>()->SetHitpoints(2);
    piece.AddComponent<Hittable>();
    piece.AddComponent<Colorable>()->SetColor(ColorType::Blue);
    Object& object = Object::Create("Snail");
    auto& figure = Figure(object);
    auto& table = object.Add<FigureTable>();
    table.reactions = {
        {.to = "Hit", .animation = "Duck"},
        {.to = "Health", .amount = 2, .animation = "Two"},
        {.to = "Health", .amount = 1, .animation = "One", .loopStart = "ShakeStart", .loopEnd = "ShakeEnd"}};
    table.skins = {{"Red", "red"}};
    auto& shown = object.Add<PieceFigure>();
    shown.figure = &table;
    shown.Bind(runner, twin, piece);
    EXPECT_EQ(figure.AnimationName(), "Two");
    piece.GetComponent<Hittable>()->Hitted.Raise({});
    EXPECT_EQ(figure.AnimationName(), "Two") << "playback has not come there";
    Seconds(0.1f);
    EXPECT_EQ(figure.AnimationName(), "Duck");
    piece.GetComponent<Health>()->DoDamage(1, false);
    piece.GetComponent<Colorable>()->SetColor(ColorType::Red);
    for (int i = 0; i < 4; ++i) {
        Seconds(0.9f);
        EXPECT_EQ(figure.AnimationName(), "One");
        EXPECT_LE(figure.GetTracks().Current(0)->Time(), 1.05f) << "it shakes on";
    }
    EXPECT_EQ(figure.GetSkeleton().SkinName(), "red");
}

TEST_F(PieceShow, AFigureStandsAtItsCountAndComesUpOnceAHitHasColouredThePiece) {
    piece.AddComponent<Counter>()->SetStartValue(2);
    auto& colorer = *piece.AddComponent<HittableColorer>();
    Object &object = Object::Create("Glass"), &wrapped = Object::Create("Wrapped");
    auto& figure = Figure(object);
    auto& table = object.Add<FigureTable>();
    table.reactions = {{.to = "Counter", .amount = 2, .animation = "Two"},
                       {.to = "Colored", .amount = 0, .animation = "Duck"}};
    table.skins = {{"Red", "red"}};
    auto& shown = Object::Create("Piece").Add<PieceFigure>();
    shown.figure = &table;
    shown.colorless = &wrapped;
    shown.Bind(runner, twin, piece);
    EXPECT_EQ(figure.AnimationName(), "Two");
    EXPECT_TRUE(wrapped.IsActive() && !object.IsActive());
    auto& color = *piece.AddComponent<Colorable>();
    color.SetColor(ColorType::Red);
    colorer.Colored.Raise(color);
    EXPECT_TRUE(wrapped.IsActive()) << "playback has not come there";
    Seconds(0.1f);
    EXPECT_TRUE(object.IsActive() && !wrapped.IsActive());
    EXPECT_EQ(figure.AnimationName(), "Duck");
    EXPECT_EQ(figure.GetSkeleton().SkinName(), "red");
}

TEST_F(PieceShow, OneThatOnlyAnswersHitsRestsFromAnyMomentOn) {
    piece.AddComponent<Hittable>();
    Object& object = Object::Create("Collector");
    auto& figure = Figure(object);
    object.SetActive(false);
    auto& table = object.Add<FigureTable>();
    table.rest = "Idle";
    table.startTimes = {0.3f, 0.7f};
    table.reactions = {{.to = "Hit", .animation = "Duck", .from = 0.2f}};
    object.SetActive(true);
    EXPECT_EQ(figure.AnimationName(), "Idle");
    EXPECT_GE(figure.GetTracks().Current(0)->Time(), 0.3f);
    auto& shown = object.Add<PieceFigure>();
    shown.figure = &table;
    shown.Bind(runner, twin, piece);
    for (int hit = 0; hit < 2; ++hit) {
        piece.GetComponent<Hittable>()->Hitted.Raise({});
        Seconds(0.2f);
        EXPECT_EQ(figure.AnimationName(), "Duck");
    }
    Seconds(0.2f);
    EXPECT_EQ(figure.AnimationName(), "Idle") << "the hit began at 0.2 of 0.5 seconds";
}

TEST_F(PieceShow, AFigureGulpsOnceForAllThatArrivesMeanwhile) {
    Object& object = Object::Create("Chest");
    auto& figure = Figure(object);
    auto& table = object.Add<FigureTable>();
    table.rest = "Idle";
    table.reactions = {{.to = "Gathered", .animation = "Duck", .once = true}};
    for (const char* shown : {"Duck", "Idle", "Duck"}) {  // it takes half a second
        table.React("Gathered");
        Seconds(0.3f);
        EXPECT_EQ(figure.AnimationName(), shown);
    }
}

TEST_F(PieceShow, FiguresMayRestAsAWaveOverTheBoard) {
    std::vector<SkeletalAnimation*> figures;
    for (const float x : {0, 300}) {
        Object& object = Object::Create("Dispenser");
        figures.push_back(&Figure(object));
        auto& table = object.Add<FigureTable>();
        table.rest = "Idle";
        table.reactions = {{.to = "Hit", .animation = "Duck"}};
        auto& shown = object.Add<PieceFigure>();
        shown.figure = &table;
        shown.restsBehindNeighbour = 0.4f;
        Entity& place = visual.CreateEntity();
        place.AddComponent<Transform2d>()->Position.x = x;
        shown.Bind(runner, place, piece);
        table.React("Hit");
        Seconds(0.3f);
    }
    Seconds(2);
    const auto time = [&](size_t i) { return figures[i]->GetTracks().Current(0)->Time(); };
    EXPECT_EQ(figures[1]->AnimationName(), "Idle");
    EXPECT_NEAR(time(0) - time(1), 3 * 0.4f, 0.02f);
}

TEST_F(PieceShow, AFigureLooksAboutAndAnswersWhatHappensBesideIt) {
    piece.AddComponent<Health>()->SetHitpoints(2);
    auto& beside = *piece.AddComponent<NeighborHittable>();
    auto& landable = *twin.AddComponent<GravityLandable>();
    Object& object = Object::Create("Rat");
    auto& figure = Figure(object);
    auto& table = object.Add<FigureTable>();
    table.reactions = {{.to = "Idle", .amount = 2, .animation = "Idle"},
                       {.to = "Landed", .animation = "Duck"},
                       {.to = "NeighborHit", .animation = "Two"}};
    auto& shown = object.Add<PieceFigure>();
    shown.figure = &table;
    shown.idleTimes = {1, 1.5f};
    shown.Bind(runner, twin, piece);
    Seconds(1.6f);
    EXPECT_EQ(figure.AnimationName(), "Idle");
    piece.GetComponent<Health>()->DoDamage(1, false);
    landable.Landed.Raise();
    Seconds(0.1f);
    EXPECT_EQ(figure.AnimationName(), "Duck");
    beside.NeighborHitted.Raise(*piece.AddComponent<Hittable>());
    Seconds(0.1f);
    EXPECT_EQ(figure.AnimationName(), "Two");
    Seconds(2);
    EXPECT_NE(figure.AnimationName(), "Idle") << "with one hit point left it keeps still";
}

TEST_F(PieceShow, ABarRisesAndAStackBouncesFromItsSecondLandingOn) {
    auto& gatherer = *piece.AddComponent<Gatherer>();
    gatherer.SetGoal(4);
    auto& bar = Object::Create("Bar").Add<ui::UIFilledSprite>();
    auto& filling = bar.GetObject().Add<VisualRocketFillWithAnimation>();
    filling.bar = &bar;
    bar.GetObject().Add<ui::UIElement>().SetSize({20, 100});
    filling.surface = &Object::Create("Foam", &bar.GetObject());
    filling.Bind(runner, twin, piece);
    EXPECT_EQ(bar.fillAmount, 0);
    gatherer.SetAmount(3);
    gatherer.OnHitted.Raise();
    Seconds(0.1f);
    EXPECT_GT(bar.fillAmount, 0.1f);
    EXPECT_LT(bar.fillAmount, 0.7f);
    Seconds(0.3f);
    EXPECT_FLOAT_EQ(bar.fillAmount, 0.75f);
    EXPECT_FLOAT_EQ(filling.surface->transform.LocalPosition().y, 25);

    auto& landable = *twin.AddComponent<GravityLandable>();
    auto& stack = Object::Create("Books").Add<VisualBookStack>();
    stack.pivot = &stack.GetObject();
    stack.Bind(runner, twin, piece);
    for (int landing = 0; landing < 3; ++landing) {
        landable.Landed.Raise();
        EXPECT_EQ(stack.Bounces, landing);
    }
}

TEST_F(PieceShow, WhatLiesUnderABoxIsSmallerWhereverItHasFallen) {
    std::array cells{logic.CreateEntity().AddComponent<Cell>(), logic.CreateEntity().AddComponent<Cell>()};
    auto& element = *piece.AddComponent<CellElement>();
    element.SetCell(cells[0]);
    auto& scaler = Object::Create("Piece").Add<VisualScalerInBox>();
    scaler.scalePivot = &scaler.GetObject();
    scaler.Bind(runner, twin, piece);
    element.SetCell(cells[1]);
    Seconds(0.1f);
    Entity& box = logic.CreateEntity();
    box.AddComponent<Identifiable>()->Id = "Box";
    auto& cover = *box.AddComponent<CellElement>();
    for (auto [cell, size] : {std::pair(cells[1], 0.8f), {cells[0], 1}}) {
        cover.SetCell(cell);
        Seconds(0.1f);
        EXPECT_EQ(scaler.GetTransform().LocalScale().x, size);
    }
}

TEST_F(PieceShow, ThreeShockwavesAtMostBendThePicture) {
    Object& eye = Object::Create("Eye");
    auto& camera = eye.Add<engine::Camera>();
    eye.Add<ui::UICamera>();
    std::vector<Handle<ShockwaveEffect>> waves;
    for (int i = 0; i < 5; ++i) {
        auto& wave = Object::Create("Wave").Add<ShockwaveEffect>();
        wave.scaleCurve = wave.strengthCurve = Curve::Linear();
        wave.StartEffect(false, {});
        waves.push_back(&wave);
    }
    Seconds(0.2f);
    EXPECT_EQ(ShockwaveEffect::Shown(), 3);
    EXPECT_TRUE(camera.target);
    Seconds(1.2f);
    EXPECT_EQ(ShockwaveEffect::Shown(), 0);
    EXPECT_FALSE(camera.target);

    engine::Application::Step(0.05f);
    waves[0]->StartEffect(false, {});
    EXPECT_FALSE(waves[0]->IsRunning()) << "where frames take long there is none";
}

TEST_F(PieceShow, LeavesStayUntilTheyAreLetGo) {
    Object& object = Object::Create("Leaves");
    auto& leaves = object.Add<LeavesEffect>();
    leaves.skeletal = &Figure(object);
    leaves.scaler = &object;
    leaves.StartEffect(false, {});
    Seconds(3);
    EXPECT_TRUE(leaves.IsRunning());
    EXPECT_NEAR(leaves.skeletal->GetTracks().Current(0)->Time(), leaves.closing.y, 0.01f);
    leaves.LetGo();
    Seconds(1);
    EXPECT_FALSE(leaves.IsRunning());
}

TEST_F(PieceShow, ABeeFliesOutAndGrows) {
    auto& flight = Object::Create("Flight").Add<CompanionBeeFlyOut>();
    flight.skeletal = &Figure(flight.GetObject());
    flight.victoryBee = Object::Create("bee", &flight.GetObject());
    flight.startPosition = Object::Create("from", &flight.GetObject());
    flight.endPosition = Object::Create("to", &flight.GetObject());
    flight.endPosition->transform.SetLocalPosition({100, 50, 0});
    flight.travelCurve = flight.scaleCurve = Curve::Linear();
    flight.StartEffect(false, {});
    Seconds(1);
    EXPECT_NEAR(flight.victoryBee->transform.LocalPosition().x, 50, 3);
    EXPECT_NEAR(flight.victoryBee->transform.LocalScale().x, 11, 1);
    Seconds(1.1f);
    EXPECT_FALSE(flight.IsRunning());
    EXPECT_FLOAT_EQ(flight.victoryBee->transform.LocalScale().x, 22);
}

TEST_F(PieceShow, ACollectedPieceHopsFadesInAndComesApart) {
    Object& panel = Object::Create("Panel");
    const auto fly = [&](VisualAnimator& animator) {
        Object& copy = Object::Create("Piece", &panel);
        copy.Add<ui::UISprite>();
        return std::pair(&copy, std::make_unique<Fiber>(animator.Animate({&copy, {0, 0, 0}, {300, 0, 0}})));
    };
    auto& hop = panel.Add<CollectGoalBounceCollectAnimator>();
    hop.BounceCurve = Curve({{0, 0}, {0.2f, 1}, {0.4f, 0}});
    auto [hopping, first] = fly(hop);
    Seconds(0.2f);
    EXPECT_GT(hopping->transform.Position().y, 30);
    Seconds(0.3f);
    EXPECT_TRUE(first->IsTerminated());
    EXPECT_NEAR(hopping->transform.Position().x, 300, 1);

    auto& show = panel.Add<CollectGoalShowAnimator>();
    show.delay = 0.2f;
    show.fadeDuration = 0.2f;
    show.movementCurve = Curve::Linear();
    auto [fading, second] = fly(show);
    Seconds(0.1f);
    EXPECT_EQ(fading->Get<ui::UISprite>()->color.a, 0);
    Seconds(0.6f);
    EXPECT_EQ(fading->Get<ui::UISprite>()->color.a, 1);
    EXPECT_GT(fading->transform.Position().x, 50);

    auto& apart = panel.Add<CollectGoalPartsAnimator>();
    apart.parts = {"Apple", "Milk"};
    apart.movementCurve = Curve::Linear();
    const size_t before = panel.Children().size();
    auto [whole, third] = fly(apart);
    Seconds(0.1f);
    EXPECT_EQ(panel.Children().size(), before + 3) << "itself, and its parts";
    Seconds(1.5f);
    EXPECT_TRUE(third->IsTerminated());
    EXPECT_EQ(panel.Children().size(), before + 1);
}

}  // namespace
