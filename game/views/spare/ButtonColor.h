#pragma once

// A button's colour by its name.

#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() ButtonColor : public Component {
public:
    enum class ColorType { Green = 0, Blue = 1, Yellow = 2, Orange = 3, Red = 4, Grey = 5, Pink = 6, White = 7 };
    struct ColorInfo {
        FIELD() ColorType color = ColorType::Green;
        FIELD() std::string spriteName;
        FIELD() Handle<UIFontStyle> fontStyle;
    };
    FIELD() Handle<UISprite> sprite;
    FIELD() Handle<UILabel> label;
    FIELD() std::vector<ColorInfo> colorInfos;
    FIELD() ColorType color = ColorType::Green;
    FIELD() std::optional<ColorInfo> defaultState;  // for a colour that the list lacks
    void SetColor(ColorType value);

protected:
    void Started() override { SetColor(color); }
};

}  // namespace views
