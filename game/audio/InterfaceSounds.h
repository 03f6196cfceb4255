#pragma once

// Buttons click, views slide in and out, bars climb a scale as they fill, coins ring as they come to their counter or leave
// it (AudioDatabase says how). A button or view that shall sound otherwise carries one of these components; any other part
// of a view sounds by an InterfaceSound.

#include "game/audio/Music.h"
#include "game/audio/SoundService.h"
#include "game/economy/VisualInventory.h"
#include "game/ui/Button.h"

namespace views {
class UIController;
}

namespace audio {

class UIViewSound : public engine::Component {
public:
    FIELD() std::string soundAsset;  // empty: silent
};
class COMPONENT() OverrideViewCreatedSound : public UIViewSound {};
class COMPONENT() OverrideViewDestroyedSound : public UIViewSound {};
class COMPONENT() OverrideButtonClickedSound : public UIViewSound {};

// Its ids are the names of the sounds: `object bubble +InterfaceSound whenShown=Message`.
class COMPONENT() InterfaceSound : public SoundComponent {};

class InterfaceSounds {
public:
    InterfaceSounds(views::UIController& views, economy::InventoryService& inventory,
                    economy::VisualInventory& visualInventory, Handle<AudioDatabase> database);

private:
    SoundService<InterfaceSound> sounds{Sounds::Find};
    SoundPlayer scale{"Filling"};
    float nextNote = 0;  // as soon as the bar is that far
    On clicked, filling, created, disappearing, started, landed, ended, paid;
};

}  // namespace audio
