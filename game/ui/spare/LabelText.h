#pragma once

// The text of the label beside it, as one of an instantiator's parameters.

#include "game/ui/Label.h"

namespace ui {

class COMPONENT() REQUIRES(ui::UILabel) LabelText : public Component {
public:
    FIELD() std::string Text() const;
    void SetText(const std::string& text);
};

}  // namespace ui
