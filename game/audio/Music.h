#pragma once

// Music lies on a stack: the track on top is heard, those below wait and go on from where they were.
//
//     auto track = tracks.Push({party});        // the music before fades out and pauses
//     track->Exit();                            // fades out; then the music before fades in again
//
// MusicPlayer pushes what belongs to the owner of the full screen, by the name of its class, and what a view brings
// along as its ViewMusicTrack. A screen without music of its own keeps what was playing.

#include "game/audio/AudioSettings.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FullScreenManager.h"
#include "game/views/Presentation.h"

namespace audio {

struct MusicTrackData {
    FIELD() Handle<engine::Sound> music;
    FIELD() float volume = 0.6f;
    FIELD() bool loop = true;  // else the track ends with its music
};

class MusicTrack {
public:
    explicit MusicTrack(const MusicTrackData& data);
    Event<> OnTrackExit;  // it is over, however it ended

    void Exit() { isExiting = true; }
    void ExitImmediate();
    bool IsPlaying() const { return source.IsPlaying(); }
    float Volume() const { return source.Volume(); }

private:
    friend class MusicTrackStack;
    void Step(bool isOnTop, bool isMusicOn);
    bool IsOver() const { return !isPaused && !source.IsPlaying(); }

    AudioSource source;
    const float volume;
    float part = 1;  // of the volume
    bool isPaused = false, isExiting = false;
};

class MusicTrackStack {
public:
    explicit MusicTrackStack(AudioSettings& settings);
    std::shared_ptr<MusicTrack> Push(const MusicTrackData& data);  // none while the player has music switched off
    void Pop();                                                    // ends all tracks; nothing follows
    const engine::Sound* Playing() const;                          // on top

private:
    void Step();
    AudioSettings& settings;
    std::vector<std::shared_ptr<MusicTrack>> tracks;  // the lowest first
    std::shared_ptr<MusicTrack> leaving;              // fades out after Pop
    On frame;
};

class ASSET() AudioDatabase : public engine::DataAsset {
public:
    struct FullScreenMusic : MusicTrackData {
        FIELD() std::string type;  // the owner's class
    };
    FIELD() std::vector<FullScreenMusic> fullScreenMusic;
};

// On a view: its own music, from its opening until it closes.
class COMPONENT() ViewMusicTrack : public engine::Component, public MusicTrackData {
public:
    FIELD() bool muteScreenTrackOnExit = false;  // then silence, until a screen with other music comes
};

class MusicPlayer {
public:
    MusicPlayer(FullScreenManager& screens, views::UIController& views, AudioSettings& settings,
                MusicTrackStack& tracks, Handle<AudioDatabase> database);

private:
    struct ScreenTrack {
        const engine::Sound* music;
        std::shared_ptr<MusicTrack> track;
    };
    const MusicTrackData* MusicOf(const FullScreenManager::Owner& owner) const;
    std::vector<ScreenTrack>::iterator TrackOf(const MusicTrackData* music);
    bool IsReplaced(const ChangeInfo& change);
    void PlayScreenMusic(const MusicTrackData* music);
    Routine<> ScreenChanged(ChangeInfo change);
    void ViewOpens(views::UIView& view);
    void ViewCloses(views::UIView& view);

    MusicTrackStack& tracks;
    const Handle<AudioDatabase> database;
    // An entry stays while screens without music come and go, also when its track has been silenced.
    std::vector<ScreenTrack> screenTracks;  // the lowest first
    std::map<const views::UIView*, std::shared_ptr<MusicTrack>> viewTracks;
    const MusicTrackData* screenMusic = nullptr;  // of the present screen
    On changes, changed, musicOn, viewOpens, viewCloses;
};

}  // namespace audio
