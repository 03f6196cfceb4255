/*
 * Reads two stored switches once at construction, then answers from memory and writes both back
 * whenever one changes.
 */
#include "game/audio/AudioSettings.h"

#include "game/foundation/LocalStorage.h"

namespace audio {

AudioSettings::AudioSettings(ILocalStorage& storage)
    : music(Load(storage, "AudioManager_music")), sounds(Load(storage, "AudioManager_sfx")) {}

AudioSettings::Switch AudioSettings::Load(ILocalStorage& storage, const char* key) {
    auto stored = storage.Unsigned("", key);
    const bool isOn = stored->Load() != "0";  // on until the player has turned it off
    return {std::move(stored), isOn};
}

void AudioSettings::Set(Switch& which, bool on, Event<>& turnedOn, Event<>& turnedOff) {
    // Setting the same value again neither saves nor raises an event.
    if (which.isOn == on) return;
    which.isOn = on;
    // Saved before the event is raised, so listeners find the new state.
    for (auto* one : {&music, &sounds}) one->stored->Save(one->isOn ? "1" : "0");
    (on ? turnedOn : turnedOff).Raise();
}

}  // namespace audio
