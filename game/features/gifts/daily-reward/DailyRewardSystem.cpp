#include "game/features/gifts/daily-reward/DailyRewardSystem.h"

#include "engine/scene/Application.h"
#include "game/economy/Inventory.h"
#include "game/ui/Label.h"

namespace features::daily_reward {

static bool IsOpen(const Handle<DailyRewardView>& view) { return view && !view->IsClosing(); }

// None if they can't be bought back. From a week on the price stays the same.
static const CatalogItem* FindOffer(const ShopCatalog& catalog, Days lost) {
    return catalog.GetCatalogItem(CatalogItemIdentifier::RestoreDailyProgress(std::min(lost.Count(), 7)));
}

// Again, if another day's is next: while the window was open his other phone has taken gifts, or his clock was put right.
Routine<> DailyRewardSystem::Run(views::IViewPresentation& views) {
    while (daily.IsThereOne(needs.day.Now()) && co_await Offer(views)) {
    }
}

Routine<bool> DailyRewardSystem::Offer(views::IViewPresentation& views) {
    const DateTime now = needs.day.Now();
    Handle<DailyRewardView> view = &Create<DailyRewardView>("DailyReward/DailyRewardView");
    view->Initialize(needs.inventory, daily);
    auto shown = views.ShowView(*view);
    views::ScopedView closes{view};

    const auto standing = [&] { return std::tuple(daily.WasTaken(now), daily.NextDay(), daily.HasMissedDays(now)); };
    const auto isOutdated = [&, before = standing()] {
        return standing() != before || needs.day.Now().Date() < now.Date();
    };
    On frame{engine::Application::FrameBegan, [&] {
                 if (isOutdated() && IsOpen(view)) view->Close();
             }};
    const auto days = co_await WaitForClaim(view, now);
    frame.End();
    if (isOutdated()) co_return true;
    if (!days) co_return false;  // others have closed it; it comes again
    co_await Give(view, *days, now);
    co_await shown->Close();
    co_return false;
}

// Who was away is greeted with the first gift of a new week, and sees what he has missed if he asks for it. What he has paid
// for waits in the inventory until he takes the gifts, should the game be closed before.
Routine<std::optional<Days>> DailyRewardSystem::WaitForClaim(Handle<DailyRewardView> view, DateTime now) {
    const bool wasAway = daily.HasMissedDays(now);
    const bool hasPaid = needs.inventory.GetAmount(InventoryItem::RestoreDailyProgress) > 0;
    const Days lost = daily.LostDays(now);
    Days days = !wasAway ? Days{daily.NextDay(), daily.NextDay()} : hasPaid ? daily.BoughtOf(lost) : Days{};
    bool canBuyBack = wasAway && !hasPaid, isClaimed = false, asks = false;
    On claimed{view->OnClaimed, [&] { isClaimed = true; }};
    On asked{view->LostDaysClicked, [&] { asks = true; }};
    while (IsOpen(view)) {
        view->ReadyForClaim(days, daily.MilestoneDayAfter(days.Count()), canBuyBack);
        while (IsOpen(view) && !isClaimed && !asks) co_await Frame{};
        if (isClaimed) co_return days;
        if (std::exchange(asks, false) && co_await DecideAboutLostDays(view, now)) {
            days = lost;
            canBuyBack = false;
        }
    }
    co_return std::nullopt;
}

// True: he has bought them back.
Routine<bool> DailyRewardSystem::DecideAboutLostDays(Handle<DailyRewardView> view, DateTime now) {
    const Days lost = daily.LostDays(now);
    enum class Decision { None, Restore, Reset };
    Decision decision = Decision::None;
    const auto decide = [&](Decision one) {
        if (decision == Decision::None) decision = one;
    };
    On restores{view->OnProgressRestore, [&] { decide(Decision::Restore); }};
    On resets{view->OnProgressReset, [&] { decide(Decision::Reset); }};
    auto* item = FindOffer(needs.catalog, lost);
    view->ShowLostDays(lost, daily.TodaysDay(now), item ? needs.shop.GetFormattedPrice(*item->Purchase) : "-");
    while (IsOpen(view) && decision != Decision::Reset) {
        if (decision == Decision::Restore && co_await BuyBack(view, lost, item)) co_return true;
        decision = Decision::None;  // also what was pressed meanwhile
        co_await Frame{};
    }
    co_return false;
}

Routine<bool> DailyRewardSystem::BuyBack(Handle<DailyRewardView> view, Days lost, const CatalogItem* item) {
    if (!item) co_return false;
    auto price = needs.visualInventory.CreateAnimator({.filter = IsPaidInCoins});
    daily.NoteBought(lost);
    const auto purchase = item->Purchase->Clone();
    purchase->isStillOffered = [view] { return IsOpen(view); };  // he may have to get himself coins first
    const auto result = co_await needs.shop.Purchase(purchase, item->Identifier);
    if (!result.Success || !view) co_return result.Success;
    co_await price->Animate(
        [place = view->restoreProgressPriceLabel->GetTransform().Position()](auto&) { return place; });
    co_return true;
}

Routine<> DailyRewardSystem::Give(Handle<DailyRewardView> view, Days days, DateTime now) {
    if (daily.HasMissedDays(now))
        needs.inventory.Consume(InventoryItem::RestoreDailyProgress, 1, "DailyReward");  // if he had one
    auto claimed = daily.Claim(days, now);
    DefaultRewardData gifts;
    gifts.BlockOtherViews = true;
    co_await needs.rewards.Show(std::move(claimed.gifts), gifts);
    if (view) view->ShowTaken(days);
    co_await Wait{0.5f};
    if (claimed.milestones->GetItems().empty()) co_return;
    if (view) view->PlayMilestoneClaimAnimation();
    co_await Wait{0.7f};
    static constexpr std::array tiers{GiftRewardTier::Bronze, GiftRewardTier::Silver, GiftRewardTier::Gold,
                                      GiftRewardTier::Diamond};
    DefaultGiftRewardData milestone;
    milestone.RewardTier = tiers[static_cast<size_t>(claimed.tier)];
    milestone.TapToOpen = false;
    co_await needs.rewards.Show(std::move(claimed.milestones), milestone);
}

}  // namespace features::daily_reward
