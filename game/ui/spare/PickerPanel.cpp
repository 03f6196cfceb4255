/*
 * Keeps a horizontal row resting on the middle of a cell. The base panel scrolls first, then the
 * index is derived from the offset, and once the row is slow it glides to the stored target.
 * Offsets are negative: with cells 100 wide, index 2 rests at -250, and that offset leads back to
 * index 2.
 */
#include "game/ui/spare/PickerPanel.h"

namespace ui {

int UIPickerPanel::Clamped(float index) const {
    if (snapSize <= 0) return 0;
    // Content 500 wide with cells of 100 ends at index 4; empty content gives -1, which the next
    // line raises to 0.
    const float last = std::nearbyint(TotalContentSize.x / snapSize) - 1;
    return static_cast<int>(std::max(std::min(index, last), 0.f));
}

void UIPickerPanel::SetSnapIndex(int index, bool animation) {
    currentSnapIndex = Clamped(static_cast<float>(index));
    snapOffsetTarget = IndexToOffset();
    if (animation) return;
    SetActualScrollOffset({snapOffsetTarget, ActualScrollOffset().y});
    UpdateCellVisibility(false);
}

void UIPickerPanel::UpdateSnapIndex() {
    if (scrollAxis == ScrollAxis::Horizontal && snapSize > 0)
        currentSnapIndex = Clamped(std::floor(-ActualScrollOffset().x / snapSize));
}

void UIPickerPanel::OnPress(bool pressed) {
    if (pressed && glm::length(speed) > 0.01f) {
        UpdateSnapIndex();
        snapOffsetTarget = IndexToOffset();
    }
    UIListPanelBase::OnPress(pressed);
}

void UIPickerPanel::ScrollLogic(Vec2& next, Edge vertical, Edge horizontal) {
    const int before = currentSnapIndex;
    UIListPanelBase::ScrollLogic(next, vertical, horizontal);
    UpdateSnapIndex();
    if (std::abs(speed.x) < 10) {
        if (IsDragging()) {
            snapOffsetTarget = IndexToOffset();
        } else if (snapSize > 0) {
            // After the speed is zeroed below, the target stays put, so an animated SetSnapIndex
            // can glide past several cells.
            if (speed.x != 0) snapOffsetTarget = IndexToOffset();
            if (scrollAxis == ScrollAxis::Horizontal) {
                speed.x = 0;
                constexpr float step = 1 / 60.f;  // of a glide, however long the frame is
                const float way = snapOffsetTarget - next.x;
                // At snapSpeed 20 a call covers a third of the remaining way; within 2% of the
                // panel's width it lands exactly.
                next.x = std::abs(way) > 0.02f * Size().x
                             ? next.x + way * std::min(step * static_cast<float>(snapSpeed), 1.f)
                             : snapOffsetTarget;
            }
        }
    }
    if (currentSnapIndex != before) IndexChanged.Raise(currentSnapIndex);
}

}  // namespace ui
