#include "game/map/Opening.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/map/Lighting.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"
#include "game/map/PropAnimators.h"
#include "game/ui/Label.h"

namespace map {

using engine::Resources;
using engine::Template;

namespace {

const auto popUp = engine::Curve::Smooth({{0, 0}, {0.45f, 1.16f}, {0.7f, 0.94f}, {1, 1}});
const auto swellAndGo = engine::Curve::Smooth({{0, 0}, {0.3f, -0.15f}, {1, 1}});

// From left to right, as seen.
float Turn(const Object& piece, const Rect& seenAt) {
    const float x = ClientGameSetup::Get().FromWorld(piece.transform.Position()).x;
    return std::clamp((x - seenAt.x) / std::max(seenAt.width, 1.f), 0.f, 1.f);
}

Routine<> Vanish(Handle<Object> piece, float delay) {
    co_await Wait{delay};
    auto* picture = piece ? piece->Get<MapProjectedImage>() : nullptr;
    if (!picture) co_return;
    if (picture->zLayer == MapZLayer::Flat) {  // the wild ground fades
        co_await FiberAnimation::Animate(0.6f, [=](float part) {
            auto* one = piece ? piece->Get<MapProjectedImage>() : nullptr;
            if (!one) return;
            one->tint.a = 1 - part;
            one->FieldsChanged();
        });
        co_return;
    }
    FiberCtrl::Pool.Run(ShowEffectAt(piece, Resources::Load<Template>("Effects/ThicketPuff"), 1), true);
    const Vec3 scale = piece->transform.LocalScale();
    co_await FiberAnimation::ScaleTransform(piece, scale, Vec3(0), swellAndGo, 0.3f);
    if (piece) piece->SetActive(false);
}

Routine<> PopUp(Handle<Object> piece, float delay) {
    const Vec3 scale = piece->transform.LocalScale();
    OnExit whole{[=] {
        if (piece) piece->transform.SetLocalScale(scale);
    }};
    piece->transform.SetLocalScale(Vec3(0));
    co_await Wait{delay};
    co_await FiberAnimation::ScaleTransform(piece, Vec3(0), scale, popUp, 0.5f);
}

std::vector<Handle<Object>> Pictures(const Handle<MapArea>& area, std::string_view group) {
    std::vector<Handle<Object>> pictures;
    if (auto* parent = area->GetObject().FindChild(group))
        for (auto& child : parent->Children())
            if (child->Get<MapProjectedImage>()) pictures.emplace_back(*child);
    return pictures;
}

}  // namespace

// Over the light of the hour, so that it can be read at night.
static int LayerOfBoard() {
    const bool isThere = MapLighting::Enabled && MapLightingSetup::Get().CurrentLod().additiveLightingEnabled;
    return isThere ? MapLightingSetup::LightingAdditiveLayer : Map::Layer;
}

// On a broad screen it is no larger than on a phone of the same height.
Routine<> ShowOnBoard(std::string text, Vec2 place, Rect view) {
    if (text.empty()) co_return;
    const Handle<Object> board = Resources::Load<Template>("VistelMap/PlaceOpened")->Create();
    OnExit remove{[=] {
        if (board) board->Destroy();
    }};
    board->SetLayerBelow(LayerOfBoard());
    PlaceInFront(*board, place, std::min(view.width, view.height * 9 / 16));
    const Vec3 size = board->transform.LocalScale();
    if (auto* label = board->FindBelow<ui::UILabel>()) label->SetText(text);
    co_await FiberAnimation::ScaleTransform(board, Vec3(0), size, popUp, 0.5f);
    co_await Wait{1.5f};
    co_await FiberAnimation::ScaleTransform(board, size, Vec3(0), swellAndGo, 0.25f);
}

Routine<> ShowOpening(Map& map, std::string areaName) {
    constexpr float patience = 5;  // seconds until it has loaded
    auto* scene = map.AreaSceneController.TryGetAreaSceneFromName(areaName);
    if (!scene) co_return;
    const auto smooth = engine::Curve::EaseInOut();
    constexpr float flight = 1.1f;
    // What opens at the end of a day is seen in the light of the next one.
    co_await FiberHelper::RunParallel(
        map.Camera.AnimateToRect(scene->Info.seenAt, flight, smooth, smooth),
        FiberAnimation::Animate(flight, smooth, [darkness = MapLighting::Darkness()](float part) {
            MapLighting::SetDarkness(darkness * (1 - part));
        }));
    Handle<MapArea> area;
    for (float waited = 0; !area && waited < patience; waited += engine::Clock::FrameTime()) {
        if (auto* root = map.AreasService.GetArea(areaName)) area = root->Get<MapArea>();
        if (!area) co_await Frame{};
    }
    if (!area) co_return;

    OnExit open{[=] {
        if (area && !area->isOpen) area->SetOpen(true);
    }};
    const Rect seenAt = map.Camera.View();
    std::vector<Routine<>> going;
    for (auto& piece : Pictures(area, "Locked")) going.push_back(Vanish(piece, 0.7f * Turn(*piece, seenAt)));
    co_await FiberHelper::RunParallel(std::move(going));
    if (!area) co_return;

    area->SetOpen(true);
    area->SetVividness(0);
    std::vector<Routine<>> coming;
    const std::string name = area->title.empty() ? "" : L::Get(area->title);
    coming.push_back(ShowOnBoard(name, seenAt.Center() + Vec2(0, 0.2f * seenAt.height), seenAt));
    coming.push_back(FiberAnimation::Animate(0.7f, [=](float part) {
        if (area) area->SetVividness(part);
    }));
    for (auto& piece : Pictures(area, "Tended")) coming.push_back(PopUp(piece, 0.7f * Turn(*piece, seenAt)));
    co_await FiberHelper::RunParallel(std::move(coming));
}

}  // namespace map
