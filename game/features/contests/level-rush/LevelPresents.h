#pragma once

// Won levels that lead from present to present. The level rush and the hard levels give theirs alike: each belongs to the
// player in the frame in which its level is won, and opens when he has seen his star.
//
//     LevelPresents presents{needs.rewards, needs.gifts, "LevelRushReward", "Pot Tower"};
//     presents.Take(rewards, TrackOf(rewards, data.Progress, data.LatestRewardClaimed));      // the level is won
//     co_await presents.Open();                                                               // and its star was seen
//
// Only one of the two events is on at a time: `IsRunning` asks for the other one.

#include "game/feature/GiftsAtMap.h"
#include "game/feature/RewardTrack.h"
#include "game/liveops/FeatureManager.h"

namespace features::level_rush {

using namespace economy;

struct LevelReward {
    KEY("LevelIndex") int LevelIndex = 0;  // levels won since the event began
    KEY("Items") std::vector<ItemAmount> Items;
};
using LevelRewards = std::vector<LevelReward>;  // in the order of their levels

// `latest` is the index of the last one that he has.
inline RewardTrack TrackOf(const LevelRewards& rewards, int levelsWon, int& latest) {
    return {StepsOf(rewards, &LevelReward::LevelIndex), levelsWon, TakenUpTo(latest)};
}

class LevelPresents {
public:
    LevelPresents(const RewardGiver& rewards, GiftsAtMap& gifts, std::string tag, std::string title)
        : rewards(rewards), gifts(gifts), tag(std::move(tag)), title(std::move(title)) {}

    void Take(const LevelRewards& all, RewardTrack track);      // what is reached, to be opened soon
    void GiveRest(const LevelRewards& all, RewardTrack track);  // the event is over
    using LastChest = std::function<Handle<IVisualGift>()>;
    Routine<> Open(LastChest lastChest = {});  // one after the other
    void Forget() { taken.clear(); }           // their show did not come
    void TakeBack(InventoryService& inventory, const LevelRewards& all, std::vector<int>& twice) const;

private:
    struct Present {
        int index;
        bool isLast;
        RewardGiver::Granted items;
    };
    const RewardGiver& rewards;
    GiftsAtMap& gifts;
    const std::string tag, title;
    std::vector<Present> taken;
};

bool IsRunning(liveops::FeatureManager& features, const std::string& type);

}  // namespace features::level_rush
