#pragma once

// When the phone vibrates by itself, and where the player switches that off.

#include "game/haptics/Haptics.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/match3/effects/EffectPool.h"
#include "game/settings/Settings.h"

namespace haptics {

struct HapticFeedbackClientSystemComposer : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        analytics::IAnalytics& analytics;
        liveops::ButtonAreaModel& areas;
        levelplay::LevelCompletedSequenceFactory& wins;
    } needs;
    PROVIDES HapticFeedback haptics{needs.settings, needs.analytics};
    std::optional<settings::SettingsSwitch> toggle;  // only where it does something
    composition::Step offer{[this] {
        if (HapticFeedback::IsDeviceSupported())
            toggle.emplace(
                needs.areas, "Settings/HapticsToggleButton", [this] { return haptics.IsEnabled(); },
                [this](bool on) { haptics.SetEnabled(on); });
    }};
    On changed{haptics.HapticChanged, [this] {
                   if (toggle) toggle->Refresh();
               }};
    On effect{match3::EffectPool::EffectSpawned,
              [this](const std::string& name, match3::SpawnedEffect&) { haptics.Play(name); }};
    On won{needs.wins.LevelCompletedSequenceCreated, [this] { haptics.Play("LevelCompleted"); }};
};

}  // namespace haptics
