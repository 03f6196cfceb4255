#include "game/story/Gifts.h"

#include "engine/base/Collections.h"
#include "engine/base/StableHash.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/JsonSerializer.h"
#include "game/persistence/UserSettings.h"
#include "game/story/StartChapter.h"

namespace story {

constexpr auto tag = "storyRewardGifts";

StoryRewards::StoryRewards(ConfigurationService& configuration, features::RewardGiver& giver,
                           economy::InventoryService& inventory, UserSettings& settings)
    : config(configuration.GetConfiguration<StoryConfig>()),
      giver(giver),
      inventory(inventory),
      settings(settings),
      synced(features::WhenMerged(settings, [this] { TakeBackWhatWasPaidTwice(); })) {}

void StoryRewards::RegisterStorylineRewardsGetter(const std::string& storylineId, ForChapter getter) {
    if (!getters.emplace(storylineId, std::move(getter)).second)
        throw std::invalid_argument(fmt::format("Storyline {} has its gifts already", storylineId));
}

StoryRewards::Gifts StoryRewards::GetRewardsForChapter(const StorylineChapter& day) const {
    const int chapter = day.Chapter;
    if (auto own = getters.find(day.StorylineId); own != getters.end()) return own->second(chapter);
    Gifts gifts;
    for (auto& gift : config->MainStoryRewards)
        if (gift.Chapter == chapter) gifts.push_back(&gift);
    if (!gifts.empty()) return gifts;
    using enum ChapterRuleMatchStoryReward::ChapterRule;
    for (auto& gift : config->DefaultMainStoryRewards)
        if (gift.Rule == (chapter % 2 ? Odd : Even)) gifts.push_back(&gift);
    return gifts;
}

// The mark of what he has taken counts on from day to day: 3.5 is the middle of the third.
StoryRewards::Gifts StoryRewards::GetClaimableRewards(const StorylineProgression& story) const {
    const auto chapter = static_cast<float>(story.CurrentChapter());
    const float reached = story.GetChapterProgressionNormalized() + chapter;
    Gifts gifts = GetRewardsForChapter(story.Chapter());
    std::erase_if(gifts, [&](auto* gift) {
        const float place = gift->NormalizedProgression + chapter;
        return place > reached || place <= story.GetLastClaimedReward();
    });
    return gifts;
}

// Those that he has just reached are still there, until it has been shown how.
StoryRewards::Gifts StoryRewards::GetVisibleChapterRewards(const StorylineProgression& story) const {
    const float shown = story.GetClaimableTask() ? story.GetPreviousChapterProgressionNormalized()
                                                 : story.GetChapterProgressionNormalized();
    const Gifts claimable = GetClaimableRewards(story);
    Gifts gifts = GetRewardsForChapter(story.Chapter());
    std::erase_if(gifts,
                  [&](auto* gift) { return gift->NormalizedProgression <= shown && !Contains(claimable, gift); });
    return gifts;
}

Routine<> StoryRewards::Give(StorylineProgression* story) const {
    const Gifts gifts = GetClaimableRewards(*story);
    if (gifts.empty()) co_return;
    std::vector<economy::ItemAmount> items;
    for (auto* gift : gifts) items.insert(items.end(), gift->Items.begin(), gift->Items.end());
    economy::DefaultGiftRewardData parcel;
    parcel.RewardTier = static_cast<economy::GiftRewardTier>(gifts.front()->RewardType);
    for (auto* gift : gifts | std::views::drop(1))
        parcel.MoreGifts.push_back(static_cast<economy::GiftRewardTier>(gift->RewardType));
    auto granted = giver.Grant(items, tag);
    story->SetLastClaimedReward(story->GetChapterProgressionNormalized() + static_cast<float>(story->CurrentChapter()));
    if (story->StorylineId == StorylineDatabase::Main)
        settings.GetSettings<MainStorylinePersistableState>()->GiftsChecksum = Checksum();
    settings.SaveLocalSettings();
    co_await giver.Show(std::move(granted), std::move(parcel));
}

int StoryRewards::Checksum() const {
    const std::string gifts = JsonSerializer::ToJson(*config).Write();
    return engine::StableHash(std::string_view(gifts));
}

// Only if both phones and this one of today know the same gifts: he must not lose what he never had.
void StoryRewards::TakeBackWhatWasPaidTwice() {
    auto& story = *settings.GetSettings<MainStorylinePersistableState>();
    const float from = std::exchange(story.PaidTwiceFrom, 0.f), upTo = std::exchange(story.PaidTwiceUpTo, 0.f);
    if (upTo == 0 || story.GiftsChecksum != Checksum()) return;
    const int first = settings.GetSettings<StartChapterPersistableState>()->Chapter;  // 0 is no day
    for (int chapter = std::max(static_cast<int>(from), first); static_cast<float>(chapter) < upTo; ++chapter)
        for (auto* gift : GetRewardsForChapter({StorylineDatabase::Main, chapter}))
            if (const float place = gift->NormalizedProgression + static_cast<float>(chapter);
                place > from && place <= upTo)
                features::TakeBack(inventory, gift->Items, tag);
    settings.SaveLocalSettings();
}

}  // namespace story
