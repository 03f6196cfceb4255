#pragma once

// For levels that one character plays alone: who it is, and which level, in place of the choice on the start view. There are
// none yet.

#include "game/foundation/Localization.h"
#include "game/levelplay/Characters.h"
#include "game/ui/Label.h"

namespace levelplay {

class COMPONENT() OnlyCharacter : public engine::Component {
public:
    FIELD() Handle<Object> odrinContainer;  // everybody's
    FIELD() Handle<Object> pemmetContainer;
    FIELD() Handle<ui::UILabel> levelLabel;
    FIELD() std::vector<Handle<Object>> objectsToDisable;  // meanwhile

    void Show(std::string_view characterId, int humanLevel) {
        if (levelLabel) levelLabel->SetText(fmt::format("{} {}", L::Get("Level"), humanLevel));
        // As whom everybody begins.
        const bool isEverybodys = characterId == RpgPersistableState().CurrentCharacterId;
        Switch(isEverybodys, !isEverybodys);
    }
    void Hide() { Switch(false, false); }

private:
    void Switch(bool isOdrin, bool isPemmet) {
        const bool isShown = isOdrin || isPemmet;
        if (odrinContainer) odrinContainer->SetActive(isOdrin);
        if (pemmetContainer) pemmetContainer->SetActive(isPemmet);
        if (levelLabel) levelLabel->GetObject().SetActive(isShown);
        for (auto& object : objectsToDisable)
            if (object) object->SetActive(!isShown);
    }
};

}  // namespace levelplay
