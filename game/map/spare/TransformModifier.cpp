#include "game/map/spare/TransformModifier.h"

#include "engine/base/Collections.h"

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

void TransformMapPropModifier::UpdateVariation(const MapPropVariation& variation) {
    if (!targetProp) return;
    const auto& now = targetProp->GetTransform();
    std::erase_if(storedTransforms, [&](auto& stored) { return stored.variationName == variation.Name(); });
    storedTransforms.push_back({variation.Name(), now.LocalPosition(), now.LocalAngles(), now.LocalScale()});
}

void TransformMapPropModifier::RefreshVariations() {
    if (!sourceMapProp) return;
    for (auto& variation : sourceMapProp->Variations())
        if (variation && !Contains(storedTransforms, variation->Name(), &StoreableTransform::variationName))
            UpdateVariation(*variation);
}

}  // namespace map
