#include "game/content/GameItemAssets.h"

#include "game/analytics/Analytics.h"
#include "game/content/spare/MissingArt.h"
#include "game/feature/testing/TestGame.h"

using namespace content;

TEST(GameItemAssetsTest, AllWhoKnowAnItemAddToItsArt) {
    features::TestGame game;
    auto& art = game.Get<GameItemAssets>();
    const auto give = [&](std::string known, std::vector<std::string> bundles) {
        art.RegisterProvider([=](const std::string& item) {
            std::vector<GameItemAsset> all;
            for (auto& bundle : bundles)
                if (item == known) all.push_back({.asset = StreamingAsset(bundle)});
            return all;
        });
    };
    give("Pet|Rabbit", {"RabbitModel", "RabbitPicture"});
    give("Pet|Cat", {"CatModel"});
    give("Pet|Rabbit", {"Hat"});
    std::string needed;
    for (auto& one : art.GetPrerequisites("Pet|Rabbit")) needed += one->identifier + " ";
    EXPECT_EQ(needed, "RabbitModel RabbitPicture Hat ");
    EXPECT_THROW(GetPrerequisitesOrThrow(art, "Pet|Dragon"), std::invalid_argument);
    EXPECT_EQ(GetPrerequisitesOrLog(art, "Pet|Cat").size(), 1u);
    EXPECT_EQ(game.Get<analytics::Analytics>().Last("clientError"), nullptr);
    EXPECT_TRUE(art.GetPrerequisites("Pet|Dragon").empty());
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("clientError"))["data0"].Text(), "Pet|Dragon");
}
