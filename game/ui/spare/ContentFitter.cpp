#include "game/ui/spare/ContentFitter.h"

#include "game/ui/UIMath.h"

namespace ui {

void UIContentFitter::Layout() {
    std::vector<std::pair<UIElement*, Vec3>> places;
    UIBounds bounds;
    for (auto* child : GetChildElements(All)) {
        places.emplace_back(child, child->GetTransform().Position());
        bounds.Encapsulate(child->GetRectInWorldPos());
    }
    if (places.empty()) bounds = {{0, 0}, {0, 0}};
    Element().SetNewSize(bounds.Size(), false);
    GetTransform().SetPosition({bounds.Center(), GetTransform().Position().z});
    for (auto& [child, place] : places) child->GetTransform().SetPosition(place);
}

void LabelContentFitter::Layout() {
    if (!label) return;
    const float width = std::max(minWidth, GetElement(label->GetObject())->Size().x + 2 * sideMargins);
    const Vec2 pivot = Element().PivotPosition();
    Element().SetSize({width, Element().Size().y});
    Element().SetPivotPosition(pivot);
}

}  // namespace ui
