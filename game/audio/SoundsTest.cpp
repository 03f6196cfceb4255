#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/audio/BoardSounds.h"
#include "game/audio/Music.h"
#include "game/content/StreamingAsset.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LogTestTypes.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/match3/visual/VisualSimulation.h"
#include "game/ui/Element.h"
#include "game/views/UIController.h"

namespace audio {
namespace {

class SoundsTest : public testing::Test {
protected:
    SoundsTest() {
        engine::Clock::MakeVirtual();
        asset.audioData = {{&second}, {&second}, {&second}};
    }
    ~SoundsTest() override { engine::Application::Quitting.Raise(); }  // nothing sounds on in the next test
    engine::Sound second{1, 1000, 1};
    SoundEffectAsset asset;
};

TEST_F(SoundsTest, OnlySoManyAtOnce) {
    const int before = Sounds::NumOfAudioSourcesPlaying();
    SoundPlayer first(&asset), more(&asset);
    first.Play();
    engine::Clock::Advance(0.3f);
    more.Play();
    more.Play();  // takes the place of the first, which has come farthest
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), before + 2);
    EXPECT_FALSE(first.IsPlaying());
    asset.ignoreAtMaxPoolSize = true;
    more.Play();
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), before + 2);
    engine::Clock::Advance(1.1f);
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), before);
}

TEST_F(SoundsTest, SwitchAndCooldownHold) {
    SoundPlayer player(&asset);
    Sounds::AreOn = false;
    player.Play();
    EXPECT_FALSE(player.IsPlaying());

    Sounds::AreOn = true;
    asset.cooldown = 0.5f;
    for (int frame = 0; frame < 30; ++frame) engine::Clock::Advance(0.05f);
    player.Play();
    EXPECT_TRUE(player.IsPlaying());
    player.Stop();
    engine::Clock::Advance(0.05f);
    player.Play();
    EXPECT_FALSE(player.IsPlaying());
}

TEST_F(SoundsTest, TenEqualOnesInOneMomentAreOne) {
    engine::Clock::Advance(1);
    const int before = Sounds::NumOfAudioSourcesPlaying();
    for (int i = 0; i < 10; ++i) Sounds::Play("Drop");
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), before + 1);
    engine::Clock::Advance(0.1f);
    Sounds::Play("Drop");
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), before + 2);
}

TEST_F(SoundsTest, WhatIsMissingIsFetchedAndHeardTheNextTime) {
    features::TestGame game;
    const auto& bundles = game.Get<content::DownloadController>();
    asset.name = "Choir";
    asset.audioData = {{.bundle = "Music_Garden2"}};
    SoundPlayer player(&asset);
    player.Play();
    for (int frame = 0; frame < 600 && !bundles.IsAssetCached("Music_Garden2"); ++frame) game.Frames(1);
    player.Play();
    EXPECT_TRUE(player.IsPlaying());
    player.Stop();
}

// A misspelt one would only be silent.
TEST_F(SoundsTest, WhatTheDataNamesIsThere) {
    const auto expect = [](const std::string& name) {
        EXPECT_TRUE(name.empty() || Sounds::Find(name)) << "There is no sound " << name;
    };
    for (auto& piece : engine::Resources::Load<BoardSoundSetup>("Audio/Board")->pieces) {
        EXPECT_TRUE(engine::Resources::ReadFile("Pieces/" + piece.piece, ".json"))
            << "There is no piece " << piece.piece;
        for (auto* name : {&piece.gone, &piece.attacks, &piece.hit, &piece.heals, &piece.spawns, &piece.gathers,
                           &piece.opens, &piece.shakes, &piece.appears, &piece.tapped})
            expect(*name);
        for (auto& name : piece.healths) expect(name);
        for (auto& name : piece.counts) expect(name);
    }
    const auto database = engine::Resources::Load<AudioDatabase>("Audio/AudioDatabase");
    for (auto& item : database->inventoryAudio) expect(item.soundDefinition);
    for (auto& screen : database->fullScreenAmbient) expect(screen.soundFx);
}

// With all that sounds by itself.
struct SoundingGame : features::TestGame {
    SoundingGame() {
        Get<MusicTrackStack>();
        engine::Clock::Advance(1);  // what was played before is over
    }
};

// A level comes and goes behind a loading screen: what closes then is its last window.
TEST_F(SoundsTest, OnlyAViewThatIsSeenToMoveIsHeard) {
    SoundingGame game;
    auto& views = game.Get<views::UIController>();
    auto& view = Object::Create("View").Add<views::UIView>();
    for (const bool moves : {true, false}) {
        view.UseDefaultViewAnimator = moves;
        for (auto* event : {&views.ViewCreated, &views.ViewWillDisappear}) {
            const int before = Sounds::NumOfAudioSourcesPlaying();
            event->Raise(view);
            EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying() - before, moves ? 1 : 0);
        }
    }
}

TEST_F(SoundsTest, WhoSwitchesSoundsOnHearsIt) {
    SoundingGame game;
    auto& settings = game.Get<AudioSettings>();
    settings.SetIsAllowedToPlaySoundEffects(false);
    const int before = Sounds::NumOfAudioSourcesPlaying();
    settings.SetIsAllowedToPlaySoundEffects(true);
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), before + 1);
}

// The end of a won level, or a hundred who leap over the pond: each is softer then, but none is mute.
TEST_F(SoundsTest, InALoudMomentAllIsStillHeard) {
    constexpr float others = 25;
    for (auto& path : engine::Resources::List("Audio"))
        if (const auto effect = engine::Resources::Load<SoundEffectAsset>(path))
            for (auto& variation : effect->audioData)
                EXPECT_GT(variation.volume - others * effect->lowerVolumePerPlayingSound, 0.1f) << path;
}

// The names of the sounds that a board and a tap on it are to make: none of them is there, and the log says so.
std::string SoundsOfTap(const std::string& legend, const std::string& rows, std::optional<match3::Point> tap,
                        std::vector<BoardSoundSetup::PieceSounds> sounds) {
    BoardSoundSetup setup;
    setup.pieces = std::move(sounds);
    const auto pieces = match3::EntityTemplateDatabase::FromResources();
    const auto level =
        match3::Level::FromJson(R"({"colors": {"Red": 0}, "goals": [{"piece": "Cookie", "count": 99}], "legend": {)" +
                                legend + R"(}, "board": [)" + rows + "]}");
    match3::LevelSimulation simulation(pieces);
    auto& board = engine::Create<match3::BlastVisualLevelSimulation>("Board/Board");
    board.GetObject().FindBelow<BoardSounds>()->setup = &setup;
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 1, 0);
    const foundation::LogLines log;
    if (tap) simulation.Simulate(tap);
    for (int frame = 0; frame < 60; ++frame) {
        board.Step(1 / 60.0f);
        engine::Application::Step(1 / 60.0f);
    }
    board.End();
    engine::Scene::Clear();
    return log.Text();
}

// Two rockets that become one thing sound like that, and not like rockets besides, or like one that is made.
TEST_F(SoundsTest, WhatMergesIsHeardAsOne) {
    const features::Heard made("PowerPiece");
    const auto heard =
        SoundsOfTap(R"("R": "Rocket")", R"("RRg", "gbg")", match3::Point(0, 1),
                    {{.piece = "Rocket", .attacks = "OneRocket"}, {.piece = "Rocket2Rocket", .attacks = "TwoRockets"}});
    EXPECT_TRUE(heard.contains("TwoRockets")) << heard;
    EXPECT_FALSE(heard.contains("OneRocket")) << heard;
    EXPECT_FALSE(made.Was());
}

TEST_F(SoundsTest, ALampIsHeardWhenItIsLitAndTheLastOneWhenAllGo) {
    for (const bool isLast : {false, true}) {
        const auto heard =
            SoundsOfTap(R"("L": "ContiguousBlocker")", isLast ? R"("rrLb")" : R"("rrLL")", match3::Point(0, 0),
                        {{.piece = "ContiguousBlocker", .gone = "AllGo", .hit = "OneIsLit"}});
        EXPECT_EQ(heard.contains("OneIsLit"), !isLast) << heard;
        EXPECT_EQ(heard.contains("AllGo"), isLast) << heard;
    }
}

TEST_F(SoundsTest, AMushroomIsHeardToGrowBackWhenItIsLeftAlone) {
    for (const bool isHit : {false, true}) {
        const auto heard = SoundsOfTap(R"("M": {"piece": "ConsecutiveBlocker", "Health": {"Hitpoints": 1}})",
                                       isHit ? R"("rrM", "bgb")" : R"("rrb", "bgM")", match3::Point(0, 1),
                                       {{.piece = "ConsecutiveBlocker", .gone = "Picked", .heals = "GrowsBack"}});
        EXPECT_EQ(heard.contains("GrowsBack"), !isHit) << heard;
        EXPECT_EQ(heard.contains("Picked"), isHit) << heard;
    }
}

TEST_F(SoundsTest, ABoardIsLaidInSilence) {
    const auto heard =
        SoundsOfTap(R"("K": ["Box", "Lock"])", R"("rrKK", "bgKK")", std::nullopt, {{.piece = "Box", .gone = "Crash"}});
    EXPECT_FALSE(heard.contains("Crash")) << heard;
}

// It is heard to grow, and what it has grown over shrinks away without a word.
TEST_F(SoundsTest, WeedDoesNotPopWhatItCovers) {
    const auto pieces = match3::EntityTemplateDatabase::FromResources();
    const auto level = match3::Level::FromJson(R"({"colors": {"Yellow": 0}, "goals": [{"piece": "Weed", "count": 1}],
        "legend": {"W": "Weed"}, "board": ["rrbb", "ygyg", "gygW"]})");
    match3::LevelSimulation simulation(pieces);
    auto& board = engine::Create<match3::BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 1, 0);
    const auto play = [&] {
        for (int frame = 0; frame < 45; ++frame) {
            board.Step(1 / 60.0f);
            engine::Application::Step(1 / 60.0f);
        }
    };
    simulation.Simulate(match3::Point(0, 2));  // it looks round first
    play();
    const features::Heard growing("Twig");
    simulation.Simulate(match3::Point(2, 2));
    play();
    EXPECT_TRUE(growing.Was());
    const features::Heard popping("Pops");
    play();
    EXPECT_FALSE(popping.Was());
    board.End();
    engine::Scene::Clear();
}

TEST_F(SoundsTest, TheGoalThatWinsLeavesTheTuneToTheVictory) {
    for (const bool wins : {true, false}) {
        const auto pieces = match3::EntityTemplateDatabase::FromResources();
        const std::string other = wins ? "" : R"({"piece": "Cookie", "color": "Blue", "count": 1}, )";
        const auto level = match3::Level::FromJson(R"({"colors": {"Yellow": 0}, "board": ["rrr", "gbg"], "goals": [)" +
                                                   other + R"({"piece": "Cookie", "color": "Red", "count": 3}]})");
        match3::LevelSimulation simulation(pieces);
        auto& board = engine::Create<match3::BlastVisualLevelSimulation>("Board/Board");
        auto& area = engine::Object::Create("Slots", &board.GetObject()).Add<ui::UIElement>();
        area.SetSize({390, 92});
        auto& goals = engine::Object::Create("Goals", &board.GetObject()).Add<match3::CollectGoalAnimator>();
        goals.area = &area;
        goals.slotTemplate = engine::Resources::Load<engine::Template>("Board/GoalSlot");
        board.Initialize(simulation);
        simulation.LoadLevel(*level, 1, 0);
        const features::Heard tune("GoalDone");
        simulation.Simulate(match3::Point(1, 1));
        for (int frame = 0; frame < 120; ++frame) {
            board.Step(1 / 60.0f);
            engine::Application::Step(1 / 60.0f);
        }
        EXPECT_EQ(tune.Was(), !wins);
        board.End();
        engine::Scene::Clear();
    }
}

}  // namespace
}  // namespace audio
