#include "game/views/WholeScreen.h"

#include "game/views/View.h"

namespace views {

void WholeScreenElement::SetNewSize(Vec2, bool markForLayout) {
    const auto* view = GetObject().FindAbove<UIView>();
    if (!view || SafeAreaRect.width <= 0 || SafeAreaRect.height <= 0) return;
    const Vec2 free{SafeAreaRect.width, SafeAreaRect.height},
        unitsPerPixel = view->CalculateViewSizeForScreen(free) / free;
    SetLocalPosition(unitsPerPixel * (ScreenRect.Center() - SafeAreaRect.Center()));
    UIElement::SetNewSize(glm::max(unitsPerPixel * Vec2(ScreenRect.width, ScreenRect.height), leastSize),
                          markForLayout);
}

}  // namespace views
