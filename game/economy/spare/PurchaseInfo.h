#pragma once

// What is known of a purchase, and whether its payment came later. Today only statistics tell the two apart.

#include "game/economy/GameItems.h"

namespace economy {

struct PurchaseInfo : PurchaseInfoDto {
    bool IsDeferred = false;
};

}  // namespace economy
