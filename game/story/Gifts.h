#pragma once

// Gifts along a day of the story. Each waits at a certain part of the day's tasks; StoryConfig says where, and what is in it.
//
//     for (auto* gift : gifts.GetVisibleChapterRewards(story)) …       // still ahead: on the day's bar
//     co_await gifts.Give(&story);                                     // all that he has reached

#include "game/economy/Items.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Schema.h"
#include "game/story/Storylines.h"

namespace economy {
class InventoryService;
}
namespace features {
class RewardGiver;
}
namespace story {

struct IStoryRewardDefinition {
    DESCRIPTION("Normalized chapter progression needed to claim reward (0-1)")
    KEY("Chapter Progression") float NormalizedProgression = 1;  // of the day's tasks without the last one
    DESCRIPTION("Index used to define type for images and animations")
    KEY("Reward type") int RewardType = 0;  // the wrapping: economy::GiftRewardTier
    KEY("Items") HEADERTEMPLATE("{{ self.Type }} x {{ self.Amount }}") std::vector<economy::ItemAmount> Items;
};
struct SingleChapterStoryReward : IStoryRewardDefinition {
    KEY("Chapter") int Chapter = 0;
};
struct ChapterRuleMatchStoryReward : IStoryRewardDefinition {
    enum class ChapterRule { Odd, Even };
    KEY("Rule") ChapterRuleMatchStoryReward::ChapterRule Rule = ChapterRule::Odd;
};
struct CONFIG("StoryConfig") StoryConfig {
    DESCRIPTION("Main story progression rewards")
    HEADERTEMPLATE("{{ self.Chapter }} - {{ self.Chapter Progression }}")
    KEY("Rewards") REQUIRED std::vector<SingleChapterStoryReward> MainStoryRewards;
    DESCRIPTION("Main story progression rewards - default values for odd/even chapter numbers")
    HEADERTEMPLATE("{{ self.Rule }} - {{ self.Chapter Progression }}")
    KEY("DefaultRewards") std::vector<ChapterRuleMatchStoryReward>
        DefaultMainStoryRewards;  // of days without their own
};

class StoryRewards {
public:
    StoryRewards(ConfigurationService& configuration, features::RewardGiver& giver,
                 economy::InventoryService& inventory, UserSettings& settings);

    using Gifts = std::vector<const IStoryRewardDefinition*>;  // until the configuration changes
    using ForChapter = std::function<Gifts(int chapter)>;
    void RegisterStorylineRewardsGetter(const std::string& storylineId, ForChapter getter);  // else the main one's
    Gifts GetRewardsForChapter(const StorylineChapter& day) const;
    Gifts GetClaimableRewards(const StorylineProgression& story) const;
    Gifts GetVisibleChapterRewards(const StorylineProgression& story) const;
    Routine<> Give(StorylineProgression* story) const;
    int Checksum() const;  // another one after each change of the settings

private:
    void TakeBackWhatWasPaidTwice();

    const ConfigGetter<StoryConfig> config;
    features::RewardGiver& giver;
    economy::InventoryService& inventory;
    UserSettings& settings;
    const On synced;
    std::map<std::string, ForChapter> getters;  // of storylines with gifts of their own
};

}  // namespace story
