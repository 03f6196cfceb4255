#pragma once

// All that sounds by itself once the game has started: music, buttons and views. Boards bring their own sounds along.

#include "engine/assets/Resources.h"
#include "engine/scene/Application.h"
#include "game/audio/InterfaceSounds.h"
#include "game/audio/Music.h"
#include "game/composition/SystemComposer.h"
#include "game/views/UIController.h"

namespace audio {

struct VistelAudioSystem : composition::SystemComposer {
    struct Needs {
        AudioSettings& settings;
        FullScreenManager& screens;
        views::UIController& views;
        economy::InventoryService& inventory;
        economy::VisualInventory& visualInventory;
    } needs;
    composition::Step open{[] { engine::Audio::Open(); }};
    composition::Step sounds{[this] { Sounds::AreOn = needs.settings.IsAllowedToPlaySoundEffects(); }};
    On soundsOn{needs.settings.SoundEffectsOn, [] {
                    Sounds::AreOn = true;
                    Sounds::Play("Toggle");  // the click of the switch came while they were off
                }};
    On soundsOff{needs.settings.SoundEffectsOff, [] { Sounds::AreOn = false; }};
    std::optional<engine::Silence> inBackground;
    On paused{engine::Application::PauseChanged,
              [this](bool isPaused) { isPaused ? void(inBackground.emplace()) : inBackground.reset(); }};
    PROVIDES MusicTrackStack musicTracks{needs.settings};
    const Handle<AudioDatabase> database = engine::Resources::Load<AudioDatabase>("Audio/AudioDatabase");
    ScreenMusic music{needs.screens, needs.views, needs.settings, musicTracks, database};
    AmbientTrack ambience{needs.screens, needs.settings, database};
    InterfaceSounds interfaceSounds{needs.views, needs.inventory, needs.visualInventory, database};
};

}  // namespace audio
