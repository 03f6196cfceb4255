#include "game/ui/Element.h"

#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/scene/Application.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Fields.h"
#include "engine/scene/Scene.h"
#include "game/ui/Layouts.h"
#include "game/ui/UIMath.h"
#include "game/ui/Widget.h"

namespace ui {

namespace {

// "TopAnchor RightAnchor"
const bool flags =
    FieldReader::AddSpecial<UIAutoSizing>([](FieldReader& reader, UIAutoSizing& flags, const Json& json) {
        flags = UIAutoSizing::None;
        std::istringstream words(json.Text());
        for (std::string word; words >> word;) {
            auto value = TypeOf<UIAutoSizing>.ValueOf(word);
            if (!value) reader.PassOver(json, fmt::format("'{}' is no anchor", word));
            flags = flags | UIAutoSizing(value.value_or(0));
        }
    });

}  // namespace

// Lays out everything that asked for it, parents first, so that a subtree is done once.
class LayoutPass {
public:
    static void Add(UIElement& element) { waiting.push_back(&element); }

    static void Run() {
        for (int pass = 0; pass < 20 && !waiting.empty(); ++pass) {
            auto elements = std::exchange(waiting, {});
            std::erase_if(elements, [](auto& element) { return !element; });
            std::ranges::stable_sort(elements, {},
                                     [](auto& element) { return Scene::PlaceInHierarchy(element->GetObject()); });
            for (auto& element : elements) {
                if (!element || !element->needsLayout) continue;
                element->DoLayout();
            }
        }
    }

private:
    static inline std::vector<Handle<UIElement>> waiting;
    static inline On late{Application::LateUpdates, [](Late phase) {
                              if (phase == Late::ElementLayout) Run();
                          }};
};

UIElement* GetElement(const Object& object) { return object.Get<UIElement>(); }
Vec2 GetElementSize(const Object& object) {
    auto* element = GetElement(object);
    return element ? element->Size() : Vec2(0);
}

void UIElement::MarkNeedsLayout() {
    if (std::exchange(needsLayout, true)) return;
    LayoutPass::Add(*this);
}

void UIElement::MarkParentNeedsLayout() {
    auto* parent = GetObject().Parent();
    auto* element = parent ? GetElement(*parent) : nullptr;
    if (element && element->layoutChildren) element->MarkNeedsLayout();
}

bool UIElement::SizeIsValid() const { return !NearlyZero(mSize); }

void UIElement::SetNewSize(Vec2 newSize, bool markForLayout) {
    if (NearlyEqual(newSize, mSize)) return;
    mSize = newSize;
    if (markForLayout) MarkNeedsLayout();
    SizeChanged();
}

void UIElement::SizeChanged() {
    GetObject().Send("UIElementSizeChanged");
    SizeHasChanged.Raise();
    if (auto* collider = GetObject().Get<BoxCollider>()) {
        collider->center = {0, 0, 0};
        collider->size = {mSize, collider->size.z > 0 ? collider->size.z : 1};
    }
    if (auto* widget = GetObject().Get<UIWidget>())
        widget->MarkAsChanged();  // also one that has only a new colour so far
}

void UIElement::Started() {
    if (!SizeIsValid()) {
        GetObject().Send("UIElementNeedDefaultSize");
        if (!SizeIsValid()) mSize = {1, 1};
    }
    if (auto* collider = GetObject().Get<BoxCollider>())
        collider->size = {mSize, collider->size.z > 0 ? collider->size.z : 1};
    MarkParentNeedsLayout();
}

void UIElement::DoLayout() {
    needsLayout = false;
    if (!layoutChildren || !SizeIsValid()) return;
    if (NearlyZero(lastSize)) lastSize = mSize;
    auto* layout = GetObject().Get<UILayout>();
    if (layout && layout->IsEnabled()) {
        layout->Layout();
    } else {
        DefaultLayout();
    }
    lastSize = mSize;
}

Rect UIElement::PlaceFor(Vec2 before, Vec2 now) const {
    // One axis: the margins before and after the element, for the parent's old size and then the new one.
    struct Axis {
        float oldSize, newSize;
        bool isFlexible, keepsLow, keepsHigh;
        void Apply(float& position, float& size) const {
            const float low = position - size / 2 + oldSize / 2, high = oldSize / 2 - (position + size / 2);
            const float growth = newSize - oldSize, factor = oldSize == 0 ? 1 : newSize / oldSize;
            const float newLow = keepsLow ? low : isFlexible ? low * factor : low + growth * (keepsHigh ? 1 : 0.5f);
            const float newHigh = keepsHigh ? high : isFlexible ? high * factor : high + growth * (keepsLow ? 1 : 0.5f);
            size = newSize - newLow - newHigh;
            position = -newSize / 2 + newLow + size / 2;
        }
    };
    Vec2 position = LocalPosition(), size = mSize;
    auto has = [&](UIAutoSizing flag) { return Has(autoSizing, flag); };
    Axis{before.x, now.x, has(UIAutoSizing::FlexibleWidth), has(UIAutoSizing::LeftAnchor),
         has(UIAutoSizing::RightAnchor)}
        .Apply(position.x, size.x);
    Axis{before.y, now.y, has(UIAutoSizing::FlexibleHeight), has(UIAutoSizing::BottomAnchor),
         has(UIAutoSizing::TopAnchor)}
        .Apply(position.y, size.y);
    return {position.x, position.y, size.x, size.y};
}

void UIElement::DefaultLayout() {
    auto& children = GetObject().Children();
    for (size_t i = 0; i < children.size(); ++i) {
        auto* child = GetElement(*children[i]);
        if (!child) continue;
        child->FollowDesign();
        const Rect place = child->PlaceFor(lastSize, mSize);
        child->SetLocalPosition({place.x, place.y});
        child->lastSize = child->mSize;
        child->SetNewSize({place.width, place.height}, false);
        child->DoLayout();
    }
}

// Nothing has been shown yet, so nobody is told. Children pass on to theirs what they were designed for.
void UIElement::FollowDesign() {
    const Vec2 designed = std::exchange(designSize, Vec2(0));
    if (NearlyZero(designed) || NearlyEqual(designed, mSize)) return;
    for (auto& object : GetObject().Children()) {
        auto* child = GetElement(*object);
        if (!child) continue;
        const Rect place = child->PlaceFor(designed, mSize);
        child->SetLocalPosition({place.x, place.y});
        if (NearlyZero(child->designSize)) child->designSize = child->mSize;
        child->mSize = {place.width, place.height};
    }
}

void UIElement::SetSizeAndDoLayout(Vec2 newSize) {
    FollowDesign();
    lastSize = mSize;
    mSize = newSize;
    DoLayout();
    ForceSizeChangedOnAllChildren(GetObject());
}

void UIElement::ForceSizeChangedOnAllChildren(Object& object) {
    if (auto* element = GetElement(object)) element->SizeChanged();
    for (size_t i = 0; i < object.Children().size(); ++i) ForceSizeChangedOnAllChildren(*object.Children()[i]);
}

Rect UIElement::GetRectInLocalPos() const {
    const Vec2 corner = LocalPosition() - mSize / 2.f;
    return {corner.x, corner.y, mSize.x, mSize.y};
}
Rect UIElement::GetRectInWorldPos() const {
    const Vec2 corner = Vec2(GetTransform().Position()) - mSize / 2.f;
    return {corner.x, corner.y, mSize.x, mSize.y};
}
void UIElement::SetRectInLocalPos(const Rect& rect) {
    SetLocalPosition(rect.Center());
    mSize = {rect.width, rect.height};
}

namespace {
// From the centre to the pivot, turned with the element.
Vec2 ToPivot(const UIElement& element) {
    const Vec2 offset = element.Size() * (element.pivot - 0.5f);
    return Vec2(element.GetTransform().LocalRotation() * Vec3(offset, 0));
}
}  // namespace

Vec2 UIElement::PivotPosition() const { return LocalPosition() + ToPivot(*this); }
void UIElement::SetPivotPosition(Vec2 position) { SetLocalPosition(position - ToPivot(*this)); }
void UIElement::RotateAroundPivot(float degrees) {
    const Vec2 place = PivotPosition();
    GetTransform().SetLocalAngles({0, 0, degrees});
    SetPivotPosition(place);
}
void UIElement::ScaleAroundPivot(Vec2 size) {
    const Vec2 place = PivotPosition();
    SetNewSize(size, true);
    SetPivotPosition(place);
}

void UISafeAreaElement::Created() {
    const Vec2 screen = Device::ScreenSize();
    if (ScreenRect == Rect()) ScreenRect = SafeAreaRect = {0, 0, screen.x, screen.y};
    UIElement::Created();
}

void UISafeAreaElement::Enabled() {
    UIElement::Enabled();
    if (auto mark = std::exchange(pendingMarkForLayout, std::nullopt)) SetNewSize(mSize, *mark);
}

void UISafeAreaElement::SetNewSize(Vec2, bool markForLayout) {
    const Vec2 screen{ScreenRect.width, ScreenRect.height};
    auto viewSize = ViewSizeForScreen ? ViewSizeForScreen(GetObject(), screen) : std::nullopt;
    if (!viewSize || screen.x <= 0 || screen.y <= 0) {
        pendingMarkForLayout = markForLayout;
        return;
    }
    const Vec2 scale = *viewSize / screen;
    GetTransform().SetLocalPosition({scale * (SafeAreaRect.Center() - ScreenRect.Center()), 0});
    UIElement::SetNewSize(scale * Vec2(SafeAreaRect.width, SafeAreaRect.height), markForLayout);
}

namespace {
struct {
    Vec2 screen{0, 0};
    Rect area;
} snapshot;
bool hasNotch = false;

Rect LiveSafeArea() {
    const Vec2 screen = Device::ScreenSize();
    Rect area{0, 0, screen.x, screen.y};
    if (hasNotch) SafeArea::EmulateSafeArea(area);
    return area;
}
}  // namespace

void SetNotch(bool isThere) {
    hasNotch = isThere;
    snapshot = {};
}
void SafeArea::CreateSnapshot() { snapshot = {Device::ScreenSize(), LiveSafeArea()}; }
Rect SafeArea::GetSafeArea() { return snapshot.screen == Device::ScreenSize() ? snapshot.area : LiveSafeArea(); }

void SafeArea::EmulateSafeArea(Rect& area) {
    const Vec2 screen = Device::ScreenSize();
    if (screen.x < screen.y) {
        const float k = screen.y / 2436;
        area = {0, 102 * k, screen.x, screen.y - 234 * k};
    } else {
        const float k = screen.x / 2436;
        area = {132 * k, 63 * k, screen.x - 264 * k, screen.y - 63 * k};
    }
}

}  // namespace ui
