#pragma once

// A kind of card for single items that have something to tell, such as extra lives. Today they are on the same card as all
// other items.

#include "game/features/season/pass/SeasonCards.h"

namespace features::season {

class COMPONENT() SeasonPassItemWithCustomTooltipCardPooledObject : public SeasonPassPooledObjectBase {
    bool Fits(const Group& group, const CardServices& services) const override {
        return KindOfWords(group, services) == "CustomItem";
    }
};

}  // namespace features::season
