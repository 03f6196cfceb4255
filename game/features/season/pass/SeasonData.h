#pragma once

// What a season is, as the service says it, and what the player has in it.

#include "engine/base/DateTime.h"
#include "game/economy/Items.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/Schema.h"
#include "game/liveops/Features.h"

namespace features::season {

using economy::ItemAmount;
using engine::DateTime;

enum class SeasonPassRewardsCategoryEnum { Free = 0, Premium = 1 };
using Side = SeasonPassRewardsCategoryEnum;
inline constexpr std::array bothSides{Side::Free, Side::Premium};

// ---- Configuration ----

struct CONFIG("SeasonPassConfig") SeasonPassConfig {
    struct PointsPerLevelAttemptData {
        KEY("Id") std::string Id;
        KEY("LevelAttempt") int LevelAttempt = 0;  // 1: won at the first try
        KEY("Points") int Points = 0;
    };
    KEY("Enabled") DESCRIPTION("Is feature enabled?") bool FeatureEnabled = false;
    DESCRIPTION("Minimum level to unlock the feature. Leave empty for no requirement.")
    KEY("LevelRequiredToUnlock") int LevelRequired = 0;
    DESCRIPTION("Minimum day to unlock the feature. Leave empty for no requirement.")
    KEY("DayRequiredToUnlock") int DayRequired = 0;  // of the story
    KEY("TutorialEnabled") DESCRIPTION("Is tutorial enabled?") bool TutorialEnabled = false;
    KEY("FeatureNotificationSettings") std::optional<liveops::FeatureNotificationSettings> FeatureNotificationSettings;
    DESCRIPTION("Number of lives after the season pass purchase. Do not leave empty.")
    KEY("NumberOfLivesAfterSeasonPassPurchase") int NumberOfLivesAfterSeasonPassPurchase = 0;
    DESCRIPTION("Number of retries allowed if a streaming asset doesn't load.")
    KEY("NumberOfAllowedRetriesToLoadStreamingAsset") int NumberOfAllowedRetriesToLoadStreamingAsset = 0;
    KEY("PointsPerLevelAttempt") std::vector<PointsPerLevelAttemptData> PointsPerLevelAttempt;
    DESCRIPTION("The ID of the Avatar Frame that is unlocked with the SeasonPass purchase")
    KEY("SeasonPassAvatarFrameId") std::string SeasonPassAvatarFrameId;

    int PointsFor(int attempt) const;  // what the table lacks brings what its latest try does
};
struct CONFIG("SeasonPassClientConfig") SeasonPassClientConfig {
    KEY("NormalDifficultyPointsMultiplier") int NormalDifficultyPointsMultiplier = 0;
    KEY("HardDifficultyPointsMultiplier") int HardDifficultyPointsMultiplier = 0;
    KEY("SuperHardDifficultyPointsMultiplier") int SuperHardDifficultyPointsMultiplier = 0;

    int MultiplierFor(std::string_view levelDifficulty) const;  // 0 for what is left out: it brings no points
};

// ---- What the service says of a season ----

enum class SeasonPassStageBadge { BRONZE = 0, SILVER, GOLD, PLATINUM };
enum class SeasonPassSpotlightDisplayMode { DontShow = 0, ExtraSmall, Small, Medium, Large, ExtraLarge };

struct SeasonPassItemRewardData {
    KEY("itemId") TITLE("Inventory Item") SCHEMAENUM("InventoryItems") std::string ItemId;
    TITLE("Special Item")
    KEY("specialItemId") std::string SpecialItemId;  // a thing of its own, such as a pet; then ItemId does not count
    KEY("amount") TITLE("Amount") int Amount = -1;
    KEY("spotlightDisplayMode") TITLE("Spotlight Display Mode")
        SeasonPassSpotlightDisplayMode SpotlightDisplayMode = SeasonPassSpotlightDisplayMode::DontShow;

    bool IsPreview() const;  // no gift, but a picture of what the ticket opens
    const std::string& Item() const { return SpecialItemId.empty() ? ItemId : SpecialItemId; }
};

struct REQUIREALL SeasonPassRewardsGroupConfig {
    KEY("rewardItems") TITLE("Reward Items") std::vector<SeasonPassItemRewardData> RewardItems;
    KEY("chestTier") TITLE("Chest Tier") int ChestTier = 0;  // several things come in a chest
    TITLE("Time Limited Reward Seconds (put 0 or blank for no Time Card)")
    KEY("timeLimitedRewardSeconds") int TimeLimitedRewardSeconds = 0;
    KEY("isTimeLimitedDoubleUp") TITLE("Is Time Limited Double Up?") bool IsTimeLimitedDoubleUp = false;

    bool IsPreview() const { return !RewardItems.empty() && RewardItems.front().IsPreview(); }
    bool IsTimeLimited() const { return TimeLimitedRewardSeconds > 0 && !RewardItems.empty(); }
    bool IsDoubleUp() const { return IsTimeLimited() && IsTimeLimitedDoubleUp; }   // twice as much for who is in time
    bool IsLastCall() const { return IsTimeLimited() && !IsTimeLimitedDoubleUp; }  // nothing for who is not
    std::vector<ItemAmount> Items(int times = 1) const;                            // as the inventory has them
};

struct REQUIREALL SeasonPassRewardsConfig {
    KEY("stage") TITLE("Stage") int Stage = -1;  // the first is 1
    KEY("stageBadge") TITLE("Stage Badge") SeasonPassStageBadge StageBadge = SeasonPassStageBadge::BRONZE;
    KEY("points") TITLE("Points") int Points = -1;  // from the stage before to this one
    KEY("premiumRewards") TITLE("Premium Rewards") SeasonPassRewardsGroupConfig PremiumRewards;
    KEY("freeRewards") TITLE("Free Rewards") SeasonPassRewardsGroupConfig FreeRewards;

    const SeasonPassRewardsGroupConfig& Of(Side side) const {
        return side == Side::Free ? FreeRewards : PremiumRewards;
    }
};
using Stages = std::vector<SeasonPassRewardsConfig>;

struct REQUIREALL SeasonPassIAPConfig {
    KEY("iapIdentifier") TITLE("IAP Identifier") std::string IAPIdentifier;
};
struct REQUIREALL SeasonPassExtraStagesPurchaseConfig {  // the ticket with some stages at once
    KEY("extraStagesIAPIdentifier") TITLE("Extra Stages IAP Identifier") std::string ExtraStagesIAPIdentifier;
    DESCRIPTION("The SeasonPass stage that the special offer will be displayed from (inclusive)")
    KEY("offerFromStage") TITLE("Offer from Stage") int OfferFromStage = 0;
    DESCRIPTION("The SeasonPass stage that the special offer will be displayed until (inclusive)")
    KEY("offerUntilStage") TITLE("Offer Until Stage") int OfferUntilStage = 0;
    DESCRIPTION("The amount of extra stages that the player will be awarded upon purchase")
    KEY("extraStagesAmount") TITLE("Extra Stages Amount") int ExtraStagesAmount = 0;
};
struct REQUIREALL SeasonPassAboutToEndReminderConfig {
    TITLE("Minimum Season Pass Stage To Show Reminder View In This Context")
    KEY("minimumStage") int MinimumStage = 0;
    TITLE("Maximum Number Of Times For Reminder View To Be Shown")
    KEY("maximumTimes") int MaximumTimes = 0;
    TITLE("Days Before End, That The Reminder View Starts Showing In This Context")
    KEY("daysBeforeEndToStartShowingView") int DaysBeforeEndToStartShowingView = 0;
    KEY("minimumHoursGap") TITLE("Minimum Hours Gap Between Reminder Views") int MinimumHoursGapBetweenViews = 0;
};
struct SeasonPassTargetedStagesReminderConfig {
    TITLE("Target Stages To Show Reminder View")
    KEY("targetStagesToShowReminder") std::vector<int> TargetStagesToShowReminder;
};
struct SeasonPassRewardPromotionConfig {
    DESCRIPTION(
        "The identifier of the reward that will be shown when promoting rewards of the season pass (e.g. Info Views)")
    KEY("promotedRewardIdentifier") TITLE("Promoted Reward Identifier") std::string PromotedRewardIdentifier;
};
struct SeasonPassMainViewContextConfig {  // why the season opens by itself, once a run
    TITLE("Show Main View on App Launch if there are UNCLAIMED REWARDS")
    DESCRIPTION(
        "If this is set to TRUE, the main view is shown if there are any unclaimed rewards in either free or premium "
        "rewards rows for SEASON PASS HOLDERS, OR if there are unclaimed rewards in free rewards row for NON SEASON "
        "PASS HOLDERS")
    KEY("showMainViewOnAppLaunchUnclaimedRewards") bool ShowMainViewOnAppLaunchUnclaimedRewards = false;
    TITLE("Show Main View on App Launch for NON SEASON PASS HOLDERS")
    DESCRIPTION("If this is set to TRUE, the main view is shown if the player hasn't bought the SEASON PASS")
    KEY("showMainViewOnAppLaunchNonPurchaser") bool ShowMainViewOnAppLaunchNonPurchaser = false;
};

ENUMVALUES("SeasonPassSkin") std::vector<std::string> SeasonPassSkins();

struct SCHEDULED("season-pass") TITLE("🎟️ Season Pass")
    DESCRIPTION("Bumped metadata version to include skins in the dashboard dropdown") SeasonPassMetadata
    : liveops::FeatureMetaData {
    DESCRIPTION("This should be unique for every season.")
    KEY("seasonId") TITLE("Season ID") std::string SeasonId;
    DESCRIPTION("This name is shown in all the UI. Can be reused between seasons.")
    KEY("seasonName") TITLE("Season Name") std::string SeasonName;
    KEY("iap") TITLE("IAP") SeasonPassIAPConfig Ticket;
    KEY("extraStagesPurchase") TITLE("Extra Stages Purchase") SeasonPassExtraStagesPurchaseConfig ExtraStages;
    KEY("aboutToEndReminder") TITLE("About To End Reminder") SeasonPassAboutToEndReminderConfig AboutToEnd;
    TITLE("Targeted Stages Reminder")
    KEY("targetedStagesReminder") SeasonPassTargetedStagesReminderConfig TargetedStages;
    KEY("rewardPromotion") TITLE("Reward Promotion") SeasonPassRewardPromotionConfig Promotion;
    KEY("mainViewContext") TITLE("Context to show Main View") SeasonPassMainViewContextConfig MainViewContext;
    KEY("rewards") REQUIRED TITLE("REWARDS") Stages Rewards;
    KEY("skin") TITLE("Skin") SCHEMAENUM("SeasonPassSkin") std::string Skin;
};

// "meta" of an older game as the next version has it; none for what it doesn't know.
std::optional<engine::Json> UpgradedSeason(engine::Json meta, int from);

// ---- What the player has ----

// How a gift with a clock has ended. Two phones may each know an end of their own: who was in time on one of them has it.
struct SeasonPassExpiredTimeLimitedCardData {
    KEY("s") int Stage = 0;
    KEY("ip") bool IsPremium = false;
    KEY("iap") bool IsAnimationPending = false;  // he has not seen yet that its time is over
    KEY("it") bool WasInTime = false;
    bool Is(int stage, Side side) const { return Stage == stage && IsPremium == (side == Side::Premium); }
};

struct SeasonPassInstanceCustomData {
    KEY("ap") int AccumulatedPoints = 0;
    KEY("frsc") std::vector<int> FreeRewardsStagesCollected;
    KEY("prsc") std::vector<int> PremiumRewardsStagesCollected;
    KEY("spp") bool SeasonPassPurchased = false;
    KEY("sppt") DateTime PurchasedTime;  // as all others: none while it has not been
    KEY("atest") DateTime AboutToEndViewShownTimestamp;
    KEY("msr") int MaxStageReached = 0;  // its index, for whoever looks into saved games
    KEY("ist") bool HasSeenIntroView = false;
    KEY("notatevs") int NumberOfTimesAboutToEndReminderShown = 0;
    KEY("hsrsf") int HighestStageReminderShownFor = -1;
    KEY("mvsfcfi") bool MainViewShownForCurrentFeatureInstance = false;
    KEY("tlpctt") DateTime TimeLimitedPremiumCardTimerTimestamp;  // when its countdown began
    KEY("tlfctt") DateTime TimeLimitedFreeCardTimerTimestamp;
    KEY("tlpcs") int TimeLimitedPremiumCardStage = 0;  // whose countdown that is; the other phone may be further on
    KEY("tlfcs") int TimeLimitedFreeCardStage = 0;
    KEY("etlcd") std::vector<SeasonPassExpiredTimeLimitedCardData> SeasonPassExpiredTimeLimitedCardDatas;
    // It begins with a first try, however often he has failed in this level before. So does the first new level after those
    // that come again.
    KEY("lb") int LevelAtBeginning = 0;
    KEY("tb") int TriesBefore = 0;
    KEY("fd") int FirstDay = 0;    // of it, as Day counts them
    KEY("sd") int ShownOnDay = 0;  // last
    // What he had bought before it began. Both phones have brought the same.
    KEY("bp") int BroughtPoints = 0;
    KEY("bt") bool BroughtTicket = false;
    // Animals that lived in his garden before they could be his here, and how many coins he gets in place of each.
    KEY("ic") std::map<std::string, int> InCoins;
    // Given on two phones: to be taken back once, as soon as both are known.
    KEY("fpt") std::vector<int> FreePaidTwice;
    KEY("ppt") std::vector<int> PremiumPaidTwice;
    // By order, what he has paid for in it: so that two phones that have never met know what is the same.
    KEY("to") std::vector<std::string> TicketOrders;
    KEY("po") std::map<std::string, int> PaidPoints;

    int Points() const { return AccumulatedPoints + BroughtPoints; }
    std::vector<int>& Collected(Side side) {
        return side == Side::Free ? FreeRewardsStagesCollected : PremiumRewardsStagesCollected;
    }
    DateTime CountdownBegan(Side side, int stage) const;  // none for a stage that has none
    void SetCountdown(Side side, int stage, DateTime began);
    bool IsExpired(int stage, Side side) const;
    bool IsExpiredSomewhere(int stage, Side side) const;  // though he may have been in time on his other phone
    RewardTrack Track(Side side, const Stages& stages);
    Stages ForHim(Stages stages) const;  // as the service has them for all

    void MergeFromOther(const SeasonPassInstanceCustomData& newest, const SeasonPassInstanceCustomData* last);
};

// Each season outlasts itself for a while: what he has not taken there is still his, a ticket may be paid late, and his other
// phone may still play in it.
struct SeasonRecord {
    KEY("id") std::string Id;  // of its instance
    KEY("d") SeasonPassInstanceCustomData Data;
    KEY("n") std::string Name;  // once it is over
    KEY("r") Stages Rewards;
    bool IsOver() const { return !Rewards.empty(); }
};

struct SeasonPassTypeCustomData : liveops::FeatureTypeCustomData {
    KEY("s") std::vector<SeasonRecord> Seasons;  // the latest last
    KEY("wp") int WaitingPoints = 0;             // for the next one
    KEY("wt") int WaitingTickets = 0;

    SeasonRecord* Find(const std::string& id);
    void MergeFromOther(const SeasonPassTypeCustomData& newest, const SeasonPassTypeCustomData* last);
};

}  // namespace features::season
