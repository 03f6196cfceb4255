#pragma once

// The board as it is heard. Pieces that pop climb a scale until the next tap; others sound like what they are made of.

#include "game/audio/Sounds.h"
#include "game/match3/visual/VisualWorld.h"

namespace audio {

using match3::Entity;

class ASSET() BoardSoundSetup : public engine::DataAsset {
public:
    // Names of sounds; empty: silent.
    struct PieceSounds {
        FIELD() std::string piece;
        FIELD() std::string gone;     // without an entry a piece pops
        FIELD() std::string attacks;  // goes off by itself: not as a part of another one, which is heard then
        FIELD() std::string hit;      // and stays
        FIELD() std::string heals;    // gets a hit point back
        FIELD() std::string spawns;   // gives another piece
        FIELD() std::string gathers;  // what it waits for arrives
        FIELD() std::string opens;    // a switched one, and when it is among the last, which stay open
        FIELD() std::string shakes;   // in its last open turn
        FIELD() std::string appears;  // during play
        FIELD() std::string tapped;
        FIELD() std::vector<std::string> healths;  // by the hit points that are left, in place of `hit`
        FIELD() float delay = 0;                  // of all but `gone` and `gathers`, which are heard when they are seen
        FIELD() std::vector<std::string> counts;  // by where its counter stands then
    };
    FIELD() std::vector<PieceSounds> pieces;
    FIELD() float pauseBetweenPops = 0.045f;

    const PieceSounds* Find(const std::string& piece) const;
};

class COMPONENT() BoardSounds : public match3::VisualSystem {
public:
    FIELD() Handle<BoardSoundSetup> setup;
    BoardSounds();

protected:
    void LogicInitialize() override;
    void LogicEntityAdded(match3::Entity& piece) override;
    void VisualEntityAdded(Entity& twin) override;
    void VisualEntityRemoved(Entity& twin) override;
    void VisualStep(float dt) override;

private:
    void PlayLater(const std::string& sound, float delay);  // when playback has come there

    SoundPlayer pops{"Pops"};
    std::set<std::string> heard;    // in this frame: of several pieces only one
    std::vector<std::string> gone;  // pieces, in this frame
    std::unordered_map<const Entity*, On> landings;
    float untilNextPop = 0, sinceLanding = 0;
    int waitingPops = 0;
    std::vector<On> subscriptions;
};

}  // namespace audio
