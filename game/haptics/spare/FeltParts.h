#pragma once

// Parts of a template that the player feels, such as a lever that clicks into place. They are given the haptics by themselves:
//
//     button lever +FeltPart whenPressed=Lever -> PressFelt

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/haptics/Haptics.h"

namespace haptics {

class COMPONENT() FeltPart : public engine::Component {
public:
    FIELD() std::string whenPressed;  // a sequence
    HANDLER void PressFelt() {
        if (haptics) haptics->Play(whenPressed);
    }
    void Inject(const HapticFeedback& given) { haptics = &given; }

private:
    const HapticFeedback* haptics = nullptr;
};

struct FeltParts : composition::SystemComposer {
    struct Needs {
        HapticFeedback& haptics;
    } needs;
    composition::OnComponent<FeltPart> parts{composition::Timing::Created,
                                             [this](FeltPart& part) { part.Inject(needs.haptics); }};
};

}  // namespace haptics
