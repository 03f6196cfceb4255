#pragma once

// The lucky wheel: one turn a day is free, more cost coins or a film. Each fills a tower by one step, and a full tower opens a
// chest; it is empty again each morning. This has the rules and no screen:
//
//     if (wheel.SecondsOfRest() == 0 && wheel.Cost().IsFree()) {
//         const Spin spin = wheel.Turn(wheel.Draw());       // the prize is the player's from now on, and all is noted
//         co_await view->wheel->TurnTo(spin.prize);         // what follows is a show
//
// What the prizes are, and what a turn costs, stands in "meta" of the schedule. The day is that of game/feature/Day.h.

#include "engine/base/DateTime.h"
#include "game/feature/Day.h"
#include "game/feature/RewardGiver.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Schema.h"
#include "game/liveops/LiveFeature.h"

namespace economy {
class InventoryService;
}

namespace features::wheel {

using namespace liveops;

struct CONFIG("WheelOfFortuneConfig") WheelOfFortuneConfig {
    DESCRIPTION("Is feature enabled?")
    KEY("enabled") TITLE("Enabled") bool FeatureEnabled = false;
    DESCRIPTION("Minimum level required to be able to activate this feature")
    KEY("levelRequired") TITLE("level Required") int LevelRequired = 0;
    DESCRIPTION("Invites once a day, and again after a filled tower. Else once, on the day on which it is new")
    KEY("invitesDaily") TITLE("Invites daily") bool InvitesDaily = false;
};

// ---- What the schedule says ----

ENUMVALUES("WheelOfFortuneStepCostPaymentType") std::vector<std::string> PaymentTypes();
struct WheelOfFortuneStepPaymentOption {
    KEY("type") TITLE("Type") SCHEMAENUM("WheelOfFortuneStepCostPaymentType") std::string Id = "Coins";
    KEY("amount") TITLE("Amount") int Amount = 0;
};
struct WheelOfFortuneStepCost {
    KEY("paymentOptions") TITLE("Payment Options") std::vector<WheelOfFortuneStepPaymentOption> Options;
    bool HasOption(std::string_view type) const;
    int GetAmount(std::string_view type) const;  // of the first such option; 0 if there is none
    int Coins() const { return GetAmount("Coins"); }
    bool IsFree() const { return Coins() < 1; }
};
struct WheelOfFortuneStep {
    DESCRIPTION("The user will spend one of the following to spin")
    KEY("cost") TITLE("Cost") WheelOfFortuneStepCost Cost;
};
struct WheelOfFortuneStepsClientCustomSettings {
    DESCRIPTION("Cooldown in seconds between spins (for ads only)")
    KEY("cooldown") TITLE("Ads Cooldown") int AdsCooldown = 0;
};
struct WheelOfFortuneStepsConfig {
    TITLE("Steps")
    DESCRIPTION("Progression steps")
    KEY("steps") std::vector<WheelOfFortuneStep> Steps;  // of the tower, each with the price of the turn that fills it;
                                                         // none: there is no tower, and turns are free
    DESCRIPTION("First spin of the day cost will be overriden and be free.")
    KEY("firstSpinFree") TITLE("First Spin Free") bool FirstSpinFree = false;
    DESCRIPTION("How many spins the user will have each day.")
    KEY("dailySpins") TITLE("Daily Spins") int DailySpins = 0;
    DESCRIPTION("Cooldown in seconds that is active just after resetting the feature.")
    KEY("cooldownAfterReset") TITLE("Cooldown after reset") int CooldownAfterReset = 0;
    KEY("customSettings") TITLE("Custom Settings") WheelOfFortuneStepsClientCustomSettings CustomSettings;
};
struct WheelOfFortuneReward {
    KEY("reward") TITLE("Reward") std::vector<ItemAmount> Reward;
    DESCRIPTION("Show chest for this group of rewards")
    KEY("isChest") TITLE("Is chest?") bool IsChest = false;
};
struct SCHEDULED("wheel-of-fortune") TITLE("🎰 LuckySpin")
    DESCRIPTION("Remove ads settings in shared module, and add option for client to extend metadata")
        WheelOfFortuneMetadata : FeatureMetaData {
    KEY("stepsConfig") TITLE("Steps Configuration") WheelOfFortuneStepsConfig StepsConfig;
    DESCRIPTION("Possible rewards to get in each spin")
    KEY("rewards") TITLE("Spin Rewards") std::vector<WheelOfFortuneReward> Rewards;  // from the top to the left
    DESCRIPTION("Reward given when reaching max progression")
    KEY("goalRewards") TITLE("Goal Rewards") WheelOfFortuneReward GoalReward;
};

// ---- What the player has done ----

struct WheelOfFortuneInstanceCustomData : FeatureInstanceCustomData {
    KEY("p") int Progress = 0;                       // steps of the tower, on the day of the last turn
    KEY("t") DateTime LastSpinTimeStamp;             // as Day tells the time
    KEY("u") DateTime LastSpinUtc;                   // from which the wheel rests
    KEY("sm") std::map<std::string, int> SpinsMade;  // by day; only the latest is kept
    KEY("pc") bool DidLastSpinTriggerProgressCooldown = false;
    KEY("r") int Resets = 0;  // new days, each with an empty tower, since the first turn
    KEY("hsv") bool HasShownIntroView = false;

    void MergeFromOther(const WheelOfFortuneInstanceCustomData& newest, const WheelOfFortuneInstanceCustomData* last);
};

using WheelEvent = LiveFeature<WheelOfFortuneMetadata, WheelOfFortuneInstanceCustomData>;

// ---- The rules ----

struct Spin {
    int prize = 0;               // its place on the wheel
    int progress = 0;            // of the tower, with this step
    RewardGiver::Granted won;    // waits to be shown
    RewardGiver::Granted chest;  // none unless the tower is full now
    int coins = 0;               // that it has cost
};

class Wheel {
public:
    Wheel(const WheelEvent& event, const Day& day, const RewardGiver& rewards, const InventoryService& inventory)
        : event(event), day(day), rewards(rewards), inventory(inventory) {}

    bool IsOn() const { return event.IsOn() && Meta()->StepsConfig.DailySpins > 0 && !Meta()->Rewards.empty(); }
    // With the prizes that this game can give; of a wheel without any while none is on.
    std::shared_ptr<const WheelOfFortuneMetadata> Meta() const;
    int Steps() const { return static_cast<int>(Meta()->StepsConfig.Steps.size()); }
    int Progress() const;
    int SpinsLeft() const;      // today
    int SecondsOfRest() const;  // 0: the wheel can be turned
    WheelOfFortuneStepCost Cost() const;

    int Draw() const;      // a prize, each as likely as the others
    Spin Turn(int prize);  // once it is paid for, in the same frame

private:
    DateTime Now() const;
    int SpinsMadeToday() const;
    bool IsWorthATurn(const WheelOfFortuneReward& prize) const;

    const WheelEvent& event;
    const Day& day;
    const RewardGiver& rewards;
    const InventoryService& inventory;
    mutable std::shared_ptr<const WheelOfFortuneMetadata> sent, usable;
};

}  // namespace features::wheel
