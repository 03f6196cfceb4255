/*
 * Sends a camera's drawing into a texture of the screen's size and brings it to the screen by a
 * material whenever the camera has drawn, while a shared list tells which picture of a camera is
 * the latest.
 */
#include "engine/render/CameraPicture.h"

#include "engine/graphics/Device.h"

namespace engine {

CameraPicture::CameraPicture(Camera& camera, const Material& look)
    : camera(camera), material(look), clear(camera.clear), background(camera.background) {
    // The camera already bears an earlier picture's settings, so what it had before the first is
    // passed along, and whichever ends last can restore it.
    if (const auto* other = LatestOf(camera)) {
        clear = other->clear;
        background = other->background;
    }
    const Vec2 size = Device::ScreenSize();
    picture = std::make_unique<Texture>(static_cast<int>(size.x), static_cast<int>(size.y), true);
    material.texture = *picture;
    Take();
    drawn = On(camera.Drawn, [this](Camera& drawing) {
        if (drawing.target != picture.get()) return;
        if (Prepare) Prepare();
        DrawPicture(nullptr, material);
    });
    all.push_back(this);
}

CameraPicture::~CameraPicture() {
    drawn.End();
    // Out of the list first, or LatestOf would find this one again.
    std::erase(all, this);
    if (!camera || camera->target != picture.get()) return;
    if (auto* other = LatestOf(*camera)) {
        other->Take();
        return;
    }
    camera->target = nullptr;
    camera->clear = clear;
    camera->background = background;
}

CameraPicture* CameraPicture::LatestOf(const Camera& camera) {
    const auto found =
        std::ranges::find(all.rbegin(), all.rend(), &camera, [](auto* one) { return one->camera.Get(); });
    return found == all.rend() ? nullptr : *found;
}

void CameraPicture::Take() {
    camera->target = *picture;
    camera->clear = Clear::Color;
    camera->background = {0, 0, 0, 0};
}

}  // namespace engine
