#include "game/features/garden/locations/LocationHub.h"

#include "game/feature/testing/TestGame.h"
#include "game/home/MapButtons.h"
#include "game/map/AreaScenes.h"
#include "game/map/MapCamera.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Button.h"

namespace features::locations {

class LocationHubTest : public testing::Test {
protected:
    LocationHubTest() { game.Get<story::StorylineProgressionCollection>().BuildStorylines(); }
    story::StorylineProgression& Main() {
        return game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
    }
    TestGame game;
};

TEST_F(LocationHubTest, APlaceIsTeasedThenLockedThenOpen) {
    using enum LocationDescription::State;
    const LocationDescription place{.chapterToTeaseAt = 2, .chapterToUnlockAt = 3, .taskToUnlockAfter = "Main/3/Boat"};
    auto at = [&](int chapter, const char* done) {
        auto& saved = *game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>();
        saved.CurrentChapter = chapter;
        saved.TaskStates = {{done, story::TaskState::Completed}};
        return place.StateIn(Main());
    };
    EXPECT_EQ(at(1, ""), Hidden);
    EXPECT_EQ(at(2, ""), Locked);
    EXPECT_EQ(at(3, ""), Locked);
    EXPECT_EQ(at(3, "Main/3/Boat"), Open);
    EXPECT_EQ(at(4, ""), Open);
}

TEST_F(LocationHubTest, APlaceIsNewTwice) {
    auto& hub = game.Get<LocationHub>();
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    auto isNew = [&] { return std::ranges::any_of(hub.GetEntries(), &LocationHubEntry::shouldShowNewButton); };
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(isNew());
        Fiber shown(hub.Show());
        game.Await<LocationHubView>().CloseClicked();
        game.Seconds(1);
    }
    EXPECT_FALSE(isNew());
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    EXPECT_TRUE(isNew()) << "to who plays on this phone next";
}

TEST_F(LocationHubTest, OthersMayKeepAPlaceOffTheList) {
    auto& hub = game.Get<LocationHub>();
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    const auto before = hub.GetEntries();
    hub.Conditions.push_back([&](auto& place) { return &place != before.front().location; });
    EXPECT_EQ(hub.GetEntries().size(), before.size() - 1);
}

TEST_F(LocationHubTest, ALockedPlaceLeadsNowhereAndClosesTheList) {
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    const std::string here = game.Get<map::MainMapLocationSwitch>().GetCurrentMapId();
    Fiber shown(game.Get<LocationHub>().Show());
    auto& view = game.Await<LocationHubView>();
    game.Seconds(1);
    for (auto* place : view.GetObject().FindAllBelow<LocationHubButton>())
        if (place->lockedPivot->GetObject().IsActive()) place->lockedPivot->Clicked.Raise(*place->lockedPivot);
    game.Seconds(3);
    EXPECT_TRUE(shown.IsTerminated());
    EXPECT_EQ(game.Get<map::MainMapLocationSwitch>().GetCurrentMapId(), here);
}

TEST_F(LocationHubTest, PlacesPopUpOneAfterTheOther) {
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 6;
    Fiber shown(game.Get<LocationHub>().Show());
    auto& view = game.Await<LocationHubView>();
    std::vector<size_t> seen;  // so many at a time
    for (int frame = 0; frame < 60; ++frame, game.Frames(1)) {
        const auto buttons = view.GetObject().FindAllBelow<LocationHubButton>();
        const size_t count =
            std::ranges::count_if(buttons, [](auto* one) { return one->GetTransform().LocalScale().x > 0; });
        if (seen.empty() ? count == 0 : seen.back() != count) seen.push_back(count);
    }
    ASSERT_GE(seen.size(), 4u);
    for (size_t i = 0; i < seen.size(); ++i) EXPECT_EQ(seen[i], i);
}

TEST_F(LocationHubTest, WhoHasLostHisWayIsLedBackToTheHouse) {
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    game.ShowMap();
    auto& camera = game.Get<map::Map>().Camera;
    camera.SwitchMap({"Main", {-5000, -5000, 10000, 10000}, {100, 50}});
    const Vec3 house = camera.Position();
    camera.SetPosition(house + Vec3(300, 0, 200));
    Fiber shown(game.Get<LocationHub>().Show());
    game.Await<LocationHubView>().HomeClicked();
    game.Play("wait 0.4\ntouch 1 0.5 0.5\nstep 1\ntouch 1 0.6 0.6\nwait 3");
    EXPECT_LT(glm::distance(camera.Position(), house), 1) << "also with a finger on the map";
}

TEST_F(LocationHubTest, AwayFromTheGardenThereAreTheListAndTheWayHome) {
    game.Get<persistence::UserSettings>().GetSettings<story::MainStorylinePersistableState>()->CurrentChapter = 3;
    game.Get<LocationHub>();
    game.Get<home::BackToGardenButtonSystem>();
    game.ShowMap();
    auto& locations = game.Get<map::MainMapLocationSwitch>();
    locations.SwitchLocation("House");
    game.Seconds(8);
    ASSERT_EQ(locations.GetCurrentMapId(), "House");
    game.Play(
        "tap LocationHubButton\nuntil LocationHubView\ntap LocationHubView(Clone)/dialog/close\ngone LocationHubView");
    game.Play("tap BackToGardenButton\nwait 8");
    EXPECT_TRUE(locations.IsCurrentlyOnMainMap());
}

}  // namespace features::locations
