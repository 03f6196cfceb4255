#pragma once

// A lesson that lets buttons be tapped.

#include "game/tutorials/Elements.h"

namespace tutorials {

class COMPONENT() TutorialElementEnableButtons : public TutorialElement {
public:
    FIELD() std::string enableButtonsViewElementPath;
    void SetupElement(const Stage& stage) override;
};

}  // namespace tutorials
