#pragma once

// An element of a lesson that stays at a part of the view, or in the middle while there is none.

#include "game/tutorials/Elements.h"

namespace tutorials {

class COMPONENT() TutorialElementFollower : public TutorialElement {
public:
    FIELD() std::string followTutorialViewElementPath;
    void SetupElement(const Stage& stage) override;

protected:
    void LateUpdate() override;

private:
    Handle<Object> target;
};

}  // namespace tutorials
