#include "game/app/AbTests.h"

#include "game/backend/Accounts.h"
#include "game/backend/BackendTestTypes.h"
#include "game/feature/testing/TestGame.h"

using namespace app;

// Not only with each start: a phone may keep the game open for weeks.
TEST(AbTestsTest, WhoComesBackTakesPartInWhatIsNew) {
    features::TestGame game;
    game.Get<AbTestsSystem>();
    auto& backend = game.backend;
    backend.Answer(backend::CreateOrUpdateDevice, {{.Id = "phone", .PlayerId = "player"}});
    const auto timesAsked = [&] {
        return std::ranges::count(backend.asked, std::string(backend::AbTestsGet.path),
                                  &backend::CloudRequest::endpoint);
    };
    for (int visit = 1; visit <= 2; ++visit) {
        Fiber pass([](this auto, cloud::CloudSynchronizer& synchronizer) -> Routine<> {
            co_await synchronizer.Synchronize(true);
        }(game.Get<cloud::CloudSynchronizer>()));
        game.Frames(30);
        EXPECT_EQ(timesAsked(), visit);
    }
}
