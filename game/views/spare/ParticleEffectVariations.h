#pragma once

// One of several bursts, each time another one.

#include "engine/particles/ParticleSystem.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() ParticleEffectVariations : public Component {
public:
    FIELD() std::vector<Handle<engine::ParticleSystem>> particleSystems;
    void PlayRandomEffect();  // one of them, and the others vanish
};

}  // namespace views
