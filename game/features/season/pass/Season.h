#pragma once

// A season: four weeks in which won levels bring points, and points lead from gift to gift, on a free side and on one for
// who has bought the season's ticket. Read this first.
//
//     a won level ─► AddPoints ─► Claim ─► the player's inventory
//                        │
//                        └─ the season ends: what he has not taken is kept for him, and given by ClaimLeftOver
//
//     if (season.CanClaim(Side::Free, 3)) co_await season.giver.Show(season.Claim(Side::Free, 3), QuickRewardData{});
//
// SeasonData.h has the records, SeasonScreens.h what the player sees, and SeasonMoments.h when it comes up by itself.
// SeasonPassSystem.h joins it to map, levels and schedule, SeasonInShop.h and SeasonAtFair.h to these.

#include "game/economy/GameItems.h"
#include "game/feature/RewardGiver.h"
#include "game/features/season/pass/SeasonData.h"
#include "game/foundation/Configuration.h"
#include "game/liveops/LiveFeature.h"

namespace economy {
struct ItemChangeInfo;
}
namespace levelplay {
struct LevelResult;
}

namespace features::season {

using namespace economy;
using foundation::ConfigGetter;

using SeasonFeature =
    liveops::LiveFeature<SeasonPassMetadata, liveops::FeatureInstanceCustomData, SeasonPassTypeCustomData>;

class SeasonPass final : public ISupportedGameItems {
public:
    SeasonPass(SeasonFeature& feature, RewardGiver giver, InventoryService& inventory,
               ConfigGetter<SeasonPassConfig> config, ConfigGetter<SeasonPassClientConfig> client)
        : feature(feature), giver(std::move(giver)), config(config), inventory(inventory), client(client) {}

    Event<int> PointsAdded, StageReached;
    Event<Side, int> Claimed;  // the number of its stage
    static constexpr auto claimTag = "ClaimSeasonPassReward";
    Event<const std::vector<ItemAmount>&> Gave;  // all that was claimed at once
    Event<> TicketGiven;                         // for the season that is on
    Event<> TicketKept;                          // for the next one
    Event<> TicketBought;                        // in the game; he may have paid for it later

    // ---- The season that is on; without one, all questions answer no or nothing ----
    bool IsOn() const { return config->FeatureEnabled && Data() && !AllStages().empty(); }
    bool HasTimeLeft() const { return IsOn() && feature.SecondsLeft() > 0; }  // else it ends when he comes to the map
    SeasonPassInstanceCustomData* Data() const;
    const Stages& AllStages() const;  // with coins in place of an animal that he has already
    std::string Promoted() const;     // the great prize; none if he has it already
    int Points() const;
    int PointsAt(int stage) const;                                       // needed for it, from the beginning
    int CountReached() const;                                            // stages; the number of the latest
    int LatestIndex() const { return std::max(CountReached() - 1, 0); }  // as the schedule counts them, from 0
    bool HasTicket() const;
    bool IsTicketForSale() const { return HasTimeLeft() && !HasTicket(); }
    bool IsTaken(Side side, int stage) const;
    bool CanClaim(Side side, int stage) const;
    const SeasonPassRewardsGroupConfig& Group(Side side, int stage) const;
    std::vector<ItemAmount> GiftOf(Side side, int stage) const;  // as it is now; nothing if its time is over
    bool IsAboutToEnd() const;
    bool IsOfferedWithStages() const;  // the ticket
    int PointsOfExtraStages() const;
    std::vector<ItemAmount> Waiting(Side side, bool asIfBought = false) const;  // reached, and not taken
    std::vector<ItemAmount> Highlights(Side side, size_t most) const;  // the great prize, and what there is most often
    RewardGiver::Granted Claim(Side side, int stage);                  // none if it can't be
    RewardGiver::Granted ClaimAll();                                   // that waits

    // ---- Points ----
    int PointsForLevel(int attempt, std::string_view difficulty) const;  // 0 once all stages are reached
    int AttemptInSeason(int attempt, int level) const;   // of those that the player has had at this level
    int Count(const levelplay::LevelResult& level);      // gives what it has brought
    void AddPoints(int points, bool isForNext = false);  // between two seasons they wait for the next one
    std::function<int()> Multiplier = [] { return 1; };
    // Another feature may give points of its own for the level that is played, in place of those of the table.
    struct OwnPoints {
        std::function<std::optional<int>()> Points;  // none: not now
        bool AllowsMultiplier = true;
    };
    std::vector<OwnPoints> PointsInstead;  // the first that wants to
    bool AllowsMultiplier() const;

    // ---- Gifts that don't wait for ever. Their time begins when the player sees that their stage is the next one ----
    void StartCountdowns();
    void SettleCountdowns();           // what is over is written down
    int SecondsLeft(Side side) const;  // of the next stage's; 0 while there is none
    struct Countdown {
        Side side = Side::Free;
        int stage = 0, seconds = 0;  // that it lasts, or lasted
        enum { Started, Reached, Expired } now = Started;
    };
    Event<const Countdown&> CountdownChanged;

    // ---- The ticket, and points, as they come from the shop, or as gifts ----
    bool IsItemSupported(const GameItem& item) const override;
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override;
    void Take(const ItemChangeInfo& change);

    // ---- Between seasons, and phones ----
    void Begin();
    void NoteWhatHeHas();
    void End(const SeasonFeature::Ended& over);
    std::vector<ItemAmount> LeftOver() const;  // of seasons that are over
    std::string NameOfLatestOver() const;
    RewardGiver::Granted ClaimLeftOver();
    void TakeBackWhatWasPaidTwice();

    DateTime Now() const;  // as the service has it

    SeasonFeature& feature;
    const RewardGiver giver;
    const ConfigGetter<SeasonPassConfig> config;

private:
    RewardGiver::Granted Give(const std::vector<ItemAmount>& gifts) const;
    // The service may make a season shorter while the player looks at its last stages.
    bool HasStage(int stage) const { return stage >= 1 && stage <= std::ssize(AllStages()); }
    RewardTrack Track(Side side) const { return Data()->Track(side, AllStages()); }
    void EndCountdown(Side side, int stage, bool isInTime);
    bool IsProduct(const std::string& id) const;
    void GiveTicket(bool isForNext = false, const std::string& order = {});
    void BringWhatWaits();                                                               // into the season that is on
    void Open(SeasonPassInstanceCustomData& data, const std::string& order = {}) const;  // the golden side
    void TakeBack(SeasonPassInstanceCustomData& data, const Stages& stages, Side side, std::vector<int>& numbers);

    InventoryService& inventory;
    const ConfigGetter<SeasonPassClientConfig> client;
    struct Own {
        std::shared_ptr<const SeasonPassMetadata> meta;
        std::map<std::string, int> inCoins;
        Stages stages;
    };
    mutable Own own;  // what AllStages has made of them
};

}  // namespace features::season
