#include "game/map/spare/TransformModifier.h"

namespace map {

void TransformMapPropModifier::Run(const MapPropVariation& currentVariation) {
    for (auto& stored : storedTransforms) {
        if (!targetProp || stored.variationName != currentVariation.Name()) continue;
        auto& transform = targetProp->GetTransform();
        transform.SetLocalPosition(stored.localPosition);
        transform.SetLocalAngles(stored.localEulerAngles);
        transform.SetLocalScale(stored.localScale);
    }
}

}  // namespace map
