#include "game/match3/SwitchCollectables.h"

#include "engine/base/Collections.h"

namespace match3 {

void SwitchCollectablePrioritySystem::Initialize() {
    iterationCompleted = On(GetWorld().Find<AttackSystem>().IterationCompletedWithAttacks, [this] {
        if (std::ssize(actives) < maxActive) FillMissingActives(true);
        EnsureEndState();
    });
}

void SwitchCollectablePrioritySystem::Reset() {
    firstPick = true;
    lastActivesLeft = false;
    actives.clear();
    turnsLeft.clear();
    openedDuringTap.clear();
    picker.OverridePrioritizedComponents({});
}

void SwitchCollectablePrioritySystem::EntityAdded(Entity& entity) {
    auto* collectable = entity.GetComponent<SwitchCollectable>();
    maxActive = entity.GetComponent<ActiveQuantity>()->AmountOfPieceTypesActiveAtOnce;
    picker.Add(collectable);
    collectables.push_back(collectable);
}

void SwitchCollectablePrioritySystem::EntityRemoved(Entity& entity) {
    auto* collectable = entity.GetComponent<SwitchCollectable>();
    picker.Remove(collectable);
    std::erase(collectables, collectable);
    std::erase(actives, collectable);
    std::erase(openedDuringTap, collectable);
    turnsLeft.erase(collectable);
}

void SwitchCollectablePrioritySystem::Update(float) {
    if (firstPick && !collectables.empty()) {
        PickNewActiveComponents({});
    } else if (actives.empty()) {
        FindActives();
    }
}

void SwitchCollectablePrioritySystem::FindActives() {
    for (auto* collectable : collectables) {
        const bool isOpen = !collectable->entity->GetComponent<DamageBlocker>()->IsBlockingDamage;
        if (isOpen && std::ssize(actives) < maxActive) actives.push_back(collectable);
    }
    if (actives.empty()) return;
    picker.OverridePrioritizedComponents(actives);
    CountTurnsOfActives();
}

void SwitchCollectablePrioritySystem::PickNewActiveComponents(const Collectables& switchables) {
    const Collectables before = actives;
    if (maxActive >= std::ssize(collectables)) {
        actives = collectables;  // all are open, and no turns count
    } else {
        Collectables kept = actives;
        std::erase_if(kept, [&](auto* c) { return Contains(switchables, c); });
        if (switchables.empty()) kept.clear();
        actives = firstPick ? PickInitialActiveComponents() : picker.PickPrioritizedComponentGroup(kept);
        for (auto* collectable : before)
            if (std::ssize(actives) < maxActive && !IsActive(collectable)) actives.push_back(collectable);
        CountTurnsOfActives();
    }
    if (!actives.empty()) UpdateActivesState(before);
}

SwitchCollectablePrioritySystem::Collectables SwitchCollectablePrioritySystem::PickInitialActiveComponents() {
    picker.MaxActiveComponents = maxActive;
    firstPick = false;
    Collectables focused;
    for (auto* collectable : collectables) {
        collectable->entity->GetComponent<DamageBlocker>()->IsBlockingDamage = true;
        if (collectable->entity->GetComponent<InitialFocus>()->FocusOnBoardInitialization())
            focused.push_back(collectable);
    }
    random.ShuffleList(focused);
    if (std::ssize(focused) > maxActive) focused.resize(maxActive);
    if (std::ssize(focused) < maxActive) return picker.PickPrioritizedComponentGroup(focused);
    picker.OverridePrioritizedComponents(focused);
    return focused;
}

void SwitchCollectablePrioritySystem::CountTurnsOfActives() {
    for (auto* active : actives) turnsLeft.try_emplace(active, active->TurnsOpen);
    std::erase_if(turnsLeft, [this](auto& entry) { return !IsActive(entry.first); });
}

void SwitchCollectablePrioritySystem::UpdateActivesState(const Collectables& before) {
    for (auto* collectable : Collectables(collectables)) {
        const bool isActive = IsActive(collectable);
        if (!isActive) turnsLeft.erase(collectable);
        collectable->entity->GetComponent<DamageBlocker>()->IsBlockingDamage = !isActive;
        if (isActive && Contains(before, collectable)) {
            collectable->ActiveStateUnchanged.Raise();
        } else {
            collectable->ActiveStateChanged.Raise(isActive);
        }
    }
}

void SwitchCollectablePrioritySystem::Execute(bool increasedTurnCounter) {
    if (increasedTurnCounter) {
        Collectables toSwitch;
        for (auto* active : Collectables(actives)) {
            auto left = turnsLeft.find(active);
            if (left == turnsLeft.end() || Contains(openedDuringTap, active)) continue;
            if (--left->second == 0) toSwitch.push_back(active);
            if (!lastActivesLeft) active->TurnsLeftToSwitch.Raise(left->second);
        }
        openedDuringTap.clear();
        if (!toSwitch.empty()) {
            PickNewActiveComponents(toSwitch);
            for (auto* switched : toSwitch)
                if (auto left = turnsLeft.find(switched); left != turnsLeft.end()) left->second = switched->TurnsOpen;
        }
    }
    if (std::ssize(actives) < maxActive) FillMissingActives(false);
    EnsureEndState();
}

void SwitchCollectablePrioritySystem::FillMissingActives(bool duringTap) {
    const Collectables before = actives;
    actives = picker.PickPrioritizedComponentGroup(before);
    for (auto* active : actives)
        if (duringTap && !Contains(before, active)) openedDuringTap.push_back(active);
    CountTurnsOfActives();
    UpdateActivesState(before);
}

void SwitchCollectablePrioritySystem::EnsureEndState() {
    lastActivesLeft = std::ssize(collectables) <= maxActive;
    for (auto* collectable : Collectables(collectables)) collectable->IsLastActivesLeft.Raise(lastActivesLeft);
}

}  // namespace match3
