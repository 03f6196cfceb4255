#pragma once

// A kind of card for single items that have something to tell, such as extra lives. The present ones share that of all items.

#include "game/features/season/pass/SeasonCards.h"

namespace features::season {

class COMPONENT() SeasonPassItemWithCustomTooltipCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices& services) const override {
        return KindOfWords(group, services) == "CustomItem";
    }
};

}  // namespace features::season
