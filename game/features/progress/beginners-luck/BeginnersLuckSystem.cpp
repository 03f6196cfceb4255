#include "game/features/progress/beginners-luck/BeginnersLuckSystem.h"

#include "game/analytics/Analytics.h"
#include "game/analytics/TooltipEvent.h"
#include "game/economy/VisualInventory.h"
#include "game/levelplay/EndOfContent.h"
#include "game/liveops/ComesUp.h"
#include "game/persistence/PlayersRecord.h"
#include "game/ui/Label.h"
#include "game/views/TimerLabel.h"

namespace features::beginners_luck {

// ---- Levels ----

void BeginnersLuckSystem::Count(const levelplay::LevelResult& level) {
    shelfBefore = luck.CurrentShelf();
    medalsBefore = luck.Medals();
    // A start that tells of a level doesn't know whether he had heard of medals when it began.
    const bool counts = inTime && (!level.WasClosed || IsKnown());
    medalsWon = counts ? luck.LevelDecided(level) : 0;
    wasLate = level.IsWon() && medalsWon == 0;
    if (medalsWon > 0)
        needs.analytics.LogEvent(BeginnersLuckProgressedEvent{.FeatureInstanceId = luck.event.Id(),
                                                              .AmountProgressed = medalsWon,
                                                              .CurrentProgress = luck.Medals(),
                                                              .Tier = shelfBefore.tier + 1});
    TakeFullShelves();
    if (level.IsWon() && !level.ComesAgain() && level.LevelHumanNumber == needs.levels.NumberOfAvailableLevels())
        GiveConsolation();
}

int BeginnersLuckSystem::NextLevel() const {
    return needs.levels.AllLevelsCompleted() ? needs.levelsThatComeAgain.selector.GetLevelProxy().Index()
                                             : needs.levels.CurrentLevel();
}

static std::string TagOf(int reward) { return fmt::format("BeginnersLuckReward_{}1", reward); }

void BeginnersLuckSystem::Give(int tier, int medals, const std::vector<ItemAmount>& rewards, const std::string& tag) {
    auto granted = needs.rewards.Grant(rewards, tag);
    if (granted->GetItems().empty()) return;  // nobody wants an empty chest
    opened.push_back({tier, medals, std::move(granted)});
    NoteNotSeen();
}

void BeginnersLuckSystem::NoteNotSeen() {
    auto& notSeen = luck.event.Always().NotSeen;
    notSeen.clear();
    for (auto& chest : opened) std::ranges::copy(chest.items->GetItems(), std::back_inserter(notSeen));
    luck.event.Save();
}

void BeginnersLuckSystem::TakeFullShelves() {
    for (int tier : luck.TakeFullShelves())
        Give(tier, luck.config->MedalsRequiredPerTier[static_cast<size_t>(tier)], luck.RewardsOf(tier),
             TagOf(luck.RewardOf(tier)));
}

void BeginnersLuckSystem::TakeMerged() {
    if (!luck.event.Data()) return;
    for (int tier : std::exchange(luck.event.Data()->PaidTwice, {}))
        TakeBack(needs.inventory, luck.RewardsOf(tier), TagOf(luck.RewardOf(tier)));
    const size_t known = opened.size();
    TakeFullShelves();
    for (auto& chest : opened | std::views::drop(known)) chest.items->ShowLater();  // after the next win
    luck.event.Save();
    if (button.Live()) ShowProgressOn(*button.Live());
}

std::vector<Shelf> BeginnersLuckSystem::PlacesOfMedalsWon() const {
    std::vector<Shelf> places;
    for (int medal = medalsBefore; medal < medalsBefore + medalsWon; ++medal) places.push_back(luck.ShelfAt(medal));
    return places;
}

// That was the last level: the shelf can't be filled any more.
void BeginnersLuckSystem::GiveConsolation() {
    const auto [tier, medals, required] = luck.CurrentShelf();
    Give(tier, medals, luck.TakeConsolation(), fmt::format("BeginnersLuckEndOfContent_{}1", tier));
}

Routine<> BeginnersLuckSystem::OpenChests() {
    if (!assets.AreAssetsReady()) co_return;
    for (auto& [tier, medals, items] : std::exchange(opened, {})) {
        auto& view = assets.Create<BeginnersLuckRewardView>("Views/BeginnersLuckRewardView");
        views::ScopedView closed(&view);
        needs.views.ShowView(view);
        co_await view.Open(tier, medals);
        co_await needs.rewards.Show(items, DefaultRewardData{});
    }
    NoteNotSeen();
}

void BeginnersLuckSystem::AtMap() {
    for (auto& chest : opened) chest.items->ShowLater();  // its pictures had not come: after the next win
    if (const auto notSeen = luck.event.Always().NotSeen;
        opened.empty() && !notSeen.empty()) {  // since the game was closed
        needs.gifts.ShowGranted(notSeen, "BeginnersLuck", "Lucky medals");
        NoteNotSeen();
    }
    if (luck.HasReachedEnd()) luck.event.End();
}

// ---- Around a level ----

void BeginnersLuckSystem::Fill(Object& made, Shelf shelf, bool canEarn) {
    auto& widget = *made.Get<BeginnersLuckProgressWidget>();
    widget.Setup(shelf, canEarn, InChest(shelf.tier));
    chestShown = On(widget.rewards->Shown, [this, tier = shelf.tier] { TellOfChest(tier); });
    infoClicked = On(widget.InfoClicked, [this] {
        if (info.IsTerminated()) info.Start(ShowInfo(needs.views));
    });
}

void BeginnersLuckSystem::TellOfChest(int tier) const {
    needs.analytics.LogEvent(
        analytics::TooltipEvent{.FeatureInstanceID = luck.event.Id(),
                                .FeatureType = "beginners-luck",
                                .RewardID = tier + 1,
                                .RewardQuantity = static_cast<int>(luck.config->MedalsRequiredPerTier.size())});
}

void BeginnersLuckSystem::ShowMedals(Object& made) const {
    made.FindBelow<BeginnersLuckTokens>()->Initialize(medalsAtStake);
}

// ---- The map ----

void BeginnersLuckSystem::ShowProgressOn(const ButtonAreaButton& live) const {
    if (auto* look = live.GetObject().Get<BeginnersLuckMapButton>()) look->Setup(luck.CurrentShelf());
}

std::shared_ptr<ILocalStorageString> BeginnersLuckSystem::Introduced() const {
    return needs.storage.Signed("BeginnersLuck", "placementFeatureId" + persistence::PlayerHere(needs.settings));
}

bool BeginnersLuckSystem::IsKnown() const {
    return !Introduced()->Load().empty() || luck.Medals() > 0 ||  // by his other phone
           !ComesUpOnMap(needs.placements, "BeginnersLuckPlacement");
}

// Once for each time that it is on, unless he has found it himself.
Routine<> BeginnersLuckSystem::Introduce(PlacementViewMediator& views, bool& breakFlow) {
    if (!IsReady() || Introduced()->Load() == luck.event.Id()) co_return;
    if (!needs.placements.HasRoomFor(NeedsInfo() ? 2 : 1)) co_return;
    breakFlow = co_await Welcome(views);
}

Routine<> BeginnersLuckSystem::VisitFromMap() {
    if (IsReady()) co_await Welcome(needs.views);
}

// At the first visit he hears what it is. Whoever closes the game in the middle of that is invited again.
Routine<bool> BeginnersLuckSystem::Welcome(views::IViewPresentation& views) {
    const std::string visited = luck.event.Id();
    if (Introduced()->Load() != visited && NeedsInfo()) co_await ShowInfo(views);
    const bool wantsToPlay = co_await ShowCabinet(views);
    Introduced()->Save(visited);  // before a level begins: its medals count
    if (!wantsToPlay) co_return false;
    co_return needs.levelFlows.StartNextLevelFlow();
}

void BeginnersLuckSystem::Fill(BeginnersLuckMainMapView& cabinet) const {
    const Shelf current = luck.CurrentShelf();
    const auto& required = luck.config->MedalsRequiredPerTier;
    for (size_t i = 0; i < cabinet.shelves.size(); ++i) {
        cabinet.shelves[i]->GetObject().SetActive(i < required.size());
        if (i >= required.size()) continue;
        const int tier = static_cast<int>(i);
        const int medals = tier < current.tier ? required[i] : tier == current.tier ? current.medals : 0;
        cabinet.shelves[i]->Setup(medals, required[i], tier == current.tier, InChest(tier));
    }
}

Routine<bool> BeginnersLuckSystem::ShowCabinet(views::IViewPresentation& views) {
    if (!IsReady()) co_return false;
    auto& view = assets.Create<BeginnersLuckMainMapView>("Views/BeginnersLuckMainMapView");
    Fill(view);
    std::vector<On> chests;
    const auto point = [shown = Handle<BeginnersLuckMainMapView>(&view)](bool isShown) {
        for (auto& shelf : shown->shelves)
            if (shelf->hand) shelf->hand->SetActive(isShown);
    };
    point(luck.Medals() > 0);
    for (int tier = 0; auto& shelf : view.shelves)
        chests.emplace_back(shelf->rewards->Shown, [this, point, tier = tier++] {
            point(false);
            TellOfChest(tier);
        });
    On changed{luck.event.Changed, [this, shown = Handle<BeginnersLuckMainMapView>(&view)] {
                   if (shown && luck.event.Data()) Fill(*shown);  // with medals of his other phone
               }};
    view.timer->FindBelow<views::TimerWithLabel>()->Setup(static_cast<float>(luck.event.SecondsLeft()),
                                                          {.TimeFormatOptions = DetailedDaysFormatting});
    const bool canEarn = luck.CanEarnMedals(NextLevel());
    view.playLabel->SetText(canEarn ? L::Get("Play") : L::Get("OK"));

    std::optional<bool> plays;
    bool wantsToKnow = false;
    On start{view.StartClicked, [&] { plays = canEarn; }};
    On close{view.OnCloseClicked, [&] { plays = plays.value_or(false); }};
    On info{view.InfoClicked, [&] { wantsToKnow = true; }};
    views::ScopedView closed(&view);
    auto state = views.ShowView(view);
    // After its time no level brings a medal.
    while (!plays && !state->ClosingResult.has_value() && luck.event.IsOn()) {
        if (std::exchange(wantsToKnow, false)) co_await ShowInfo(needs.views);
        co_await Frame{};
    }
    co_return plays.value_or(false);
}

Routine<> BeginnersLuckSystem::ShowInfo(views::IViewPresentation& views) {
    ++luck.event.Always().TimesSeenInfoView;
    luck.event.Save();
    auto& view = assets.Create<BeginnersLuckInfoView>("Views/BeginnersLuckInfoView");
    const auto& required = luck.config->MedalsRequiredPerTier;
    for (size_t i = 0; i < view.chests.size(); ++i) {
        view.chests[i]->GetObject().SetActive(i < required.size());
        if (i < required.size())
            view.chests[i]->Show(needs.inventory, required[i], luck.RewardsOf(static_cast<int>(i)));
    }
    co_await views.ShowViewAndWait(view);
}

}  // namespace features::beginners_luck
