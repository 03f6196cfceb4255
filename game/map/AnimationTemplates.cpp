#include "game/map/AnimationTemplates.h"

#include "engine/particles/ParticleSystem.h"
#include "game/map/Definitions.h"

namespace map {

using engine::ClipPlayer;

static bool HasPlace(const engine::FigureRenderer& figure, const std::string& bone) {
    return bone.empty() || (figure.figure && figure.figure->FindBone(bone) >= 0);
}

void AnimationTemplateSpawner::LateUpdate() {
    constexpr float seenMost = 0.5f;
    auto* player = GetObject().FindBelow<ClipPlayer>();
    auto* figure = GetObject().FindBelow<engine::FigureRenderer>();
    for (auto& info : spawnInfos) {
        auto* state = player ? player->Find(info.animation) : nullptr;
        auto& instance = instances[&info];
        const bool isSeen = figure && figure->tint.a >= seenMost;  // he may have made way for what the story plays
        if (!state || state->weight < seenMost || !isSeen) {
            if (auto gone = std::exchange(instance, nullptr)) gone->Destroy();
            continue;
        }
        if (!instance && info.spawned && HasPlace(*figure, info.bone)) {
            instance = info.spawned->Create(&GetObject());
            instance->SetLayerBelow(GetObject().layer);
            auto* own = instance->FindBelow<ClipPlayer>();
            if (auto* played = own ? own->Find(info.templateAnimation) : nullptr; played && own->Play(played->name)) {
                played->time = state->time;
                own->Sample();  // it is drawn in this frame
            }
        }
        if (!instance) continue;
        instance->transform.SetPosition(figure->BonePosition(info.bone));
        const bool falls = instance->FindBelow<engine::ParticleSystem>();  // whoever drops it, straight down
        instance->transform.SetRotation(ClientGameSetup::Get().Rotation() *
                                        engine::FromAngles({0, 0, falls ? 0 : figure->BoneTurn(info.bone)}));
    }
}

void AnimationTemplateSpawner::Disabled() {
    for (auto& [info, instance] : std::exchange(instances, {}))
        if (instance) instance->Destroy();
}

}  // namespace map
