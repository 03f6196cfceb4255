#include "game/story/spare/BlackBarSlave.h"

namespace story {

void BlackBarSlave::Follow() {
    auto* screen = views::UIViewManager::Instance();
    const auto* bars = screen ? screen->FindView<BarsView>() : nullptr;
    if (!bars) return;
    const auto& bar = isTop ? bars->topBarWidget : bars->bottomBarWidget;
    GetTransform().SetPosition({Vec2(bar->GetTransform().Position()), GetTransform().Position().z});
}

}  // namespace story
