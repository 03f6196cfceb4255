#pragma once

// A bubble with gifts that also says something about them, stands to the left or right of what it explains, and may go by
// itself.
//
//     tooltip.Initialize({{"Coin", "250"}}, L::Get("For each of you!"));
//     tooltip.SetTooltipAlignment(TooltipAlignment::left);
//     tooltip.ShowForDuration(3);

#include "game/views/Tooltips.h"

namespace views {

enum class TooltipAlignment { center = 0, left = 1, right = 2 };

class COMPONENT() AlignedTooltip : public RewardTooltip {
public:
    AlignedTooltip() { controlXposition = true; }              // unless its template says otherwise
    FIELD() Handle<Object> boxSpriteMultipleRewardsWithLabel;  // takes the place of the box while there are words
    FIELD() Handle<UILabel> tooltipLabelWithMultipleRewards;
    FIELD() Handle<Object> leftAlignmentPivot, centerAlignmentPivot, rightAlignmentPivot;
    FIELD() Handle<Object> bubbleParentToAlign;

    using RewardTooltip::Initialize;
    void Initialize(const std::vector<Item>& items, const std::string& words);
    void SetTooltipAlignment(TooltipAlignment alignment) const;
};

}  // namespace views
