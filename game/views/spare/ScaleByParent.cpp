#include "game/views/spare/ScaleByParent.h"

#include "game/ui/Element.h"
#include "game/ui/UIMath.h"

namespace views {

void ScaleTransformByParentUISize::Update() {
    Object* parent = GetObject().Parent();
    auto* element = parent ? GetElement(*parent) : nullptr;
    if (!element || NearlyEqual(element->Size(), lastParentSize)) return;
    lastParentSize = element->Size();
    const Vec2 fit = lastParentSize / glm::max(referenceSize, Vec2(1));
    GetTransform().SetLocalScale({Vec2(std::min(fit.x, fit.y)), 1});
}

}  // namespace views
