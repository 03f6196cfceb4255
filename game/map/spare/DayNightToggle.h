#pragma once

// What the map shows only while the darkness is in a range.

#include "game/map/Lights.h"

namespace map {

class COMPONENT() MapDayNightToggle : public DayCycle {
public:
    FIELD() float onRangeStart = 0, onRangeEnd = 1;

protected:
    float Alpha() const override;
};

}  // namespace map
