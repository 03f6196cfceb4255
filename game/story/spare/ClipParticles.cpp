/*
 * Plays particle systems for an animation clip: either those listed under a given id, duplicates
 * included, or the ones found below the object.
 */
#include "game/story/spare/ClipParticles.h"

#include "engine/particles/ParticleSystem.h"

namespace story {

void PlayParticleEffectAnimationEvent::PlayParticleEffectWithId(std::string id) const {
    for (auto& one : particleEffectsWithIds)
        if (one.id == id && one.particleEffect) one.particleEffect->Play();
}

void PlayParticleEffectAnimationEvent::PlayAllParticleEffects() const {
    for (auto* one : GetObject().FindAllBelow<engine::ParticleSystem>()) one->Play();
}

}  // namespace story
