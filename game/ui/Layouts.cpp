/*
 * Arranges the children of an element by stacking them, filling a grid or rows, or keeping their
 * proportions. A layout gathers its children afresh through GetChildElements, then writes their
 * positions and, in some layouts, sizes or scales. Positions count from the element's middle with
 * y growing upwards, so the top edge lies at half the height. SetSizeAndDoLayout hands a new size
 * on to the child's own layout. The sizes that children have at the start are input, so they must
 * be right before Layout runs.
 */
#include "game/ui/Layouts.h"

#include <strings.h>

#include "game/ui/UIMath.h"

namespace ui {

std::vector<UIElement*> UILayout::GetChildElements(int query) const {
    std::vector<UIElement*> elements;
    for (auto& child : GetObject().Children()) {
        if (child->IsGone() || (query & NoDisabled && !child->IsActiveInHierarchy())) continue;
        if (auto* element = GetElement(*child)) elements.push_back(element);
    }
    // Compares letters without regard to case and digits as characters: "10 Shop" comes before "2
    // Play", but after "02 Play".
    const auto comesBefore = [](const std::string& one, const std::string& other) {  // as in a dictionary
        return strcasecmp(one.c_str(), other.c_str()) < 0;
    };
    // The sort is stable, so children of equal name keep the order they have under their parent.
    if (query & SortByName && !keepsOrder)
        std::ranges::stable_sort(elements, comesBefore,
                                 [](auto* element) -> auto& { return element->GetObject().name; });
    return elements;
}

void UIVerticalLayout::Layout() {
    constexpr size_t most = 100;
    const auto children = GetChildElements(SortByName | NoDisabled);
    if (children.empty()) return;
    const Vec2 size = Element().Size();
    float used = 0;
    for (size_t i = 0; i < std::min(children.size(), most); ++i) {
        const float height = children[i]->Size().y;
        if (i > 0) used += spacing;
        children[i]->SetLocalPosition({0, size.y / 2 - used - height / 2});
        used += height;
    }
    // In a height of 100, children and gaps of 125 together give a scale of 0.8 and leave nothing
    // free. Without shrinkToFit, free can be negative, and a centred or bottom stack then rises
    // past the top edge.
    const float scale = shrinkToFit && used > size.y ? size.y / used : 1;
    const float top = size.y / 2, free = size.y - used * scale;
    const float offset = alignment == VAlignment::Top ? 0 : free * (alignment == VAlignment::Center ? 0.5f : 1);
    for (auto* child : children) {
        // Scales the distance from the top edge, so the gaps shrink as well, then lowers the child
        // by the offset. With top 50, scale 0.8 and offset 0, a middle at 25 goes to 30.
        child->SetLocalPosition({0, top - (top - child->LocalPosition().y) * scale - offset});
        // Written even when scale is 1, so that children shrunk by an earlier run grow back once
        // there is room.
        if (shrinkToFit) child->GetTransform().SetLocalScale({scale, scale, 1});
        child->SetSizeAndDoLayout({size.x, child->Size().y});
    }
}

void UIVerticalLayout::ShrinkPanel() {
    // One spacing is added in advance because the loop takes one per child, though n children have
    // n - 1 gaps. Height 100, spacing 10 and children of 20 and 30 leave 110 - 30 - 40 = 40.
    float free = Element().Size().y + spacing;
    for (auto* child : GetChildElements(NoDisabled)) free -= child->Size().y + spacing;
    auto& panel = *GetElement(*GetObject().Parent());
    // The panel only ever gets smaller here; lines that overflow leave it as it is.
    if (free > 0) panel.SetSizeAndDoLayout(panel.Size() - Vec2(0, free));
}

void UIGridLayout::Layout() {
    const auto children = GetChildElements(SortByName | NoDisabled);
    const int count = static_cast<int>(children.size());
    numColums = std::max(numColums, 1);
    // Rounds up, so that a started row counts: 7 children in 3 columns make (7 + 2) / 3 = 3 rows.
    const int columns = numColums, rows = std::max(1, (count + columns - 1) / columns);
    Vec2 area = Element().Size();
    if (centerCells) {
        const Vec2 whole = area;
        // A side without a maximum takes the length of the cell's other side, which gives square
        // cells. In 600 by 100 with 3 children in 3 columns and padding 10, width is 100 and the
        // area becomes 320 wide.
        const float width = maxElementSize.x > 0 ? maxElementSize.x : whole.y / rows;
        const float height = maxElementSize.y > 0 ? maxElementSize.y : whole.x / columns;
        area.x = std::min(whole.x, width * columns + centerCellsPadding * (columns - 1));
        area.y = std::min(whole.y, height * rows + centerCellsPadding * (rows - 1));
    }
    const Vec2 cell = area / Vec2(columns, rows);
    const auto cells = UIUtility::GetRectsForGridLayout({0, 0, 0}, cell, rows, columns, true);
    for (int i = 0; i < std::min<int>(count, static_cast<int>(cells.size())); ++i) {
        Vec2 place = cells[rightAlign ? cells.size() - 1 - i : i].Center();
        // Moves an incomplete last row by half a cell for each empty place. With 7 children in 3
        // columns two places are empty, so the last child moves one whole cell to the middle.
        if (!rightAlign && centerAlign && i >= columns * (rows - 1)) place.x += cell.x * (rows * columns - count) / 2;
        const Vec2 size{maxElementSize.x > 0 ? std::min(cell.x, maxElementSize.x) : cell.x,
                        maxElementSize.y > 0 ? std::min(cell.y, maxElementSize.y) : cell.y};
        children[i]->SetLocalPosition(place);
        children[i]->SetSizeAndDoLayout(size);
    }
}

void UIFlowLayout::Layout() {
    const auto children = GetChildElements(SortByName | NoDisabled);
    if (children.empty()) return;
    const Vec2 size = Element().Size();
    const float start = padding.x - size.x / 2;
    float x = start, top = size.y / 2, rowHeight = 0;
    size_t rowStart = 0, next = 0;
    float scale = 1;
    if (shrinkToFit) {
        float used = 0;
        for (auto* child : children) used += child->Size().x;
        // One padding per child covers the left margin and the gaps between. In a width of 200,
        // four children of 60 with padding 10 get (200 - 40) / 240, about 0.67.
        scale = std::min(1.0f, (size.x - padding.x * static_cast<float>(children.size())) / used);
        for (auto* child : children) child->GetTransform().SetLocalScale({scale, scale, 1});
    }

    auto closeRow = [&](size_t end) {
        // x stands one padding behind the last item, which balances the margin on the left. With
        // width 200, padding 10 and two items of 40, x ends at 10, and a shift of 45 puts the row
        // between -45 and 45.
        Vec2 shift{center ? (size.x / 2 - x) / 2 : 0, centerY ? -(size.y - rowHeight) / 2 : 0};
        for (size_t i = rowStart; i < end; ++i) {
            const float within = centerY ? (children[i]->Size().y * scale - rowHeight) / 2 : 0;
            children[i]->SetLocalPosition(children[i]->LocalPosition() + shift + Vec2(0, within));
        }
    };
    for (int step = 0; step < 100 && next < children.size(); ++step) {
        const Vec2 child = children[next]->Size() * scale;
        // The first item of a row is placed however wide it is; otherwise a too wide one would
        // open new rows without end. A shrunk flow stays in one row.
        if (x == start || shrinkToFit || x + child.x <= size.x / 2) {
            children[next]->SetLocalPosition({x + child.x / 2, top - child.y / 2});
            x += child.x + padding.x;
            rowHeight = std::max(rowHeight, child.y);
            if (++next == children.size()) closeRow(next);
        } else {
            closeRow(next);
            x = start;
            top -= rowHeight + padding.y;
            rowStart = next;
        }
    }
}

void UIAdvancedFlowLayout::Layout() {
    const auto children = GetChildElements(NoDisabled);
    if (children.empty()) return;
    const Vec2 size = Element().Size();
    const bool fromRight = HorizontalAlignment == HorizontalFlowAlignment::Right,
               fromBottom = VerticalAlignment == VerticalFlowAlignment::Bottom;
    const float left = LayoutPadding.x - size.x / 2, right = size.x / 2 - LayoutPadding.x;
    const float startX = fromRight ? right : left;
    const float sideways = fromRight ? -1 : 1, downwards = fromBottom ? 1 : -1;
    // The cursor is the corner where the next child begins, and the two signs lead from it to the
    // child's middle. Centred layouts start from the left or top and are shifted afterwards.
    Vec2 cursor{startX, fromBottom ? LayoutPadding.y - size.y / 2 : size.y / 2 - LayoutPadding.y};
    float rowWidth = 0, rowHeight = 0, totalHeight = 0;
    size_t rowStart = 0;

    auto centerRow = [&](size_t end) {
        if (HorizontalAlignment != HorizontalFlowAlignment::Center) return;
        // rowWidth includes the spacing after the last child, which must not count. Width 200,
        // padding 10 and two children of 40 with spacing 10 give (180 - 90) / 2 = 45.
        const float shift = ((size.x - 2 * LayoutPadding.x) - (rowWidth - HorizontalSpacing)) / 2;
        for (size_t i = rowStart; i < end; ++i)
            children[i]->SetLocalPosition(children[i]->LocalPosition() + Vec2(shift, 0));
    };
    auto nextRow = [&](float height, size_t start) {
        totalHeight += height + VertialSpacing;
        cursor = {startX, cursor.y + downwards * (height + VertialSpacing)};
        rowWidth = rowHeight = 0;
        rowStart = start;
    };
    for (size_t i = 0; i < children.size(); ++i) {
        const Vec2 child = children[i]->Size();
        auto place = [&] {
            children[i]->SetLocalPosition(cursor + Vec2(sideways * child.x, downwards * child.y) / 2.f);
        };
        // A child wider than the whole element that begins a row gets that row to itself and is
        // not centred.
        if (child.x > size.x && rowWidth == 0) {
            place();
            nextRow(child.y, i + 1);
            continue;
        }
        if (fromRight ? cursor.x - child.x < left : cursor.x + child.x > right) {
            centerRow(i);
            nextRow(rowHeight, i);
        }
        place();
        rowWidth += child.x + HorizontalSpacing;
        rowHeight = std::max(rowHeight, child.y);
        cursor.x += sideways * (child.x + HorizontalSpacing);
    }
    centerRow(children.size());
    if (VerticalAlignment != VerticalFlowAlignment::Center) return;
    // totalHeight holds the closed rows with their spacing, and rowHeight the one still open. Two
    // rows of 40 with spacing 10 in a height of 200 without padding give (200 - 90) / 2 = 55
    // downwards.
    const float shift = ((size.y - 2 * LayoutPadding.y) - (totalHeight + rowHeight)) / 2;
    for (auto* child : children) child->SetLocalPosition(child->LocalPosition() - Vec2(0, shift));
}

void UIAspectLayout::Layout() {
    for (auto* child : GetChildElements(All)) {
        // The proportions come from the child's present size, so they must be read before it is
        // replaced. Inactive children are fitted too.
        child->SetSizeAndDoLayout(UIUtility::CorrectSizeToAspect(Element().Size(), Aspect(child->Size()), correction));
        child->SetLocalPosition({0, 0});
    }
}

}  // namespace ui
