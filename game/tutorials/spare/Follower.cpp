#include "game/tutorials/spare/Follower.h"

namespace tutorials {

void TutorialElementFollower::SetupElement(const Stage& stage) {
    target = FindInView(stage.view, followTutorialViewElementPath);
    LateUpdate();
}

void TutorialElementFollower::LateUpdate() {
    GetTransform().SetPosition(target ? target->transform.Position() : Vec3(0));
}

}  // namespace tutorials
