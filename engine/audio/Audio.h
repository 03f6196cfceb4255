#pragma once

// Sounds, and what plays them.
//
//     Handle<Sound> pop = Resources::Load<Sound>("Audio/Pop1");
//     AudioSource source;
//     source.sound = pop;
//     source.SetPitch(1.2f);
//     source.Play();
//
// A source keeps its time by the game's clock, whether or not anything can be heard: tests, headless runs and machines
// without a sound card behave like all others.

#include "engine/base/Asset.h"

namespace engine {

class Sound : public Asset {
public:
    Sound(int channels, int sampleRate, float length, std::string ogg = {});
    ~Sound() override;
    static std::unique_ptr<Sound> Decode(std::string ogg);  // none if it can't be read

    const int channels, sampleRate;
    const std::string ogg;                   // decoded when it is first heard, music bit by bit while it plays
    float Length() const { return length; }  // seconds
    bool IsMusic() const { return length > 12; }

    unsigned buffer = 0;  // for the device

private:
    const float length;
};

class MusicStream;

class AudioSource {
public:
    AudioSource();
    AudioSource(const AudioSource&) = delete;
    ~AudioSource();

    Handle<Sound> sound;

    void Play();  // from the start, or from where SetTime has put it
    void Stop();  // back to the start
    void Pause();
    void UnPause();
    bool IsPlaying() const;  // not while paused, and not after the end

    float Time() const;  // after a natural end, the sound's length
    void SetTime(float seconds);
    float Progress() const { return IsPlaying() ? Time() / sound->Length() : 1; }

    void SetVolume(float volume);  // heard between 0 and 1
    void SetPitch(float pitch);
    void SetLoop(bool loop);
    float Volume() const { return volume; }

private:
    void Apply();
    float volume = 1, pitch = 1;
    bool loop = false;
    bool isRunning = false;
    double startedAt = 0;  // of the clock
    float offset = 0;      // played before that
    unsigned voice = 0;    // of the device, while it can be heard
    std::unique_ptr<MusicStream> stream;
};

struct Audio {
    static void Open();  // the sound card, if there is one; nothing is heard before, or on a virtual clock
    static void Close();
    // All others fade out and play on unheard, if their volume is set in each frame. None: they are heard again.
    static void SetSolo(const AudioSource* source);
    static bool IsSilent();
};

// Nothing is heard while one of these is there, such as in the background or under an advertisement. The player's own switches
// stay as they are.
class Silence {
public:
    Silence();
    ~Silence();
    Silence(const Silence&) = delete;
};

}  // namespace engine
