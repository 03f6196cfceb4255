#include "game/content/RequiredDownloads.h"

#include "engine/device/Phone.h"
#include "engine/device/WebTrouble.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Element.h"
#include "game/views/Progress.h"

using namespace content;
using features::TestGame;

namespace {

class RequiredDownloadsTest : public testing::Test {
protected:
    ~RequiredDownloadsTest() override {
        engine::WebOk();
        engine::Phone::Get().reachability.reset();
    }
    void Fetch(PrerequisiteList wanted) {
        told.clear();
        arrived.reset();
        fiber.Start([](this auto, RequiredDownloadsTest* test, PrerequisiteList wanted) -> Routine<> {
            test->arrived = co_await test->game.Get<RequiredDownloads>().Fetch(
                wanted, {.started = [=](auto& missing) { test->told += fmt::format("{} missing; ", missing.size()); },
                         .completed = [=](auto& all,
                                          int there) { test->told += fmt::format("{} of {}; ", there, all.size()); }});
        }(this, std::move(wanted)));
    }
    TestGame game;
    Fiber fiber;
    std::optional<bool> arrived;
    std::string told;
    const PrerequisiteList house{BundlePrerequisite("House_Ground"), BundlePrerequisite("House_LivingRoom")};
};

}  // namespace

TEST_F(RequiredDownloadsTest, ThePlayerTriesAgainUntilAllIsThere) {
    game.Frames(1);
    engine::Phone::Get().reachability = 0;
    Fetch(house);
    auto& offline = game.Await<DownloadAreasNoInternetView>();
    EXPECT_EQ(told, "");
    engine::Phone::Get().reachability = 2;
    engine::WebBreak(0.5f, "*/House_LivingRoom*");
    engine::WebNarrow(2'000'000, "*");
    offline.Retried.Raise();
    auto& progress = game.Await<DownloadAreasView>();
    EXPECT_GT(progress.progressBar->fillElement->Size().x, 0);
    auto& failed = game.Await<DownloadErrorView>();
    EXPECT_EQ(told, "2 missing; 1 of 2; ");
    failed.Retried.Raise();
    game.Seconds(3);
    EXPECT_EQ(told, "2 missing; 1 of 2; 1 missing; 2 of 2; ");
    EXPECT_EQ(arrived, true);
    EXPECT_FALSE(game.View<DownloadAreasView>());

    Fetch(house);
    EXPECT_EQ(arrived, true) << "at once, and without a word";
    EXPECT_EQ(told, "");
}

TEST_F(RequiredDownloadsTest, NobodyHasToWait) {
    game.Frames(1);
    engine::WebNarrow(1000);
    Fetch(house);
    game.Await<DownloadAreasView>().CloseClicked();
    game.Seconds(1);
    EXPECT_EQ(arrived, false);
    EXPECT_EQ(told, "2 missing; 0 of 2; ");

    engine::WebOk();
    Fetch({BundlePrerequisite("Nowhere"), house[0]});
    game.Await<MissingAreasView>().Retried.Raise();
    game.Seconds(1);
    EXPECT_EQ(arrived, true) << "what does not exist keeps nobody";
}
