#include "game/features/fair/album/spare/PhotoFlip.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/SpriteVariants.h"

namespace features::album {

Routine<> PhotoAlbumPhotoDisplayAnimator::PlayFirstTimeAnimation(Handle<Texture> photo) {
    constexpr float halfWay = 0.25f;
    const Vec3 front(0), back(0, 180, 0);
    const Handle<Object> card = &GetObject();
    const Handle<ui::UITextureQuad> picture = photoTexture;
    co_await FiberAnimation::RotateTransform(card, front, back, {}, halfWay);
    if (picture) picture->SetTexture(photo);
    co_await FiberAnimation::RotateTransform(card, back, front, {}, halfWay);
}

}  // namespace features::album
