/*
 * Gives pieces new colours. Changers go off through GoOff, either when a hit will kill them or
 * when their counter runs out, and wait in a queue. Once nothing falls or spawns, Update shares
 * the fitting pieces out among them and renews the matches. Apart from that, a ColorStealer takes
 * the colour of the piece it is swapped with, and a HittableColorer gets its colour from its first
 * hit.
 */
#include "game/match3/ColorChangers.h"

#include "game/match3/LevelSimulation.h"

namespace match3 {

// Takes colour, target and amount as they are when the changer goes off; the changer needs a
// Colorable. The word class is required because a member has the same name as the type.
HittedColorChanger::HittedColorChanger(class ColorChanger& changer)
    : ColorChanger(changer),
      Color(changer.entity->GetComponent<Colorable>()->Color()),
      PieceToTargetId(changer.PieceToTarget.id),
      amountLeftToColor(changer.AmountToColor) {}

void ColorStealer::OnSwap(const Entity& other) {
    auto* own = entity->GetComponent<Colorable>();
    auto* color = other.GetComponent<Colorable>();
    if (own && color) own->SetColor(color->Color());
}

void HittableColorChangerSystem::Initialize() {
    attacks = &GetWorld().Find<AttackSystem>();
    gravity = &GetWorld().Find<GravitySystem>();
    spawner = &GetWorld().Find<SpawnerSystem>();
}

void HittableColorChangerSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this, &entity] {
        if (attacks->WillEntityBeKilled(entity)) GoOff(*entity.GetComponent<ColorChanger>());
    });
}

void HittableColorChangerSystem::WorldCleared() {
    waiting.clear();
    marked.clear();
}

void HittableColorChangerSystem::GoOff(ColorChanger& changer) {
    // Several hits before the next colouring queue the changer once.
    if (!marked.insert(&changer).second) return;
    waiting.push_back(std::make_unique<HittedColorChanger>(changer));
    // Raised after queuing, so listeners receive the queued entry itself and can listen for its
    // FoundNoTargets.
    changer.ColorChangerRemoved.Raise(*waiting.back());
}

// The first named piece of the cell, if it is of the wanted kind, has another colour and will still be there.
Colorable* HittableColorChangerSystem::FindPieceToColor(Entity& cell, const HittedColorChanger& changer) const {
    if (cell.HasComponent<PreventColoring>()) return nullptr;
    for (CellElement* element : cell.GetComponent<Cell>()->Elements()) {
        Entity& piece = *element->entity;
        if (!piece.HasComponent<Identifiable>()) continue;
        auto* colorable = piece.GetComponent<Colorable>();
        const bool fits = piece.Id() == changer.PieceToTargetId && colorable && colorable->Color() != changer.Color &&
                          !attacks->WillEntityBeKilled(piece);
        // The first identifiable piece settles it: if it does not fit, pieces further on in the
        // cell are not considered.
        return fits ? colorable : nullptr;
    }
    return nullptr;
}

void HittableColorChangerSystem::Update(float) {
    if (gravity->AnyFalling() || spawner->AnySpawning() || waiting.empty()) return;
    // Both are emptied before any colouring, so a changer that goes off during the events below
    // waits for a later update.
    marked.clear();
    const auto changers = std::exchange(waiting, {});

    // Changers of one colour share the pieces that the first of them finds; no piece is coloured twice.
    std::map<ColorType, std::vector<Colorable*>> candidates;
    for (auto& changer : changers) {
        auto [found, isNew] = candidates.try_emplace(changer->Color);
        if (!isNew) continue;
        for (Entity* entity : GetWorld().Entities()) {
            if (!entity->HasComponent<Cell>()) continue;
            if (Colorable* piece = FindPieceToColor(*entity, *changer)) found->second.push_back(piece);
        }
    }
    // Each round gives every changer at most one piece. With amounts of 3 and 1 and enough pieces,
    // they colour two, one and one; with just two pieces of one colour list, each gets one. A
    // round that colours nothing ends the loop.
    for (bool anyColored = true; anyColored;) {
        anyColored = false;
        for (auto& changer : changers) {
            auto& own = candidates[changer->Color];
            if (changer->amountLeftToColor < 1 || own.empty()) continue;
            Colorable* piece = own[random.Range(0, static_cast<int>(own.size()))];
            // Taken out of the lists of all colours, or a changer of another colour could paint it
            // again.
            for (auto& [color, others] : candidates) std::erase(others, piece);
            const ColorType previous = piece->Color();
            piece->SetColor(changer->Color);
            changer->ColorChanger.EntityColored.Raise({piece->entity, previous, changer->Color});
            --changer->amountLeftToColor;
            anyColored = true;
        }
    }
    // An untouched amount means that this changer coloured nothing.
    for (auto& changer : changers)
        if (changer->amountLeftToColor == changer->ColorChanger.AmountToColor) changer->FoundNoTargets.Raise();
    // The colours changed without any piece moving, so the matches are updated explicitly.
    GetWorld().Find<ColorableMatchSystem>().ForcedUpdate();
    GetWorld().Find<PowerMatchSystem>().ForcedUpdate();
    GetWorld().ScheduleAction([] {});  // one more update: the new colours may need a shuffle
}

void HittableColorChangerRepeatableSystem::Initialize() {
    changers = &GetWorld().Find<HittableColorChangerSystem>();
    gravity = &GetWorld().Find<GravitySystem>();
    spawner = &GetWorld().Find<SpawnerSystem>();
}

// Every hit counts down. From 2, the first hit leaves 1 and does nothing, the second sets the
// changer off. Further hits before the reset call GoOff again, which ignores them while the
// changer is marked.
void HittableColorChangerRepeatableSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this, &entity] {
        auto& counter = *entity.GetComponent<Counter>();
        counter.SetCurrentCount(counter.CurrentCount() - 1);
        if (counter.CurrentCount() > 0) return;
        if (auto* blocker = entity.GetComponent<InputBlocker>()) blocker->InvokeBlockInput();
        changers->GoOff(*entity.GetComponent<ColorChanger>());
    });
}

void HittableColorChangerRepeatableSystem::Update(float) {
    // The counter starts anew only on a quiet board, the same condition under which the queued
    // changers do their colouring.
    if (gravity->AnyFalling() || spawner->AnySpawning()) return;
    for (Entity* entity : entities) {
        auto& counter = *entity->GetComponent<Counter>();
        if (counter.CurrentCount() < 1) counter.SetCurrentCount(counter.StartValue());
    }
}

// Looks at the colour alone; a changer whose count has run out is included.
bool HittableColorChangerRepeatableSystem::IsColorChangerAvailable(ColorType color) const {
    return std::ranges::any_of(entities, [&](Entity* e) { return e->GetComponent<Colorable>()->Color() == color; });
}

void HittableColorerSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this, &entity](const Hittable::HitInfo& hit) {
        // A piece that already has a colour keeps it, so only the first hit matters.
        if (entity.HasComponent<Colorable>()) return;
        auto* attacker = hit.Attacker ? hit.Attacker->GetComponent<Colorable>() : nullptr;
        // A power does not pass on its colour. After a hit by one, or by an attacker without a
        // colour, a random colour is drawn.
        const bool takesColor = attacker && !hit.Attacker->HasComponent<Power>();
        auto& colorable = *entity.AddComponent<Colorable>();
        colorable.SetColor(takesColor ? attacker->Color()
                                      : simulation.RandomColors().GetRandomColor(simulation.Random.Value()));
        entity.GetComponent<HittableColorer>()->Colored.Raise(colorable);
    });
}

}  // namespace match3
