#include "game/map/Pictures.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/scene/Curve.h"
#include "game/map/Definitions.h"

namespace map {

int GetSortingLayer(MapZLayer layer, bool isBackground) {
    const int rank = layer == MapZLayer::Flat ? 0 : layer == MapZLayer::Upright ? 1 : 2;
    return rank + (isBackground && layer != MapZLayer::Overlay ? 0 : 2);
}

void MapArea::SetOpen(bool open) {
    isOpen = open;
    if (auto* tended = GetObject().FindChild("Tended")) tended->SetActive(open);
    if (auto* locked = GetObject().FindChild("Locked")) locked->SetActive(!open);
    SetVividness(open ? 1.f : 0.f);
}

Color MapArea::Shade() const { return engine::Mix({0.63f, 0.7f, 0.77f, 1}, Color(), vividness); }

void MapArea::SetVividness(float to) {
    vividness = to;
    for (auto* picture : GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include))
        picture->FieldsChanged();
}

const ui::UIAtlas* MapProjectedImage::UsedAtlas() const {
    if (atlas) return &atlas->Last();
    auto* area = GetObject().FindAbove<MapArea>();
    return area && area->atlas ? &area->atlas->Last() : nullptr;
}

void MapProjectedImage::SetSprite(std::string name) {
    sprite = std::move(name);
    isFilled = false;
}

void MapProjectedImage::Fill() const {
    isFilled = true;
    mesh.Clear();
    glowing.Clear();
    material = nullptr;
    auto* used = UsedAtlas();
    auto* picture = used ? used->GetSprite(SpriteName()) : nullptr;
    if (!picture) return;
    material = used->SpriteMaterial();
    const float unit = used->pixelSize * picture->pixelSizeFactor;
    const Vec2 size = Vec2(picture->outer.width, picture->outer.height) * unit,
               low = offset + Vec2(-picture->pivot.x, picture->pivot.y - picture->outer.height) * unit;
    picturePlace = {isMirrored ? -low.x - size.x : low.x, low.y, size.x, size.y};
    textureArea = used->TexCoords(picture->outer);
    textureArea.y = 1 - textureArea.Top();  // from the top of the picture
    if (isMirrored) textureArea = {textureArea.Right(), textureArea.y, -textureArea.width, textureArea.height};
    auto* area = GetObject().FindAbove<MapArea>();
    mesh.AddQuad(picturePlace, textureArea, engine::Premultiplied(area ? tint * area->Shade() : tint));
    FillGlow();
}

// Once more, and lighter by so much: alpha 0 adds.
void MapProjectedImage::FillGlow() const {
    glowing.Clear();
    if (glow <= 0) return;
    engine::Pixel light = engine::Premultiplied({glow, glow, glow, 1});
    light.a = 0;
    glowing.AddQuad(picturePlace, textureArea, light);
}

void MapProjectedImage::SetGlow(float to) {
    glow = to;
    if (isFilled) FillGlow();
}

Rect MapProjectedImage::PicturePlace() const {
    if (!isFilled) Fill();
    return picturePlace;
}

Rect MapProjectedImage::SeenAt() const {
    const Rect own = PicturePlace();
    const Vec2 foot(ClientGameSetup::Get().FromWorld(GetTransform().Position())), scale(GetTransform().Scale());
    return {foot.x + own.x * scale.x, foot.y + own.y * scale.y, own.width * scale.x, own.height * scale.y};
}

std::vector<Vec2> MapProjectedImage::Foot() const {
    auto* used = UsedAtlas();
    auto* picture = used ? used->GetSprite(SpriteName()) : nullptr;
    std::vector<Vec2> outline;
    if (!picture) return outline;
    const Vec3 place = GetTransform().Position();
    for (auto corner : picture->foot) {
        if (isMirrored) corner = {-corner.y, -corner.x};  // right becomes left where it is seen
        outline.push_back(Vec2(place.x, place.z) + corner * GetTransform().Scale().x);
    }
    return outline;
}

Rect SeenAt(const Object& object) {
    Rect all;
    for (auto* picture : object.FindAllBelow<MapProjectedImage>()) {
        const Rect one = picture->SeenAt();
        if (picture->zLayer == MapZLayer::Flat || one.width <= 0) continue;
        all = Around(all, one);
    }
    return all;
}

Rect Around(const Rect& a, const Rect& b) {
    if (a.width <= 0) return b;
    const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.Right(), b.Right()) - x, std::max(a.Top(), b.Top()) - y};
}

void PlaceInFront(Object& object, Vec2 onPicture, float screenWidth) {
    constexpr float drawnFor = 720, forward = 300;
    auto& view = ClientGameSetup::Get();
    object.transform.SetPosition(view.OnGround(onPicture) - forward * view.Forward());
    object.transform.SetLocalRotation(view.Rotation());
    object.transform.SetLocalScale(Vec3(screenWidth / drawnFor));
}

Handle<engine::Texture> MapProjectedImage::Picture() const {
    if (!isFilled) Fill();
    return material ? material->texture : nullptr;
}

bool MapProjectedImage::IsOpaqueAt(Vec2 onPicture) const {
    if (!Picture()) return false;
    const Rect seen = SeenAt();
    const Vec2 part = (onPicture - Vec2(seen.x, seen.y)) / Vec2(seen.width, seen.height);
    if (part.x < 0 || part.y < 0 || part.x >= 1 || part.y >= 1) return false;
    return material->texture->IsOpaque(
        {textureArea.x + part.x * textureArea.width, textureArea.Top() - part.y * textureArea.height});
}

void MapProjectedImage::Collect(std::vector<engine::Submesh>& submeshes) {
    if (!isFilled) Fill();
    sortingLayer = GetSortingLayer(zLayer, isBackground);
    auto& transform = GetTransform();
    if (const unsigned version = transform.Version(); !place || place->version != version) {
        auto& view = ClientGameSetup::Get();
        const Vec3 foot = transform.Position();
        engine::Matrix toWorld = glm::translate(engine::Matrix(1), foot) * glm::mat4_cast(view.Rotation());
        if (turn != 0) toWorld = glm::rotate(toWorld, glm::radians(turn), Vec3(0, 0, 1));
        place = {version, glm::scale(toWorld, transform.Scale())};
        if (!isLocked) sortingDistance = glm::dot(view.Forward(), foot) - order;
    }
    submeshes.push_back({&mesh, material, &place->toWorld});
    if (!glowing.indices.empty()) submeshes.push_back({&glowing, material, &place->toWorld});
}

}  // namespace map
