#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/levelplay/spare/ChargeAndDrop.h"
#include "game/levelplay/spare/FlyingLifeIcons.h"
#include "game/levelplay/spare/LevelObjectiveView.h"
#include "game/levelplay/spare/OnlyCharacter.h"
#include "game/levelplay/spare/SeasonalResult.h"

namespace levelplay {
namespace {

class LevelShowsTest : public testing::Test {
protected:
    LevelShowsTest() { engine::Clock::MakeVirtual(); }
    ~LevelShowsTest() override { engine::Scene::Clear(); }
    static void Seconds(float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) engine::Application::Step(1 / 60.0f);
    }
};

TEST_F(LevelShowsTest, HeartsFlyOnACurveAndAreCountedOnTheWay) {
    const auto heart = engine::Template::Make("Heart");
    auto& icon = heart->Root().Add<FlyingLifeIcon>();
    icon.startTangent = {0, 90};
    icon.endTangent = {0, 90};
    icon.flyDuration = 1;
    auto& animator = Object::Create("Lives").Add<LifeIconFlyingItemAnimator>();
    animator.flyingLifeIconTemplate = heart.get();
    auto& flying = animator.GetObject().Children();
    Fiber flight(animator.AnimateFlyingItems("Life", 4, {0, 0, 0}, {200, 0, 0}, 3));
    Seconds(0.5f);
    ASSERT_EQ(flying.size(), 3u);
    EXPECT_EQ(flying[0]->layer, 4);
    EXPECT_NEAR(flying[0]->transform.Position().x, 100, 5);
    EXPECT_NEAR(flying[0]->transform.Position().y, 67.5f, 1);
    EXPECT_NEAR(animator.Progress, 0.5f, 0.05f);
    Seconds(0.6f);
    EXPECT_TRUE(flight.IsTerminated());
    EXPECT_EQ(animator.Progress, 1);
    EXPECT_TRUE(flying.empty());
}

TEST_F(LevelShowsTest, GoalsAreSeenForAMomentAndAnEarlyTapIsMeantForSomethingElse) {
    for (const bool taps : {true, false}) {
        auto& view = Object::Create("Goals").Add<LevelObjectiveView>();
        Fiber display(view.Display());
        Seconds(0.2f);
        view.DismissClicked();
        Seconds(0.6f);
        EXPECT_FALSE(view.IsClosing());
        if (taps) view.DismissClicked();
        Seconds(0.1f);
        EXPECT_EQ(view.IsClosing(), taps);
        Seconds(2);
        EXPECT_TRUE(view.IsClosing());
    }
}

TEST_F(LevelShowsTest, WhatASeasonLetsSparkleGoesWithTheTap) {
    auto& view = Object::Create("Result").Add<LevelCompletedView>();
    view.GetObject().SetActive(false);  // nothing else of it is there
    auto& sparks = Object::Create("Sparks").Add<engine::ParticleSystem>();
    sparks.StopAndClear();
    sparks.looping = true;
    view.pulsateParticles = &sparks;
    auto& season = Object::Create("Season").Add<SeasonalResult>();
    season.view = &view;
    season.pulsateParticlesDelay = 0.5f;
    Seconds(0.4f);
    EXPECT_FALSE(sparks.IsPlaying());
    Seconds(0.2f);
    EXPECT_TRUE(sparks.IsPlaying());
    view.Clicked.Raise();
    EXPECT_FALSE(sparks.IsPlaying());
}

TEST_F(LevelShowsTest, WhoPlaysALevelAloneStandsInPlaceOfTheChoice) {
    auto& shown = Object::Create("Only").Add<OnlyCharacter>();
    Object &first = Object::Create("first"), &other = Object::Create("other"), &choice = Object::Create("choice");
    shown.odrinContainer = &first;
    shown.pemmetContainer = &other;
    shown.objectsToDisable = {&choice};
    const auto seen = [&] { return std::array{first.IsActive(), other.IsActive(), choice.IsActive()}; };
    shown.Show("A", 7);
    EXPECT_EQ(seen(), (std::array{true, false, false}));
    shown.Show("B", 7);
    EXPECT_EQ(seen(), (std::array{false, true, false}));
    shown.Hide();
    EXPECT_EQ(seen(), (std::array{false, false, true}));
}

TEST_F(LevelShowsTest, AnAbilityIsChargedByPiecesOfItsColour) {
    using match3::ColorType;
    struct Case {
        const char* id;
        std::optional<ColorType> color;
        ColorType wanted;
        bool counts;
    };
    for (auto& [id, color, wanted, counts] : {Case{"Cookie", ColorType::Red, ColorType::Red, true},
                                              {"Cookie", ColorType::Blue, ColorType::Red, false},
                                              {"Cookie", ColorType::Blue, ColorType::Random, true},
                                              {"Cookie", {}, ColorType::Red, false},
                                              {"Cookie", {}, ColorType::Random, true},
                                              {"Rock", ColorType::Red, ColorType::Red, false},
                                              {nullptr, ColorType::Red, ColorType::Random, false}}) {
        match3::World world;
        auto& piece = world.CreateEntity();
        if (id) piece.AddComponent<match3::Identifiable>()->Id = id;
        if (color) piece.AddComponent<match3::Colorable>()->SetColor(*color);
        EXPECT_EQ(ChargeAndDropAbility{.colorToCollect = wanted}.CanCollectEntity(piece), counts);
    }
}

}  // namespace
}  // namespace levelplay
