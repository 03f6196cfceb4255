#pragma once

// A button that opens the shop, for any template that wants one. While the shop is open, a press changes nothing.

#include "game/composition/ComponentLifecycle.h"
#include "game/features/shop/screen/ShopScreen.h"

namespace features::shop {

class COMPONENT() ShopButton : public engine::Component {
public:
    BUTTON(OnClicked) Event<> ButtonClicked;
};

struct ShopButtons : composition::SystemComposer {
    struct Needs {
        ShopScreen& shop;
    } needs;
    std::map<ShopButton*, On> clicks;
    composition::OnComponent<ShopButton> buttons{
        composition::Timing::Created,
        [this](auto& button) { clicks[&button] = On(button.ButtonClicked, [this] { needs.shop.Push(0); }); },
        [this](auto& button) { clicks.erase(&button); }};
};

}  // namespace features::shop
