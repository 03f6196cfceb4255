#include "game/tutorials/spare/Follower.h"

namespace tutorials {

void TutorialElementFollower::SetupElement(const Stage& stage) {
    target = FindInView(stage.view, followTutorialViewElementPath);
    LateUpdate();
}

void TutorialElementFollower::LateUpdate() {
    if (target) GetTransform().SetPosition(target->transform.Position());
}

}  // namespace tutorials
