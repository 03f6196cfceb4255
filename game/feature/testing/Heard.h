#pragma once

// Whether somebody plays a sound, in a test:
//
//     const Heard chime("PowerPiece");
//     game.Play("tap rocket");
//     EXPECT_TRUE(chime.Was());

#include "game/audio/Sounds.h"

namespace features {

class Heard {
public:
    explicit Heard(const std::string& name)
        : effect(audio::Sounds::Find(name)),
          usual(std::exchange(effect->audioData, {{&sound}})),
          cooldown(std::exchange(effect->cooldown, 0.0f)) {}  // the test before may have played it just now
    Heard(const Heard&) = delete;
    ~Heard() { effect->audioData = usual, effect->cooldown = cooldown; }
    bool Was() const { return sound.HandleCount() > 1; }  // besides the effect, by a source, which keeps it for a while

private:
    engine::Sound sound{1, 1000, 10};
    const Handle<audio::SoundEffectAsset> effect;
    const std::vector<audio::AudioData> usual;
    const float cooldown;
};

}  // namespace features
