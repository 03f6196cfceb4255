#include "game/tutorials/spare/LayerChanger.h"

namespace tutorials {

void TutorialElementLayerChanger::SetupElement(const Stage& stage) {
    view = stage.view;
    target = FindInView(stage.view, elementPathToChangeLayer);
    if (target) target->SetLayerBelow(GetObject().layer);
}

void TutorialElementLayerChanger::Teardown() {
    if (target) target->SetLayerBelow(view ? view->GetObject().layer : 0);
}

}  // namespace tutorials
