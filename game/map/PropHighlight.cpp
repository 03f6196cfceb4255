#include "game/map/PropHighlight.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"
#include "game/map/Definitions.h"
#include "game/map/Map.h"
#include "game/map/PropParts.h"

namespace map {

namespace {

enum Order { Veil = 10, Halo, Prop };  // above everything else on the map
constexpr float fading = 0.2f;         // seconds, of the veil

using Materials = std::vector<std::unique_ptr<engine::Material>>;

void SetAlpha(const Materials& materials, float alpha) {
    for (auto& one : materials) one->floats["_Alpha"] = alpha;
}

Routine<> Lift(Handle<Object> veil, Materials materials) {
    OnExit gone{[&] {
        if (veil) veil->DestroyNow();
    }};
    co_await foundation::FiberAnimation::Animate(fading, [&](float part) { SetAlpha(materials, 1 - part); });
}

engine::MeshRenderer& AddPicture(const std::string& name, Object& parent, const Rect& place,
                                 const Handle<engine::Texture>& texture, Materials& materials, int order) {
    Object& object = Object::Create(name, &parent);
    object.layer = Map::Layer;
    object.transform.SetRotation(ClientGameSetup::Get().Rotation());
    auto& quad = object.Add<engine::MeshRenderer>();
    quad.mesh.AddQuad(place, {0, 0, 1, 1}, engine::Pixel());
    materials.push_back(std::make_unique<engine::Material>());
    materials.back()->texture = texture;
    quad.material = materials.back().get();
    quad.sortingLayer = GetSortingLayer(MapZLayer::Overlay, false);
    quad.sortingOrder = order;
    return quad;
}

}  // namespace

void PropHighlight::Show(MapProp& prop) {
    Restore();
    const bool isRoom = IsBackground(prop.GetObject());
    for (auto* picture : BodyOf(prop.GetObject())) {
        raised.push_back({picture, picture->zLayer, nullptr});
        if (!isRoom && picture->zLayer != MapZLayer::Flat) Raise(raised.back());
    }
    if (!isRoom) Cover(prop);
    glow.Start(Glow());
}

void PropHighlight::Cover(MapProp& prop) {
    const auto texture = engine::Resources::Load<engine::Texture>("Backgrounds/MapSpot");
    if (texture) {
        constexpr float clear = 1;  // the picture is as large as the gap in the veil
        const Vec2 size = Vec2(texture->width, texture->height) * clear, middle(0, size.y / 6);
        auto& quad =
            AddPicture("Veil", prop.GetObject(), {middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y},
                       texture, materials, Veil);
        // Beyond its picture the veil goes on in the colour of its edge.
        constexpr float far = 4000;
        const Rect inner{middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y};
        const Rect edge{0.002f, 0.002f, 0, 0};
        quad.mesh.AddQuad({-far, inner.Top(), 2 * far, far}, edge, engine::Pixel());
        quad.mesh.AddQuad({-far, inner.y - far, 2 * far, far}, edge, engine::Pixel());
        quad.mesh.AddQuad({-far, inner.y, far + inner.x, inner.height}, edge, engine::Pixel());
        quad.mesh.AddQuad({inner.Right(), inner.y, far - inner.Right(), inner.height}, edge, engine::Pixel());
        veil = quad.GetObject();
    }
}

void PropHighlight::Raise(Raised& one) {
    auto& picture = *one.picture;
    auto* area = AreaWithPicturesOf(picture.GetObject());
    if (const auto texture = area ? area->LoadPicture("Icons/" + picture.SpriteName() + "Halo") : nullptr) {
        constexpr float margin = 26;  // of the halo's picture, round that of the prop
        Rect place = picture.PicturePlace();
        place = {place.x - margin, place.y - margin, place.width + 2 * margin, place.height + 2 * margin};
        one.halo = AddPicture("Halo", picture.GetObject(), place, texture, materials, Halo).GetObject();
    }
    picture.zLayer = MapZLayer::Overlay;
    picture.sortingOrder = Prop;
    picture.FieldsChanged();
}

Routine<> PropHighlight::Glow() {
    for (float time = 0;; co_await Frame{}) {
        time += speed * engine::Clock::FrameTime();
        shownFor += engine::Clock::FrameTime();
        SetAlpha(materials, std::min(shownFor / fading, 1.f));
        for (auto& one : raised)
            if (one.picture) one.picture->SetGlow(strength * (0.5f - 0.5f * std::cos(time)));
    }
}

void PropHighlight::Leave() {
    if (veil) foundation::FiberCtrl::Pool.Run(Lift(veil, std::move(materials)), true);
    veil = nullptr;
    Restore();
}

void PropHighlight::Restore() {
    glow.Terminate();
    for (auto& [picture, layer, halo] : raised) {
        if (halo) halo->DestroyNow();
        if (!picture) continue;
        picture->zLayer = layer;
        picture->sortingOrder = 0;
        picture->SetGlow(0);
        picture->FieldsChanged();
    }
    raised.clear();
    if (veil) veil->DestroyNow();
    materials.clear();
}

}  // namespace map
