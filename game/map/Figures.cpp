#include "game/map/Figures.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/foundation/Logging.h"
#include "game/map/Pictures.h"

namespace map {

using engine::ClipPlayer;
using engine::FigureRenderer;
using engine::Template;

void UpdateDirection(engine::Transform& transform, const Vec3& direction, float part) {
    const Vec3 flat(direction.x, 0, direction.z);
    if (engine::Approximately(flat, Vec3(0))) return;
    const Quaternion goal = engine::LookRotation(flat);
    transform.SetLocalRotation(part >= 1 ? goal : glm::slerp(transform.LocalRotation(), goal, part));
}

// ---- What is played ----

// What he can't play is misspelt, or belongs to a newer figure.
static bool CanPlay(ClipPlayer& player, const std::string& animation) {
    if (player.Find(animation)) return true;
    Log::Error("Map", "Animation clip: {} was not found for: {}", animation, player.GetObject().name);
    return false;
}

void MoveableAnimationController::InitializeMapMoveable(MapMoveable& moveable) {
    previousAnimation = content.IdleAnim;
    previousTransition.clear();
    auto stop = [this] {
        if (std::exchange(isPlayingWalk, false)) PlayAnimation(content.IdleAnim);
    };
    started = On(moveable.MovementStarted, [this] {
        isPlayingWalk = true;
        PlayAnimation(content.WalkAnim);
    });
    stopped = On(moveable.MovementStopped, stop);
    // A little before he arrives, so that he comes to rest where he is bound for.
    moved = On(moveable.Moved, [=](IMapMoveable3D& who, float length, float walked) {
        if (walked > length - blendDuration * who.MovementSpeed()) stop();
    });
}

void MoveableAnimationController::InitializeAnimation(ClipPlayer* arrived) {
    player = arrived;
    transitionFiber.Terminate();
    if (!player || previousAnimation.empty()) return;
    if (auto* walk = player->Find(content.WalkAnim)) walk->speed = content.WalkAnimationSpeed;
    player->Stop();
    if (!CanPlay(*player, previousAnimation)) previousAnimation = content.IdleAnim;  // told before he was there
    player->Play(previousAnimation);
    player->Sample();
    if (!previousTransition.empty()) transitionFiber.Start(WaitAndTransition());
}

void MoveableAnimationController::PlayAnimation(const std::string& animation, const std::string& transition,
                                                bool isSudden, int wantedRounds) {
    if (animation == previousAnimation && transition.empty()) return;
    if (player) {
        if (animation.empty()) return;
        if (!CanPlay(*player, animation)) return;
        isSudden ? player->Play(animation) : player->CrossFade(animation, blendDuration);
    }
    previousAnimation = animation;
    previousTransition = isSudden ? "" : transition;
    rounds = wantedRounds;
    transitionFiber.Terminate();
    if (player && !previousTransition.empty()) transitionFiber.Start(WaitAndTransition());
}

// What is played for ever never hands over.
Routine<> MoveableAnimationController::WaitAndTransition() {
    if (auto* state = player->Find(previousAnimation)) {
        const bool goesOn = state->wrap == engine::Wrap::Loop;
        if (goesOn && rounds < 1) co_return;
        co_await Wait{state->Length() * static_cast<float>(goesOn ? rounds : 1) - blendDuration};
    }
    PlayAnimation(std::exchange(previousTransition, {}));
}

void MoveableAnimationController::StopAnimation() {
    isPlayingWalk = false;
    PlayAnimation(content.IdleAnim);
}

// ---- The figure ----

ClipPlayer* Map3DModel::Player() const {
    return instance ? instance->FindBelow<ClipPlayer>(engine::Inactive::Include) : nullptr;
}

FigureRenderer* Map3DModel::Figure() const {
    return instance ? instance->FindBelow<FigureRenderer>(engine::Inactive::Include) : nullptr;
}

void Map3DModel::Initialized() {
    moveable = GetObject().Get<MapMoveable>();
    if (moveable)
        controller.InitializeMapMoveable(*moveable);
    else
        controller.StopAnimation();  // what stays in its place is idle, too
    TemplateCharacter.source.guid = CharacterId();
    GetObject().SetActive(false);
}

void Map3DModel::Enabled() {
    if (!OwnerMap) return;
    TemplateCharacter.AssetChanged = [this] { CreateInstance(); };
    TemplateCharacter.Load();
}

void Map3DModel::Disabled() {
    DestroyInstance();
    TemplateCharacter.AssetChanged = nullptr;
    TemplateCharacter.Unload();
}

void Map3DModel::CreateInstance() {
    DestroyInstance();
    auto figure = TemplateCharacter.GetAsset<Template>();
    if (!figure) figure = engine::Resources::Load<Template>(TemplateCharacter.source.guid);  // comes with the game
    if (!figure) return;
    instance = figure->Create(&GetObject());
    instance->SetLayerBelow(GetObject().layer);
    instance->Add<MapFigureSpeaker>();
    if (auto* renderer = Figure()) {
        renderer->sortingLayer = GetSortingLayer(MapZLayer::Upright, false);
        if (isInTheWay || isOffstage) renderer->tint.a = 0;
    }
    controller.InitializeAnimation(Player());
    if (moveable) UpdateDirection(GetTransform(), moveable->Direction());
}

void Map3DModel::DestroyInstance() {
    controller.InitializeAnimation(nullptr);
    if (auto gone = std::exchange(instance, nullptr)) gone->Destroy();
}

void Map3DModel::LateUpdate() {
    constexpr float turning = 10, fading = 5;  // parts a second
    if (!instance) return;
    const float seconds = engine::Clock::FrameTime();
    if (moveable) UpdateDirection(GetTransform(), moveable->Direction(), turning * seconds);
    if (auto* figure = Figure())
        figure->tint.a = std::clamp(figure->tint.a + (isInTheWay || isOffstage ? -fading : fading) * seconds, 0.f, 1.f);
}

Routine<> Map3DModel::PlayAnimation(std::string animation, MapAnimatableParameters parameters) {
    controller.PlayAnimation(animation, parameters.TransitionAnimation, parameters.SuppressTransitions,
                             parameters.Loops);
    co_return;
}

std::vector<std::string> Map3DModel::GetAvailableAnimations() const {
    if (!instance) return {};
    auto* player = Player();
    if (!player) return {"Animation component doesn't exists"};
    std::vector<std::string> names;
    for (auto& state : player->States()) names.push_back(state->name);
    return names;
}

bool Map3DModel::SupportsTransitionAnimations(const std::string& animation) const {
    auto* player = Player();
    return player && player->Find(animation);
}

Vec3 MapFigureSpeaker::GetWorldPosition() const {
    constexpr float aboveHead = 55;
    auto* figure = GetObject().FindBelow<FigureRenderer>();
    return figure ? figure->BonePosition("Head") + Vec3(0, aboveHead, 0) : GetTransform().Position();
}

}  // namespace map
