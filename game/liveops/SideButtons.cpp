/*
 * Places feature buttons in a column grid and folds those that do not fit into a shelf. The layout
 * turns an index into a cell and switches off what exceeds a set limit. The folding is driven by
 * Update: it moves the shelf and makes room for the guest, then measures the column, gathers
 * buttons from the areas and spreads them over column and shelf. Measuring and gathering wait
 * while a slide runs or a button is leaving, since slides write positions that a new layout would
 * overwrite. The order in `shown` reaches the layout as sibling order.
 */
#include "game/liveops/SideButtons.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/input/Input.h"
#include "engine/scene/Colliders.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"

namespace liveops {

// ---- Columns ----

Vec2 SideButtonsLayoutWithDoubleColumns::PlaceOf(int index, int count) const {
    const int rows = maxNumberOfRows, others = count - rows;
    // If those left over fit into one more column, the first buttons go there and the others move
    // up into the first. With 5 buttons and 3 rows, others is 2: indices 0 and 1 become 3 and 4,
    // and 2 to 4 become 0 to 2.
    if (overFlowFromTop && others > 0 && others <= rows) index = index < others ? rows + index : index - others;
    const Vec2 cell = Element().Size() / Vec2(1, rows);
    const int column = index / rows, row = index % rows;
    const float aside = static_cast<float>(column) * cell.x + static_cast<float>(column * paddingBetweenColumns);
    // Rows are spread around the middle of the element, the first on top. At a height of 300 with
    // 3 rows a cell is 100 high and the rows lie at 100, 0 and -100.
    return {secondColumnIsToRightOfTheFirst ? aside : -aside,
            cell.y * (static_cast<float>(rows - 1) / 2 - static_cast<float>(row))};
}

void SideButtonsLayoutWithDoubleColumns::Layout() {
    const auto children = GetChildElements(NoDisabled);
    // Without rows PlaceOf would divide by zero, so nothing is placed then; Trim still runs.
    const int count = maxNumberOfRows < 1 ? 0 : static_cast<int>(children.size());
    for (int i = 0; i < count; ++i) {
        Vec2 size = Element().Size() / Vec2(1, maxNumberOfRows);
        for (int axis : {0, 1})
            if (maxElementSize[axis] > 0) size[axis] = std::min(size[axis], maxElementSize[axis]);
        if (alwaysShowNonSkeletalsAtMaxSize && !children[i]->GetObject().FindBelow<engine::SkeletalAnimation>())
            size = maxElementSize;
        children[i]->SetSize(size);
        children[i]->SetLocalPosition(PlaceOf(i, count));
    }
    Trim();
}

void SideButtonsLayoutWithDoubleColumns::Trim() {
    if (maximumNumberOfVisibleElements < 1) return;
    // Only active children count, so a pass after the trimming finds no more than the maximum and
    // raises no second event.
    const auto children = GetChildElements(NoDisabled);
    const int count = static_cast<int>(children.size());
    if (count <= maximumNumberOfVisibleElements) return;
    if (auto* area = GetObject().Get<ButtonArea>()) CapacityExceeded.Raise(area->Category, count);
    for (int i = maximumNumberOfVisibleElements; i < count; ++i) children[i]->GetObject().SetActive(false);
}

void ButtonCapacityReports::Tell(const std::string& category, int count) const {
    needs.analytics.LogEvent(
        analytics::ClientErrorEvent{.errorName = "ExceedingButtonAreaCategoryCapacity",
                                    .data0 = fmt::format("Category: {}, Capacity: {}", category, count)});
}

// ---- Folding ----

namespace {

constexpr float pitch = 128, leastPitch = 120;  // from one button to the next
constexpr float shelfPitch = 142;               // as wide as their labels
constexpr int shelfColumns = 3;

void PutAt(const Handle<Object>& button, float x) {
    // An animation can outlast its button; the handle is empty then and the step does nothing.
    if (!button) return;
    const Vec3 now = button->transform.LocalPosition();
    button->transform.SetLocalPosition({x, now.y, now.z});
}

float TopOf(const ui::UIElement& element) { return element.LocalPosition().y + element.Size().y / 2; }

bool HasButton(const Handle<ui::UIElement>& place) {
    return place && place->GetObject().FindBelow<engine::BoxCollider>();
}

}  // namespace

// The column takes the room that its screen has for it. True: what stands beside it has to follow.
bool FoldingButtons::Measure() {
    auto* screen = GetObject().Parent() ? ui::GetElement(*GetObject().Parent()) : nullptr;
    if (!screen) return false;
    const float half = screen->Size().y / 2;
    // Positions count from the middle of the screen, so half plus a top edge is the distance from
    // the screen's bottom.
    const float free = 2 * half - above - (HasButton(neighbour) ? half + TopOf(*neighbour) : below);
    // The guest has its own place, if that leaves enough of them.
    const float guestRoom = guest ? half + TopOf(*guest) - below : 0;
    // The guest's strip is left free only if mostPlaces rows of the least pitch still fit. With
    // six places that is 720: from 1053 free units a strip of 200 leaves 853, from 797 units it
    // would leave 597, so the room is 720 and the guest overlaps the column.
    const float room = std::min(free, std::max(free - guestRoom, static_cast<float>(mostPlaces) * leastPitch));
    // Rounds down and keeps at least two places, for a button and the arrow; mostPlaces must
    // therefore be 2 or more. A room of 620 gives 5 places of 124 units, one of 700 gives 5 of 128
    // and leaves 60 unused.
    const int before = std::exchange(places, std::clamp(static_cast<int>(room / leastPitch), 2, mostPlaces));
    const float height = static_cast<float>(places) * std::min(pitch, room / static_cast<float>(places));
    auto& element = Column().Element();
    // The top edge stays fixed, so a change of height moves only the lower end.
    element.SetLocalPosition({element.LocalPosition().x, half - height / 2 - above});
    const bool isOther = std::abs(element.Size().y - height) > 0.5f;
    if (isOther) element.SetSize({element.Size().x, height});
    Column().maxNumberOfRows = places;
    return isOther || places != before;
}

// Buttons come into the areas, and leave from wherever they are. True: others want to be seen than before.
bool FoldingButtons::Gather() {
    // This has to come before the areas are emptied: a button that went back to an area is
    // forgotten here and taken up below, and so is not listed twice.
    std::erase_if(buttons, [&](auto& button) {
        if (!button.object || button.object->IsGone()) return true;
        const Object* parent = button.object->Parent();
        return parent != &GetObject() && (!shelfItems || parent != &shelfItems->GetObject());
    });
    for (size_t i = 0; i < areas.size(); ++i) {
        if (!areas[i]) continue;
        auto& children = areas[i]->GetObject().Children();
        // SetParent takes the child out of this list, which is what ends the loop.
        while (!children.empty()) {
            buttons.push_back({children.front().get(), i});
            children.front()->SetParent(&GetObject(), engine::Keep::Local);
        }
    }
    for (auto& button : buttons)
        if (auto* registered = button.object->Get<ButtonAreaButton>()) button.place = registered->Place;
    // Being stable, the sort keeps buttons of the same area and place in the order in which they
    // came.
    std::ranges::stable_sort(buttons, {}, [](const Button& button) { return std::pair(button.area, button.place); });
    std::vector<Handle<Object>> now;
    for (auto& button : buttons)
        if (button.object->IsActive()) now.push_back(button.object);
    const auto before = std::exchange(shown, now);
    // The first pass sets the flag even if it finds nothing, so a button that comes later to an
    // empty column slides in.
    if (std::exchange(hasGathered, true))
        for (auto& button : shown)
            if (!Contains(before, button)) slides.Run(SlideIn(button));
    return before != shown;
}

float FoldingButtons::WayOut() const {
    const auto& column = Column().Element();
    return (column.LocalPosition().x < 0 ? -2.f : 2.f) * column.Size().x;
}

Routine<> FoldingButtons::SlideIn(Handle<Object> button) {
    const Handle<ui::UIElement> column = &Column().Element();
    const Vec3 size = button->transform.LocalScale();
    // However the slide ends, the button gets its size back. The guard is declared after the
    // locals it refers to, so it runs while they still exist.
    OnExit rests{[&] {
        if (button) button->transform.SetLocalScale(size);
        if (column && !leaving) column->MarkNeedsLayout();
    }};
    button->transform.SetLocalScale({0, 0, 1});  // until it has its place
    // Fold asks for a layout in the same Update that starts this slide. Two frames later x is the
    // final place, which the animation needs as its end.
    for (int frame = 0; frame < 2; ++frame) co_await Frame{};
    // Fold may have put the button on the shelf, where it appears without a slide.
    if (!button || button->Parent() != &GetObject()) co_return;
    button->transform.SetLocalScale(size);
    const float place = button->transform.LocalPosition().x;
    const float beyond = WayOut();
    co_await FiberAnimation::Animate(animTime, animCurve,
                                     [=](float part) { PutAt(button, place + beyond * (1 - part)); });
}

void FoldingButtons::LetGo(ButtonAreaButton& button) {
    Object& object = button.GetObject();
    // Update gathers nothing until this handle is empty, which keeps the others in their places
    // during the slide.
    leaving = &object;
    object.Destroy(animTime);
    for (auto* collider : object.FindAllBelow<engine::BoxCollider>()) collider->SetEnabled(false);
    button.DestroyComponent();
    const float place = object.transform.LocalPosition().x, beyond = WayOut();
    // The curve is run backwards: part 0 gives its end and thus the button's place, part 1 gives
    // its start and thus the point beyond the edge.
    slides.Run(FiberAnimation::Animate(animTime, [=, curve = animCurve, going = Handle(&object)](float part) {
        PutAt(going, place + beyond * (1 - FiberAnimation::Interpolate(1 - part, curve)));
    }));
}

void FoldingButtons::Fold() {
    const int count = static_cast<int>(shown.size());
    // The arrow needs a place too. With 6 places, 6 buttons all stay, but of 15 only 5 do, and the
    // arrow shows 10.
    const int kept = count > places ? places - 1 : count;
    for (int i = 0; i < count; ++i) {
        Object& target = i < kept || !shelfItems ? GetObject() : shelfItems->GetObject();
        if (shown[i]->Parent() != &target) shown[i]->SetParent(&target, engine::Keep::Local);
        // Moving each one to the end in turn makes the sibling order equal to `shown`; the arrow
        // follows after the loop and so gets the last place.
        shown[i]->SetSiblingIndex(static_cast<int>(target.Children().size()) - 1);
    }
    if (more) {
        more->SetActive(kept < count);
        more->SetSiblingIndex(static_cast<int>(GetObject().Children().size()) - 1);
    }
    if (moreAmount) moreAmount->SetText(std::to_string(count - kept));
    if (kept == count) Open(false);
    Column().Element().MarkNeedsLayout();
    ArrangeShelf(count - kept);
}

// Beside the last place, and as large as it needs to be.
void FoldingButtons::ArrangeShelf(int count) {
    auto* panel = shelf ? ui::GetElement(*shelf) : nullptr;
    if (!panel || !shelfItems || count == 0) return;
    // At most three columns, and no more than the rows need: 10 buttons give 4 rows and 3 columns,
    // 4 give 2 and 2. A count of zero has returned above, as it would divide by zero here.
    const int rows = (count + shelfColumns - 1) / shelfColumns, columns = (count + rows - 1) / rows;
    const Vec2 inner(static_cast<float>(columns) * shelfPitch, static_cast<float>(rows) * pitch);
    const Vec2 outer = inner + Vec2(36, 34);
    const auto& column = Column().Element();
    const float towardsMiddle = column.LocalPosition().x < 0 ? 1 : -1;
    panel->SetSize(outer);
    // Half the difference in height lines up the lower edges of shelf and column.
    panel->SetLocalPosition(column.LocalPosition() +
                            Vec2(towardsMiddle * (shelfPitch + outer.x) / 2, (outer.y - column.Size().y) / 2));
    shelfItems->maxNumberOfRows = rows;
    shelfItems->Element().SetSize({shelfPitch, inner.y});
    // The element is only one column wide and further columns lie beside it, so it is shifted to
    // centre them all: three columns give an inner width of 426 and a shift of -142.
    shelfItems->Element().SetLocalPosition({(shelfPitch - inner.x) / 2, 8});
    shelfItems->Element().MarkNeedsLayout();
}

void FoldingButtons::Open(bool open) {
    isOpen = open && shelf;
    // Remembered so that the touch that opened the shelf does not count as the one that closes it.
    openedAt = engine::Clock::FrameCount();
    closeIn = 0;
}

void FoldingButtons::Unfold() {
    constexpr float seconds = 0.12f;
    if (!shelf) return;
    const float step = engine::Clock::FrameTime() / seconds;
    unfolded = std::clamp(unfolded + (isOpen ? step : -step), 0.f, 1.f);
    shelf->SetActive(unfolded > 0);
    shelf->transform.SetLocalScale({Vec2(unfolded), 1});
}

// Whoever stands where the guest is slides out, and comes back.
void FoldingButtons::MakeRoom() {
    constexpr float seconds = 0.15f;
    if (!guest) return;
    const bool isThere = !isOpen && HasButton(guest);
    const float step = engine::Clock::FrameTime() / seconds;
    const float before = std::exchange(aside, std::clamp(aside + (isThere ? step : -step), 0.f, 1.f));
    // At rest x is left alone, so that slides can set it. The step that brings `aside` back to 0
    // still passes and puts the buttons back at 0.
    if (before == 0 && aside == 0) return;
    const auto& column = Column().Element();
    // The guest's top as seen from the column, plus half a place: a button below this line has a
    // cell that reaches under the guest's top. The one unit taken off spares a cell that merely
    // touches it.
    const float lowest =
        TopOf(*guest) - column.LocalPosition().y + column.Size().y / static_cast<float>(2 * places) - 1;
    for (auto& button : GetObject().Children())
        if (button->transform.LocalPosition().y < lowest) PutAt(button.get(), WayOut() * aside * aside);
}

void FoldingButtons::Update() {
    Unfold();
    MakeRoom();
    if (!leaving && slides.IsDone()) {  // who comes meanwhile waits for the place: the column puts all in theirs
        // Both calls have to run, as each changes state; joined by || the second would be skipped
        // after a change of size.
        const bool isMeasured = Measure(), isGathered = Gather();
        if (isMeasured || isGathered) Fold();
    }
    if (!IsOpen()) return;
    // The next touch closes the shelf, once the button that it meant has heard of it.
    if (engine::Input::MouseClicked() && openedAt != engine::Clock::FrameCount()) closeIn = 3;
    // The count starts in the frame of the touch, so 3 becomes 2 at once and the shelf closes two
    // frames later.
    if (closeIn > 0 && --closeIn == 0) Open(false);
}

}  // namespace liveops
