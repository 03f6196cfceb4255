#include "game/levelplay/MapPictures.h"

#include "engine/graphics/PictureFile.h"
#include "engine/scene/Application.h"
#include "game/feature/testing/TestGame.h"
#include "game/map/Map.h"

namespace levelplay {

TEST(MapPicturesTest, TheMapComesBackWhole) {
    features::TestGame game;
    game.Get<MapPictures>();
    auto& map = game.ShowMap();
    engine::Texture tree(512, 512);
    auto& file = engine::PictureFile::All()[&tree];
    const auto show = [&] {
        if (map.GetMap().Visible()) IsPictureThere(tree);
    };
    On shown{map.MainScreenAcquired, show}, drawn{engine::Application::FrameEnded, show};
    game.Seconds(1);
    game.Play("level 39\ntap Play\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2");
    const auto leavesMemory = [&] {
        file.isAway = true;
        game.Seconds(1);
        EXPECT_FALSE(tree.isArriving);
    };
    leavesMemory();
    game.Play("tap pause\nwait 1");
    EXPECT_TRUE(tree.isArriving) << "he may be about to leave";
    tree.Uploaded();
    game.Play("key escape\nwait 31");
    leavesMemory();
    game.Play("win\nuntil LevelCompletedView");
    EXPECT_TRUE(tree.isArriving) << "it comes back while the win is celebrated";
    game.Play("wait 2\ntap LevelCompletedView(Clone)/touch\nuntil MainMapButtonsView\nwait 3");
    EXPECT_FALSE(map.IsMapIdle()) << "nobody sees a garden with holes";
    tree.Uploaded();
    game.Seconds(0.5f);
    EXPECT_TRUE(map.IsMapIdle());
}

}  // namespace levelplay
