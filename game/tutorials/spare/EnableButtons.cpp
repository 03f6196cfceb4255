#include "game/tutorials/spare/EnableButtons.h"

#include "game/ui/Button.h"

namespace tutorials {

void TutorialElementEnableButtons::SetupElement(const Stage& stage) {
    for (auto& button : FindButtons(stage.view, enableButtonsViewElementPath)) button->SetEnabled(true);
}

}  // namespace tutorials
