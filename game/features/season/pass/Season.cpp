#include "game/features/season/pass/Season.h"

#include "engine/base/Durations.h"
#include "game/economy/Inventory.h"
#include "game/features/shop/store/Products.h"
#include "game/levelplay/LevelResult.h"
#include "game/liveops/FeatureManager.h"

namespace features::season {

// Of two countdowns that begin or end together, the golden side's is told first.
static constexpr std::array sidesInReports{Side::Premium, Side::Free};

// What a group gives now, to who has reached its stage.
static std::vector<ItemAmount> Gift(const SeasonPassInstanceCustomData& data, const SeasonPassRewardsConfig& stage,
                                    Side side) {
    const auto& group = stage.Of(side);
    const bool isOver = data.IsExpired(stage.Stage, side);
    if (group.IsLastCall() && isOver) return {};
    return group.Items(group.IsDoubleUp() && !isOver ? 2 : 1);
}

static void Append(std::vector<ItemAmount>& all, const std::vector<ItemAmount>& more) {
    all.insert(all.end(), more.begin(), more.end());
}

// What is reached and not taken, also what a ticket would still open.
static std::vector<ItemAmount> WaitingIn(SeasonPassInstanceCustomData data, const Stages& stages, Side side) {
    std::vector<ItemAmount> all;
    data.SeasonPassPurchased = true;
    for (int step : data.Track(side, stages).Waiting())
        Append(all, Gift(data, stages[static_cast<size_t>(step)], side));
    return all;
}
static std::vector<ItemAmount> LeftIn(const SeasonRecord& season) {
    auto all = WaitingIn(season.Data, season.Rewards, Side::Free);
    if (season.Data.SeasonPassPurchased) Append(all, WaitingIn(season.Data, season.Rewards, Side::Premium));
    return all;
}

DateTime SeasonPass::Now() const { return DateTime::FromUnix(static_cast<double>(feature.manager.ServerTime())); }

// ---- The season that is on ----

SeasonPassInstanceCustomData* SeasonPass::Data() const {
    auto* record = feature.Always().Find(feature.Id());
    return record ? &record->Data : nullptr;
}

const Stages& SeasonPass::AllStages() const {
    static const Stages none;
    const auto meta = feature.Meta();
    const auto* data = Data();
    if (!meta || !data) return none;
    if (data->InCoins.empty()) return meta->Rewards;  // the manager keeps it for as long as the season is on
    if (std::tie(own.meta, own.inCoins) != std::tie(meta, data->InCoins))
        own = {meta, data->InCoins, data->ForHim(meta->Rewards)};
    return own.stages;
}

std::string SeasonPass::Promoted() const {
    const auto meta = feature.Meta();
    if (!meta || !Data() || Data()->InCoins.contains(meta->Promotion.PromotedRewardIdentifier)) return "";
    return meta->Promotion.PromotedRewardIdentifier;
}

// Those that he has got here stay what they were.
void SeasonPass::NoteWhatHeHas() {
    if (!IsOn()) return;
    std::map<std::string, int> known;
    for (auto& stage : AllStages())
        for (auto side : bothSides)
            for (auto& item : stage.Of(side).Items())
                if (const int coins = inventory.CoinsInstead(item.ItemId); coins > 0 && !IsTaken(side, stage.Stage))
                    known[item.ItemId] = coins;
    if (known.empty()) return;
    Data()->InCoins.merge(known);
    feature.Save();
}

int SeasonPass::Points() const { return IsOn() ? Data()->Points() : 0; }
int SeasonPass::PointsAt(int stage) const {
    return HasStage(stage) ? Track(Side::Free).PointsAt(stage - 1) : std::numeric_limits<int>::max();
}
int SeasonPass::CountReached() const { return IsOn() ? Track(Side::Free).CountReached() : 0; }
bool SeasonPass::HasTicket() const { return IsOn() && Data()->SeasonPassPurchased; }
bool SeasonPass::IsTaken(Side side, int stage) const { return IsOn() && Track(side).IsTaken(stage - 1); }

const SeasonPassRewardsGroupConfig& SeasonPass::Group(Side side, int stage) const {
    static const SeasonPassRewardsGroupConfig none;
    return HasStage(stage) ? AllStages()[static_cast<size_t>(stage - 1)].Of(side) : none;
}

std::vector<ItemAmount> SeasonPass::GiftOf(Side side, int stage) const {
    if (!IsOn() || !HasStage(stage)) return {};
    return inventory.WhatCanBeGiven(Gift(*Data(), AllStages()[static_cast<size_t>(stage - 1)], side));
}

bool SeasonPass::CanClaim(Side side, int stage) const {
    return IsOn() && Track(side).CanTake(stage - 1) && !GiftOf(side, stage).empty();
}

bool SeasonPass::IsAboutToEnd() const {
    return IsOn() && feature.SecondsLeft() / oneDay + 1 <= feature.Meta()->AboutToEnd.DaysBeforeEndToStartShowingView;
}

// While there are as many as it promises.
bool SeasonPass::IsOfferedWithStages() const {
    if (!IsOn()) return false;
    const auto& extra = feature.Meta()->ExtraStages;
    return extra.ExtraStagesAmount > 0 && LatestIndex() >= extra.OfferFromStage &&
           LatestIndex() <= extra.OfferUntilStage &&
           LatestIndex() + extra.ExtraStagesAmount < static_cast<int>(AllStages().size());
}

int SeasonPass::PointsOfExtraStages() const {
    const int last = static_cast<int>(AllStages().size());
    return std::max(
        0, PointsAt(std::min(CountReached() + feature.Meta()->ExtraStages.ExtraStagesAmount, last)) - Points());
}

std::vector<ItemAmount> SeasonPass::Waiting(Side side, bool asIfBought) const {
    if (!IsOn() || (side == Side::Premium && !HasTicket() && !asIfBought)) return {};
    return ItemAmount::GetMergedItems(inventory.WhatCanBeGiven(WaitingIn(*Data(), AllStages(), side)));
}

std::vector<ItemAmount> SeasonPass::Highlights(Side side, size_t most) const {
    if (!IsOn()) return {};
    std::vector<ItemAmount> all;
    std::map<std::string, int> times;
    for (auto& stage : AllStages())
        for (auto& item : stage.Of(side).Items()) all.push_back(item), ++times[item.ItemId];
    times[Promoted()] = INT32_MAX;
    all = ItemAmount::GetMergedItems(all);
    std::ranges::stable_sort(all, std::greater(), [&](auto& item) { return times[item.ItemId]; });
    all.resize(std::min(all.size(), most));
    return all;
}

RewardGiver::Granted SeasonPass::Give(const std::vector<ItemAmount>& gifts) const {
    Gave.Raise(gifts);
    return giver.Grant(gifts, claimTag);
}

RewardGiver::Granted SeasonPass::Claim(Side side, int stage) {
    if (!CanClaim(side, stage)) return nullptr;
    const auto gift = GiftOf(side, stage);
    Track(side).Take(stage - 1);
    auto granted = Give(gift);
    feature.Save();
    Claimed.Raise(side, stage);
    return granted;
}

RewardGiver::Granted SeasonPass::ClaimAll() {
    std::vector<ItemAmount> gifts;
    std::vector<std::pair<Side, int>> taken;
    for (int stage = 1; stage <= CountReached(); ++stage)
        for (auto side : bothSides) {
            if (!CanClaim(side, stage)) continue;
            Append(gifts, GiftOf(side, stage));
            Track(side).Take(stage - 1);
            taken.emplace_back(side, stage);
        }
    auto granted = Give(ItemAmount::GetMergedItems(gifts));
    feature.Save();
    for (auto& [side, stage] : taken) Claimed.Raise(side, stage);
    return granted;
}

// ---- Points ----

int SeasonPass::PointsForLevel(int attempt, std::string_view difficulty) const {
    if (!IsOn() || CountReached() == static_cast<int>(AllStages().size())) return 0;
    for (auto& own : PointsInstead)
        if (const auto points = own.Points()) return *points;
    return config->PointsFor(attempt) * client->MultiplierFor(difficulty);
}

bool SeasonPass::AllowsMultiplier() const {
    const auto own = std::ranges::find_if(PointsInstead, [](auto& one) { return one.Points().has_value(); });
    return own == PointsInstead.end() || own->AllowsMultiplier;
}

int SeasonPass::AttemptInSeason(int attempt, int level) const {
    return IsOn() && Data()->LevelAtBeginning == level ? std::max(attempt - Data()->TriesBefore, 1) : attempt;
}

int SeasonPass::Count(const levelplay::LevelResult& level) {
    if (!level.IsWon()) return 0;
    // Tries at levels that come again are not counted: each is like a first one.
    const int attempt = level.ComesAgain() ? 1 : AttemptInSeason(level.LevelAttemptCount, level.LevelHumanNumber);
    const int points = Multiplier() * PointsForLevel(attempt, level.LevelDifficulty);
    AddPoints(points);
    return points;
}

void SeasonPass::AddPoints(int points, bool isForNext) {
    if (points <= 0) return;
    const int reached = CountReached();
    if (IsOn() && !isForNext) {
        SettleCountdowns();
        Data()->AccumulatedPoints += points;
        Data()->MaxStageReached = LatestIndex();
        if (CountReached() > reached)
            for (auto side : sidesInReports) EndCountdown(side, reached + 1, true);
    } else {
        feature.Always().WaitingPoints += points;
    }
    feature.Save();
    PointsAdded.Raise(points);
    for (int stage = reached + 1; stage <= CountReached(); ++stage) StageReached.Raise(stage);
}

// ---- Gifts that don't wait for ever ----

void SeasonPass::StartCountdowns() {
    if (!IsOn()) return;
    SettleCountdowns();
    const int next = CountReached() + 1;
    if (next > static_cast<int>(AllStages().size())) return;
    for (auto side : sidesInReports) {
        const auto& group = Group(side, next);
        if (!group.IsTimeLimited() || Data()->CountdownBegan(side, next) != DateTime() || Data()->IsExpired(next, side))
            continue;
        Data()->SetCountdown(side, next, Now());
        CountdownChanged.Raise({.side = side, .stage = next, .seconds = group.TimeLimitedRewardSeconds});
    }
    feature.Save();
}

int SeasonPass::SecondsLeft(Side side) const {
    const int next = CountReached() + 1;
    if (!IsOn() || next > static_cast<int>(AllStages().size())) return 0;
    const auto began = Data()->CountdownBegan(side, next);
    if (began == DateTime()) return 0;
    const double left = Group(side, next).TimeLimitedRewardSeconds - (Now() - began);
    return std::max(0, static_cast<int>(std::ceil(left)));
}

// For good: so a phone's clock counts only once the service has answered, or failed to.
void SeasonPass::SettleCountdowns() {
    if (feature.manager.IsWaitingForTime(std::numeric_limits<double>::infinity())) return;
    for (auto side : sidesInReports)
        if (IsOn() && SecondsLeft(side) == 0) EndCountdown(side, CountReached() + 1, false);
}

void SeasonPass::EndCountdown(Side side, int stage, bool isInTime) {
    const auto began = Data()->CountdownBegan(side, stage);
    if (began == DateTime()) return;
    Data()->SetCountdown(side, stage, {});
    if (!Group(side, stage).IsTimeLimited()) return feature.Save();  // the service lets it wait after all
    Data()->SeasonPassExpiredTimeLimitedCardDatas.push_back(
        {.Stage = stage, .IsPremium = side == Side::Premium, .IsAnimationPending = !isInTime, .WasInTime = isInTime});
    feature.Save();
    CountdownChanged.Raise(
        {.side = side,
         .stage = stage,
         .seconds = isInTime ? static_cast<int>(Now() - began) : Group(side, stage).TimeLimitedRewardSeconds,
         .now = isInTime ? Countdown::Reached : Countdown::Expired});
}

// ---- The ticket, and points, as they come from the shop ----

// Not those that another handler gives, such as gifts that are only told of.
static bool IsPoints(const GameItem& item) {
    const bool isItem =
        item.ItemType.empty() || item.ItemType == InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE;
    return item.ItemType == InventoryItem::SeasonPassPoints ||
           (isItem && item.ItemId == InventoryItem::SeasonPassPoints);
}

bool SeasonPass::IsItemSupported(const GameItem& item) const {
    if (IsPoints(item) || item.ItemType == InventoryItem::SeasonPassTicket) return true;
    return item.ItemType.empty() && (item.ItemId == InventoryItem::SeasonPassTicket || IsProduct(item.ItemId));
}

// By which the store knows the ticket: who sells it elsewhere may name it so.
bool SeasonPass::IsProduct(const std::string& id) const {
    if (!IsOn() || id.empty()) return false;
    const auto meta = feature.Meta();
    using Product = store::InAppProductCorvaneInfo;
    return id == Product::FullIdentifier(meta->Ticket.IAPIdentifier) ||
           id == Product::FullIdentifier(meta->ExtraStages.ExtraStagesIAPIdentifier);
}

void SeasonPass::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) {
    const bool isFromStore = !info.SessionId.empty();
    const bool isForNext = !HasTimeLeft() && std::ranges::any_of(items, IsPoints);  // its points go there, too
    for (auto& item : items) {
        if (IsPoints(item)) {
            if (!isForNext && !info.TransactionDataId.empty())
                Data()->PaidPoints[info.TransactionDataId] += item.Amount;
            AddPoints(item.Amount, isForNext);
        } else if (IsItemSupported(item)) {
            GiveTicket(isForNext, info.TransactionDataId);
            if (isFromStore) TicketBought.Raise();
        }
    }
}

// What his other phone has got, that one has counted.
void SeasonPass::Take(const ItemChangeInfo& change) {
    if (change.ChangeByAmount <= 0 || change.ProductOrCause == ItemChangeInfo::Merged) return;
    if (change.Item == InventoryItem::SeasonPassPoints) AddPoints(change.ChangeByAmount);
    if (change.Item == InventoryItem::SeasonPassTicket) GiveTicket();
}

void SeasonPass::Open(SeasonPassInstanceCustomData& data, const std::string& order) const {
    if (!order.empty()) data.TicketOrders.push_back(order);
    data.SeasonPassPurchased = true;
    data.PurchasedTime = Now();
}

// Whoever has paid gets something for it: the season that is on, or the one that has just ended, or the next one.
void SeasonPass::GiveTicket(bool isForNext, const std::string& order) {
    const bool isForNow = HasTimeLeft() && !HasTicket();
    SeasonRecord* over = nullptr;
    for (auto& season : feature.Always().Seasons) {
        const auto& stages = IsOn() && season.Id == feature.Id() ? AllStages() : season.Rewards;
        if (!isForNext && !season.Data.SeasonPassPurchased && !WaitingIn(season.Data, stages, Side::Premium).empty())
            over = &season;
    }
    if (isForNow) {
        Open(*Data(), order);
    } else if (over) {
        Open(over->Data, order);
    } else {
        ++feature.Always().WaitingTickets;
    }
    feature.Save();
    if (isForNow) TicketGiven.Raise();
    if (!isForNow && !over) TicketKept.Raise();
}

// ---- Between seasons, and phones ----

void SeasonPass::Begin() {
    auto& always = feature.Always();
    if (always.Find(feature.Id())) return BringWhatWaits();                             // it began on his other phone
    const std::string latest = always.Seasons.empty() ? "" : always.Seasons.back().Id;  // a ticket may be paid late
    std::erase_if(always.Seasons,
                  [&](auto& season) { return season.Id != latest && season.IsOver() && LeftIn(season).empty(); });
    always.Seasons.push_back({.Id = feature.Id()});
    BringWhatWaits();
}

// One phone may have begun the season before it heard of what had come to the other.
void SeasonPass::BringWhatWaits() {
    auto& always = feature.Always();
    auto* data = Data();
    if (!data || feature.SecondsLeft() <= 0) return;
    data->BroughtPoints += std::exchange(always.WaitingPoints, 0);
    if (always.WaitingTickets == 0 || data->SeasonPassPurchased) return;
    --always.WaitingTickets;
    data->BroughtTicket = true;
    Open(*data);
    TicketGiven.Raise();
}

void SeasonPass::End(const SeasonFeature::Ended& over) {
    auto* season = feature.Always().Find(over.id);
    if (!season || season->IsOver()) return;
    season->Name = over.meta.SeasonName;
    season->Rewards = season->Data.ForHim(over.meta.Rewards);
}

std::vector<ItemAmount> SeasonPass::LeftOver() const {
    std::vector<ItemAmount> all;
    for (auto& season : feature.Always().Seasons) Append(all, LeftIn(season));
    return ItemAmount::GetMergedItems(inventory.WhatCanBeGiven(std::move(all)));
}

std::string SeasonPass::NameOfLatestOver() const {
    std::string name;
    for (auto& season : feature.Always().Seasons)
        if (season.IsOver()) name = season.Name;
    return name;
}

RewardGiver::Granted SeasonPass::ClaimLeftOver() {
    const auto gifts = LeftOver();
    for (auto& season : feature.Always().Seasons)
        for (auto side : bothSides) {
            auto track = season.Data.Track(side, season.Rewards);
            for (int step : track.Waiting()) {
                const auto gift = Gift(season.Data, season.Rewards[static_cast<size_t>(step)], side);
                const bool isForLater = !gift.empty() && inventory.WhatCanBeGiven(gift).empty();
                if (!isForLater) track.Take(step);  // else a later version knows it
            }
        }
    auto granted = Give(gifts);
    feature.Save();
    return granted;
}

void SeasonPass::TakeBackWhatWasPaidTwice() {
    for (auto& season : feature.Always().Seasons) {
        const auto& stages = season.IsOver() ? season.Rewards : AllStages();
        if (stages.empty()) continue;  // not told yet
        TakeBack(season.Data, stages, Side::Free, season.Data.FreePaidTwice);
        TakeBack(season.Data, stages, Side::Premium, season.Data.PremiumPaidTwice);
    }
    BringWhatWaits();
    feature.Save();
}

void SeasonPass::TakeBack(SeasonPassInstanceCustomData& data, const Stages& stages, Side side,
                          std::vector<int>& numbers) {
    for (int stage : std::exchange(numbers, {})) {
        if (stage < 1 || stage > static_cast<int>(stages.size())) continue;
        const auto& group = stages[static_cast<size_t>(stage - 1)].Of(side);
        const int times = group.IsDoubleUp() && !data.IsExpiredSomewhere(stage, side) ? 2 : 1;
        features::TakeBack(inventory, group.Items(times), std::nullopt);
    }
}

}  // namespace features::season
