/*
 * Looks up what a season pass pays, keeps what the player has done in each season, and joins the
 * records of two phones. SeasonPassTypeCustomData::MergeFromOther walks the seasons of the other
 * record, compares tickets and brought points while the two sides still differ, and then lets
 * SeasonPassInstanceCustomData::MergeFromOther join that season's data. Both take a last state
 * that the two once shared. With it, gains since then can be told apart; where it is null, paid
 * orders have to tell.
 */
#include "game/features/season/pass/SeasonData.h"

#include "engine/base/Files.h"
#include "game/feature/SkinnedBundle.h"
#include "game/persistence/Saved.h"

namespace features::season {

// ---- Configuration ----

int SeasonPassConfig::PointsFor(int attempt) const {
    const PointsPerLevelAttemptData* latest = nullptr;
    // An exact row wins wherever it stands; otherwise the row with the highest attempt answers,
    // also for a gap in the middle. With rows 1, 2 and 3 giving 30, 20 and 10, attempt 7 gives 10.
    // No rows give 0.
    for (auto& row : PointsPerLevelAttempt) {
        if (row.LevelAttempt == attempt) return row.Points;
        if (!latest || row.LevelAttempt > latest->LevelAttempt) latest = &row;
    }
    return latest ? latest->Points : 0;
}

// The match is exact, capitals included; any other word, an empty one too, counts as normal.
int SeasonPassClientConfig::MultiplierFor(std::string_view levelDifficulty) const {
    return levelDifficulty == "SuperHard" ? SuperHardDifficultyPointsMultiplier
           : levelDifficulty == "Hard"    ? HardDifficultyPointsMultiplier
                                          : NormalDifficultyPointsMultiplier;
}

// ---- What the service says of a season ----

std::vector<std::string> SeasonPassSkins() { return SkinsOf("SeasonPass"); }

bool SeasonPassItemRewardData::IsPreview() const {
    return engine::ToLower(SpecialItemId) == engine::ToLower("seasonPassRewardsPreview");
}

// Previews are left out, so a group may have RewardItems and still yield an empty list. An amount
// of 0 with times at 2 becomes 2.
std::vector<ItemAmount> SeasonPassRewardsGroupConfig::Items(int times) const {
    std::vector<ItemAmount> items;
    for (auto& reward : RewardItems)  // one where the schedule names no amount
        if (!reward.IsPreview()) items.push_back({reward.Item(), std::max(reward.Amount, 1) * times});
    return items;
}

// ---- What the player has ----

DateTime SeasonPassInstanceCustomData::CountdownBegan(Side side, int stage) const {
    // Each side remembers one countdown only, so any other stage gets an empty time.
    const bool isFree = side == Side::Free;
    if (stage != (isFree ? TimeLimitedFreeCardStage : TimeLimitedPremiumCardStage)) return {};
    return isFree ? TimeLimitedFreeCardTimerTimestamp : TimeLimitedPremiumCardTimerTimestamp;
}

// Replaces the countdown of whatever stage this side had before.
void SeasonPassInstanceCustomData::SetCountdown(Side side, int stage, DateTime began) {
    const bool isFree = side == Side::Free;
    (isFree ? TimeLimitedFreeCardStage : TimeLimitedPremiumCardStage) = stage;
    (isFree ? TimeLimitedFreeCardTimerTimestamp : TimeLimitedPremiumCardTimerTimestamp) = began;
}

// True as soon as one record says he was late, even if another says he was in time; IsExpired lets
// the latter win.
bool SeasonPassInstanceCustomData::IsExpiredSomewhere(int stage, Side side) const {
    return std::ranges::any_of(SeasonPassExpiredTimeLimitedCardDatas,
                               [&](auto& one) { return one.Is(stage, side) && !one.WasInTime; });
}

bool SeasonPassInstanceCustomData::IsExpired(int stage, Side side) const {
    return IsExpiredSomewhere(stage, side) &&
           std::ranges::none_of(SeasonPassExpiredTimeLimitedCardDatas,
                                [&](auto& one) { return one.Is(stage, side) && one.WasInTime; });
}

RewardTrack SeasonPassInstanceCustomData::Track(Side side, const Stages& stages) {
    return {Accumulated(StepsOf(stages, &SeasonPassRewardsConfig::Points)), Points(), TakenNumbers(Collected(side)),
            side == Side::Free || SeasonPassPurchased};
}

// Works on its own copy, so the season's stages stay as they were. The whole item is replaced and
// the amount comes from InCoins, not from the item: 3 pieces of something listed there at 50
// become 50 coins.
Stages SeasonPassInstanceCustomData::ForHim(Stages stages) const {
    for (auto& stage : stages)
        for (auto* group : {&stage.FreeRewards, &stage.PremiumRewards})
            for (auto& item : group->RewardItems)
                if (const auto coins = InCoins.find(item.Item()); coins != InCoins.end())
                    item = {.ItemId = economy::InventoryItem::Coin, .Amount = coins->second};
    return stages;
}

// Each phone has a ticket of its own. Where they have never met, its order tells.
static bool HaveTwoTickets(const SeasonPassInstanceCustomData& mine, const SeasonPassInstanceCustomData& other,
                           const SeasonPassInstanceCustomData* last) {
    if (!mine.SeasonPassPurchased || !other.SeasonPassPurchased) return false;
    // He had none at the last common state and has one on both now: that makes two, unless both
    // were brought from the waiting ones, which the caller counts itself.
    if (last) return !last->SeasonPassPurchased && !(mine.BroughtTicket && other.BroughtTicket);
    // An empty list proves nothing, and one shared order means the same ticket.
    return !mine.TicketOrders.empty() && !other.TicketOrders.empty() &&
           std::ranges::none_of(mine.TicketOrders, [&](auto& order) { return Contains(other.TicketOrders, order); });
}

// With orders A for 100 and B for 50 here and only A there, the sum is 50.
static int PointsPaidOnlyIn(const SeasonPassInstanceCustomData& one, const SeasonPassInstanceCustomData& other) {
    int sum = 0;
    for (auto& [order, points] : one.PaidPoints) sum += other.PaidPoints.contains(order) ? 0 : points;
    return sum;
}

void SeasonPassInstanceCustomData::MergeFromOther(const SeasonPassInstanceCustomData& newest,
                                                  const SeasonPassInstanceCustomData* last) {
    using Data = SeasonPassInstanceCustomData;
    // Needs both lists as they were, so what was paid twice is worked out before the collected
    // stages are joined.
    const auto mergeStages = [&](auto collected, auto paidTwice) {
        if (last)
            this->*paidTwice =
                MergedSteps(this->*paidTwice, PaidTwice(this->*collected, newest.*collected, last->*collected));
        this->*collected = MergedSteps(this->*collected, newest.*collected);
    };
    const auto keepLater = [&](auto... moments) {
        ((this->*moments = std::max(this->*moments, newest.*moments)), ...);
    };
    const auto keepTrue = [&](auto... flags) { ((this->*flags |= newest.*flags), ...); };

    if (last)
        persistence::AddUp(*this, newest, last, &Data::AccumulatedPoints);
    else
        AccumulatedPoints =
            static_cast<int>(persistence::LargerWithPaid(AccumulatedPoints, PointsPaidOnlyIn(*this, newest),
                                                         newest.AccumulatedPoints, PointsPaidOnlyIn(newest, *this)));
    // Only after the points above: once the orders are joined, none would be left that only the
    // other phone has.
    PaidPoints.insert(newest.PaidPoints.begin(), newest.PaidPoints.end());
    mergeStages(&Data::FreeRewardsStagesCollected, &Data::FreePaidTwice);
    mergeStages(&Data::PremiumRewardsStagesCollected, &Data::PremiumPaidTwice);
    persistence::MergeLists(TicketOrders, newest.TicketOrders);
    keepTrue(&Data::SeasonPassPurchased, &Data::BroughtTicket, &Data::HasSeenIntroView,
             &Data::MainViewShownForCurrentFeatureInstance);
    keepLater(&Data::MaxStageReached, &Data::BroughtPoints, &Data::PurchasedTime, &Data::AboutToEndViewShownTimestamp,
              &Data::NumberOfTimesAboutToEndReminderShown, &Data::HighestStageReminderShownFor, &Data::ShownOnDay,
              &Data::FirstDay);
    // Compares the first value, and the second only on a tie, so a stage keeps its own time. Stage
    // 5 at 10:00 and stage 7 at 09:00 give stage 7 at 09:00; taken singly they would give 7 at
    // 10:00.
    const auto keepLaterPair = [&](auto first, auto second) {
        std::tie(this->*first, this->*second) =
            std::max(std::pair(this->*first, this->*second), std::pair(newest.*first, newest.*second));
    };
    keepLaterPair(&Data::TimeLimitedFreeCardStage, &Data::TimeLimitedFreeCardTimerTimestamp);
    keepLaterPair(&Data::TimeLimitedPremiumCardStage, &Data::TimeLimitedPremiumCardTimerTimestamp);
    keepLaterPair(&Data::LevelAtBeginning, &Data::TriesBefore);
    InCoins.insert(newest.InCoins.begin(), newest.InCoins.end());
    auto& ends = SeasonPassExpiredTimeLimitedCardDatas;
    // Being late and being in time are separate records for one card, and both may stay, as
    // IsExpired needs to see both.
    for (auto& one : newest.SeasonPassExpiredTimeLimitedCardDatas)
        if (std::ranges::none_of(ends, [&](auto& own) {
                return own.Is(one.Stage, one.IsPremium ? Side::Premium : Side::Free) && own.WasInTime == one.WasInTime;
            }))
            ends.push_back(one);
    // Has to follow the loop above, since a record just added may show that he was in time.
    for (auto& one : ends)  // who was in time on either has missed nothing
        one.IsAnimationPending &= IsExpired(one.Stage, one.IsPremium ? Side::Premium : Side::Free);
}

// The pointer leads into Seasons and is good only until that list grows or is sorted.
SeasonRecord* SeasonPassTypeCustomData::Find(const std::string& id) {
    const auto found = std::ranges::find(Seasons, id, &SeasonRecord::Id);
    return found == Seasons.end() ? nullptr : &*found;
}

void SeasonPassTypeCustomData::MergeFromOther(const SeasonPassTypeCustomData& newest,
                                              const SeasonPassTypeCustomData* last) {
    auto common = last ? *last : SeasonPassTypeCustomData{};
    int secondTickets = 0;
    for (auto& season : newest.Seasons) {
        auto* own = Find(season.Id);
        if (!own) {
            Seasons.push_back(season);
            continue;
        }
        SeasonPassInstanceCustomData started;  // as both knew it, or as it begins
        if (const auto* known = common.Find(season.Id)) started = known->Data;
        if (last) {  // what was waiting has come to it on both since
            // Both took from the same waiting points, so the smaller gain is put back: from 0 to
            // 30 here and 50 there, 30. This must precede the merge of the data, which raises
            // BroughtPoints to the larger.
            WaitingPoints +=
                std::max(std::min(own->Data.BroughtPoints, season.Data.BroughtPoints) - started.BroughtPoints, 0);
            WaitingTickets += !started.BroughtTicket && own->Data.BroughtTicket && season.Data.BroughtTicket;
        }
        const auto* before = last ? &started : nullptr;
        // Asked before the merge, which would give both tickets' orders to this side.
        secondTickets += HaveTwoTickets(own->Data, season.Data, before);
        own->Data.MergeFromOther(season.Data, before);
        if (own->IsOver()) continue;
        own->Name = season.Name;
        own->Rewards = season.Rewards;
    }
    // One that this phone has done with may have come back.
    std::ranges::stable_sort(Seasons, {}, [](auto& season) { return season.Data.FirstDay; });
    persistence::AddUp(*this, newest, last, &SeasonPassTypeCustomData::WaitingPoints,
                       &SeasonPassTypeCustomData::WaitingTickets);
    WaitingTickets += secondTickets;  // at once: he may never open the game on this phone again
}

}  // namespace features::season
