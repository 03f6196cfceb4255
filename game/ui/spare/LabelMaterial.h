#pragma once

// Draws one label with a material of its own, such as one whose shader lets the letters shine.

#include "game/ui/Label.h"
#include "game/ui/Text.h"

namespace ui {

// The label's own font measures and draws the letters. The material takes their picture, so it serves one font only.
class COMPONENT() UILabelFontMaterialOverrider : public engine::Component {
public:
    FIELD() Handle<UILabel> label;
    FIELD() Handle<Material> fontOverrideMaterial;

protected:
    void Created() override;

private:
    std::unique_ptr<UIFont> font;
};

}  // namespace ui
