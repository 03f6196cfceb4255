#include "game/views/spare/AlignedTooltip.h"

#include "game/ui/Label.h"

namespace views {

void AlignedTooltip::Initialize(const std::vector<Item>& items, const std::string& words) {
    Initialize(items);
    if (boxSprite) boxSprite->GetObject().SetActive(words.empty());
    boxSpriteMultipleRewardsWithLabel->SetActive(!words.empty());
    tooltipLabelWithMultipleRewards->SetText(words);
}

void AlignedTooltip::SetTooltipAlignment(TooltipAlignment alignment) const {
    const auto& pivot = alignment == TooltipAlignment::left    ? leftAlignmentPivot
                        : alignment == TooltipAlignment::right ? rightAlignmentPivot
                                                               : centerAlignmentPivot;
    bubbleParentToAlign->transform.SetPosition(pivot->transform.Position());
}

}  // namespace views
