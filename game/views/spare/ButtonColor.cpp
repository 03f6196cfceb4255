#include "game/views/spare/ButtonColor.h"

namespace views {

void ButtonColor::SetColor(ColorType value) {
    color = value;
    auto found = std::ranges::find(colorInfos, value, &ColorInfo::color);
    const ColorInfo* info = found != colorInfos.end() ? &*found : defaultState ? &*defaultState : nullptr;
    if (!info) return;
    if (sprite) sprite->SetSprite(info->spriteName);
    if (label && info->fontStyle) label->SetFontStyle(info->fontStyle);
}

}  // namespace views
