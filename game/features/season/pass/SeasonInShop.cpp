#include "game/features/season/pass/SeasonInShop.h"

#include "game/foundation/Localization.h"
#include "game/home/HomeScreen.h"
#include "game/ui/SpriteVariants.h"

namespace features::season {

void SeasonPassShopViewItem::ShowInstead(std::unique_ptr<engine::Texture> picture) {
    if (!picture || !texture) return;
    shown = std::move(picture);
    for (auto& own : pictures) own->SetActive(false);
    texture->GetObject().SetActive(true);
    texture->SetTexture(*shown);
}

bool SeasonPassForShopSystemComposer::IsVisible() const {
    return config->ShopSlots.BigSlots.SeasonPass.Id == shop::SeasonPassSlot::FixedId && needs.pass.IsTicketForSale();
}

void SeasonPassForShopSystemComposer::LeavePage() {
    if (!needs.pass.IsTicketForSale() && std::exchange(isOnPage, false)) needs.shop.RewardsChanged.Raise();
}

std::string SeasonPassForShopSystemComposer::PictureUrl() const {
    const auto meta = needs.pass.feature.Meta();
    return meta ? config->ShopSlots.BigSlots.SeasonPass.TextureOf(meta->SeasonId) : "";
}

void SeasonPassForShopSystemComposer::FetchPicture() {
    const std::string url = PictureUrl();
    if (url.empty() || cacher.IsCached(url) || !fetching.IsTerminated()) return;
    fetching.Start([](this auto, backend::UrlCacher cacher, std::string url) -> Routine<> {
        co_await cacher.Cache(std::move(url));
    }(cacher, url));
}

shop::ShopViewItem& SeasonPassForShopSystemComposer::Create() {
    isOnPage = true;
    auto& item = needs.pass.assets.Create<SeasonPassShopViewItem>("Widgets/SeasonPassShopViewItem");
    const auto meta = needs.pass.feature.Meta();
    item.seasonName->SetText(foundation::L::Get(meta->SeasonName));
    item.price->SetText(needs.pass.screens.Price(meta->Ticket.IAPIdentifier));
    item.buyButton->SetTitle(foundation::L::Get("Activate"));  // first he sees what it opens
    constexpr int largestSide = 2048;
    if (const std::string url = PictureUrl(); !url.empty())
        item.ShowInstead(cacher.LoadTextureFromCache(url, largestSide));
    return item;
}

Routine<shop::ShopViewPurchaseResults> SeasonPassForShopSystemComposer::Sell() {
    co_await needs.pass.screens.OfferTicket(needs.views, "Shop");
    LeavePage();  // the season's time may have run out
    const bool isSold = needs.pass.season.HasTicket();
    co_return shop::ShopViewPurchaseResults{
        .success = isSold, .shouldCloseShop = isSold, .purchase = std::make_shared<IAPPurchase>()};
}

// On the map he sees at once what it has opened.
Routine<> SeasonPassForShopSystemComposer::ShowTicket() {
    if (std::dynamic_pointer_cast<home::MainMapState>(needs.screens.Top()))
        co_await needs.pass.Open(needs.views);
    else if (needs.pass.screens.HasNewTicket())  // his other phone may have bought it meanwhile, and told him
        co_await needs.pass.screens.ShowTicket();
}

}  // namespace features::season
