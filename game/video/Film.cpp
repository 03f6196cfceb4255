#include "game/video/Film.h"

#include "engine/base/Clock.h"
#include "engine/render/Camera.h"
#include "game/map/Definitions.h"
#include "game/map/Figures.h"
#include "game/map/Lighting.h"
#include "game/map/Pictures.h"

namespace video {

static constexpr float farAway = 3000;  // the camera, from the ground

// The keys begin with their time.
template <class Key> static Key Between(const std::vector<Key>& keys, float time, bool isSoft) {
    if (keys.empty()) return Key(0);
    const auto next = std::ranges::upper_bound(keys, time, {}, &Key::x);
    if (next == keys.begin()) return keys.front();
    if (next == keys.end()) return keys.back();
    const Key& last = *(next - 1);
    const float part = (time - last.x) / (next->x - last.x);
    return glm::mix(last, *next, isSoft ? glm::smoothstep(0.f, 1.f, part) : part);
}

void Film::Open(float cameraDepth) {
    const auto& seen = map::ClientGameSetup::Get();
    auto& eye = Object::Create("Camera", &GetObject());
    eye.transform.SetLocalRotation(seen.Rotation());
    camera = eye.Add<engine::Camera>();
    camera->depth = cameraDepth;
    camera->cullingMask = 1 << Layer;
    camera->farPlane = 2 * farAway;
    camera->nearPlane = 0;
    camera->sortingAxis = seen.Forward();
    light.emplace(*camera);
    for (auto* actor : GetObject().FindAllBelow<FilmActor>(engine::Inactive::Include)) actor->Show(0);
    GetObject().SetLayerBelow(Layer);
    Show(0);
}

void Film::Show(float time) {
    constexpr float widest = 0.62f;  // of the height; a wider screen sees less of it
    const auto& seen = map::ClientGameSetup::Get();
    const Vec4 now = Between(view, time, true);
    const Vec2 screen = camera->TargetSize();
    camera->GetTransform().SetPosition(seen.OnGround({now.y, -now.z}) - seen.Forward() * farAway);
    camera->orthographicSize = now.w / 2 * std::min(1.f, widest * screen.y / screen.x);
    map::MapLighting::SetDarkness(darkness.Evaluate(time));
    for (auto* moment : GetObject().FindAllBelow<FilmMoment>(engine::Inactive::Include)) moment->Show(time);
    for (auto* actor : GetObject().FindAllBelow<FilmActor>()) actor->Show(time);
}

void FilmMoment::Show(float time) {
    constexpr float coming = 0.45f, going = 0.25f;  // seconds
    static const auto bounce = engine::Curve::Smooth({{0, 0}, {0.5f, 1.14f}, {0.75f, 0.95f}, {1, 1}});
    auto& transform = GetTransform();
    if (!size) size = transform.LocalScale();
    GetObject().SetActive(from <= time && time < until);
    const float part = from > 0 ? bounce.Evaluate((time - from) / coming) : 1;
    transform.SetLocalScale(*size * std::max(0.01f, part * std::min(1.f, (until - time) / going)));
}

void FilmActor::Show(float time) {
    constexpr float soon = 0.1f, blend = 0.25f;  // seconds
    if (!figure || way.empty()) return;
    const bool isNew = !body;
    if (isNew) {
        body = figure->Create(&GetObject());
        body->Get<engine::FigureRenderer>()->sortingLayer = map::GetSortingLayer(map::MapZLayer::Upright, false);
    }
    const Vec3 now = Between(way, time, false), next = Between(way, time + soon, false);
    GetTransform().SetPosition({now.y, 0, now.z});

    Clip todo;
    for (auto& one : plays)
        if (one.from <= time) todo = one;
    Vec3 ahead = engine::FromAngles({0, 135 - todo.looks, 0}) * Vec3(0, 0, 1);
    if (next.y != now.y || next.z != now.z) {
        ahead = {next.y - now.y, 0, next.z - now.z};
        todo.clip = "Walk";
    }
    map::UpdateDirection(GetTransform(), ahead, isNew ? 1 : std::min(1.f, 8 * engine::Clock::FrameTime()));
    if (std::exchange(playing, todo.clip) == todo.clip) return;
    auto& player = *body->Get<engine::ClipPlayer>();
    isNew ? player.Play(playing) : player.CrossFade(playing, blend);
}

}  // namespace video
