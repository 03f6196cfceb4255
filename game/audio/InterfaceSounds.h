#pragma once

// Buttons click, views slide in and out. A button or view that shall sound otherwise carries one of these components.

#include "game/audio/Sounds.h"
#include "game/ui/Button.h"
#include "game/views/Presentation.h"

namespace audio {

class UIViewSound : public engine::Component {
public:
    FIELD() std::string soundAsset;  // empty: silent
};
class COMPONENT() OverrideViewCreatedSound : public UIViewSound {};
class COMPONENT() OverrideViewDestroyedSound : public UIViewSound {};
class COMPONENT() OverrideButtonClickedSound : public UIViewSound {};

class InterfaceSounds {
public:
    explicit InterfaceSounds(views::UIController& views);

private:
    On clicked, created, disappearing;
};

}  // namespace audio
