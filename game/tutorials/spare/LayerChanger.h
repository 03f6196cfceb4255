#pragma once

// Lifts a part of the view above the darkness of a lesson.

#include "game/tutorials/Elements.h"

namespace tutorials {

class COMPONENT() TutorialElementLayerChanger : public TutorialElement {
public:
    FIELD() std::string elementPathToChangeLayer;
    void SetupElement(const Stage& stage) override;
    void Teardown() override;

private:
    Handle<Object> target;
    Handle<UIView> view;
};

}  // namespace tutorials
