#include "game/views/spare/SafeAreaPosition.h"

#include "game/ui/Element.h"

namespace views {

void SafeAreaPositionHandler::Started() {
    if (aspectLayout) {
        aspectLayout->Layout();
        aspectLayout->SetEnabled(false);
    }
    Object* parent = GetObject().Parent();
    auto *outer = parent ? GetElement(*parent) : nullptr, *own = GetElement(GetObject());
    if (!outer || !own) return;
    const float excess = own->Size().y - outer->Size().y;
    if (excess > 0) own->SetLocalPosition(own->LocalPosition() + Vec2(0, moveDownards ? -excess / 2 : excess / 2));
}

}  // namespace views
