#include "game/liveops/spare/FeatureActiveInstantiator.h"

#include "game/liveops/FeatureManager.h"

namespace liveops {

void FeatureActiveInstantiator::Created() {
    auto* features = FeatureManager::Instance();
    auto* handler = features ? features->FindHandler(featureType) : nullptr;
    if (handler && features->HasActiveFeature(*handler)) UIInstantiator::Created();
}

}  // namespace liveops
