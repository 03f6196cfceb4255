#include "game/views/spare/ParticleEffectVariations.h"

#include "engine/base/Random.h"

namespace views {

using engine::GlobalRandom;

void ParticleEffectVariations::PlayRandomEffect() {
    std::vector<Handle<engine::ParticleSystem>> there;
    for (auto& system : particleSystems)
        if (system) {
            system->GetObject().SetActive(false);
            there.push_back(system);
        }
    if (there.empty()) return;
    auto& chosen = there[GlobalRandom::Int(0, static_cast<int>(there.size()))];
    chosen->GetObject().SetActive(true);
    chosen->Play();
}

}  // namespace views
