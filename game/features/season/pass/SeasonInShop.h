#pragma once

// The season's ticket, for sale in the shop.

#include "game/backend/UrlCache.h"
#include "game/features/season/pass/SeasonPassSystem.h"
#include "game/features/shop/screen/ShopScreen.h"
#include "game/foundation/FullScreenManager.h"

namespace ui {
class UITextureQuad;
}

namespace features::season {

class COMPONENT() SeasonPassShopViewItem : public shop::ShopViewItem {
public:
    FIELD() Handle<views::AnimatedButton> buyButton;
    FIELD() Handle<ui::UILabel> seasonName, price;
    FIELD(0) std::vector<Handle<Object>> pictures;  // the season's own
    FIELD(0) Handle<ui::UITextureQuad> texture;     // in their place

    void ShowInstead(std::unique_ptr<engine::Texture> picture);

private:
    std::unique_ptr<engine::Texture> shown;
};

struct SeasonPassForShopSystemComposer : composition::SystemComposer {
    struct Needs {
        shop::ShopScreen& shop;
        SeasonPassSystemComposer& pass;
        views::IViewPresentation& views;
        FullScreenManager& screens;
        foundation::ConfigurationService& configuration;
        backend::UrlCachingService& caching;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    const ConfigGetter<shop::ShopViewConfig> config = needs.configuration.GetConfiguration<shop::ShopViewConfig>();
    composition::Step slot{[this] {
        needs.shop.RegisterItem({.Id = shop::SeasonPassSlot::FixedId,
                                 .Create = [this] { return &Create(); },
                                 .ShouldBeVisible = [this] { return IsVisible(); },
                                 .RunPurchase = [this] { return Sell(); },
                                 .AnimateRewards = [this] { return ShowTicket(); },
                                 .isBig = true});
    }};
    bool isOnPage = false;
    On changed{needs.pass.feature.Changed, [this] {  // it may be his by now, or too late for it
                   LeavePage();
                   FetchPicture();
               }};
    On given{needs.pass.season.TicketGiven, [this] { LeavePage(); }};  // he may have paid for it later

    // The service may name a picture of its own for a season. It is fetched ahead, since a shop doesn't wait.
    backend::UrlCacher cacher = needs.caching.Create("SeasonPassForShop");
    Fiber fetching;
    On booted{needs.life.BootCompleted, [this] { FetchPicture(); }};
    On configured{needs.configuration.ConfigurationUpdated, [this] { FetchPicture(); }};

private:
    bool IsVisible() const;
    void LeavePage();  // if it is there, and no longer for sale
    std::string PictureUrl() const;
    void FetchPicture();
    shop::ShopViewItem& Create();
    Routine<shop::ShopViewPurchaseResults> Sell();
    Routine<> ShowTicket();
};

}  // namespace features::season
