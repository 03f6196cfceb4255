#include "game/story/Places.h"

#include <regex>

#include "engine/base/Files.h"
#include "engine/scene/Outline.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/map/Locations.h"
#include "game/map/PetAreas.h"
#include "game/map/Pictures.h"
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

// A door whose task isn't there is open from the first day on, and one to no map leads into the dark.
TEST(PlacesTest, EachTaskAndEachMapThatDataNamesIsThere) {
    features::TestGame game;
    const auto tasks = game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>();
    const auto maps = game.Get<content::IVistelAssetLoader>().LoadAsset<map::MapsSetup>();
    const std::regex named(
        R"(\b(?:opensWith|taskToUnlockAfter)["=: ]+([\w/]+)|(\w+/[0-9]+/\w+)|\bmapI[dD]"?[=:] ?"?(\w+))");
    int found = 0;
    for (auto* kind : {"*.json", "*.view"})
        for (auto& file : engine::Files::List("assets", kind, true)) {
            std::istringstream text(engine::Files::Read("assets/" + file).value());
            int number = 0;
            for (std::string line; std::getline(text, line);) {
                ++number;
                for (std::sregex_iterator one(line.begin(), line.end(), named), end; one != end; ++one, ++found) {
                    const bool isMap = (*one)[3].matched;
                    const std::string name = one->format("$1$2$3");
                    EXPECT_TRUE(isMap ? maps->MapIDExists(name) : tasks->DoesTaskExist(name))
                        << "assets/" << file << ":" << number << ": there is no " << (isMap ? "map" : "task") << " '"
                        << name << "'";
                }
            }
        }
    EXPECT_GT(found, 0);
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

TEST(PlacesTest, WhatKeepsAnimalsAwayGoesWithItsTaskUnlessAThingDecides) {
    features::TestGame game;
    game.Get<home::HomeStory>();
    game.ShowMap();
    const auto read = engine::Template::Read(engine::ReadOutline(R"(object Orchard +MapArea
    object Hedge +MapObjectID +MapProp defaultVariationID=1
        object PetBlockerTempOn +MapPropVariation id=1
        object Other +MapPropVariation id=2
        object Thorns active=false +MapPetAreaBlocker
    object Weeds active=false +MapPetAreaBlocker)",
                                                                 "Orchard"),
                                             "Orchard");
    auto& area = read->Create();
    game.Get<map::Map>().AddArea(area);
    const auto seen = [&] {
        game.Get<AreaUnlockSystem>().ClearForPets(area);
        std::string all;
        for (auto* one : area.FindAllBelow<map::MapPetAreaBlocker>()) all += one->GetObject().name + " ";
        return all;
    };
    EXPECT_EQ(seen(), "Weeds ");
    area.FindBelow<map::MapProp>()->SetCurrentVariation(2);
    EXPECT_EQ(seen(), "Thorns Weeds ");
}

// After each task the player's progress goes to the service, and its answer comes while he watches.
TEST(PlacesTest, WhatOpensInTheMorningIsSeenOneAfterTheOtherWhateverIsSynced) {
    features::TestGame game;
    game.Get<AreaUnlockSystem>();
    game.Get<home::HomeStory>();
    const auto screen = game.Get<home::MainMapStateFactory>().CreateState();
    Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
    game.Frames(30);
    auto& main = game.Get<StorylineProgressionCollection>().GetMainStorylineProgression();
    const auto openPlaces = [&] {
        return std::ranges::count_if(screen->GetMap().AreasService.IterateComponents<map::MapArea>(),
                                     &map::MapArea::isOpen);
    };
    const auto sync = [&] { game.Get<persistence::UserSettings>().SettingsSynced.Raise(); };
    main.JumpTo(1, main.AllTasks().back());
    const auto before = openPlaces();
    main.CompleteTask(*main.AllTasks().back());
    sync();
    EXPECT_EQ(openPlaces(), before) << "also if he begins the day later";
    game.Get<FlowStack>().Push(screen);
    std::vector<long> seen{before};
    for (int second = 0; second < 12; ++second) {
        game.Seconds(1);
        sync();
        if (openPlaces() != seen.back()) seen.push_back(openPlaces());
    }
    EXPECT_EQ(seen, (std::vector<long>{before, before + 1, before + 2}));
}

TEST(PlacesTest, ADoorIsShutBeforeItsDay) {
    features::TestGame game;
    game.Get<home::HomeStory>();
    game.ShowMap();
    const auto read = engine::Template::Read(engine::ReadOutline(R"(object Yard +MapArea
    object Door +MapObjectID +MapDoor mapID=House opensOnDay=2)",
                                                                 "Yard"),
                                             "Yard");
    auto& area = read->Create();
    game.Get<map::Map>().AddArea(area);
    game.Get<AreaUnlockSystem>();
    for (const int day : {1, 2, 3}) {
        game.Get<persistence::UserSettings>().GetSettings<MainStorylinePersistableState>()->CurrentChapter = day;
        game.Get<persistence::UserSettings>().SettingsSynced.Raise();  // he was there on his other phone
        EXPECT_EQ(area.FindBelow<map::MapDoor>()->IsOpen(), day >= 2) << day;
    }
}
