#pragma once

// The board as it is heard. Pieces that pop climb a scale until the next tap; others sound like what they are made of.

#include "game/audio/Sounds.h"
#include "game/match3/visual/VisualWorld.h"

namespace audio {

using match3::Entity;

class ASSET() BoardSoundSetup : public engine::DataAsset {
public:
    struct PieceSound {
        FIELD() std::string piece;
        FIELD() std::string sound;
    };
    FIELD() std::vector<PieceSound> destroyed;  // others pop
    FIELD() float pauseBetweenPops = 0.045f;
};

class COMPONENT() BoardSounds : public match3::VisualSystem {
public:
    FIELD() Handle<BoardSoundSetup> setup;
    BoardSounds();

protected:
    void LogicInitialize() override;
    void VisualEntityAdded(Entity& twin) override;
    void VisualEntityRemoved(Entity& twin) override;
    void VisualStep(float dt) override;

private:
    SoundPlayer pops{"Pops"};
    std::vector<std::string> gone;  // in this frame
    std::unordered_map<const Entity*, On> landings;
    float untilNextPop = 0, sinceLanding = 0;
    int waitingPops = 0;
    std::vector<On> subscriptions;
};

}  // namespace audio
