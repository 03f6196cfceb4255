#include "game/features/season/pass/SeasonScreens.h"

#include "engine/base/Clock.h"
#include "game/accounts/Account.h"
#include "game/audio/Sounds.h"
#include "game/economy/Lives.h"
#include "game/economy/VisualInventory.h"
#include "game/features/account/profile/Profile.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/SharedViews.h"
#include "game/views/ViewManager.h"

namespace features::season {

using foundation::L;

SeasonScreens::SeasonScreens(Services given)
    : services(given),
      season(given.season),
      seen(given.storage, "SeasonPass", "SeasonPassMainViewProgress"),
      ticket(given.storage, "SeasonPass", "SeasonPassMainViewPurchasedReward"),
      ticketGiven(season.TicketGiven, [this] { ticket.Save({true, services.lives.LifeRegenerationMaxCount()}); }),
      ticketKept(season.TicketKept, [this] { ticket.Save({.IsForNext = true}); }),
      ticketBought(season.TicketBought, [this] { services.reports.TicketBought(askedAt); }) {}

// ---- What he has seen ----

SeasonPassMainViewProgressData SeasonScreens::Seen() const {
    auto data = seen.Load();
    if (data.SeasonId != season.feature.Id()) data = {.SeasonId = season.feature.Id()};
    // Of another player on this phone: what this one wins and buys is news.
    if (data.LastSeenPoints > season.Points() || (data.HasSeenPremiumAnimation && !season.HasTicket())) {
        data.LastSeenPoints = std::min(data.LastSeenPoints, season.Points());
        data.HasSeenPremiumAnimation &= season.HasTicket();
        if (season.IsOn()) seen.Save(data);
    }
    return data;
}

template <class Change> void SeasonScreens::See(Change change) {
    auto data = Seen();
    change(data);
    seen.Save(data);
}

// A gift can be taken once the player has seen that he has reached it.
CardState SeasonScreens::StateOf(Side side, int stage) const {
    if (!season.IsOn()) return {.side = side, .stage = stage};  // it has just ended on his other phone
    const auto known = Seen();
    const bool isReached = known.LastSeenPoints >= season.PointsAt(stage);
    const bool isOpen = side == Side::Free || (season.HasTicket() && known.HasSeenPremiumAnimation);
    const auto& ends = season.Data()->SeasonPassExpiredTimeLimitedCardDatas;
    const bool isNews =
        std::ranges::any_of(ends, [&](auto& one) { return one.Is(stage, side) && one.IsAnimationPending; });
    CardState card{.side = side,
                   .stage = stage,
                   .group = season.Group(side, stage),
                   .gift = season.GiftOf(side, stage),
                   .isReached = isReached,
                   .isTaken = season.IsTaken(side, stage),
                   .canClaim = isReached && isOpen && season.CanClaim(side, stage),
                   .isOver = season.Data()->IsExpired(stage, side) && !isNews,
                   .hasJustEnded = isNews,
                   .secondsLeft = stage == season.CountReached() + 1
                                      ? std::min(season.SecondsLeft(side), season.feature.SecondsLeft())
                                      : 0};
    if (card.group.IsPreview()) card.isTaken = isOpen;
    card.isLocked = !isOpen && !card.isTaken;
    return card;
}

// ---- The season ----

Routine<> SeasonScreens::Visit(views::IViewPresentation& views) {
    if (HasNewTicket()) co_await ShowTicket();
    while (season.IsOn()) {
        co_await ShowSeason(views);
        if (!HasNewTicket()) break;
        co_await ShowTicket();  // he has bought it just now
    }
}

Routine<> SeasonScreens::ShowSeason(views::IViewPresentation& views) {
    auto& made = services.assets.Create<SeasonPassMainView>("Screens/MainView/SeasonPassMainView");
    Handle<SeasonPassMainView> view = &made;
    Fill(made);

    Fiber opening, offer;
    std::list<Fiber> claims;  // he may take the next one while the first is still unpacked
    const auto close = [&] {
        if (view && !view->IsClosing()) view->Close();
    };
    On closed{view->OnCloseClicked, close};
    On comes{season.TicketGiven, close};
    // To be shown once he has seen what is playing.
    bool hasNews = false;
    On changed{season.feature.Changed, [&] {  // his other phone has played on, or ended it
                   if (!season.IsOn()) {
                       opening.Terminate();
                       close();
                   }
                   hasNews = true;
               }};
    On asks{view->OnInfoClicked, [&] { info.Start(ShowInfo()); }};
    On wonders{view->OnDoubleTokensInfoClicked, [&] { info.Start(ShowDoubleTokens(services.views)); }};
    On buys{view->OnBuyPassClicked, [&] {
                if (offer.IsTerminated()) offer.Start(OfferTicket(services.views));
            }};
    On claimed{view->scrollList->Claimed, [&](Side side, int stage) { claims.emplace_back(Claim(view, side, stage)); }};
    On claimedAll{view->OnTakeAll, [&] { claims.emplace_back(ClaimAll(view)); }};
    On tapped{view->scrollList->Tapped, [&](Side side, int stage) { Explain(*view, side, stage); }};
    On timed{view->scrollList->TimerTapped, [&](Side side, int stage) {
                 if (season.IsOn()) info.Start(ExplainTimer(side, stage));
             }};
    On expired{season.CountdownChanged, [&] {
                   if (view && opening.IsTerminated()) opening.Start(TellWhatIsOver(view));
               }};
    On won{season.PointsAdded, [&](int) { hasNews = true; }};  // a gift may hold points, too
    On fetched{services.prizes.Came, [&] {
                   if (!view || !season.IsOn()) return;
                   if (opening.IsTerminated()) return ShowTaken(*view);
                   FillPrize(*view);  // cards that are just moving have to wait
               }};
    auto state = views.ShowView(*view);
    opening.Start(PlayOpening(view));
    while (!state->ClosingResult.has_value()) {
        season.SettleCountdowns();
        if (view && !services.doubleTokens.IsOn()) view->doubleTokensTag->SetActive(false);
        if (view) view->MakeRoomForTakeAll();
        if (!season.IsOn() || season.feature.IsOver()) close();
        const bool isIdle = opening.IsTerminated() && std::ranges::all_of(claims, &Fiber::IsTerminated);
        if (view && !view->IsClosing() && isIdle && std::exchange(hasNews, false)) {
            ShowTaken(*view);
            if (HasLocksToOpen() || SeenPoints() < season.Points()) opening.Start(PlayOpening(view));
        }
        co_await Frame{};
    }
    opening.Terminate();
    if (season.IsOn()) season.Data()->MainViewShownForCurrentFeatureInstance = true;  // it may come again at once
    if (!season.IsOn() || season.feature.IsOver()) info.Terminate();  // he may be reading what a season is
    co_await state->WaitForClose();
    while (!std::ranges::all_of(claims, &Fiber::IsTerminated)) co_await Frame{};
}

void SeasonScreens::Fill(SeasonPassMainView& view) const {
    view.seasonName->SetText(L::Get(season.feature.Meta()->SeasonName));
    view.timer->Setup(static_cast<float>(season.feature.SecondsLeft()), {.TimeFormatOptions = DetailedDaysFormatting});
    ShowOwner(view);
    view.doubleTokensTag->SetActive(season.Multiplier() > 1);
    view.doubleTokensLabel->SetText(fmt::format("x{}", season.Multiplier()));
    view.fireflies->SetActive(!IsWeak());
    FillPrize(view);
    std::vector<SeasonPassStageBadge> badges;
    for (auto& stage : season.AllStages()) badges.push_back(stage.StageBadge);
    view.scrollList->Initialize(
        {.stages = std::move(badges),
         .card = [this](Side side, int stage) { return StateOf(side, stage); },
         .isReached = [this](int stage) { return season.IsOn() && Seen().LastSeenPoints >= season.PointsAt(stage); },
         .services = ForCards()});
    ShowWhatWaits(view);
}

// Where a tap for each would be a task.
void SeasonScreens::ShowWhatWaits(SeasonPassMainView& view) const {
    constexpr int many = 5;
    int count = 0;
    for (int stage = 1; stage <= season.CountReached(); ++stage)
        for (auto side : bothSides) count += StateOf(side, stage).canClaim;
    view.takeAll->SetActive(count >= many);
}

// Whatever its size, it stands on the same ground.
static void SetHeight(Object& standing, float scale) {
    const float added = (scale - standing.transform.LocalScale().y) * ui::GetElementSize(standing).y;
    standing.transform.SetLocalPosition(standing.transform.LocalPosition() + Vec3(0, added / 2, 0));
    standing.transform.SetLocalScale(scale);
}

// The first that he has not taken, or the last one that he has. Free ones count once all of them can be his.
void SeasonScreens::FillPrize(SeasonPassMainView& view) const {
    using Mode = SeasonPassSpotlightDisplayMode;
    const SeasonPassItemRewardData* shown = nullptr;
    int at = 0;
    auto badge = SeasonPassStageBadge::BRONZE;
    bool isTaken = true;
    for (auto& stage : season.AllStages())
        for (auto side : {Side::Premium, Side::Free}) {
            const auto& items = stage.Of(side).RewardItems;
            const auto marked =
                std::ranges::find_if(items, [](auto& item) { return item.SpotlightDisplayMode != Mode::DontShow; });
            if (!isTaken || marked == items.end() || (side == Side::Free && !season.HasTicket())) continue;
            isTaken = season.IsTaken(side, stage.Stage) || season.GiftOf(side, stage.Stage).empty();  // or missed it
            if (isTaken && at == stage.Stage) continue;  // its golden one is shown
            shown = &*marked;
            at = stage.Stage;
            badge = stage.StageBadge;
        }
    const bool isFriend = shown && !shown->SpecialItemId.empty() && services.prizes.Find(shown->SpecialItemId);
    view.greatPrize->SetActive(isFriend);
    if (!isFriend) return;
    ShowPrizeIn(*view.prize, services.prizes, shown->SpecialItemId, Moves());
    SetHeight(view.prize->GetObject(), view.SpotlightSize(shown->SpotlightDisplayMode));
    view.prizeStage->SetText(NameOfStage(at));
    view.ShowBadge(*view.prizeStage->GetObject().Parent(), badge);
    view.prizeLock->SetActive(!season.HasTicket() || season.CountReached() < at);
}

// ---- What is new since he was here ----

Routine<> SeasonScreens::PlayOpening(Handle<SeasonPassMainView> view) {
    co_await PlayTicket(view);
    co_await TellWhatIsOver(view);  // before a gate opens to a gift that has gone
    if (view) co_await PlayProgress(view);
    if (!view) co_return;
    const bool hasBegun = std::ranges::any_of(bothSides, [this](auto side) { return season.SecondsLeft(side) > 0; });
    season.StartCountdowns();
    view->scrollList->Refresh();
    ShowWhatWaits(*view);
    if (!hasBegun) co_await view->scrollList->PopInClocks(season.CountReached() + 1);
    if (view && !season.Data()->MainViewShownForCurrentFeatureInstance && season.CountReached() > 1) {
        ui::InputLock lock;
        co_await view->scrollList->AnimateScrollToStage(0);  // his first gift is explained to him
    }
    co_await TellWhatIsOver(view);
}

// From where he was last.
Routine<> SeasonScreens::PlayTicket(Handle<SeasonPassMainView> view) {
    ui::InputLock lock;
    const auto track = season.Data()->Track(Side::Free, season.AllStages());
    view->scrollList->SetScrollToStage(track.CountReachedWith(Seen().LastSeenPoints));
    if (const auto ways = track.WayFrom(Seen().LastSeenPoints); !ways.empty()) view->ShowStage(ways.front());
    const bool hasLocks = HasLocksToOpen();
    if (hasLocks || Seen().LastSeenPoints < season.Points()) co_await Wait{view->start};  // the view comes first
    if (hasLocks && view) co_await OpenLocks(view);
}

Routine<> SeasonScreens::OpenLocks(Handle<SeasonPassMainView> view) {
    std::vector<Routine<>> locks;
    for (int stage : view->scrollList->InSight())
        if (auto* card = view->scrollList->Card(Side::Premium, stage))
            if (auto* one = card->Find<SeasonPassCardLockVisual>(); one && one->GetObject().IsActive())
                locks.push_back(one->Unlock());
    co_await FiberHelper::RunParallel(std::move(locks));
    See([](auto& data) { data.HasSeenPremiumAnimation = true; });
    if (!view) co_return;
    view->scrollList->Refresh();
    co_await view->scrollList->PopInButtons(view->scrollList->InSight(), Side::Premium);
}

Routine<> SeasonScreens::PlayProgress(Handle<SeasonPassMainView> view) {
    ui::InputLock lock;
    constexpr size_t most = 2;  // of many stages the first opens, then the last one is played, and the way to the next
    const int seenBefore = Seen().LastSeenPoints;
    const auto track = season.Data()->Track(Side::Free, season.AllStages());
    auto ways = track.WayFrom(Seen().LastSeenPoints);
    if (ways.empty()) co_return;
    const int nextBefore = ways.front().Step;
    if (ways.size() > most) {
        const auto first = ways.front();
        std::vector<Routine<>> opening;
        opening.push_back(view->FillBar(first));
        if (auto* column = view->scrollList->Column(first.Step + 1))
            opening.push_back(column->AnimateLockDivider(false));
        co_await FiberHelper::RunParallel(std::move(opening));
        ways.erase(ways.begin(), ways.end() - most);
        See([&](auto& data) { data.LastSeenPoints = track.PointsAt(ways.front().Step) - ways.front().Length; });
        if (!view) co_return;
        view->scrollList->Refresh();  // what he passes is his
        co_await view->scrollList->AnimateScrollToStage(ways.front().Step);
        if (!view) co_return;
    }
    for (auto& way : ways) {
        if (way.Step == nextBefore)
            view->ShowStage(way);
        else
            co_await view->ShowNextStage(way);
        if (!view) co_return;
        if (way.From == way.To) continue;
        co_await view->FillBar(way);
        See([&](auto& data) { data.LastSeenPoints = track.PointsAt(way.Step) - way.Length + way.To; });
        if (!view) co_return;
        if (way.To < way.Length)
            co_await view->HopBadge(0.15f);
        else
            co_await OpenStage(view, way.Step + 1);
        if (!view) co_return;
    }
    view->ShowStage(track.WayFrom(track.Points()).back());
    if (track.CountReached() == track.CountReachedWith(seenBefore)) co_return;
    if (auto* next = view->scrollList->Column(track.CountReached() + 1)) co_await next->AnimateLockDivider(true);
}

// A spark flies from the bar to the gate; behind it the gifts can be taken.
Routine<> SeasonScreens::OpenStage(Handle<SeasonPassMainView> view, int stage) {
    const Fiber hop(view->HopBadge(0.15f));
    const auto column = [&] { return view ? view->scrollList->Column(stage) : nullptr; };
    if (column()) co_await view->FlyTo(column()->lockDivider->GetTransform().Position());
    std::vector<Routine<>> opening;
    if (column()) opening.push_back(column()->AnimateLockDivider(false));
    for (auto side : bothSides)
        if (auto* card = view ? view->scrollList->Card(side, stage) : nullptr) opening.push_back(card->DropRibbon());
    co_await FiberHelper::RunParallel(std::move(opening));
    if (!view) co_return;
    view->scrollList->Refresh(stage == season.CountReached());  // the next one closes before his eyes
    std::vector<Routine<>> together;
    together.push_back(view->scrollList->AnimateScrollToStage(stage));
    for (auto side : bothSides) together.push_back(view->scrollList->PopInButtons({stage}, side));
    co_await FiberHelper::RunParallel(std::move(together));
}

Routine<> SeasonScreens::TellWhatIsOver(Handle<SeasonPassMainView> view) {
    constexpr double secondsToRead = 5;
    while (view && season.IsOn()) {
        auto& ends = season.Data()->SeasonPassExpiredTimeLimitedCardDatas;
        const auto news = std::ranges::find(ends, true, &SeasonPassExpiredTimeLimitedCardData::IsAnimationPending);
        if (news == ends.end()) break;
        const Side side = news->IsPremium ? Side::Premium : Side::Free;
        const int stage = news->Stage;
        {
            ui::InputLock lock;
            // It may be out of sight.
            co_await view->scrollList->AnimateScrollToStage(stage - 1, view->scrollList->rewardScrollDuration);
            if (auto* card = view ? view->scrollList->Card(side, stage) : nullptr) co_await card->Expire();
        }
        if (!view || !season.IsOn()) co_return;
        for (auto& end : season.Data()->SeasonPassExpiredTimeLimitedCardDatas)
            if (end.Is(stage, side)) end.IsAnimationPending = false;
        season.feature.Save();
        ShowTaken(*view);
        auto* card = view->scrollList->Card(side, stage);
        if (!card) continue;
        const std::string words = WordsForExpired(season.Group(side, stage));
        if (view->Explain(*card, [&](auto& bubble) { bubble.Initialize(words); })) ReportWords(side, stage);
        bool isRead = false;  // a tap takes them away
        On hidden{view->bubble->Hidden, [&] { isRead = true; }};
        for (const double end = engine::Clock::Time() + secondsToRead; !isRead && engine::Clock::Time() < end;)
            co_await Frame{};
        if (view && !isRead) view->bubble->HideInstantly();
        // His tap may have led him on: he should see what comes next.
        while (view && views::UIViewManager::Instance()->GetTopLayerView() != view.Get()) co_await Frame{};
    }
}

Routine<> SeasonScreens::Claim(Handle<SeasonPassMainView> view, Side side, int stage) {
    auto* card = view->scrollList->Card(side, stage);
    const Vec3 place = card ? card->GetTransform().Position() : Vec3(0);
    auto granted = season.Claim(side, stage);
    if (!granted) co_return;
    ShowTaken(*view);
    co_await Show(std::move(granted), place, view, [=, this] { return OpenChest(view, side, stage); });
}

Routine<> SeasonScreens::OpenChest(Handle<SeasonPassMainView> view, Side side, int stage) {
    auto* card = view ? view->scrollList->Card(side, stage) : nullptr;
    const Handle<views::ChestVisual> chest = card ? card->Find<views::ChestVisual>() : nullptr;
    if (!chest) co_return;
    audio::Sounds::Play("Chest");
    chest->PlayOpenAnimation();
    co_await Wait{0.2f};  // the lid flies up
    if (chest) chest->Burst();
    co_await Wait{0.4f};
}

Routine<> SeasonScreens::ClaimAll(Handle<SeasonPassMainView> view) {
    auto granted = season.ClaimAll();
    ShowTaken(*view);
    co_await Show(std::move(granted), Vec3(0), view);
}

void SeasonScreens::ShowOwner(SeasonPassMainView& view) const {
    view.activateSeasonPassButton->SetActive(!season.HasTicket());
    view.activatedSeasonPassLabel->SetActive(season.HasTicket());
}

void SeasonScreens::ShowTaken(SeasonPassMainView& view) const {
    ShowOwner(view);
    view.scrollList->Refresh();
    FillPrize(view);
    ShowWhatWaits(view);
}

// One thing flies to its counter, several are unpacked, one lot after the other; an animal has a moment for itself,
// and then he finds it in the garden.
Routine<> SeasonScreens::Show(RewardGiver::Granted granted, Vec3 place, Handle<SeasonPassMainView> view,
                              std::function<Routine<>()> open) {
    auto goods = granted->GetItems();
    const auto friends =
        std::ranges::stable_partition(goods, [this](auto& item) { return !services.prizes.Find(item.ItemId); });
    const std::vector<ItemAmount> animals(friends.begin(), friends.end());
    goods.erase(friends.begin(), friends.end());
    if (!animals.empty()) granted.reset();
    std::shared_ptr<void> turn;
    if (goods.size() > 1 || !animals.empty()) {
        while (!unpacking.expired()) co_await Frame{};
        unpacking = turn = std::make_shared<char>();
    }
    if (open) co_await open();
    if (goods.size() == 1) {
        QuickRewardData quick;
        quick.WorldPos = place;
        audio::Sounds::Play("Gathered");
        co_await (granted ? season.giver.Show(std::move(granted), quick) : services.bought.ShowAt(place, goods));
    } else if (!goods.empty()) {
        DefaultRewardData show;
        show.BlockOtherViews = true;  // on the map they would lie among its buttons
        co_await (granted ? season.giver.Show(std::move(granted), show) : services.bought.Show(goods));
    }
    if (view && !view->IsClosing() && !animals.empty()) view->Close();
    for (auto& one : animals) co_await services.prizes.Celebrate(one.ItemId);
}

void SeasonScreens::Explain(SeasonPassMainView& view, Side side, int stage) {
    auto* card = view.scrollList->Card(side, stage);
    if (!card || !season.IsOn()) return;
    const CardState state = StateOf(side, stage);
    if (auto* lock = card->Find<SeasonPassCardLockVisual>(); lock && state.isLocked) lock->Refuse();
    const std::string words = WordsFor(state, ForCards());
    if (words.empty() && state.gift.size() <= 1) return;
    const bool isShown = view.Explain(*card, [&](auto& bubble) {
        if (!words.empty()) return bubble.Initialize(words);
        bubble.Initialize(TooltipItems(services.inventory, state.gift));
        bubble.SetColor(state.IsDoubled() ? view.specialColor : view.defaultColor);
    });
    if (isShown) ReportWords(side, stage);
}

void SeasonScreens::ReportWords(Side side, int stage) const {
    services.reports.WordsShown(side, stage, [this](auto& group) { return KindOfWords(group, ForCards()); });
}

Routine<> SeasonScreens::ExplainTimer(Side side, int stage) {
    return Tell(services.views, season.Group(side, stage).IsDoubleUp()
                                    ? "Screens/TimeLimitedDoubleUpRewardCardsInfoView"
                                    : "Screens/TimeLimitedLastCallRewardCardsInfoView");
}

// ---- The ticket ----

std::string SeasonScreens::Price(const std::string& product) const {
    IAPPurchase purchase;
    purchase.IAPIdentifier = product;
    return services.shop.GetFormattedPrice(purchase);
}

void SeasonScreens::Fill(SeasonPassTickets& tickets) const {
    const auto meta = season.feature.Meta();
    tickets.buyButton->SetTitle(Price(meta->Ticket.IAPIdentifier));
    if (!season.IsOfferedWithStages()) return tickets.ShowAlone();
    const auto& extra = meta->ExtraStages;
    tickets.extraStagesButton->SetTitle(Price(extra.ExtraStagesIAPIdentifier));
    tickets.extraStagesLabel->SetText(L::Format("+{0} stages", extra.ExtraStagesAmount));
    tickets.extraStagesHint->Initialize(L::Format("{0} stages at once, with {1} gifts! Only until stage {2}.",
                                                  extra.ExtraStagesAmount, 2 * extra.ExtraStagesAmount,
                                                  NameOfStage(extra.OfferUntilStage + 1)));
}

void SeasonScreens::FillContent(SeasonPassBuyPassView& view) const {
    int gifts = 0, coins = 0;
    for (auto& stage : season.AllStages()) {
        const auto items = stage.PremiumRewards.Items();
        gifts += !items.empty();
        for (auto& item : items) coins += item.ItemId == InventoryItem::Coin ? item.Amount : 0;
    }
    if (view.numberOfGifts) view.numberOfGifts->SetText(fmt::format("x{}", gifts));
    if (view.coins) view.coins->SetText(L::FormatNumber(coins));
    if (view.rewards) {
        const auto atOnce = season.Waiting(Side::Premium, true);  // none yet: then what he can look forward to
        Fill(*view.rewards, atOnce.empty() ? season.Highlights(Side::Premium, 6) : atOnce);
    }
    constexpr size_t mostStagesOfShortOne = 20;
    if (view.shortSeason) view.shortSeason->SetActive(season.AllStages().size() <= mostStagesOfShortOne);
    const std::string promoted = season.Promoted();
    if (view.prize && promoted.empty()) {  // no animal: the season's own picture stands there
        view.prize->SetSprite("Picture");
        view.prize->GetObject().SetActive(true);
    }
    const auto pet = services.prizes.Find(promoted);
    const bool isNew = pet && !pet->isOwned;
    if (view.specialRewards) view.specialRewards->SetText(isNew ? L::Get("A new pet!") : L::Get("Amazing Rewards!"));
}

Routine<> SeasonScreens::OfferTicket(views::IViewPresentation& views, std::string where, bool isReminder) {
    if (!season.IsTicketForSale()) co_return;
    // Near the end most golden gifts are out of reach: then it tells of those that wait, if there are any.
    const bool tellsWhatWaits = isReminder || (season.IsAboutToEnd() && !season.Waiting(Side::Premium, true).empty());
    auto& view = services.assets.Create<SeasonPassBuyPassView>(tellsWhatWaits ? "Screens/SeasonPassReminderView"
                                                                              : "Screens/SeasonPassBuyPassView");
    Fill(view);
    Fill(*view.tickets);
    FillContent(view);
    On asks{view.OnInfo, [&] { info.Start(ShowInfo()); }};
    const auto fill = [this, shown = Handle(&view)] {
        if (shown && season.IsOn()) Fill(*shown->tickets);
    };
    On priced{services.store.products.StoreProductsUpdated, fill};
    On changed{season.feature.Changed, fill};  // it may have reached a stage from which no others are sold
    On fetched{services.prizes.Came, [this, shown = Handle(&view)] {
                   if (shown && season.IsOn()) FillContent(*shown);
               }};
    // It stays open while the ticket is for sale: he may turn back at the cash desk, and think again.
    const Fiber closes([this, shown = Handle(&view)](this auto) -> Routine<> {
        while (season.IsTicketForSale()) co_await Frame{};
        if (shown && !shown->IsClosing()) shown->Close();
    }());
    const auto buy = [&](bool withStages) {
        if (!purchase.IsTerminated()) return;
        ++purchases;
        purchase.Start(Buy(withStages, where));
    };
    On buys{view.OnBuy, [&] { buy(false); }};
    On buysWithStages{view.OnBuyWithStages, [&] { buy(true); }};
    co_await views::Ask<bool>(views, view, {{view.OnClose, true}});
    while (!purchase.IsTerminated()) co_await Frame{};
}

Routine<> SeasonScreens::Buy(bool withStages, std::string where) {
    const auto meta = season.feature.Meta();
    if (!season.IsTicketForSale()) co_return;  // the offer closes in this frame
    auto bought = std::make_shared<IAPPurchase>();
    bought->isSoldOnce = true;
    bought->IAPIdentifier = withStages ? meta->ExtraStages.ExtraStagesIAPIdentifier : meta->Ticket.IAPIdentifier;
    if (withStages)
        bought->Rewards.push_back(
            {InventoryItem::SeasonPassPoints, InventoryItem::SeasonPassPoints, season.PointsOfExtraStages()});
    // Each season may sell another one: statistics tell which it was.
    bought->Rewards.push_back(
        {InventoryItem::SeasonPassTicket, store::InAppProductCorvaneInfo::FullIdentifier(bought->IAPIdentifier), 1});
    askedAt = std::move(where);
    co_await services.shop.Purchase(bought, withStages ? "SeasonPassExtraStages" : "SeasonPass");
}

// ---- The others ----

void SeasonScreens::Fill(SeasonPassPopUp& view) const {
    const auto meta = season.feature.Meta();
    if (view.seasonName && meta) view.seasonName->SetText(L::Get(meta->SeasonName));
    if (view.timer) view.timer->Setup(static_cast<float>(season.feature.SecondsLeft()));
    if (view.confetti) view.confetti->SetActive(!IsWeak());
    if (view.prize && meta) {
        const std::string promoted = season.Promoted();
        view.prize->GetObject().SetActive(!promoted.empty());
        ShowPrizeIn(*view.prize, services.prizes, promoted, Moves(),
                    season.config->NumberOfAllowedRetriesToLoadStreamingAsset);
    }
    if (view.newNumberOfLives)
        view.newNumberOfLives->SetText(std::to_string(season.config->NumberOfLivesAfterSeasonPassPurchase));
    auto profile = services.account.Profiles().GetLocalProfile();
    if (view.playerName)
        accounts::ShowName(*view.playerName, profile.IsValid() ? profile.Name : services.account.GetDisplayName());
    profile.Avatar.Features["frame"] = season.config->SeasonPassAvatarFrameId;
    if (view.portrait) view.portrait->Show(profile.Avatar);
}

Routine<> SeasonScreens::Tell(views::IViewPresentation& views, std::string look, Filler fill) {
    auto& view = services.assets.Create<SeasonPassPopUp>(look);
    Fill(view);
    if (fill) fill(view);
    co_await views::Ask<bool>(views, view, {{view.OnContinue, true}, {view.OnClose, true}});
}

// Promises what levels alone bring.
Routine<> SeasonScreens::ShowIntro(views::IViewPresentation& views) {
    return Tell(views, "Screens/SeasonPassIntroView",
                [this](auto& view) { view.rewards->Initialize(services.inventory, season.Highlights(Side::Free, 4)); });
}

Routine<> SeasonScreens::ShowTicket() {
    const int livesBefore = ticket.Load().LivesBefore;
    co_await Tell(services.views, "Screens/SeasonPassPurchaseRewardView", [&](auto& view) {
        if (const auto meta = season.feature.Meta())
            view.words->SetText(L::Format(
                "During {0}, the maximum amount of lives you can get is increased to {1} lives instead of {2}!",
                L::Get(meta->SeasonName), season.config->NumberOfLivesAfterSeasonPassPurchase, livesBefore));
    });
    ticket.Save({});                           // he has read it
    co_await services.profile.EnsureChosen();  // for the portrait that wears the season's frame
}

Routine<> SeasonScreens::ShowDoubleTokens(views::IViewPresentation& views) {
    return Tell(views, "Screens/SeasonPassDoubleTokensMainView", [this](auto& view) {
        view.timer->Setup(static_cast<float>(services.doubleTokens.SecondsLeft()),
                          {.TimeFormatOptions = DetailedDaysFormatting});
        view.words->SetText(fmt::format("x{}", services.doubleTokens.Multiplier()));
    });
}

// Animals come first and live there. What they are called the next window says in large letters.
void SeasonScreens::Fill(RewardGrid& grid, std::vector<ItemAmount> gifts) const {
    std::ranges::stable_partition(gifts, [this](auto& gift) { return services.prizes.Find(gift.ItemId).has_value(); });
    grid.Clear();
    grid.itemArea->numColums = std::max(3, (static_cast<int>(gifts.size()) + 1) / 2);  // in two rows
    grid.Initialize(services.inventory, gifts);
    for (auto& slot : grid.GetSlotItems())
        if (const auto prize = services.prizes.Find(slot.Item.ItemId)) {
            slot.RewardItem->label->SetText("");
            ShowPrizeIn(*slot.RewardItem->icon, services.prizes, slot.Item.ItemId, Moves());
        }
}

Routine<> SeasonScreens::ShowEnded(views::IViewPresentation& views) {
    const auto gifts = season.LeftOver();
    if (gifts.empty()) co_return;
    auto& view = engine::Create<SeasonPassPopUp>("SeasonPass/SeasonPassEndedView");
    view.seasonName->SetText(L::Get(season.NameOfLatestOver()));
    Fill(*view.rewards, gifts);
    On fetched{services.prizes.Came, [&, shown = Handle(&view)] {
                   if (shown) Fill(*shown->rewards, gifts);
               }};
    if (gifts.size() == 1) {
        view.words->SetText(L::Get("This gift is still yours!"));
        view.claim->SetTitle(L::Get("Take it"));
    }
    co_await views::Ask<bool>(views, view, {{view.OnContinue, true}});
    co_await Show(season.ClaimLeftOver(), Vec3(0));
}

Routine<> SeasonScreens::TellOfEnd(views::IViewPresentation& views) {
    co_await ShowEnded(views);
    if (!ticket.Load().IsForNext) co_return;
    co_await views::Tell(views, L::Get("Thank you!"), L::Get("Your golden ticket is for the next season."));
    ticket.Save({});
}

}  // namespace features::season
