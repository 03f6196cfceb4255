#include "game/features/shop/web-shop/WebShop.h"

#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/scene/Template.h"
#include "engine/window/Window.h"
#include "game/economy/Inventory.h"
#include "game/feature/BoughtItems.h"
#include "game/features/shop/store/StoreReports.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/home/HomeScreen.h"
#include "game/map/ChooseProp.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/SystemInfo.h"

namespace features::web_shop {

static const Category category = "WebShopClaim";

void WebShopClaimSettingsLabel::Initialize(std::string playerId) {
    PlayerId = std::move(playerId);
    GetObject().SetActive(!PlayerId.empty());
    ShowNumber();
}
void WebShopClaimSettingsLabel::ShowNumber() { GetObject().Get<ui::UILabel>()->SetText("Player ID " + PlayerId); }
void WebShopClaimSettingsLabel::OnClicked() {
    engine::Window::CopyText(PlayerId);
    saying.Start(SayCopied());
}
Routine<> WebShopClaimSettingsLabel::SayCopied() {
    GetObject().Get<ui::UILabel>()->SetText(L::Get("Copied!"));
    co_await Wait{1.5f};
    ShowNumber();
}

std::vector<GameItem> ProductConfiguration::Items() const {
    std::vector<GameItem> items;
    for (auto& reward : Rewards) {
        const auto id = GameItemId::Deserialize(reward.Id);
        items.push_back({id.domain, id.item, reward.Amount});
    }
    return items;
}

// ---- Is there anything? ----

void WebShop::Ask(const char* when, int times) {
    Log::Debug(category, "Update on {}", when);
    if (asking.IsTerminated()) asking.Start(AskRepeatedly(times));
}

Routine<> WebShop::AskAtChange() {
    Ask("FadeToBlack", 1);
    co_return;
}

Routine<> WebShop::AskRepeatedly(int times) {
    for (int i = 0; i < times && !isWaiting; ++i) {
        if (i > 0) co_await Wait{2};
        Log::Debug(category, "UpdatePendingProducts : {}/{} times", i + 1, times);
        if (line.IsStillBroken()) continue;
        const auto reply = co_await needs.backend.Call(backend::WebshopGetProducts, {});
        line.Note(reply);
        isWaiting = reply.WasSuccessful() && (!reply.result.Products.empty() || claimed.Exists());
    }
    co_await ClaimWhereHeIs();
}

home::MainMapState* WebShop::MapOnScreen() const {
    return dynamic_cast<home::MainMapState*>(needs.screens.Top().get());
}

// Who is on the map already need not come back to it first, but only close what is open there: he may have looked up his
// number in the settings. Nor does it come over the story, or while he chooses how something looks. In a level it is his at
// once: he may have bought it since he was out of moves.
Routine<> WebShop::ClaimWhereHeIs() {
    while (isWaiting) {
        const bool isArriving = needs.screens.IsChanging();
        co_await needs.screens.WaitForChange();
        auto* map = MapOnScreen();
        const bool hasBegun = needs.flows.IsFlowInStack<home::MainMapState>();
        if (map ? isArriving : !hasBegun) co_return;  // then it is one of the map's pop-ups
        if (!map) co_return co_await Claim(needs.views);
        auto* choosing = map->GetChoosePropController();
        const bool isBusy = map->IsStoryInProgress() || (choosing && choosing->IsPlayerChoosing());
        if (map->IsMapIdle() && !isBusy)
            co_return needs.flows.Push(FlowOf("WebShopFlow", [this] { return Claim(needs.views); }));
        co_await Frame{};
    }
}

// ---- Handing over ----

std::optional<std::vector<GameItem>> WebShop::ItemsOf(const std::string& product) const {
    for (auto& known : config->Products)
        if (known.Id == product) return known.Items();
    return std::nullopt;
}

std::string WebShop::WhyNot(const std::string& product) const {
    const auto items = ItemsOf(product);
    if (!items) return "No configuration";
    std::vector<std::string> unknown;
    for (auto& item : *items)  // nobody would give one that doesn't say whose it is
        if (item.ItemType.empty() || !needs.inventory.CanGive({item.ItemId, item.Amount}))
            unknown.push_back(item.ItemId);
    return unknown.empty() ? "" : fmt::format("Unsupported game items: {}", fmt::join(unknown, ", "));
}

Routine<> WebShop::Claim(views::IViewPresentation& views) {
    if (!std::exchange(isWaiting, false)) co_return Log::Debug(category, "There are no products");
    for (auto& claim : claimed.All())
        if (!co_await HandOver(claim)) co_return;
    const auto reply = co_await needs.backend.Call(backend::WebshopGetProducts, {});
    if (!reply.WasSuccessful()) co_return;
    for (auto& product : reply.result.Products) {
        if (Contains(claimed.All(), product.TransactionId, &ClaimedProduct::TransactionId))
            continue;  // asked for just now, and still not answered
        if (needs.store.records.WasDelivered(product.TransactionId)) {
            co_await Redeem(product);  // the service has missed it
        } else if (const std::string reason = WhyNot(product.ProductId); !reason.empty()) {
            if (!MapOnScreen()) continue;  // he is told there
            Log::Warning(category, "Product = {0} is InCompatible : {1}", product.ProductId, reason);
            if (reported.insert(product.ProductId).second)
                needs.analytics.LogEvent(WebShopInvalidProductEvent{.ProductId = product.ProductId,
                                                                    .TransactionId = product.TransactionId,
                                                                    .Network = product.Network,
                                                                    .Info = reason});
            co_await views.ShowViewAndWait(Create<views::UIView>("WebShopClaim/WebShopClaimIncompatibleProductView"));
        } else {
            reported.erase(product.ProductId);
            const auto items = *ItemsOf(product.ProductId);
            if (items.empty()) {
                Log::Warning(category, "Product = {} has no rewards", product.ProductId);
            } else {
                Log::Info(category, "Product = {} is Compatible", product.ProductId);
            }
            if (!co_await HandOver({product, items})) co_return;
        }
    }
}

Routine<bool> WebShop::HandOver(ClaimedProduct claim) {
    // Earlier versions did not keep what it holds.
    const auto items = claim.Items.empty() ? ItemsOf(claim.ProductId).value_or(claim.Items) : claim.Items;
    if (items.empty()) co_return true;  // it waits until somebody says so
    if (!claimed.Keep(claim)) co_return false;
    const auto reply = co_await Redeem(claim);
    if (!reply.WasAnswered()) co_return reply.code != backend::ReturnCode::ClientConnectionError;
    claimed.Remove(claim);
    if (reply.result.RedeemedCount > 0) co_await Deliver(std::move(claim), items);
    co_return true;
}

Routine<> WebShop::Deliver(WebshopProduct product, std::vector<GameItem> items) {
    items = BoughtItems::GivenFor(std::move(items), needs.inventory);
    // All of this is saved together, or not at all.
    needs.store.records.Deliver({}, product.TransactionId);
    needs.items.GiveItems(items, {.AnalyticsTag = "webshop", .TransactionDataId = product.TransactionId});
    if (product.Payment && product.Payment->Price.value_or(0) > 0) needs.store.user->IsPayingUser = true;
    needs.store.user->Note(product.TransactionId, items);
    needs.settings.SaveLocalSettings();

    needs.analytics.LogEvent(WebShopRewardClaimedEvent{
        .ProductId = product.ProductId, .TransactionId = product.TransactionId, .Network = product.Network});
    if (auto& payment = product.Payment)
        needs.analytics.LogEvent(
            store::UnvalidatedTransactionEvent{.TransactionName = "IAP - " + product.ProductId,
                                               .ProductId = product.ProductId,
                                               .PurchaseSessionId = engine::NewUuid(),
                                               .TransactionId = product.TransactionId,
                                               .TransactionReceipt = payment->TransactionReceipt.value_or(""),
                                               .Price = payment->Price.value_or(0),
                                               .ClientPurchasedTimestamp = engine::DateTime::UtcNow(),
                                               .LocalCurrencyCode = payment->LocalCurrencyCode,
                                               .LocalPrice = payment->LocalPrice.value_or(0),
                                               .OrderId = product.InvoiceId,
                                               .IAPProvider = product.Network,
                                               .BundleIdentifier = platform::SystemInfo::GetPackageName(),
                                               .Store = platform::SystemInfo::GetStore()});
    if (!MapOnScreen()) co_return needs.store.ShowLater({.GameItems = items});
    co_await needs.bought.Show(items, "WebShopClaim");
}

Routine<backend::Reply<backend::RedeemProductsResult>> WebShop::Redeem(WebshopProduct product) {
    const WebshopProduct named{
        .Network = product.Network, .TransactionId = product.TransactionId, .ProductId = product.ProductId};
    co_return co_await needs.backend.Call(backend::WebshopRedeemProducts, {.Products = {named}});
}

}  // namespace features::web_shop
