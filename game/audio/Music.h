#pragma once

// Music lies on a stack: the track on top is heard, those below wait and go on from where they were.
//
//     auto track = tracks.Push({party});        // the music before fades out and pauses
//     track->Exit();                            // fades out; then the music before fades in again
//
// ScreenMusic pushes what belongs to the owner of the full screen, by the name of its class, and what a view brings along
// as its ViewMusicTrack. A screen without music of its own keeps what was playing. Its ambience, such as birds in a
// garden, is no music: it belongs to the sounds, and lies beside the stack.

#include "engine/scene/Component.h"
#include "game/audio/MusicPlayer.h"
#include "game/foundation/FullScreenManager.h"

namespace views {
class UIController;
class UIView;
}  // namespace views

namespace audio {

struct MusicTrackData {
    FIELD() Handle<MusicCollectionAsset> music;
    FIELD() bool loop = true;  // else the track ends after one tune
};

class MusicTrack {
public:
    MusicTrack(const MusicTrackData& data, const AudioSettings& settings);
    Event<> OnTrackExit;  // it is over, however it ended

    void Exit() { isExiting = true; }
    void ExitImmediate();
    bool IsPlaying() const { return player.IsPlaying(); }
    float Volume() const { return player.Volume(); }

private:
    friend class MusicTrackStack;
    void Step(bool isOnTop);
    bool IsOver() const { return !isPaused && !player.IsPlaying(); }

    const Handle<MusicCollectionAsset> music;
    MusicPlayer player;
    float part = 1;  // of the volume
    bool isPaused = false, isExiting = false;
};

class MusicTrackStack {
public:
    explicit MusicTrackStack(AudioSettings& settings);
    std::shared_ptr<MusicTrack> Push(const MusicTrackData& data);  // none while the player has music switched off
    void Pop();                                                    // ends all tracks; nothing follows
    const MusicCollectionAsset* Playing() const;                   // on top

private:
    void Step();
    AudioSettings& settings;
    std::vector<std::shared_ptr<MusicTrack>> tracks;   // the lowest first
    std::vector<std::shared_ptr<MusicTrack>> leaving;  // fade out after Pop
    On frame;
};

class ASSET() AudioDatabase : public engine::DataAsset {
public:
    struct FullScreenMusic : MusicTrackData {
        FIELD() std::string type;  // the owner's class
    };
    struct FullScreenAmbientSoundData {
        FIELD() std::string type;
        FIELD() Handle<MusicCollectionAsset> ambient;
        FIELD() std::string soundFx;  // heard now and then; may be empty
        FIELD() float minTimeBetweenSoundFx = 5;
        FIELD() float maxTimeBetweenSoundFx = 12;
    };
    enum class InventoryItemSoundType {
        UsedItemStarted,
        UsedItemCompleted,
        ReceivedItemStarted,
        ReceivedItemCompleted
    };
    struct InventoryAudio {
        FIELD() std::string inventoryItem;  // none: all that have no entry of their own
        FIELD() InventoryItemSoundType type = InventoryItemSoundType::ReceivedItemCompleted;
        FIELD() std::string soundDefinition;
    };
    FIELD() std::vector<FullScreenMusic> fullScreenMusic;
    FIELD() std::vector<FullScreenAmbientSoundData> fullScreenAmbient;
    FIELD() std::vector<InventoryAudio> inventoryAudio;
    // Of views that are seen to move, and of buttons, unless they have one of their own; empty: silent.
    FIELD() std::string viewSlideIn = "ViewOpen", viewSlideOut = "ViewClose", defaultButtonClick = "Button";

    const std::string& GetInventoryAudio(const std::string& item, InventoryItemSoundType type) const;  // may be empty
};

// On a view: its own music, from its opening until it closes.
class COMPONENT() ViewMusicTrack : public engine::Component, public MusicTrackData {
public:
    FIELD() bool muteScreenTrackOnExit = false;  // then silence, until a screen with other music comes
};

class ScreenMusic {
public:
    ScreenMusic(FullScreenManager& screens, views::UIController& views, AudioSettings& settings,
                MusicTrackStack& tracks, Handle<AudioDatabase> database);

private:
    struct ScreenTrack {
        const MusicCollectionAsset* music;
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

// What surrounds the present screen, and fades as that comes and goes. It follows the switch of the sounds.
class AmbientTrack {
public:
    AmbientTrack(FullScreenManager& screens, AudioSettings& settings, Handle<AudioDatabase> database);
    bool IsPlaying() const { return player && player->IsPlaying(); }
    float Volume() const { return player ? player->Volume() : 0; }

private:
    const AudioDatabase::FullScreenAmbientSoundData* AmbienceOf(const FullScreenManager::Owner& owner) const;
    Routine<> Play(AudioDatabase::FullScreenAmbientSoundData ambience);

    AudioSettings& settings;
    const Handle<AudioDatabase> database;
    std::optional<MusicPlayer> player;
    bool isLeaving = false;  // the screen
    On changes, changed, soundsOff;
    Fiber fiber;
};

}  // namespace audio
