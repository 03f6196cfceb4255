#include "game/views/spare/DizzyStars.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"

namespace views {

using engine::Clock;

constexpr float turn = 2 * std::numbers::pi_v<float>;

void DizzyStars::Initialize() {
    for (int i = 0; i < numStars; ++i) {
        Object& star = Object::Create(std::to_string(i), &GetObject());
        star.layer = GetObject().layer;
        star.Add<UIElement>().mSize = {spriteSize, spriteSize};
        auto& sprite = star.Add<UISprite>();
        sprite.SetAtlas(atlas);
        sprite.SetSprite(spriteName);
        sprites.push_back(&star);
    }
}

void DizzyStars::Update() {
    const Vec2 radius = GetElementSize(GetObject()) / 2.f;
    for (size_t i = 0; i < sprites.size(); ++i) {
        const float angle = speed * static_cast<float>(engine::Clock::SceneTime()) +
                            turn * static_cast<float>(i) / static_cast<float>(sprites.size());
        const Vec3 place{std::sin(angle) * radius.x, std::cos(angle) * radius.y, std::cos(angle) * 0.1f};
        if (sprites[i]) sprites[i]->transform.SetLocalPosition(place);
    }
}

}  // namespace views
