#include "game/story/StoryMaps.h"

#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/map/Lighting.h"

using namespace story;
using features::TestGame;

namespace {

// A start of the game, up to the garden.
struct Visit {
    explicit Visit(TestGame& game) {
        game.Get<home::HomeStory>();
        map = game.Get<home::MainMapStateFactory>().CreateState();
        loading.Start(game.Get<map::MapLoader>().LoadMap(game.Get<map::MapPersistence>().GetLastMapId()));
        game.Frames(30);
    }
    std::shared_ptr<home::MainMapState> map;
    Fiber loading;
};

}  // namespace

TEST(StoryMapsTest, AfterARestartItIsAsLateAsTheStoryHasLeftIt) {
    TestGame game;
    std::optional<Visit> visit(game);
    auto& main = game.Get<StorylineProgressionCollection>().GetMainStorylineProgression();
    EXPECT_EQ(map::MapLighting::Darkness(), 0);
    main.JumpTo(1);
    while (main.CurrentChapter() == 1) {
        auto open = main.GetActiveTasks();
        main.CompleteTask(open.empty() ? *main.GetFirstPendingIntroTask() : *open.front());
    }
    map::MapLighting::SetDarkness(0.3f);
    visit.reset();
    game.Away(3600);
    visit.emplace(game);
    EXPECT_EQ(map::MapLighting::Darkness(), 1);

    game.Away(24 * 3600);
    visit.emplace(game);
    EXPECT_EQ(map::MapLighting::Darkness(), 0) << "the next morning, though the next day of the story has not begun";
}
