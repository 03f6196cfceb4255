#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/audio/SoundTestTypes.h"
#include "game/foundation/LocalStorageTestTypes.h"

namespace audio {
namespace {

using engine::Application;

class MusicTest : public testing::Test {
protected:
    MusicTest() {
        engine::Clock::MakeVirtual();
        for (auto& [name, sound] : sounds) {
            sound = std::make_shared<engine::Sound>(1, 10, std::vector<int16_t>(100));
            if (name != "View") {
                AudioDatabase::FullScreenMusic entry;
                entry.music = sound.get();
                entry.type = name;
                database.fullScreenMusic.push_back(entry);
            }
        }
    }
    ~MusicTest() override { engine::Scene::Clear(); }

    static void Wait(float seconds) {
        for (float passed = 0; passed < seconds; passed += 0.05f) Application::Step(0.05f);
    }

    std::map<std::string, std::shared_ptr<engine::Sound>> sounds{{"MapScreen", {}}, {"LevelScreen", {}}, {"View", {}}};
    AudioDatabase database;
    foundation::MemoryStorage storage;
    AudioSettings settings{storage};
    MusicTrackStack tracks{settings};
    On fibers{Application::Fibers, [] { foundation::FiberCtrl::ForceUpdate(); }};
};

TEST_F(MusicTest, TheTopOfTheStackIsHeard) {
    const auto push = [&](bool loop = true) {
        return tracks.Push({.music = sounds["View"].get(), .volume = 1, .loop = loop});
    };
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
    MusicPlayer player{screens, views, settings, tracks, &database};
    const auto heard = [&] {
        std::string names;
        for (auto& [name, sound] : sounds)
            if (tracks.Playing() == sound.get()) names = name;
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
        own.music = sounds["View"].get();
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

}  // namespace
}  // namespace audio
