/*
 * Shows gifts in a bubble, with or without words, and places it at one of three pivots. Initialize
 * with words runs the inherited one first, then swaps the boxes and fits the width.
 */
#include "game/views/spare/AlignedTooltip.h"

#include "game/ui/Label.h"

namespace views {

void AlignedTooltip::Initialize(const std::vector<Item>& items, const std::string& words) {
    Initialize(items);
    if (boxSprite) boxSprite->GetObject().SetActive(words.empty());
    boxSpriteMultipleRewardsWithLabel->SetActive(!words.empty());
    tooltipLabelWithMultipleRewards->SetText(words);
    auto* box = ui::GetElement(*boxSpriteMultipleRewardsWithLabel);
    if (!box || !controlBoxSize) return;
    // Three items at 100 each against words 350 wide give 350, before the base is added.
    const float content =
        std::max(tooltipWidthPerItem * static_cast<float>(items.size()), tooltipLabelWithMultipleRewards->Size().x);
    box->SetSize({tooltipWidthBase + content, box->Size().y});
    // Needs the size set above: a box 400 wide goes to x = -210.
    if (controlXposition) box->SetLocalPosition({-box->Size().x / 2 - 10, 0});
}

void AlignedTooltip::SetTooltipAlignment(TooltipAlignment alignment) const {
    const auto& pivot = alignment == TooltipAlignment::left    ? leftAlignmentPivot
                        : alignment == TooltipAlignment::right ? rightAlignmentPivot
                                                               : centerAlignmentPivot;
    bubbleParentToAlign->transform.SetPosition(pivot->transform.Position());
}

}  // namespace views
