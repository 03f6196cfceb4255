#pragma once

// A thing of the map that stands elsewhere with another look.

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

    void UpdateVariation(const MapPropVariation& variation);  // with this look it shall stand as it does now
    void RefreshVariations();                                 // and with each that has no place of its own yet

protected:
    void Run(const MapPropVariation& currentVariation) override;
};

}  // namespace map
