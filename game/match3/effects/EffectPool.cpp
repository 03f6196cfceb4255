#include "game/match3/effects/EffectPool.h"

#include "engine/assets/Resources.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Widget.h"

namespace match3 {

using engine::ParticleSystem;

// ---- One effect ----

void SpawnedEffect::StartEffect(bool despawnOnExit, EffectParameters parameters) {
    logic.Start(AnimateAndDespawn(despawnOnExit, std::move(parameters)));
}

Routine<> SpawnedEffect::AnimateAndDespawn(bool despawnOnExit, EffectParameters parameters) {
    OnExit despawn([this, despawnOnExit] {
        if (despawnOnExit) EffectPool::Instance().DespawnEffect(*this);
    });
    co_await AnimationLogic(std::move(parameters));
    if (auto finished = std::exchange(onFinished, nullptr)) finished();
}

Routine<> SpawnedEffect::WaitUntilFinished() {
    const Handle<SpawnedEffect> self = this;
    while (self && self->IsRunning()) co_await Frame{};
}

void SpawnedEffect::OnDespawned() {
    onFinished = nullptr;
    logic.Terminate();
}

void SpawnedEffect::Destroyed() {
    EffectPool::Instance().Forget(*this);
    OnDespawned();
}

EffectPlace SpawnedEffect::Place() const {
    return {GetTransform().Position(), GetObject().layer, GetTransform().Scale().x};
}

SpawnedEffect* SpawnedEffect::SpawnHere(const std::string& name, EffectParameters parameters) const {
    return EffectPool::Instance().SpawnEffect(name, Place(), std::move(parameters));
}

Routine<> ParticleEffect::AnimationLogic(EffectParameters parameters) {
    if (parameters.color) ShowInColor(GetObject(), *parameters.color);
    float time = 0;
    for (auto* particles : GetObject().FindAllBelow<ParticleSystem>()) {
        particles->Play(ParticleSystem::Below::Leave);
        time = std::max(time, particles->TotalTime());
    }
    co_await Wait{time};
}

// ---- Colours ----

namespace {
constexpr std::array colorNames{"Red", "Green", "Blue", "Yellow", "Pink", "Purple"};
const std::array colors{Color(1, 0.27f, 0.25f), Color(0.66f, 0.88f, 0.25f), Color(0.33f, 0.6f, 1),
                        Color(1, 0.8f, 0.25f),  Color(1, 0.55f, 0.75f),     Color(0.65f, 0.4f, 0.95f)};
}  // namespace

Color EffectColor(ColorType color) { return color == ColorType::Random ? Color() : colors[static_cast<size_t>(color)]; }

void ShowInColor(const Object& effect, ColorType color) {
    for (auto& part : effect.Children()) {
        const auto name = std::ranges::find(colorNames, part->name);
        if (name != colorNames.end()) part->SetActive(name - colorNames.begin() == static_cast<int>(color));
        if (part->name != "tinted") continue;
        const Color tint = EffectColor(color);
        for (auto* particles : part->FindAllBelow<ParticleSystem>(Inactive::Include))
            particles->startColor = {tint, tint * Color(0.75f, 0.75f, 0.75f)};
        for (auto* widget : part->FindAllBelow<ui::UIWidget>(Inactive::Include)) widget->SetColor(tint);
    }
}

// ---- The pool ----

namespace {
EffectPool* current = nullptr;
}

EffectPool& EffectPool::Instance() {
    static std::unique_ptr<EffectPool> own;
    if (!current) own = std::make_unique<EffectPool>();
    return *current;
}

EffectPool::EffectPool() {
    current = this;
    Prepare();
}

EffectPool::~EffectPool() {
    if (current == this) current = nullptr;
}

void EffectPool::Prepare() {
    settings = Resources::Load<EffectPoolSettings>("EffectPoolSettings");
    for (auto& path : Resources::List(settings->effectTemplatesFolder)) {
        auto effect = Resources::Load<Template>(path);
        if (effect && effect->Root().Get<SpawnedEffect>()) templates[path.substr(path.rfind('/') + 1)] = effect;
    }
    poolObject = &Object::Create("[EffectPool]");
    pool.emplace(*poolObject);
    for (auto& [name, effect] : templates)
        pool->Prepare(effect->Root(), effect->Root().Get<SpawnedEffect>()->PrewarmAmount);
}

SpawnedEffect* EffectPool::SpawnEffect(std::string_view name, EffectPlace place, EffectParameters parameters) {
    const auto found = templates.find(name);
    if (found == templates.end()) return nullptr;
    if (!poolObject) Prepare();  // the scene was cleared
    place.position.z = settings->placementInWorldZ - 0.1f * static_cast<float>(runningEffects.size());
    Object& object = pool->Spawn(found->second->Root(), place.position);
    object.transform.SetLocalRotation({1, 0, 0, 0});
    object.transform.SetLocalScale(place.scale);
    object.SetLayerBelow(place.layer);
    auto& effect = *object.Get<SpawnedEffect>();
    // It may be over within its first step.
    runningEffects.push_back({&effect, &found->first});
    effect.StartEffect(true, std::move(parameters));
    EffectSpawned.Raise(found->first, effect);
    return &effect;
}

void EffectPool::Forget(const SpawnedEffect& effect) {
    std::erase_if(runningEffects, [&](auto& one) { return one.effect == &effect; });
}

void EffectPool::DespawnEffect(SpawnedEffect& effect) {
    Forget(effect);
    if (pool && poolObject) pool->Despawn(effect.GetObject());
}

int EffectPool::CountPlaying(std::string_view name) const {
    return static_cast<int>(std::ranges::count_if(runningEffects, [&](auto& one) { return *one.name == name; }));
}

Routine<> EffectPool::WaitForNoEffectWithNamePlaying(std::string name) {
    while (CountPlaying(name) > 0) co_await Frame{};
}

void EffectPool::TerminateAllRunningEffects() {
    while (!runningEffects.empty()) DespawnEffect(*runningEffects.back().effect);
}

}  // namespace match3
