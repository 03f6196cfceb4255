#pragma once

// What the player hears. Read this first.
//
//     Sounds::Play("Coin");                       // Audio/Coin, or the authored SoundEffectAsset of that name
//     SoundPlayer pops{"Pops"};                   // keeps its own place in a sequence
//     pops.PlaySequential();                      // a cascade climbs a scale
//
// The player's switches are AudioSettings.

#include "engine/audio/Audio.h"
#include "engine/base/Asset.h"
#include "engine/base/Event.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace audio {

using engine::AudioSource;

// One of several that may be heard.
struct AudioData {
    FIELD() Handle<engine::Sound> sound;
    FIELD() std::string bundle;  // in place of a sound: it lies alone in this one, and is left out until that is there
    FIELD() float volume = 1;
    FIELD() float randomWeight = 1;
    bool IsThere() const;
};

// Plays one of them, and keeps its bundle open meanwhile.
class Clip : public AudioSource {
public:
    Clip();
    ~Clip();
    bool Take(const AudioData& data);  // false: it can't be read

private:
    On use;
};

// A sound with variations. A plain sound file does without.
class ASSET() SoundEffectAsset : public engine::DataAsset {
public:
    enum class PitchMode { Multiplier, Tonal };  // Tonal: a semitone for each 1 above 1
    FIELD() std::vector<AudioData> audioData;
    FIELD() float cooldown = 0;       // seconds between two plays of one player
    FIELD() float pitchVariance = 0;  // random, up and down
    FIELD() float pitchForAllVariations = 1;
    FIELD() float sequentialPitch = 0;  // for each step of a sequence
    FIELD() PitchMode pitchMode = PitchMode::Multiplier;
    FIELD() int maxPool = 2;                   // so many at once
    FIELD() bool ignoreAtMaxPoolSize = false;  // one more is dropped; else it takes the place of the oldest
    FIELD() float lowerVolumePerPlayingSound = 0;
    FIELD() int maxDownloadAttempts = 1;  // in a run of the game, to get the bundles that are missing
};

class SoundPlayer {
public:
    explicit SoundPlayer(Handle<SoundEffectAsset> asset) : asset(asset) {}
    explicit SoundPlayer(const std::string& name);

    void Play();            // one of the variations
    void PlaySequential();  // the next one
    void Restart() { sequentialStep = -1; }
    void Stop();
    bool IsPlaying() const;

private:
    void Play(size_t index);
    float CalculatePitch() const;

    Handle<SoundEffectAsset> asset;
    std::shared_ptr<Clip> source;
    int sequentialStep = -1;
    double lastPlayedTimestamp = 0;
};

struct Sounds {
    static void Play(const std::string& name);
    static void Play(const Handle<SoundEffectAsset>& effect);
    // A file that is none of the game's own; the latest of each name is kept.
    static void Play(const std::string& name, const Handle<engine::Sound>& sound);
    static Handle<SoundEffectAsset> Find(const std::string& name);  // none is told once
    static int NumOfAudioSourcesPlaying();                          // music too
    static inline bool AreOn = true;                                // the player's switch
};

}  // namespace audio
