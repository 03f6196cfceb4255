#pragma once

// A lesson that leads through a list.

#include "game/tutorials/Elements.h"

namespace tutorials {

struct TutorialScrollData {
    FIELD() int indexToScroll = 0;
    FIELD() float scrollDuration = 0;
    FIELD() float delayAfterScroll = 0;
    FIELD() engine::Curve animationCurve;
};

class COMPONENT() TutorialElementScroller : public TutorialElement {
public:
    class IExtension : public ITutorialDataProviderElement {
    public:
        virtual std::vector<TutorialScrollData> GetScrollDefinition() const = 0;
    };
    FIELD() std::string scrollTutorialViewElementPath;
    FIELD() std::vector<TutorialScrollData> scrollDefinitions;
    FIELD() float delayBeforeStart = 0;
    void SetupElement(const Stage& stage) override;
};

}  // namespace tutorials
