#pragma once

// Parts of the map's templates that work, and that nothing in the garden needs yet.

#include "game/map/Lights.h"
#include "game/map/Props.h"

namespace map {

class COMPONENT() TransformMapPropModifier : public MapPropModifier {
public:
    struct StoreableTransform {
        FIELD() std::string variationName;
        FIELD() Vec3 localPosition{0, 0, 0};
        FIELD() Vec3 localEulerAngles{0, 0, 0};
        FIELD() Vec3 localScale{1, 1, 1};
    };
    FIELD() Handle<MapProp> targetProp;
    FIELD() std::vector<StoreableTransform> storedTransforms;

protected:
    void Run(const MapPropVariation& currentVariation) override;
};

// Shows it only while the darkness is in a range.
class COMPONENT() MapDayNightToggle : public DayCycle {
public:
    FIELD() float onRangeStart = 0, onRangeEnd = 1;

protected:
    float Alpha() const override;
};

}  // namespace map
