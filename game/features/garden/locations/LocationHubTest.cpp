#include "game/features/garden/locations/LocationHub.h"

#include "game/feature/testing/TestGame.h"
#include "game/persistence/UserSettings.h"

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
}

}  // namespace features::locations
