#include "game/match3/Pieces.h"

#include "engine/base/Collections.h"

namespace match3 {

void Colorable::Clone(const Colorable& source) {
    SetColor(source.color);
    HasDefaultColor = source.HasDefaultColor;
    DefaultColor = source.DefaultColor;
    SetColorIfNoDefault(source.color);
}

void MultiColorable::SetColors(std::vector<ColorType> value) {
    colors = std::move(value);
    ColorsSet.Raise(*this);
}

void MultiColorable::RemoveColor(ColorType color) {
    auto found = std::ranges::find(colors, color);
    if (found == colors.end()) return;
    colors.erase(found);
    ColorRemoved.Raise(*this, color);
}

void Rotatable::Rotate90() {
    static constexpr std::array turned{DirectionType::Down, DirectionType::Left, DirectionType::Up,
                                       DirectionType::Right};
    direction = turned[static_cast<int>(direction)];
    DirectionChanged.Raise(*this);
}

void Rotatable::Rotate180() {
    direction = static_cast<DirectionType>((static_cast<int>(direction) + 2) % 4);
    DirectionChanged.Raise(*this);
}

void Health::DoDamage(int amountOfDamage, bool damageByMerge) {
    if (hitpoints < 1) return;
    if (amountOfDamage != 0) {
        hitpoints = std::max(0, hitpoints - amountOfDamage);
        HealthChanged.Raise(*this);
    }
    Damaged.Raise(*this, damageByMerge);
}

bool Hittable::CanBeHitByHitType(HitType type) const {
    return HitTypes.empty() || Contains(HitTypes, type, &HitTypeInfo::Type);
}

bool Hittable::HasMutipleHits(HitType type) const {
    auto found = std::ranges::find(HitTypes, type, &HitTypeInfo::Type);
    return found != HitTypes.end() && found->MultipleHits;
}

void Hittable::InvokeHit(Entity* attacker, HitType type, float time) {
    Hitted.Raise({this, type, time, attacker, std::nullopt, false});
}

void Hittable::InvokeHit(Entity* attacker, HitType type, float time, Cell& targetCell, Point attackOrigin,
                         bool damageMaxHitPoints) {
    Hitted.Raise({this, type, time, attacker, attackOrigin, damageMaxHitPoints});
    for (Entity* neighbor : targetCell.Neighbors()) {
        for (auto* watching : neighbor->GetComponent<Cell>()->FindComponentsInCell<NeighborHittable>()) {
            watching->NeighborHitted.Raise(*this);
        }
    }
}

}  // namespace match3
