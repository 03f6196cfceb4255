#pragma once

// The tag of a sprite under its other name. LinkSpriteAtlases (Sprite.h) takes both.

#include "game/ui/Sprite.h"

namespace ui {

class COMPONENT() StrippedSpriteAtlasTag : public StrippedBrindleUISpriteAtlasTag {};

}  // namespace ui
