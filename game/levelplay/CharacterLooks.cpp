/*
 * Picks a random background and the matching sprites for the current character, leaving in place
 * whatever has no replacement.
 */
#include "game/levelplay/CharacterLooks.h"

#include "engine/assets/Resources.h"
#include "game/foundation/Random.h"

namespace levelplay {

void CharacterLooks::DressBackground() {
    if (!background || needs.characters.Database().recommendedDictatesBackground) return;
    // Remembered so that a change event for the same character does not draw another random
    // picture.
    shownFor = needs.characters.Current().id;
    const auto path = foundation::GetRandom(needs.characters.Current().ingameBackgrounds);
    if (auto picture = engine::Resources::Load<engine::Texture>(path))
        background->GetObject().Get<ui::UITextureQuad>()->SetTexture(picture);
}

void CharacterLooks::Dress(RpgCharacterSpriteChanger& sprite) const {
    const auto found = sprite.sprites.find(needs.characters.Current().id);
    if (found != sprite.sprites.end()) sprite.GetObject().Get<ui::UISprite>()->SetSprite(found->second);
}

}  // namespace levelplay
