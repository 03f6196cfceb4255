#pragma once

// One object for a language, another one for all others.

#include "game/foundation/Localization.h"
#include "game/views/View.h"

namespace views {

using namespace ui;

// One of two objects, by the player's language.
class COMPONENT() LocalizationPivotChanger : public Component {
public:
    FIELD() LanguageCode languageCode = LanguageCode::EN;
    FIELD() Handle<Object> offPivot;
    FIELD() Handle<Object> onPivot;

protected:
    void Started() override;
};

}  // namespace views
