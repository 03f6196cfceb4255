/*
 * Runs an offer whose steps are taken one after the other, from the check whether it may appear,
 * through the sale, to the moving view. A position counts the steps from 0, and Progress in the
 * live data is the position of the next one to take. Show draws the steps from there on, sells the
 * front one when it is claimed, and starts Advance once Sold answers. CountSale raises Progress
 * while Show keeps its own front, and comparing the two tells it when the path has gone on
 * elsewhere.
 */
#include "game/features/offers/endless-offer/EndlessOffer.h"

#include "game/analytics/Analytics.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"

namespace features::offers {

// Positions run through Tiers once and then circle in LoopingTiers: with 2 and 3 of them, position
// 6 gives (6 - 2) % 3 = 1, the second looping tier. Without looping tiers the path ends after the
// last of Tiers, and null says so.
const EndlessOfferTierData* EndlessOfferMetaData::TierAt(int position) const {
    if (position < std::ssize(Tiers)) return &Tiers[static_cast<size_t>(position)];
    return LoopingTiers.empty() ? nullptr
                                : &LoopingTiers[(static_cast<size_t>(position) - Tiers.size()) % LoopingTiers.size()];
}

// What the statistics want: [{"ItemId":"Coin","Amount":100}]
static std::string AsJson(const std::vector<ItemAmount>& rewards) {
    Json::Array list;
    for (auto& reward : rewards) list.push_back(Json::Object{{"ItemId", reward.ItemId}, {"Amount", reward.Amount}});
    return Json(list).Write();
}

// ---- What the service says ----

std::optional<OfferOverviewBase> EndlessOffer::OverviewOf(const std::string& id) const {
    const auto meta = live.Meta(id);
    if (!meta) return std::nullopt;
    // A configured level of 0 becomes 1.
    return OfferOverviewBase{.AnalyticsId = meta->OfferId, .LevelRequired = std::max(config->LevelRequired, 1)};
}

std::string EndlessOffer::ProblemOf(const std::string& id) const {
    const auto meta = live.Meta(id);
    // The switch only holds back offers that are not on yet; a running one passes.
    if (!config->Enabled && !IsOn(id)) return "Endless offers are switched off";
    if (!assets.AreAssetsReady()) return "Its pictures have not arrived";
    // One that has not begun is judged from its first step, a running one from the step that comes
    // next.
    if (!meta->TierAt(IsOn(id) ? live.Data(id)->Progress : 0)) return "There is nothing to take";
    const auto problemOfPrice = [this, &store = services.needs.store](const OfferPrice& price) -> std::string {
        // A price is let through unasked if the store's products are not ready but it does offer
        // this one. Otherwise a store out of reach would hide the free steps as well.
        const bool mayBeForSale = price.type == SpecialOfferTypeEnum::IAP && !store.products.HasStoreReadyProducts() &&
                                  store.IsOffered(*price.ToPurchase());
        return mayBeForSale ? "" : services.ProblemOf(price);  // while the store is out of reach he takes what is free
    };
    // Both lists are checked in full, not just the next step, so one tier with a bad price or
    // reward holds back the whole path. The first problem found is the answer.
    for (auto* tiers : {&meta->Tiers, &meta->LoopingTiers})
        for (auto& tier : *tiers)
            for (auto& problem : {problemOfPrice(tier.Price()), services.ProblemOf(tier.Rewards)})
                if (!problem.empty()) return problem;
    return "";
}

std::string EndlessOffer::PriceOf(const EndlessOfferTierData& tier) const {
    if (tier.IapIdentifier.empty()) return L::Get("Free");
    const auto id = store::InAppProductCorvaneInfo::FullIdentifier(tier.IapIdentifier);
    // Until the store knows the product there is no price to print, so a plain word stands in;
    // Show asks again when prices are told.
    return services.needs.store.products.GetProductFromIdentifier(id) ? services.TextOf(tier.Price())
                                                                      : L::Get("Purchase");
}

std::optional<Offers::Sale> EndlessOffer::SaleOf(const std::string& id, const std::string& part) const {
    const auto meta = live.Meta(id);
    // The part is the position as text, the way SaleAt writes it.
    const int position = std::atoi(part.c_str());
    return meta ? SaleAt(*meta, id, position) : std::nullopt;
}

std::optional<Offers::Sale> EndlessOffer::SaleAt(const EndlessOfferMetaData& path, const std::string& id,
                                                 int position) {
    // Works on the path it is handed, so that Show can sell from the one it opened with, while
    // SaleOf uses the current one.
    const auto* tier = path.TierAt(position);
    if (!tier) return std::nullopt;
    return Sale{.offer = id,
                .part = std::to_string(position),
                .index = position,
                .price = tier->Price(),
                .rewards = tier->Rewards,
                .tag = "EndlessOffer"};
}

MapButton::Options EndlessOffer::ButtonOf(const std::string& id) {
    auto options = Offers::ButtonOf(id);
    options.look = "EndlessOfferButton";
    options.assets = &assets;
    return options;
}

// ---- What the player has taken ----

int EndlessOffer::Progress() const { return live.Data() ? live.Data()->Progress : 0; }
void EndlessOffer::SetProgress(int progress) {
    // Unlike CountSale this can also set the player back; anything below 0 becomes 0.
    if (auto* data = live.Data()) data->Progress = std::max(progress, 0);
    live.Save();
}

int EndlessOffer::CentsOf(const EndlessOfferTierData& tier) const {
    return services.needs.shop.GetProduct(*tier.Price().ToPurchase()).PriceInCents;
}

bool EndlessOffer::CountSale(const std::string& id, const std::string& part) {
    // The part names the position taken, so part "4" means that 5 are taken now.
    const int taken = std::atoi(part.c_str()) + 1;
    auto& data = *live.Data(id);
    // The larger number stays, so a sale that is counted late or twice never takes the player
    // back.
    data.Progress = std::max(data.Progress, taken);
    const auto meta = live.Meta(id);
    const auto& tier = *meta->TierAt(taken - 1);
    services.needs.analytics.LogEvent(EndlessOfferRewardClaimedEvent{.FeatureInstanceId = id,
                                                                     .Rewards = AsJson(tier.Rewards),
                                                                     .RewardNumber = taken,
                                                                     .Paid = !tier.IapIdentifier.empty(),
                                                                     .Cost = CentsOf(tier),
                                                                     .ProductId = tier.IapIdentifier});
    // True when no step is left at the new Progress, which cannot happen while there are looping
    // tiers.
    return !meta->TierAt(data.Progress);
}

void EndlessOffer::TellOfChest(int position) const {
    const auto meta = live.Meta();
    const auto* tier = meta ? meta->TierAt(position) : nullptr;
    // Without a running offer or a tier at this position nothing is logged.
    if (!tier) return;
    services.needs.analytics.LogEvent(EndlessOfferChestViewedEvent{.FeatureInstanceId = live.Id(),
                                                                   .Rewards = AsJson(tier->Rewards),
                                                                   .RewardNumber = position,
                                                                   .Paid = !tier->IapIdentifier.empty(),
                                                                   .Cost = static_cast<double>(CentsOf(*tier)),
                                                                   .CurrentReward = live.Data()->Progress});
}

// ---- The path ----

EndlessOfferView::Content EndlessOffer::ContentAt(const EndlessOfferView& view, const EndlessOfferMetaData& path,
                                                  int position) const {
    constexpr size_t mostInSight = 3;
    const auto* tier = path.TierAt(position);
    if (!tier) return {};
    EndlessOfferView::Content content{
        .position = position, .rewards = tier->Rewards, .price = PriceOf(*tier), .isFree = tier->IapIdentifier.empty()};
    const int chests = static_cast<int>(view.chests.size());
    // A number beyond the view's chests is logged, yet the step is still shown, with the clamp
    // below choosing the last chest.
    if (tier->RewardChest > chests)
        Log::Error("SpecialOffers", "Cannot find chest entry for chest: {} in EndlessOfferView", tier->RewardChest);
    // Up to three rewards are shown without a chest. RewardChest counts from 1: with 3 chests, 5
    // is clamped to 3 and gives index 2.
    if (tier->Rewards.size() > mostInSight && chests > 0)
        content.chest = view.chests[static_cast<size_t>(std::clamp(tier->RewardChest, 1, chests)) - 1];
    return content;
}

// It stays open while he takes one after the other.
Routine<bool> EndlessOffer::Show(std::string id, views::IViewPresentation& views) {
    auto& made = assets.Create<EndlessOfferView>("EndlessOfferView");
    const Handle<EndlessOfferView> view = &made;
    view->Parameters = {id};
    const int steps = static_cast<int>(made.tierWidgets.size());
    const auto path = live.Meta(id);  // as he sees it, also if the service changes a price meanwhile
    // The position of the first widget's step. It moves only when a sale of that step comes
    // through, so Progress can be ahead of it for a while.
    int front = live.Data()->Progress;
    std::vector<EndlessOfferView::Content> tiers;
    // Near the end of a path that doesn't loop there are fewer steps than widgets; the empty
    // contents are left out.
    for (int i = 0; i < steps; ++i)
        if (auto content = ContentAt(made, *path, front + i); !content.rewards.empty())
            tiers.push_back(std::move(content));
    made.Show(services.needs.inventory, tiers);
    made.timer->Setup(static_cast<float>(live.SecondsLeft(id)), {.TimeFormatOptions = DetailedDaysFormatting});

    bool hasBought = false;
    Fiber advance;
    std::vector<On> chests;
    // The position is read when the chest is shown, not now, because the widgets hold later steps
    // once the path has advanced.
    for (auto& tier : made.tierWidgets)
        chests.emplace_back(tier->inChest->Shown, [this, shown = tier] { TellOfChest(shown->position); });
    const auto close = [&] {
        if (view && !view->IsClosing()) view->Close();
    };
    const auto isOutdated = [&] {  // his other phone has gone on, or it is over there, or the service has cut it short
        const auto* data = live.Data(id);
        const auto now = live.Meta(id);
        return !data || data->Progress > front || !now || !now->TierAt(front);
    };
    // No second sale begins while the path is still moving, and an outdated view closes instead of
    // selling a step that may be taken already.
    On claimed{made.Claimed, [&] {
                   if (isOutdated()) return close();
                   const auto sale = SaleAt(*path, id, front);
                   if (sale && advance.IsTerminated()) Sell(*sale);
               }};
    On dismissed{made.Dismissed, close};
    // Steps drawn before the store answered get their real price here.
    On priced{services.PricesTold(), [&] {
                  if (!view) return;
                  for (auto& tier : view->tierWidgets)
                      if (const auto* sold = path->TierAt(tier->position)) tier->ShowPrice(PriceOf(*sold));
              }};
    On sold{
        Sold, [&](const Sale& sale) {
            // Sales of other offers, or of a step that is not at the front, must not move this
            // view.
            if (sale.offer != id || sale.index != front || !view || view->IsClosing()) return;
            hasBought = true;
            ++front;
            const Vec3 above{0, 110, 0};  // where its own pictures don't mix with them
            const Vec3 place = view->tierWidgets.front()->GetTransform().Position() + above;
            // With 3 widgets and front going from 4 to 5, the view needs position 5 + 3 - 1 = 7 as
            // its new last step.
            advance.Start(Advance(view, sale, place, ContentAt(*view, *path, front + steps - 1), !path->TierAt(front)));
        }};
    // The player's own sale raises Progress as well, so during a sale or a move being ahead
    // doesn't mean outdated.
    On changed{live.Changed, [&] {
                   if (!IsSelling() && advance.IsTerminated() && isOutdated()) close();
               }};
    co_await views.ShowViewAndWait(made);
    // Free steps count as bought here too.
    co_return hasBought;
}

// What he has paid for is shown as everywhere; what is free pops up on the way.
Routine<> EndlessOffer::Advance(Handle<EndlessOfferView> view, Sale sale, Vec3 place, EndlessOfferView::Content last,
                                bool isOver) const {
    const auto& bought = services.needs.bought;
    const bool isFree = sale.price.type == SpecialOfferTypeEnum::Free;
    // A paid sale is shown before the tick, and a late one is not shown here at all.
    if (!isFree && !sale.isLate) co_await bought.Show(sale.rewards);
    // The view may have closed during any wait, so it is checked again after each one before it is
    // touched.
    if (!view || view->IsClosing()) co_return;
    std::vector<Routine<>> both;
    if (isFree) both.push_back(bought.ShowAt(place, sale.rewards));
    both.push_back(view->tierWidgets.front()->Tick());
    co_await FiberHelper::RunParallel(std::move(both));
    if (!view || view->IsClosing()) co_return;
    // With nothing left to take the view closes instead of moving on.
    if (isOver) co_return view->Close();
    co_await view->Advance(services.needs.inventory, std::move(last));
}

}  // namespace features::offers
