#include <malloc.h>

#include "game/feature/testing/TestGame.h"
#include "game/map/Map.h"
#include "game/map/Pictures.h"

using namespace map;

// The garden as the player gets it: whatever he built can be touched where he sees it, whatever stands before it.
TEST(GardenTest, EveryPropIsHitWhereItIsSeen) {
    features::TestGame game;
    game.ShowMap();
    auto& world = game.Get<Map>();
    const auto start = std::chrono::steady_clock::now();  // pictures are read in their own time
    auto until = [&](auto isDone) {
        while (!isDone() && std::chrono::steady_clock::now() - start < std::chrono::seconds(60)) game.Frames(1);
    };
    Fiber loading;
    loading.Start(game.Get<MapLoader>().LoadMap("Main"));
    until([&] { return loading.IsTerminated(); });
    auto* database = world.AreaSceneController.Database();
    ASSERT_TRUE(database);

    int count = 0;
    for (auto& area : database->areaScenes) {
        if (area.props.empty()) continue;
        auto look = [&](const Rect& at) {
            world.Camera.SetPosition(ClientGameSetup::Get().OnGround(at.Center()));
            game.Frames(2);
        };
        look(area.seenAt);
        until([&] { return world.AreaSceneController.IsAreaLoaded(area.areaName); });
        auto* root = world.AreasService.GetArea(area.areaName);
        ASSERT_TRUE(root) << area.areaName;
        root->Get<MapArea>()->SetOpen(true);
        for (auto& id : area.props) {
            auto* prop = world.AreasService.GetMapComponent<MapProp>(id);
            ASSERT_TRUE(prop) << id;
            if (!prop->FirstPickableVariation()) continue;  // the story alone decides how it looks
            prop->SetCurrentVariation(prop->FirstPickableVariation());
            const Rect seen = SeenAt(prop->GetObject());
            look(seen);
            const Rect view = world.Camera.View();
            const Vec2 screen = world.Camera.CachedCamera()->TargetSize();
            int hits = 0;
            for (int x = 1; x < 12; ++x)
                for (int y = 1; y < 12; ++y) {
                    const Vec2 place = Vec2(seen.x, seen.y) + Vec2(x, y) / 12.f * Vec2(seen.width, seen.height);
                    const Vec2 pixel = (place - Vec2(view.x, view.y)) / Vec2(view.width, view.height) * screen;
                    auto* hit = world.ClickableManager.FindTopClickableAtLocation(pixel);
                    hits += hit && hit->Prop() == prop;
                }
            EXPECT_GE(hits, 12) << id << ", of 121 places";
            ++count;
        }
    }
    EXPECT_EQ(count, 31);
}

TEST(GardenTest, AClosedGameGivesItsMemoryBack) {
    auto megabytesAfterAGame = [] {
        features::TestGame game;
        Fiber loading(game.Get<MapLoader>().LoadMap("Main"));
        game.Frames(30);
        game.Kill();
        return (mallinfo2().uordblks + mallinfo2().hblkhd) >> 20;
    };
    const auto first = megabytesAfterAGame();
    EXPECT_LT(megabytesAfterAGame(), first + 5);
}
