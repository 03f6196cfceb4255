#pragma once

// In a step's content: somebody says a line as it appears.

#include "game/map/Speakers.h"

namespace tutorials {

class COMPONENT() ViewTutorialsSpeechBubble : public engine::Component {
public:
    FIELD() std::string text;
    FIELD() Handle<map::SpeechBubble> speechBubble;

protected:
    void Started() override {
        if (speechBubble && !text.empty()) speech.Start(speechBubble->Say(text));
    }

private:
    Fiber speech;
};

}  // namespace tutorials
