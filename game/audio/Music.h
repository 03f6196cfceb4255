#pragma once

// Which music plays: that of the owner of the whole screen, by the name of its class. A screen without music of its own
// keeps what was playing.

#include "game/audio/AudioSettings.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/FullScreenManager.h"

namespace audio {

class ASSET() AudioDatabase : public engine::DataAsset {
public:
    struct FullScreenMusic {
        FIELD() std::string type;  // the owner's class
        FIELD() Handle<engine::Sound> music;
        FIELD() float volume = 0.6f;
    };
    FIELD() std::vector<FullScreenMusic> fullScreenMusic;
    FIELD() float fadeDuration = 0.6f;
};

class MusicPlayer {
public:
    MusicPlayer(FullScreenManager& screens, AudioSettings& settings);

    void PlayScreenMusic(const std::string& ownerClass);
    const engine::Sound* Playing() const { return current ? &*current->sound : nullptr; }

private:
    struct Track : AudioSource {
        float full = 1, part = 0;  // of its volume
    };
    Routine<> Change(const AudioDatabase::FullScreenMusic* next);
    void ApplyVolume(Track& track) const;

    AudioSettings& settings;
    Handle<AudioDatabase> database;
    std::shared_ptr<Track> current, leaving;
    On changed, on, off;
    Fiber fiber;
};

}  // namespace audio
