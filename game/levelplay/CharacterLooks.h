#pragma once

// Level screens dress after the character: what is behind the board, and the colour of the boosters that he offers.

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/levelplay/Characters.h"
#include "game/ui/Sprite.h"
#include "game/ui/SpriteVariants.h"

namespace levelplay {

// On a picture behind a level.
class COMPONENT() REQUIRES(ui::UITextureQuad) BackgroundForCharacter : public engine::Component {};

class COMPONENT() REQUIRES(ui::UISprite) RpgCharacterSpriteChanger : public engine::Component {
public:
    FIELD() std::map<std::string, std::string> sprites;  // by character; for others it stays as it is
};

// Takes the character's colour.
class COMPONENT() REQUIRES(ui::UIWidget) ColorChangeByCharacter : public engine::Component {};

struct CharacterLooks : composition::SystemComposer {
    struct Needs {
        RpgModel& characters;
    } needs;
    Handle<BackgroundForCharacter> background;
    std::string shownFor;  // the id of this character
    composition::OnComponent<BackgroundForCharacter> backgrounds{composition::Timing::Created, [this](auto& created) {
                                                                     background = &created;
                                                                     DressBackground();
                                                                 }};
    composition::OnComponent<RpgCharacterSpriteChanger> sprites{composition::Timing::Created,
                                                                [this](auto& created) { Dress(created); }};
    composition::OnComponent<ColorChangeByCharacter> tinted{
        composition::Timing::Created, [this](auto& created) {
            created.GetObject().template Get<ui::UIWidget>()->SetColor(needs.characters.Current().uiColorTint);
        }};
    On changed{needs.characters.ChangedCharacter, [this] {
                   if (shownFor != needs.characters.Current().id) DressBackground();  // he may have stayed who he was
               }};

    void DressBackground();
    void Dress(RpgCharacterSpriteChanger& sprite) const;
};

}  // namespace levelplay
