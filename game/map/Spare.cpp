/*
 * Gives a prop the position, angles and scale stored for its current variation, and shows things
 * by darkness, wholly or not at all.
 */
#include "game/map/Spare.h"

namespace map {

void TransformMapPropModifier::Run(const MapPropVariation& currentVariation) {
    // If several entries bear the same name, the last one wins.
    for (auto& stored : storedTransforms) {
        if (!targetProp || stored.variationName != currentVariation.Name()) continue;
        auto& transform = targetProp->GetTransform();
        transform.SetLocalPosition(stored.localPosition);
        transform.SetLocalAngles(stored.localEulerAngles);
        transform.SetLocalScale(stored.localScale);
    }
}

float MapDayNightToggle::Alpha() const {
    // The ends may come in either order: 0.8 and 0.2 mean from 0.2 to 0.8, both included.
    const auto [from, to] = std::minmax(onRangeStart, onRangeEnd);
    const float darkness = MapLighting::Darkness();
    return from <= darkness && darkness <= to ? 1 : 0;
}

}  // namespace map
