/*
 * Fills scrolling panels with cells, in a line or a grid, and moves single cells to another place.
 * BeginAdding clears the panel, AddToContent takes cells, and EndAdding measures them and sets the
 * scroll. A list places each cell at once, at the running position in elapsed; a grid gathers
 * handles and places them together in ArrangeItems. Animations last many frames, so they hold
 * handles and stop when the panel or a needed cell is gone. A travelling cell hangs outside the
 * scroll root, known by lifted.
 */
#include "game/ui/ListPanels.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/UIMath.h"

namespace ui {

using engine::Clock;
using engine::Keep;

// ---- All lists ----

std::vector<UIElement*> UIListPanelBase::AuthoredCells() const {
    // Collected into a list of its own, because the callers reparent or destroy the children while
    // they walk it. The lifted cell is also a direct child of the panel during its move, but
    // belongs to the content.
    std::vector<UIElement*> cells;
    for (auto& child : GetObject().Children())
        if (auto* cell = GetElement(*child); cell && !child->IsGone() && lifted != child.get()) cells.push_back(cell);
    return cells;
}

void UIListPanelBase::Started() {
    UIScrollablePanel::Started();
    const auto cells = AuthoredCells();
    if (cells.empty()) return;
    for (auto* cell : cells) AddToContent(*cell);
    EndAdding();
}

// Places the present cells anew without touching the scroll. The grid has its own version, since
// its AddToContent would append the same items again.
void UIListPanelBase::Arrange() {
    elapsed = {0, 0, 0};
    for (auto* cell : Cells()) AddToContent(*cell);
    CalculateContentSize();
}

void UIListPanelBase::BeginAdding() {
    // Cells advance along one axis only, so a single one has to be chosen before any is placed.
    if (scrollAxis == ScrollAxis::Both) scrollAxis = ScrollAxis::Vertical;
    for (auto* cell : AuthoredCells()) cell->GetObject().Destroy();
    DestroyAllContent();
    elapsed = {0, 0, 0};
}

void UIListPanelBase::EndAdding() {
    CalculateContentSize();
    // Needs the measured content, so CalculateContentSize comes first.
    SetScroll(startFromTop ? -TotalContentSize : Vec2(0));
}

void UIListPanelBase::DestroyAllContent() {
    // The lifted cell is not under the scroll root, so it is destroyed separately. Emptying the
    // handle first leaves putBack nothing to return.
    if (auto cell = std::exchange(lifted, nullptr)) cell->Destroy();
    UIScrollablePanel::DestroyAllContent();
}

void UIListPanelBase::Take(UIElement& element) {
    element.GetObject().SetParent(ScrollRoot.Get(), Keep::Local);
    element.GetObject().SetLayerBelow(GetObject().layer);
}

void UIListPanelBase::PlaceAfterOthers(UIElement& element, bool stretches) {
    const bool isHorizontal = scrollAxis == ScrollAxis::Horizontal;
    Take(element);
    if (stretches)
        element.SetSizeAndDoLayout(isHorizontal ? Vec2(element.Size().x, Size().y) : Vec2(Size().x, element.Size().y));
    // Read after stretching, which may have changed the size. elapsed is the edge where the cell
    // begins, so its middle lies half a size further. From the top with padding 10, cells of 40
    // and 60 get middles at -20 and -80, and elapsed ends at -120.
    const Vec2 size = element.Size();
    const float direction = !isHorizontal && startFromTop ? -1 : 1;
    element.GetTransform().SetLocalPosition(elapsed + Vec3(size.x / 2, direction * size.y / 2, cellZPosition));
    (isHorizontal ? elapsed.x : elapsed.y) += direction * ((isHorizontal ? size.x : size.y) + paddingAmount);
}

bool UIListPanelBase::HasCell(int index) const {
    return ScrollRoot && index >= 0 && index < static_cast<int>(ScrollRoot->Children().size());
}

void UIListPanelBase::SetScrollToItem(int index) {
    if (!HasCell(index))
        throw std::out_of_range(fmt::format("Trying to scroll to a cell that doesn't exist. Index: {}", index));
    // Scrolling moves the root against the cell: a cell at y -80 asks for a scroll of 80.
    SetScroll(-Vec2(ScrollRoot->Children()[index]->transform.LocalPosition()));
}

Routine<> UIListPanelBase::AnimateScrollToItem(int index, float duration, engine::Curve curve) {
    // The routine may outlive the panel, so the condition asks a handle and not this.
    Handle<UIListPanelBase> self = this;
    co_await FiberHelper::RunWhile(ScrollToItem(index, duration, std::move(curve)), [=] { return bool(self); });
}

Routine<> UIListPanelBase::ScrollToItem(int index, float duration, engine::Curve curve) {
    if (!HasCell(index))
        throw std::out_of_range(fmt::format("Trying to scroll to a cell that doesn't exist. Index: {}", index));
    SetScrollAnimated(-Vec2(ScrollRoot->Children()[index]->transform.LocalPosition()), duration, std::move(curve));
    co_await WaitForScrollAnimation();
}

Routine<> UIListPanelBase::ForceUpdateCellVisibility(float duration) {
    // Cells that an animation moves can enter or leave the view without any scrolling, so
    // visibility is updated every frame meanwhile.
    for (float left = duration; left > 0; left -= Clock::FrameTime()) {
        UpdateCellVisibility(false);
        co_await Frame{};
    }
}

Routine<> UIListPanelBase::AnimateCellToPosition(int from, int to, ListPanelAnimationOptions options) {
    if (!HasCell(from) || !HasCell(to))
        throw std::out_of_range(fmt::format("Trying to animate a cell that doesn't exist. From: {} to: {}", from, to));
    Handle<UIListPanelBase> self = this;
    // The indices are turned into handles now, because lifting the cell out changes the index of
    // those behind it.
    Handle<UIElement> moving = GetElement(*ScrollRoot->Children()[from]),
                      target = GetElement(*ScrollRoot->Children()[to]);
    // The list may be filled anew, or its view closed, at any time.
    co_await FiberHelper::RunWhile(MoveCell(from, to, moving, target, std::move(options)),
                                   [=] { return self && moving && target; });
}

Routine<> UIListPanelBase::MoveCell(int from, int to, Handle<UIElement> moving, Handle<UIElement> target,
                                    ListPanelAnimationOptions options) {
    Object& cell = moving->GetObject();
    // A cell that is inactive at the start is scrolled to first, so that its lifting can be seen.
    if (!cell.IsActive()) co_await ScrollToItem(from, options.AutoScrollDuration, options.AutoScrollCurve);
    const bool scrollNeeded = !target->GetObject().IsActive();

    const Vec3 place = cell.transform.LocalPosition();
    cell.transform.SetLocalPosition({Vec2(place), options.MovingItemZ});
    // Outside the root, the cell stays in place while the list scrolls beneath it. Its depth is
    // set before, while its position still counts from the root.
    cell.SetParent(&GetObject(), Keep::World);
    lifted = cell;
    // Runs at the regular end or when the routine is cut short. The exchange empties lifted, so a
    // second call does nothing, and the handle covers a panel that is gone by then.
    auto putBack = [self = Handle<UIListPanelBase>(this)] {
        auto cell = self ? std::exchange(self->lifted, nullptr) : nullptr;
        if (cell && self->ScrollRoot) cell->SetParent(self->ScrollRoot.Get(), Keep::World);
    };
    OnTerminate cutShort{putBack};
    if (options.ScaleMovingItem) {
        const Vec3 scale = cell.transform.LocalScale();
        co_await FiberAnimation::ScaleTransform(cell, scale, scale + 0.2f, options.ScaleCurve,
                                                options.ScaleAnimationDuration);
        co_await Wait{options.PauseDuration};
    }

    // Cells after the old place move up by the height of the lifted one, cells before it move
    // down.
    const float gap = moving->Size().y * (from < to ? 1.f : -1.f);
    std::vector<Routine<>> closing;
    // The lifted cell no longer counts among the children. From 1 to 3, indices 1 and 2 are the
    // former cells 2 and 3; from 3 to 1, they are still cells 1 and 2.
    for (int i = std::min(from, to); i < std::max(from, to) && HasCell(i); ++i) {
        Object& other = *ScrollRoot->Children()[i];
        const Vec3 start = other.transform.LocalPosition();
        closing.push_back(FiberAnimation::MoveLocalTransform(other, start, start + Vec3(0, gap, 0),
                                                             options.ListContentTranslateCurve,
                                                             options.TranslateAnimationDuration));
    }
    closing.push_back(ForceUpdateCellVisibility(options.TranslateAnimationDuration));
    co_await FiberHelper::RunParallel(std::move(closing));
    co_await Wait{options.PauseDuration};
    // In a move from 1 to 3, the target is child 2 by now.
    if (scrollNeeded) co_await ScrollToItem(std::max(to - 1, 0), options.AutoScrollDuration, options.AutoScrollCurve);

    // Taken only after the gap has closed and the scrolling is over, as both move the target.
    // World positions are used because the two cells have different parents here.
    const Vec3 beside = target->GetTransform().Position(), start = cell.transform.Position();
    // Half of both heights makes the edges meet: 50 for a target of 40 and a cell of 60. The cell
    // settles below the target when it moves down the list, above it otherwise.
    const float distance = (target->Size().y + moving->Size().y) / 2;
    const Vec3 end{beside.x, beside.y + (from < to ? -distance : distance), start.z};
    co_await FiberAnimation::MoveTransform(cell, start, end, options.TranslateCurve,
                                           options.TranslateAnimationDuration);
    co_await Wait{options.PauseDuration};
    putBack();
    if (options.ScaleMovingItem)
        co_await FiberAnimation::ScaleTransform(cell, cell.transform.LocalScale(), Vec3(1), options.ScaleCurve,
                                                options.ScaleAnimationDuration);
    // Takes back the depth that lifted the cell out, so that it lies level with its neighbour
    // again.
    cell.transform.SetPosition({Vec2(cell.transform.Position()), target->GetTransform().Position().z});
}

// ---- Grid ----

void UIGridPanel::AddToContent(const std::vector<UIElement*>& elements) {
    for (auto* element : elements) items.push_back(element);
}

void UIGridPanel::EndAdding() {
    // Comes before the base, which sets the scroll from the size of the placed items.
    ArrangeItems();
    UIListPanelBase::EndAdding();
}

void UIGridPanel::DestroyAllContent() {
    UIListPanelBase::DestroyAllContent();
    items.clear();
}

void UIGridPanel::ArrangeItems() {
    // Items are handles, and elements destroyed since the last run must go before the first is
    // read and the rest are counted.
    std::erase_if(items, [](auto& item) { return !item; });
    if (items.empty()) return;
    const int columns = std::max(showNumColumns, 1), rows = std::max(showNumRows, 0);
    const Vec2 size = Size();
    const float aspect = Aspect(items[0]->Size());
    Vec2 cell;
    // The gaps are shared out among all columns: 320 wide with 3 columns and paddingX 10 gives 320
    // / 3 - 20 / 3 = 100.
    cell.x = size.x / columns - paddingX * (columns - 1) / columns;
    // Without a number of rows, the first item's shape sets the height: a width of 100 at aspect 2
    // gives 50. An aspect that isn't positive gives square cells.
    cell.y = rows > 0 ? size.y / rows - paddingY * (rows - 1) / rows : aspect > 0 ? cell.x / aspect : cell.x;
    const bool isVertical = scrollAxis == ScrollAxis::Vertical;
    const int across = isVertical ? columns : std::max(rows, 1);
    for (int i = 0; i < static_cast<int>(items.size()); ++i) {
        UIElement& item = *items[i];
        item.GetObject().SetActive(true);
        Take(item);
        item.SetSize(cell);
        item.GetTransform().SetLocalScale(1);
        // A vertical grid fills row by row, any other column by column. Item 4 stands in row 1,
        // column 1 with 3 columns, but in row 0, column 2 when it scrolls sideways with 2 rows.
        const int row = isVertical ? i / across : i % across, column = isVertical ? i % across : i / across;
        const float y = row * (cell.y + paddingY) + cell.y / 2;
        item.GetTransform().SetLocalPosition(
            {cell.x / 2 + column * (cell.x + paddingX), isVertical && startFromTop ? -y : y, 0});
    }
    // Measured here too, since ArrangeItems may be called without EndAdding; the scroll then stays
    // as it is.
    CalculateContentSize();
}

}  // namespace ui
