#include "game/map/Residents.h"

#include "engine/base/Random.h"
#include "game/map/Definitions.h"
#include "game/map/Map.h"
#include "game/map/Pictures.h"
#include "game/map/PropAnimators.h"
#include "game/map/Props.h"

namespace map {

using engine::GlobalRandom;

namespace {

constexpr float longestWay = 1400, talkingDistance = 190, farEnough = 500;

// Who stands still shows his face: he looks there, but not further aside than so.
Vec3 FacingUs(const Vec3& towards) {
    constexpr float aside = 40;
    const Vec3 us = -ClientGameSetup::Get().Forward(), from = glm::normalize(Vec3(us.x, 0, us.z));
    if (glm::length(Vec3(towards.x, 0, towards.z)) < 1) return from;
    const Vec3 to = glm::normalize(Vec3(towards.x, 0, towards.z));
    const float angle = std::atan2(glm::cross(from, to).y, glm::dot(from, to)) * 180 / std::numbers::pi_v<float>;
    return engine::FromAngles({0, std::clamp(angle, -aside, aside), 0}) * from;
}

// Things that the player has chosen, or is going to: nobody rests before them, but on a carpet one may.
class Sights {
public:
    explicit Sights(const MapAreasService& areas) {
        const auto stands = [](auto* picture) { return picture->zLayer != MapZLayer::Flat; };
        for (auto* prop : areas.IterateComponents<MapProp>())
            if (prop->FirstPickableVariation() && !IsBackground(prop->GetObject()) &&
                std::ranges::any_of(BodyOf(prop->GetObject()), stands))
                all.emplace_back(SeenAt(prop->GetObject()), DistanceOf(prop->GetTransform().Position()));
    }
    bool IsBefore(const Vec3& place) const {
        constexpr float breast = 60, side = 20;
        const Vec2 at = Vec2(ClientGameSetup::Get().FromWorld(place)) + Vec2(0, breast);
        return std::ranges::any_of(all, [&](auto& one) {
            auto& [seen, distance] = one;
            return at.x + side > seen.x && at.x - side < seen.Right() && at.y > seen.y && at.y < seen.Top() &&
                   DistanceOf(place) < distance;
        });
    }

private:
    static float DistanceOf(const Vec3& place) { return glm::dot(ClientGameSetup::Get().Forward(), place); }
    std::vector<std::pair<Rect, float>> all;
};

template <class T> T AnyOf(const std::vector<T>& all) {
    return all.empty() ? T() : all[GlobalRandom::Int(0, static_cast<int>(all.size()))];
}

// An animation goes on until somebody stops it. The story may have told him to do something else by now.
void Stop(const Handle<Map3DModel>& who, const std::string& animation) {
    if (who && who->CurrentAnimation() == animation) who->StopAnimation();
}

}  // namespace

bool MapIdlepoint::IsFor(const std::string& id) const {
    std::istringstream words(IdlePointTag);
    for (std::string word; words >> word;)
        if (word == id) return true;
    return IdlePointTag.empty();
}

// ---- Its day ----

void MapResident::Initialized() {
    moveable = GetObject().Get<MapMoveable>();
    model = GetObject().Get<Map3DModel>();
    start = Place();
    moveable->SetDirection(FacingUs(Vec3(0)));
    GetObject().SetActive(comesWith.empty());
}

void MapResident::Update() {
    if (OwnerMap->IsStoryPlaying) {
        if (!day.IsTerminated()) StandStill();
    } else {
        if (day.IsTerminated()) day.Start(Live());
        day.Step();
    }
}

// The story may have sent it elsewhere in the meantime.
void MapResident::StandStill() {
    if (std::exchange(doing, Doing::Rests) == Doing::Walks && moveable->TargetPosition() == goal) moveable->Halt();
    spot = nullptr;
    day.Terminate();
}

Routine<> MapResident::Live() {
    co_await Do({}, GlobalRandom::Float(1, 6));
    while (true) {
        if (home > 0) {
            co_await Stroll();
        } else if (Handle<MapIdlepoint> next = ChooseSpot()) {
            co_await Visit(next);
        }
        co_await Do({}, GlobalRandom::Float(2, 5));
    }
}

Routine<> MapResident::GoTo(Vec3 place, Vec3 look) {
    doing = Doing::Walks;
    goal = place;
    moveable->MovementSpeedMultiplier = 1;  // however the story has hurried it
    moveable->SetOut(place, FacingUs(look));
    while (moveable->IsMoving()) co_await Frame{};
    doing = Doing::Rests;
}

// Without an animation it only stands there. Longer if somebody talks to it.
Routine<> MapResident::Do(std::string animation, float seconds) {
    OnExit over{[&] { Stop(model, animation); }};
    if (!animation.empty()) co_await model->PlayAnimation(animation);
    co_await Wait{seconds};
    while (doing == Doing::Listens) co_await Frame{};
}

Routine<> MapResident::Stroll() {
    const float angle = GlobalRandom::Float(0, 360);
    const Vec3 wish = start + engine::FromAngles({0, angle, 0}) * Vec3(0, 0, home * std::sqrt(GlobalRandom::Float()));
    const Vec3 place = OwnerMap->Navigation.FindClosestPosition(wish).value_or(wish);
    if (glm::distance(place, start) <= 1.5f * home && !Sights(OwnerMap->AreasService).IsBefore(place))
        co_await GoTo(place, place - Place());
    co_await Do(AnyOf(pastimes), GlobalRandom::Float(3, 7));
}

// ---- Spots ----

// One that is free, not before something to look at, not too far away and not the last one; rather where nobody else is, so
// that they are all over the garden.
MapIdlepoint* MapResident::ChooseSpot() const {
    std::set<const MapIdlepoint*> taken{spot.Get()};
    std::vector<Vec3> others;
    for (auto* other : OwnerMap->AreasService.IterateComponents<MapResident>()) {
        if (other == this || other->home > 0) continue;
        taken.insert(other->spot.Get());
        others.push_back(other->spot ? other->spot->GetTransform().Position() : other->Place());
    }
    const Sights sights(OwnerMap->AreasService);
    std::vector<std::pair<float, MapIdlepoint*>> free;  // with how lonely it is there
    for (auto* one : OwnerMap->AreasService.IterateComponents<MapIdlepoint>()) {
        const Vec3 place = one->GetTransform().Position();
        if (!one->GetObject().IsActiveInHierarchy() || !one->IsFor(IdOf(*this)) || taken.contains(one) ||
            glm::distance(place, Place()) >= longestWay || sights.IsBefore(place))
            continue;
        float nearest = farEnough;
        for (auto& other : others) nearest = std::min(nearest, glm::distance(place, other));
        free.emplace_back(nearest, one);
    }
    std::ranges::stable_sort(free, std::greater(), &std::pair<float, MapIdlepoint*>::first);
    if (free.size() > 2) free.resize((free.size() + 1) / 2);
    return AnyOf(free).second;
}

Routine<> MapResident::Visit(Handle<MapIdlepoint> next) {
    spot = next;
    const Vec3 place = next->GetTransform().Position();
    auto* seen = OwnerMap->AreasService.GetMapComponent<MapObjectID>(next->lookAt);
    co_await GoTo(place, seen ? seen->GetTransform().Position() - place : Vec3(0));
    if (Handle<MapResident> other = FindCompany()) co_await TalkTo(other);
    auto actions = next ? next->IdlePointActions : std::vector<std::string>();
    if (actions.empty()) actions.push_back(AnyOf(pastimes));
    for (auto& action : actions) co_await Do(action, GlobalRandom::Float(4, 8));
}

MapResident* MapResident::FindCompany() const {
    for (auto* other : OwnerMap->AreasService.IterateComponents<MapResident>())
        if (other != this && other->home == 0 && other->doing == Doing::Rests && other->IsActiveAndEnabled() &&
            glm::distance(other->Place(), Place()) < talkingDistance)
            return other;
    return nullptr;
}

// They take turns, and look at each other.
Routine<> MapResident::TalkTo(Handle<MapResident> other) {
    other->doing = Doing::Listens;
    OnExit end{[=] {
        if (other && other->doing == Doing::Listens) other->doing = Doing::Rests;
    }};
    moveable->SetDirection(FacingUs(other->Place() - Place()));
    other->moveable->SetDirection(FacingUs(Place() - other->Place()));
    const int turns = GlobalRandom::Int(3, 6);
    for (int i = 0; i < turns && other; ++i) {
        const Handle<Map3DModel> speaker = i % 2 == 0 ? model : other->model;
        OnExit said{[&] { Stop(speaker, "Talk"); }};
        co_await speaker->PlayAnimation("Talk");
        co_await Wait{GlobalRandom::Float(1.5f, 3)};
    }
}

// ---- The player ----

void MapResident::OnClicked() {
    if (OwnerMap->IsStoryPlaying || greeting.empty()) return;
    StandStill();
    moveable->SetDirection(FacingUs(Vec3(0)));
    day.Start(Do(greeting, 2.2f));
    FiberCtrl::Pool.Run(ShowEffectAt(GetObject(), answer, 1.5f), true);
}

}  // namespace map
