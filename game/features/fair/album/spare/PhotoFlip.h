#pragma once

// Turns a photo over where it hangs, and half-way it has become another one. The album lets new photos come near instead.
//
//     co_await flip->PlayFirstTimeAnimation(photo);

#include "game/features/fair/album/PhotoAlbumView.h"

namespace features::album {

class COMPONENT() PhotoAlbumPhotoDisplayAnimator : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> photoTexture;
    Routine<> PlayFirstTimeAnimation(Handle<Texture> photo);
};

}  // namespace features::album
