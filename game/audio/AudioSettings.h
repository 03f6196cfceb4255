#pragma once

// The player's two switches, music and sounds. They stay on the device and tell of every change.

#include "engine/base/Event.h"
#include "game/foundation/Names.h"

namespace foundation {
class ILocalStorage;
class ILocalStorageString;
}  // namespace foundation

namespace audio {

class AudioSettings {
public:
    explicit AudioSettings(ILocalStorage& storage);

    Event<> MusicOn, MusicOff, SoundEffectsOn, SoundEffectsOff;

    bool IsAllowedToPlayMusic() const { return music.isOn; }
    void SetIsAllowedToPlayMusic(bool allowed) { Set(music, allowed, MusicOn, MusicOff); }
    bool IsAllowedToPlaySoundEffects() const { return sounds.isOn; }
    void SetIsAllowedToPlaySoundEffects(bool allowed) { Set(sounds, allowed, SoundEffectsOn, SoundEffectsOff); }

private:
    struct Switch {
        std::shared_ptr<ILocalStorageString> stored;
        bool isOn;
    };
    static Switch Load(ILocalStorage& storage, const char* key);
    void Set(Switch& which, bool on, Event<>& turnedOn, Event<>& turnedOff);
    Switch music, sounds;
};

// The switches as buttons see them: told of every press, also of one that changes nothing.
class AudioToggle {
public:
    explicit AudioToggle(AudioSettings& settings) : settings(settings) {}
    Event<> SoundChanged, MusicChanged;
    bool Sound() const { return settings.IsAllowedToPlaySoundEffects(); }
    void SetSound(bool on) {
        settings.SetIsAllowedToPlaySoundEffects(on);
        SoundChanged.Raise();
    }
    bool Music() const { return settings.IsAllowedToPlayMusic(); }
    void SetMusic(bool on) {
        settings.SetIsAllowedToPlayMusic(on);
        MusicChanged.Raise();
    }

private:
    AudioSettings& settings;
};

}  // namespace audio
