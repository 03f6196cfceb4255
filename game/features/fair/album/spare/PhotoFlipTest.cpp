#include "game/features/fair/album/spare/PhotoFlip.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Graphics.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/SpriteVariants.h"

namespace features::album {

TEST(PhotoFlipTest, HalfWayItHasBecomeAnotherOne) {
    engine::Clock::MakeVirtual();
    auto& flip = Object::Create("photo").Add<PhotoAlbumPhotoDisplayAnimator>();
    flip.photoTexture = flip.GetObject().Add<ui::UITextureQuad>();
    const Fiber turning(flip.PlayFirstTimeAnimation(Texture::White()));
    const auto goOn = [](float seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) engine::Application::Step(1 / 60.0f);
    };
    goOn(0.2f);
    EXPECT_FALSE(flip.photoTexture->texture);
    goOn(0.15f);
    EXPECT_TRUE(flip.photoTexture->texture);
    EXPECT_FALSE(turning.IsTerminated());
    goOn(0.25f);
    EXPECT_TRUE(turning.IsTerminated());
    EXPECT_NEAR(flip.GetTransform().LocalAngles().y, 0, 0.01f);
    engine::Scene::Clear();
}

}  // namespace features::album
