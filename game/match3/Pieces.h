#pragma once

// What a piece is at a moment: its colour or colours, direction, hit points, the hits that reach it, its cluster and
// its power. Rules change these values, and the picture on screen follows their events. A setter raises its event at
// once, and only when the value really changes, unless it says otherwise.

#include "engine/base/Collections.h"
#include "game/match3/Board.h"

namespace match3 {

enum class ColorType { Red, Green, Blue, Yellow, Pink, Purple, Random };

class BOARDCOMPONENT(58) Colorable : public Component<Colorable> {
public:
    using ColorType = match3::ColorType;

    KEY("Color") ColorType Color() const { return color; }
    void SetColor(ColorType value) { Set(value, ColorChanged); }
    // The new colour shows without waiting for the effect that brings it.
    void SetColourNoVisualDelay(ColorType value) { Set(value, ColorChangedInstant); }
    void SetColorIfNoDefault(ColorType value) { SetColor(HasDefaultColor ? DefaultColor : value); }

    KEY("HasDefaultColor") bool HasDefaultColor = false;
    KEY("DefaultColor") ColorType DefaultColor = ColorType::Red;

    void Clone(const Colorable& source);

    Event<Colorable&> ColorChanged;
    Event<Colorable&> ColorChangedInstant;

private:
    void Set(ColorType value, Event<Colorable&>& changed) {
        if (std::exchange(color, value) != value) changed.Raise(*this);
    }
    ColorType color = ColorType::Red;
};

// The colours that are still to be removed from a blocker.
class BOARDCOMPONENT(0) MultiColorable : public Component<MultiColorable> {
public:
    const std::vector<ColorType>& GetColors() const { return colors; }
    bool HasColor(ColorType color) const { return Contains(colors, color); }
    void SetColors(std::vector<ColorType> value);
    void RemoveColor(ColorType color);

    void Clone(const MultiColorable& source) { colors = source.colors; }

    Event<MultiColorable&> ColorsSet;
    Event<MultiColorable&, ColorType> ColorRemoved;

private:
    KEY("colors") std::vector<ColorType> colors;
};

class BOARDCOMPONENT(66) Rotatable : public Component<Rotatable> {
public:
    using DirectionType = match3::DirectionType;

    KEY("Direction") DirectionType Direction() const { return direction; }
    void SetDirection(DirectionType value) {
        if (std::exchange(direction, value) != value) DirectionChanged.Raise(*this);
    }
    bool IsHorizontal() const { return match3::IsHorizontal(direction); }
    bool IsVertical() const { return !IsHorizontal(); }
    void Rotate90();  // anticlockwise
    void Rotate180();

    void Clone(const Rotatable& source) { SetDirection(source.direction); }

    Event<Rotatable&> DirectionChanged;

private:
    DirectionType direction = DirectionType::Left;
};

class BOARDCOMPONENT(60) Health : public Component<Health> {
public:
    KEY("Hitpoints") int Hitpoints() const { return hitpoints; }
    void SetHitpoints(int value) {
        if (std::exchange(hitpoints, value) != value) HealthChanged.Raise(*this);
    }
    // Nothing happens to a piece without hit points. Damage of 0 is reported as damage, but changes no health.
    void DoDamage(int amountOfDamage, bool damageByMerge);

    void Clone(const Health& source) { SetHitpoints(source.hitpoints); }

    Event<Health&> HealthChanged;
    Event<Health&, bool> Damaged;  // by a merge?

private:
    int hitpoints = 1;
};

// Of a tapped cluster itself, of one beside the piece, of a power piece, or of another piece.
enum class HitType { Cluster, Neighbor, Power, Piece };

class BOARDCOMPONENT(61) Hittable : public Component<Hittable> {
public:
    using HitType = match3::HitType;

    struct HitTypeInfo {
        KEY("Type") HitType Type = HitType::Cluster;
        KEY("MultipleHits") bool MultipleHits = false;  // one action may hit the piece several times
    };
    struct HitInfo {
        match3::Hittable* Hittable;
        HitType Type;
        float Time;  // simulated
        Entity* Attacker;
        std::optional<Point> AttackOrigin;
        bool DamageMaxHitPoints;
    };

    KEY("HitTypes") std::vector<HitTypeInfo> HitTypes;  // none: every kind of hit reaches it

    bool CanBeHitByHitType(HitType type) const;
    bool HasMutipleHits(HitType type) const;

    void InvokeHit(Entity* attacker, HitType type, float time);
    // Tells the pieces at the four sides of the cell too.
    void InvokeHit(Entity* attacker, HitType type, float time, Cell& targetCell, Point attackOrigin,
                   bool damageMaxHitPoints);

    void Clone(const Hittable& source) { HitTypes = source.HitTypes; }

    Event<const HitInfo&> Hitted;
};

// Learns of hits on the pieces beside it.
class BOARDCOMPONENT(64) NeighborHittable : public Component<NeighborHittable> {
public:
    void Clone(const NeighborHittable&) {}
    Event<Hittable&> NeighborHitted;  // with the neighbour that was hit
};

// Colours other pieces when it is hit.
class BOARDCOMPONENT(62) HittableColorer : public Component<HittableColorer> {
public:
    void Clone(const HittableColorer&) {}
    Event<Colorable&> Colored;
};

// Belongs to the cluster that a tap on it removes. The matching systems keep group and size current (Matching.h).
class BOARDCOMPONENT(63) Matchable : public Component<Matchable> {
public:
    KEY("min") int MinToTriggerAttack = 2;
    KEY("max") int MaxToTriggerAttack = 0;  // 0: no limit

    bool IsMerging = false;  // on its way into a power piece: nothing damages it

    // These raise their event on every call.
    int MatchGroup() const { return matchGroup; }
    void SetMatchGroup(int value) {
        matchGroup = value;
        MatchGroupChanged.Raise();
    }
    int GroupSize() const { return groupSize; }
    void SetGroupSize(int value) {
        groupSize = value;
        GroupSizeChanged.Raise();
    }

    void Clone(const Matchable& source) {
        MinToTriggerAttack = source.MinToTriggerAttack;
        MaxToTriggerAttack = source.MaxToTriggerAttack;
    }

    Event<> MatchGroupChanged;
    Event<> GroupSizeChanged;

private:
    int matchGroup = 0;
    int groupSize = 0;
};

// A piece that a tap sets off by itself. In a tapped group of several, the one with the highest priority decides.
class BOARDCOMPONENT(65) Power : public Component<Power> {
public:
    KEY("priority") int Priority = 0;
};

}  // namespace match3
