#include "game/features/offers/piggy-bank/PiggyBankSystem.h"

#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"

namespace features::piggy_bank {

// ---- Reminder ----

PiggyBankReminder::PiggyBankReminder(PiggyBank& bank, FeatureManager& features,
                                     const persistence::UserSettings& settings, ILocalStorage& storage)
    : bank(bank),
      features(features),
      stored(settings, storage, "PiggyBank", "PlacementSeenInfo"),
      status(bank.StatusUpdated, [this](PiggyBankStatus now) { StatusUpdated(now); }),
      claimed(bank.ContentClaimed, [this] { stored.Delete(); }) {
    StatusUpdated(bank.Status());
}

void PiggyBankReminder::StatusUpdated(PiggyBankStatus now) {
    if (now == PiggyBankStatus::Available) showStatusReminder = true;
    if (now == PiggyBankStatus::Full) showStatusReminder = MayShowFull();
}

// A full vault is not empty before it is bought: at first it shows itself often, then now and then, and to who has refused it
// three times more every second week.
bool PiggyBankReminder::MayShowFull() {
    const PiggyBankPlacementSeenData seen = stored.Load();
    const int often = bank.TimesToShowAfterFull();
    if (often < 1 || seen.NumberOfTimesPlacementSeenAfterFull < often) return true;
    constexpr int mostRefusals = 3, hoursAfterThem = 14 * 24;
    const bool isRefused = seen.NumberOfTimesPlacementSeenAfterFull >= often + mostRefusals;
    const int64_t hours = std::max(bank.HoursBetweenShowsAfterFull(), isRefused ? hoursAfterThem : 0);
    // What lies ahead was written by a wrong clock.
    return std::abs(features.ServerTime() - seen.ServerTimeAtLastPlacementSeen) >= hours * 3600;
}

bool PiggyBankReminder::Take() {
    if (!std::exchange(showStatusReminder, false)) return false;
    PiggyBankPlacementSeenData seen = stored.Load();
    seen.NumberOfTimesPlacementSeenAfterFull += bank.IsFull();
    seen.ServerTimeAtLastPlacementSeen = features.ServerTime();
    stored.Save(seen);
    return true;
}

// ---- Views ----

Routine<> PiggyBankSystem::PopUp(PlacementViewMediator& views) {
    if (!piggyBank.IsUnlocked()) co_return;
    const bool hasFirstCoins = !piggyBank.IsKnown() && piggyBank.Coins() > 0;
    const bool isForSale = piggyBank.IsKnown() && piggyBank.IsReadyToOpen();  // he may have bought it meanwhile
    if (!hasFirstCoins && !(isForSale && reminder.Take())) co_return;
    hasMoreCoins = false;  // he sees them now
    co_await Open(views);
}

// Who asks is told more about it, and sees it again.
Routine<> PiggyBankSystem::Open(views::IViewPresentation& views) {
    while (co_await ShowVault(views)) {
        auto& view = tutorialView.Create();
        view.Initialize(*piggyBank.config);
        co_await views::Ask<bool>(views, view, {{view.DismissClicked, true}});
    }
}

// True: he wants to know more.
Routine<bool> PiggyBankSystem::ShowVault(views::IViewPresentation& views) {
    needs.visualInventory.PauseUpdates();  // what he buys flies to its counter first
    OnExit resume{[this] { needs.visualInventory.UnpauseUpdates(); }};
    bool wantsInfo = false;
    auto& made = vaultView.Create();
    Handle<PiggyBankView> view = &made;
    view->Show(piggyBank, Price());
    Fiber claim;
    const auto close = [&] {
        if (view && !view->IsClosing()) view->Close();
    };
    On info{view->InfoClicked, [&] {
                wantsInfo = true;
                close();
            }};
    On dismissed{view->DismissClicked, close};
    On buys{view->PurchaseClicked, [&] {
                if (!piggyBank.IsReadyToOpen()) return view->ShowClaimRequirements();
                if (purchase.IsTerminated()) purchase.Start(Buy());
            }};
    On bought{piggyBank.ContentClaimed,
              [&](auto& content, auto& session) { claim.Start(ShowClaimed(view, content, session)); }};
    int shown = piggyBank.Coins();
    On merged{needs.features.OnFeaturesMerged, [&] {  // his other phone may have filled it, or bought what was in it
                  const int before = std::exchange(shown, piggyBank.Coins());
                  if (before != shown && view && claim.IsTerminated()) view->Show(piggyBank, Price());
              }};
    On priced{needs.store.products.StoreProductsUpdated, [&] {
                  if (view) view->ShowPrice(Price());
              }};
    co_await views.ShowViewAndWait(*view);
    if (!piggyBank.IsKnown()) piggyBank.MarkTutorialCompleted();
    co_return wantsInfo;
}

Routine<> PiggyBankSystem::ShowClaimed(Handle<PiggyBankView> view, ItemAmount content, std::string session) {
    const bool isAwaited = !purchase.IsTerminated();
    co_await view->AnimateContentClaimed();
    if (view) view->Show(piggyBank, Price());
    // What the team gives him, or he has paid later, is shown to him elsewhere. He may still read that it will come.
    const bool isLate = Contains(needs.store.records.Completed(), session, &store::SerializablePurchase::SessionId);
    if (isAwaited && !isLate) co_await needs.bought.Show(std::vector{content});
}

std::shared_ptr<IAPPurchase> PiggyBankSystem::Content() const {
    auto vault = std::make_shared<IAPPurchase>();
    vault->IAPIdentifier = piggyBank.config->InAppPurchaseIdentifier;
    vault->isSoldOnce = true;
    vault->Rewards = {{"PiggyBank", vault->IAPIdentifier, 1}};
    return vault;
}

std::string PiggyBankSystem::Price() const {
    auto* product = needs.store.products.GetProductFromIdentifier(needs.shop.GetProduct(*Content()).Identifier);
    return product ? product->StoreInfo->FormattedPrice : "";
}

// Goes on when the view is closed: he may have paid already.
Routine<> PiggyBankSystem::Buy() {
    const auto content = Content();
    if (!needs.store.records.IsOnItsWay(*content)) piggyBank.NoteSale();  // else he is only told so
    co_await needs.shop.Purchase(content, "BuyPiggyBankContent");
}

void PiggyBankSystem::ShowCoinsOn(const ButtonAreaButton& live) const {
    if (auto* look = live.GetObject().Get<PiggyBankMapButton>()) look->SetCoins(piggyBank.Coins());
}

void PiggyBankSystem::ShowAdded(const PiggyBankAftermathBanner& banner) const {
    Log::Debug("PiggyBankAftermathCompletedBannerController", "Amount to receive: {}", justAdded);
    banner.Show(justAdded);
}

// ---- What is told ----

template <class E> E PiggyBankSystem::Vault(E event) const {
    event.VaultId = piggyBank.state->CurrentVaultId;
    event.Capacity = piggyBank.config->MaxCoinCapacity;
    event.ClaimUnlock = piggyBank.config->MinCoinsRequiredForPaidOpening;
    return event;
}

void PiggyBankSystem::CoinsAdded(int coins) {
    justAdded = coins;
    hasMoreCoins = coins > 0;
    needs.analytics.LogEvent(Vault(PiggyBankCoinsAddedEvent{.AmountAdded = coins, .TotalAmount = piggyBank.Coins()}));
}

void PiggyBankSystem::ContentClaimed(const ItemAmount& content, const std::string& session) {
    needs.analytics.LogEvent(
        Vault(PiggyBankCoinsClaimedEvent{.AmountClaimed = content.Amount,
                                         .IAPIdentifier = needs.shop.GetProduct(*Content()).Identifier,
                                         .PurchaseSessionId = session}));
}

}  // namespace features::piggy_bank
