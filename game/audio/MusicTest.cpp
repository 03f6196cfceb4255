#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Random.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/audio/SoundTestTypes.h"
#include "game/content/BundleDatabases.h"
#include "game/content/StreamingAsset.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/views/UIController.h"

namespace audio {
namespace {

using engine::Application;

class MusicTest : public testing::Test {
protected:
    MusicTest() {
        engine::Clock::MakeVirtual();
        for (auto& [name, music] : collections) {
            music = std::make_shared<MusicCollectionAsset>();
            music->crossFadeDuration = 0;
            music->audioData = {{.sound = &tenSeconds}};
            if (name != "View") {
                AudioDatabase::FullScreenMusic entry;
                entry.music = music.get();
                entry.type = name;
                database.fullScreenMusic.push_back(entry);
            }
        }
    }
    ~MusicTest() override {
        engine::Scene::Clear();
        Application::Quitting.Raise();  // nothing sounds on in the next test
    }

    static void Wait(float seconds) {
        for (float passed = 0; passed < seconds; passed += 0.05f) Application::Step(0.05f);
    }

    engine::Sound tenSeconds{1, 10, 10}, other{1, 10, 10}, third{1, 10, 10};
    std::map<std::string, std::shared_ptr<MusicCollectionAsset>> collections{
        {"MapScreen", {}}, {"LevelScreen", {}}, {"View", {}}};
    AudioDatabase database;
    foundation::MemoryStorage storage;
    AudioSettings settings{storage};
    MusicTrackStack tracks{settings};
};

TEST_F(MusicTest, TheTopOfTheStackIsHeard) {
    const auto push = [&](bool loop = true) { return tracks.Push({.music = collections["View"].get(), .loop = loop}); };
    std::string over;
    auto first = push(), second = push(), third = push(false);
    On ends[] = {On(first->OnTrackExit, [&] { over += "1"; }), On(second->OnTrackExit, [&] { over += "2"; }),
                 On(third->OnTrackExit, [&] { over += "3"; })};
    EXPECT_TRUE(first->IsPlaying() && third->IsPlaying());
    EXPECT_EQ(third->Volume(), 1) << "new music does not fade in";
    Wait(0.5f);
    EXPECT_NEAR(first->Volume(), 0.5f, 0.06f);
    Wait(0.7f);
    EXPECT_FALSE(first->IsPlaying() || second->IsPlaying());
    second->Exit();  // disturbs nobody
    Wait(0.1f);
    EXPECT_EQ(over, "2");
    EXPECT_TRUE(third->IsPlaying() && !first->IsPlaying());
    Wait(9);  // the third has come to its end
    EXPECT_EQ(over, "23");
    EXPECT_TRUE(first->IsPlaying());
    Wait(1);
    EXPECT_EQ(first->Volume(), 1);

    auto fourth = push();
    Wait(1.2f);
    fourth->Exit();
    Wait(0.3f);
    EXPECT_TRUE(fourth->IsPlaying() && !first->IsPlaying());
    Wait(0.4f);
    EXPECT_TRUE(!fourth->IsPlaying() && first->IsPlaying());

    tracks.Pop();
    EXPECT_EQ(over, "231");
    Wait(1.2f);
    EXPECT_FALSE(first->IsPlaying());
    settings.SetIsAllowedToPlayMusic(false);
    EXPECT_FALSE(push());
}

TEST_F(MusicTest, WhateverIsHeardFadesOutWhenAllEnd) {
    const auto push = [&] { return tracks.Push({.music = collections["View"].get()}); };
    const auto first = push(), second = push();
    Wait(0.3f);  // the first is still on its way out
    tracks.Pop();
    const auto third = push();
    Wait(0.3f);
    tracks.Pop();
    Wait(1.2f);
    EXPECT_FALSE(first->IsPlaying() || second->IsPlaying() || third->IsPlaying());
}

TEST_F(MusicTest, TunesFollowEachOtherWithoutAPause) {
    auto& music = *collections["View"];
    music.crossFadeDuration = 2;
    music.cuePoints = {4};
    music.audioData = {
        {.sound = &tenSeconds}, {.sound = &other, .volume = 0.5f}, {.sound = &third}, {.sound = nullptr}};
    engine::GlobalRandom::Seed(5);
    MusicPlayer player(&music, Channel::Music, settings);
    player.PlayShuffledPlayList();
    std::vector<const engine::Sound*> heard{player.Playing()};
    int fades = 0;
    for (float time = 0; time < 400; time += 0.05f) {
        engine::Clock::Advance(0.05f);
        player.Step(1);
        ASSERT_TRUE(player.IsPlaying());
        fades += player.Volume() < 0.45f;
        if (player.Playing() == heard.back()) continue;
        heard.push_back(player.Playing());
        if (heard.size() == 2) EXPECT_NEAR(time, 4, 0.2f) << "from the cue point to the first cross-fade";
    }
    EXPECT_NEAR(static_cast<double>(heard.size()), 2 + 396 / 8., 1);
    EXPECT_GT(fades, 300);
    for (auto* tune : {&tenSeconds, &other, &third}) EXPECT_GE(std::ranges::count(heard, tune), 8);

    settings.SetIsAllowedToPlayMusic(false);
    player.Step(1);
    EXPECT_EQ(player.Volume(), 0);
    EXPECT_TRUE(player.IsPlaying());
    engine::Clock::Advance(60);  // the machine has slept
    player.Step(1);
    EXPECT_TRUE(player.IsPlaying());
}

// Each level has a player of its own.
TEST_F(MusicTest, WhoeverPlaysACollectionNextBeginsWithAnotherTune) {
    auto& music = *collections["View"];
    music.audioData = {{.sound = &tenSeconds}, {.sound = &other}, {.sound = &third}};
    const engine::Sound* before = nullptr;
    for (int level = 0; level < 30; ++level) {
        MusicPlayer player(&music, Channel::Music, settings);
        player.PlayShuffledPlayList();
        EXPECT_NE(std::exchange(before, player.Playing()), player.Playing());
    }
}

TEST_F(MusicTest, TunesShorterThanTheirFadeAreHeardAllTheSame) {
    auto& music = *collections["View"];
    music.crossFadeDuration = 20;
    music.audioData = {{.sound = &tenSeconds}, {.sound = &other}};
    const int others = Sounds::NumOfAudioSourcesPlaying();
    MusicPlayer player(&music, Channel::Music, settings);
    player.PlayShuffledPlayList();
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), others + 1);
    int changes = 0;
    for (float time = 0; time < 100; time += 0.05f) {
        const auto* before = player.Playing();
        engine::Clock::Advance(0.05f);
        player.Step(1);
        changes += player.Playing() != before;
    }
    EXPECT_NEAR(changes, 20, 1);
}

TEST_F(MusicTest, ATuneJoinsTheOthersOnceItsBundleIsThere) {
    features::TestGame game;
    auto& bundles = game.Get<content::DownloadController>();
    const char* id = "Music_Level3";
    auto& music = *collections["View"];
    music.audioData = {{.bundle = id}};
    MusicPlayer player(&music, Channel::Music, settings);
    player.PlayShuffledPlayList();
    EXPECT_FALSE(player.IsPlaying());

    foundation::Fiber fetching([](this auto, content::DownloadingAsset& asset) -> foundation::Routine<> {
        co_await asset.Download({});
    }(bundles.Get(id)));
    for (int frame = 0; frame < 600 && !bundles.IsAssetCached(id); ++frame) game.Frames(1);
    player.PlayShuffledPlayList();
    ASSERT_TRUE(player.IsPlaying());
    EXPECT_GT(player.Playing()->Length(), 60);
    bundles.ReloadAllAssets();  // other content has come
    EXPECT_TRUE(player.IsPlaying());
    player.Stop();
    bundles.ReloadAllAssets();
    EXPECT_FALSE(bundles.GetAsset(id)) << "nobody plays it";

    const auto& filename = game.Get<content::UrlDatabaseRegistry>().GetEntry({id, {}}).Filename;
    engine::Files::Write(engine::BundleCache::FileOf(filename), "damaged");
    music.audioData.push_back({.sound = &tenSeconds, .randomWeight = 0});
    player.PlayShuffledPlayList();
    EXPECT_EQ(player.Playing(), &tenSeconds);
}

struct SlowTransition : foundation::IFullScreenTransition {
    Routine<> TransitionOut() override { return foundation::FiberHelper::Wait(0.3f); }
    Routine<> TransitionIn() override { return foundation::FiberHelper::Wait(0.3f); }
    void FullyOut() override {}
};

TEST_F(MusicTest, ScreensAndViewsBringTheirMusic) {
    SlowTransition transition;
    foundation::FullScreenManager screens{transition};
    views::UIViewManager manager;
    views::UIController views{manager, screens};
    ScreenMusic player{screens, views, settings, tracks, &database};
    const auto heard = [&] {
        std::string names;
        for (auto& [name, music] : collections)
            if (tracks.Playing() == music.get()) names = name;
        return names;
    };
    const auto map = std::make_shared<testtypes::MapScreen>();
    const auto level = std::make_shared<testtypes::LevelScreen>();
    const auto silent = std::make_shared<testtypes::SilentScreen>();
    foundation::Fiber change;
    const auto go = [&](foundation::FullScreenManager::Owner owner) {
        change.Start(screens.Push(std::move(owner)));
        Wait(2);
        return heard();
    };
    EXPECT_EQ(go(map), "MapScreen");
    EXPECT_EQ(go(silent), "MapScreen");
    EXPECT_EQ(go(level), "LevelScreen");
    EXPECT_EQ(go(silent), "LevelScreen");
    EXPECT_EQ(go(map), "MapScreen") << "not that of a level left long ago";
    EXPECT_EQ(go(level), "LevelScreen");
    EXPECT_EQ(go(map), "MapScreen");

    settings.SetIsAllowedToPlayMusic(false);
    go(level);
    settings.SetIsAllowedToPlayMusic(true);
    Wait(0.1f);
    EXPECT_EQ(heard(), "LevelScreen");

    for (bool mutes : {false, true}) {
        Object& object = Object::Create("View");
        auto& view = object.Add<views::UIView>();
        auto& own = object.Add<ViewMusicTrack>();
        own.music = collections["View"].get();
        own.muteScreenTrackOnExit = mutes;
        views.ViewCreated.Raise(view);
        Wait(1.2f);
        EXPECT_EQ(heard(), "View");
        views.ViewWillDisappear.Raise(view);
        Wait(1);
        EXPECT_EQ(heard(), mutes ? "" : "LevelScreen");
        object.DestroyNow();
    }
    EXPECT_EQ(go(silent), "");
    EXPECT_EQ(go(level), "");
    EXPECT_EQ(go(map), "MapScreen");
}

TEST_F(MusicTest, TheTitleHasTheMapsMusicThatPlaysOnThere) {
    SlowTransition transition;
    foundation::FullScreenManager screens{transition};
    views::UIViewManager manager;
    views::UIController views{manager, screens};
    database.fullScreenMusic.push_back(database.fullScreenMusic[1]);
    database.fullScreenMusic.back().type = "SilentScreen";
    ScreenMusic player{screens, views, settings, tracks, &database};
    screens.PushInstantly(std::make_shared<testtypes::SilentScreen>());
    Object& object = Object::Create("View");
    views.ViewCreated.Raise(object.Add<views::UIView>());
    EXPECT_EQ(tracks.Playing(), collections["MapScreen"].get());
    const int heard = Sounds::NumOfAudioSourcesPlaying();
    foundation::Fiber change(screens.Push(std::make_shared<testtypes::MapScreen>()));
    for (int step = 0; step < 20; ++step) {
        Wait(0.1f);
        EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), heard) << "another one has begun, or this has ended";
    }
}

TEST_F(MusicTest, TheGardenHasItsBirdsAndTheLevelIsStill) {
    SlowTransition transition;
    foundation::FullScreenManager screens{transition};
    database.fullScreenAmbient = {{.type = "MapScreen", .ambient = collections["View"].get(), .soundFx = "Birds"}};
    const int silence = Sounds::NumOfAudioSourcesPlaying();
    AmbientTrack ambience{screens, settings, &database};
    const auto map = std::make_shared<testtypes::MapScreen>();
    foundation::Fiber change;
    const auto go = [&](foundation::FullScreenManager::Owner owner) {
        change.Start(screens.Push(std::move(owner)));
        float volume = ambience.Volume();
        for (int frame = 0; frame < 60; ++frame) {
            Wait(0.05f);
            EXPECT_NEAR(ambience.Volume(), std::exchange(volume, ambience.Volume()), 0.2f) << "it fades";
        }
        return ambience.IsPlaying();
    };
    EXPECT_TRUE(go(map));
    EXPECT_FLOAT_EQ(ambience.Volume(), 1);
    EXPECT_FALSE(go(std::make_shared<testtypes::LevelScreen>()));
    EXPECT_TRUE(go(map));
    settings.SetIsAllowedToPlaySoundEffects(false);
    EXPECT_FALSE(ambience.IsPlaying());
    EXPECT_EQ(Sounds::NumOfAudioSourcesPlaying(), silence) << "no bird sings on";
    EXPECT_FALSE(go(std::make_shared<testtypes::SilentScreen>()));
    settings.SetIsAllowedToPlaySoundEffects(true);
    EXPECT_TRUE(go(map));
}

}  // namespace
}  // namespace audio
