#include "game/story/spare/BlackBarSlave.h"

namespace story {

void BlackBarSlave::Follow() {
    auto* screen = views::UIViewManager::Instance();
    const auto* bars = screen ? screen->FindView<BarsView>() : nullptr;
    if (!bars) return;
    const auto& bar = isTop ? bars->topBarWidget : bars->bottomBarWidget;
    const Vec3 place = GetTransform().LocalPosition(), followed = bar->GetTransform().LocalPosition();
    GetTransform().SetLocalPosition({place.x, followed.y, place.z});
}

}  // namespace story
