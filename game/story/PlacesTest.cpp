#include "game/story/Places.h"

#include "game/story/StorylinesTestTypes.h"

using namespace story;

TEST(PlacesTest, APlaceOpensWithItsTaskAndIsOpenInLaterChapters) {
    test::NewStory player;
    auto& saved = *player.settings.GetSettings<MainStorylinePersistableState>();

    AreaUnlockDatabase rules;
    using enum AreaUnlockCondition;
    rules.unlockInfos = {{.areaId = "Pond", .condition = Task, .unlocksAtTask = "boat", .unlocksAtChapter = 3},
                         {.areaId = "Pond_Island", .condition = Task, .unlocksAtTask = "raft", .unlocksAtChapter = 9},
                         {.areaId = "Cellar", .condition = Never},
                         {.areaId = "Attic", .condition = Task}};
    struct Case {
        const char* area;
        int chapter;
        const char *playing, *completed;
        bool isOpen;
    };
    for (auto& [area, chapter, playing, completed, isOpen] :
         std::vector<Case>{{"Pond", 3, "", "", false},
                           {"Pond", 3, "boat", "", true},
                           {"Pond", 3, "", "boat", true},
                           {"Pond", 4, "", "", true},
                           {"Pond_North", 4, "", "", true},
                           {"Pond_Island", 4, "", "", false},
                           {"Pond_Island", 4, "raft", "", true},
                           {"Cellar", 40, "", "", false},
                           {"Attic", 40, "", "", false},  // its task is not there
                           {"Porch", 1, "", "", true}}) {
        saved.CurrentChapter = chapter;
        saved.TaskStates = {{completed, TaskState::Completed}};
        const ITaskInfo task{.ID = playing};
        EXPECT_EQ(rules.IsAreaIdUnlocked(area, player.story, *playing ? &task : nullptr), isOpen)
            << area << " in " << chapter << " " << playing << completed;
    }
}

TEST(PlacesTest, WhoComesWithATaskStays) {
    test::NewStory player;
    auto& saved = *player.settings.GetSettings<MainStorylinePersistableState>();
    const ITaskInfo lamp{.ID = "lamp", .Chapter = 2}, other{.ID = "other", .Chapter = 2};
    saved.CurrentChapter = 2;
    EXPECT_FALSE(HasBegun(lamp, player.story, &other));
    EXPECT_TRUE(HasBegun(lamp, player.story, &lamp));
    saved.TaskStates = {{"lamp", TaskState::Completed}};
    EXPECT_TRUE(HasBegun(lamp, player.story, nullptr));
    saved.CurrentChapter = 3;  // the states of former days are gone by then
    saved.TaskStates = {};
    EXPECT_TRUE(HasBegun(lamp, player.story, nullptr));
}
