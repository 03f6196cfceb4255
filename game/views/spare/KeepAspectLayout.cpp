#include "game/views/spare/KeepAspectLayout.h"

#include "game/ui/UIMath.h"

namespace views {

void UIKeepAspectLayout::Layout() {
    const float height = Element().Size().y;
    for (auto* child : GetChildElements(All)) {
        child->SetSize({height * Aspect(child->Size()), height});
        child->SetLocalPosition({0, 0});
    }
}

}  // namespace views
