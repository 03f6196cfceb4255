/*
 * Fills the parts of a lesson step with what the season holds. The stages become stops for the
 * scroller, the waiting time is summed from those same stops so that the two agree, and the
 * season's name goes to the keyword replacer. TeachOfPrizes registers the providers that hand over
 * stages and name; until the first has run, there are no stops and the wait is 0.
 */
#include "game/features/season/pass/spare/PrizesLesson.h"

#include "game/foundation/Localization.h"
#include "game/tutorials/Tutorials.h"

namespace features::season {

using tutorials::ITutorialDataProviderElement;

std::vector<tutorials::TutorialScrollData> SeasonPassTutorialScrollerExtension::GetScrollDefinition() const {
    std::vector<tutorials::TutorialScrollData> moves;
    // A stage gives one stop however many special items it has, and its free side doesn't count.
    for (auto& stage : stages)
        if (std::ranges::any_of(stage.PremiumRewards.RewardItems,
                                [](auto& item) { return !item.SpecialItemId.empty(); }))
            moves.push_back({.indexToScroll = stage.Stage,
                             .scrollDuration = scrollDuration,
                             .delayAfterScroll = timeBetweenScrolls,
                             .animationCurve = {}});
    if (removeFirstSpecialItem && !moves.empty()) moves.erase(moves.begin());
    return moves;
}

float SeasonPassTutorialStepOnTimeoutExtension::GetWaitTime() const {
    float seconds = 0;
    for (auto& move : seasonPassTutorialScrollerExtension->GetScrollDefinition())
        seconds += move.scrollDuration + move.delayAfterScroll;
    return seconds;
}

void TeachOfPrizes(tutorials::Tutorials& tutorials, const SeasonPass& season) {
    // Both providers keep a reference to the season, so it must outlive their use. The cast throws
    // std::bad_cast if an element of another type asks under this ID.
    tutorials.AddDataProvider("SeasonPassTutorialScroller", [&season](ITutorialDataProviderElement& element) {
        dynamic_cast<SeasonPassTutorialScrollerExtension&>(element).stages = season.AllStages();
    });
    tutorials.AddDataProvider("SeasonPassTutorialKeywordReplacer", [&season](ITutorialDataProviderElement& element) {
        const auto meta = season.feature.Meta();
        dynamic_cast<SeasonPassTutorialKeywordReplacerExtension&>(element).seasonName =
            meta ? foundation::L::Get(meta->SeasonName) : "";
    });
}

}  // namespace features::season
