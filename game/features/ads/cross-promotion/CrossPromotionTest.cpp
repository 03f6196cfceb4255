#include "game/features/ads/cross-promotion/CrossPromotion.h"

#include "engine/device/Phone.h"
#include "engine/scene/Object.h"
#include "game/feature/testing/TestGame.h"

namespace features::cross_promotion {

TEST(CrossPromotionTest, TheOtherGameIsStartedOrItsPageOpened) {
    TestGame game;
    auto& promotion = game.Get<CrossPromotion>();
    std::string told;
    On logged{game.Get<analytics::IAnalytics>().EventLogged,
              [&](const analytics::LoggedEvent& event) { told += event.Name + " "; }};
    auto& button = engine::Object::Create("Button");
    promotion.Initialize(button);
    EXPECT_FALSE(button.IsActive()) << "there is none";
    EXPECT_EQ(told, "");

    game.Configure(
        R"({"CrossPromoConfig": {"IsEnabled": true, "SchemeUrls": {"AndroidSchemeURL": "com.garden.pond"}}})");
    promotion.Initialize(button);
    EXPECT_TRUE(button.IsActive());
    promotion.OnCrossPromoClicked();
    EXPECT_EQ(std::exchange(told, ""), "crossPromotionImpression crossPromotionDownloadClicked ");

    auto& installed = engine::Phone::Get().installedPackages;
    installed.emplace_back("com.garden.pond");
    promotion.OnCrossPromoClicked();
    EXPECT_EQ(told, "");
    EXPECT_TRUE(engine::Plugin::Record().back().contains("launchOtherApp(\"com.garden.pond\")"));
    installed.clear();
}

}  // namespace features::cross_promotion
