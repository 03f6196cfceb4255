#pragma once

// A button of its own on the map, which opens the shop while that gives more coins. Now the counter of the coins says it.

#include "game/features/offers/coins-multiplier/CoinsMultiplier.h"

namespace features::coins_multiplier {

struct MultiplierMapButton {
    ShopCoinsMultiplier& feature;
    ButtonAreaRegistration& buttons;
    MapButton button{buttons,
                     {.area = ButtonAreaCategory::Features,
                      .look = "ShopView/ShopCoinsMultiplierMapButton",
                      .event = &feature.event,
                      .isThere = [this] { return feature.Multiplier() > 1; },
                      .clicked = [this] { return feature.needs.shop.PushAndWait(0); }}};
};

}  // namespace features::coins_multiplier
