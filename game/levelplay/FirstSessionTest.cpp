/*
 * Starts the game twice with one known and one unknown item configured, and compares the coins and
 * the ids reported as not consumed.
 */
#include "game/levelplay/FirstSession.h"

#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"

namespace levelplay {

TEST(FirstSessionTest, ANewPlayerGetsHisGiftOnceAndWhatDoesNotExistIsTold) {
    features::TestGame game;
    const auto start = [&] {
        std::string lost;
        // Listening has to begin before the composer gets its turn, or the report about the
        // unknown item would be missed.
        const On notThere{game.Get<economy::GameItemsDistributor>().ItemNotConsumed,
                          [&](const economy::GameItemAmount& item) { lost += item.id.ToString(); }};
        game.Get<FTUISystemComposer>();
        game.Configure(R"({"FTUE": {"firstSessionItemsEnabled": true,
            "firstSessionItems": [{"id": "Coin", "amount": 30}, {"id": "Cion", "amount": 5}]}})");
        game.Frames(1);
        return fmt::format("{} {}", game.Get<economy::InventoryService>().Coins(), lost);
    };
    EXPECT_EQ(start(), "30 Inventory|Cion");
    game.Away(600);
    // Still 30, not 60, and nothing is reported: the second start distributes nothing.
    EXPECT_EQ(start(), "30 ");
}

}  // namespace levelplay
