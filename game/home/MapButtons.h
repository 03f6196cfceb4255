#pragma once

// The buttons that the home screen itself has: play, music and sounds.

#include "game/audio/AudioSettings.h"
#include "game/home/HomeScreen.h"
#include "game/liveops/ButtonAreas.h"

namespace home {

// The look of the play button: the number of the next level.
class COMPONENT() PlayLevelButtonAnimations : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> levelLabel;
    void UpdateLevelNo(int levelNo, bool allLevelsCompleted) {
        if (levelLabel) levelLabel->SetText(allLevelsCompleted ? "" : std::to_string(levelNo));
    }
};

// What the play button starts; filled in by whoever plays levels.
class PlayButton {
public:
    Event<> Pressed;
    std::function<int()> NextLevelNumber = [] { return 1; };
    void Refresh();  // the number has changed

    explicit PlayButton(liveops::ButtonAreaModel& areas);

private:
    void Clicked();
    double lastPress = 0;
    Handle<PlayLevelButtonAnimations> look;
};

class COMPONENT() ToggleButton : public liveops::ButtonAreaButton {
public:
    FIELD() Handle<Object> onPivot;
    FIELD() Handle<Object> offPivot;
    void SetOn(bool on);
};

class AudioButtons {
public:
    AudioButtons(liveops::ButtonAreaModel& areas, audio::AudioToggle& toggle);

private:
    Handle<ToggleButton> sound, music;
    On soundChanged, musicChanged;
};

struct LevelFlowPlayButtonSystem : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
    } needs;
    PROVIDES PlayButton playButton{needs.areas};
};
using LevelFlowPlayButtonSystemBuilder = LevelFlowPlayButtonSystem;

struct SettingsSystem : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
        audio::AudioToggle& toggle;
    } needs;
    AudioButtons buttons{needs.areas, needs.toggle};
};
using SettingsSystemBuilder = SettingsSystem;

// Every counter on every screen.
struct InventoryLabels : composition::SystemComposer {
    struct Needs {
        IVisualInventory& inventory;
    } needs;
    composition::OnComponent<InventoryLabel> labels{composition::Timing::Created,
                                                    [this](auto& label) { label.StartListen(needs.inventory); }};
};

}  // namespace home
