#pragma once

// Particles that a clip of animation plays at one of its moments: {"time": 0.4, "method": "PlayParticleEffectWithId", "text": "Dust"}.

#include "engine/scene/Component.h"
#include "game/foundation/Names.h"

namespace engine {
class ParticleSystem;
}

namespace story {

class COMPONENT() PlayParticleEffectAnimationEvent : public engine::Component {
public:
    struct ParticleEffectsWithId {
        FIELD() std::string id;
        FIELD() Handle<engine::ParticleSystem> particleEffect;
    };
    FIELD() std::vector<ParticleEffectsWithId> particleEffectsWithIds;
    HANDLER void PlayParticleEffectWithId(std::string id) const;
    HANDLER void PlayAllParticleEffects() const;  // on and below its object
};

}  // namespace story
