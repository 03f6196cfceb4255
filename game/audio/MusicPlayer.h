#pragma once

// Plays a collection: tunes of one mood, one after the other in an order that does not repeat itself soon, each fading
// into the next.
//
//     MusicPlayer player(collection, Channel::Music, settings);
//     player.PlayShuffledPlayList();
//     player.Step(part);                  // each frame, with the part of its volume that shall be heard

#include "game/audio/AudioSettings.h"
#include "game/audio/Sounds.h"

namespace audio {

class ASSET() MusicCollectionAsset : public engine::DataAsset {
public:
    FIELD() std::vector<AudioData> audioData;
    FIELD() float crossFadeDuration = 3;   // seconds before a tune's end
    FIELD() std::vector<float> cuePoints;  // where the first tune may begin, in seconds
    std::optional<size_t> latest;          // whoever plays it next begins with another one
};

enum class Channel { Music, SoundEffects };  // whose switch silences it

class MusicPlayer {
public:
    MusicPlayer(Handle<MusicCollectionAsset> music, Channel channel, const AudioSettings& settings)
        : music(music), channel(channel), settings(settings) {}

    void Play();                  // one tune, once
    void PlayShuffledPlayList();  // without end
    void Stop();
    void Pause();
    void UnPause();
    bool IsPlaying() const { return !isPaused && !voices.empty(); }
    void Step(float part);
    const engine::Sound* Playing() const { return voices.empty() ? nullptr : &*voices.back().source->sound; }
    float Volume() const { return voices.empty() ? 0 : voices.back().source->Volume(); }

private:
    struct Voice {
        std::unique_ptr<Clip> source;
        float volume, part, fading;  // by which the part changes each second
    };
    bool IsAllowedToPlay() const;
    std::optional<size_t> PickNext();
    bool Start(std::optional<size_t> index, float from, float fadeIn);
    float RandomCuePoint() const;

    const Handle<MusicCollectionAsset> music;
    const Channel channel;
    const AudioSettings& settings;
    std::vector<Voice> voices;   // the last one is the present tune; the others fade or ring out
    std::vector<float> weights;  // of the tunes; one that has been played climbs back to its own
    std::optional<size_t> previous;
    bool isPlayList = false, isPaused = false;
};

}  // namespace audio
