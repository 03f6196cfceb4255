#include "game/liveops/FeatureHandler.h"

namespace liveops {

FeatureActivationBase::FeatureActivationBase(FeatureManager& manager, IFeatureTypeHandler& handler)
    : manager(manager), handler(handler), ended(manager.OnFeatureEnded, [this](FeatureEnded& over) {
          if (over.Instance.Feature().Type == this->handler.facts.type) FeatureDeactivated.Raise(over.Instance);
      }) {
    handler.missing = [this] { return Missing(); };
    manager.RegisterFeatureHandler(handler);
}

std::string FeatureActivationBase::FeatureID() const {
    auto* running = manager.GetActivatedFeature(handler);
    return running ? running->Id() : "";
}

std::string FeatureActivationBase::Missing() const {
    if (!FeatureEnabled()) return "FeatureEnabled";
    auto feature = manager.GetAvailableFeature(handler);
    return feature ? RequirementsFor(feature->Id).Missing() : "AvailableFeature";
}

bool FeatureActivationBase::Begin(ActivatedFeatureInstanceData* begun) {
    if (!begun) return false;
    const std::string id = begun->Id();
    SetupFeatureInstance(*begun);
    for (auto* running : manager.GetActivatedFeatures(handler))  // where it is now
        if (running->Id() == id) return FeatureActivated.Raise(*running), true;
    return true;
}

bool FeatureActivationBase::ActivateFeature() { return Begin(manager.ActivateFeature(handler)); }

void FeatureActivationBase::EndOrBegin() {
    if (ShouldDeactivateFeature()) {
        DeactivateFeature();
    } else if (ShouldActivateFeature()) {
        ActivateFeature();
    }
}

bool FeatureActivationBase::ShouldActivateLocalFeature(int unlockedLevelIndex) const {
    return FeatureEnabled() && !HasActiveFeature() && manager.CanActivateLocalFeature(handler) &&
           ShouldActivateLocalFeatureInternal(unlockedLevelIndex);
}

bool FeatureActivationBase::ActivateLocalFeature() {
    return Begin(manager.ActivateLocalFeature(handler, LocalFeatureDuration()));
}

}  // namespace liveops
