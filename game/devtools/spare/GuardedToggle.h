#pragma once

// A switch that a developer can always turn, only on, only off, or never. It looks different while he can't:
//
//     object switch +CheatToggleWidget interactiveCheckmark=/open nonInteractiveCheckmark=/shut interactiveState=NeverInteractive
//         area open 118x66 +CheatToggleWidgetCheckmark checkmark=/open/tick +UIButton -> Click
//         area shut 118x66 +CheatToggleWidgetCheckmark checkmark=/shut/tick

#include "engine/scene/Component.h"
#include "engine/scene/Object.h"
#include "game/foundation/Names.h"

namespace devtools {

class COMPONENT() CheatToggleWidgetCheckmark : public engine::Component {
public:
    FIELD() Handle<engine::Object> checkmark;
    void SetCheckmarkVisible(bool visible) const { checkmark->SetActive(visible); }
};

class COMPONENT() CheatToggleWidget : public engine::Component {
public:
    enum class InteractiveState {
        AlwaysInteractive,
        InteractiveWhenDisabled,
        InteractiveWhenEnabled,
        NeverInteractive
    };
    FIELD() Handle<CheatToggleWidgetCheckmark> interactiveCheckmark, nonInteractiveCheckmark;
    FIELD() InteractiveState interactiveState = InteractiveState::AlwaysInteractive;
    engine::Event<bool> Toggled;

    void Setup(bool isEnabled) {
        isToggleEnabled = isEnabled;
        for (auto& mark : {interactiveCheckmark, nonInteractiveCheckmark}) mark->SetCheckmarkVisible(isEnabled);
        interactiveCheckmark->GetObject().SetActive(IsInteractive());
        nonInteractiveCheckmark->GetObject().SetActive(!IsInteractive());
    }
    HANDLER void Click() {
        if (!IsInteractive()) return;
        Setup(!isToggleEnabled);
        Toggled.Raise(isToggleEnabled);
    }

private:
    bool IsInteractive() const {
        using enum InteractiveState;
        return interactiveState == AlwaysInteractive ||
               interactiveState == (isToggleEnabled ? InteractiveWhenEnabled : InteractiveWhenDisabled);
    }
    bool isToggleEnabled = false;
};

}  // namespace devtools
