#pragma once

// Pieces that give others their colour. A colour changer does it as it is destroyed, a repeatable one whenever its
// counter runs out; both wait until the board has settled. A colourer takes the colour of what hits it first.

#include "game/match3/Attacks.h"
#include "game/match3/Random.h"

namespace match3 {

class LevelSimulation;
class SpawnerSystem;

class HittedColorChanger;

class BOARDCOMPONENT(24) ColorChanger : public Component<ColorChanger> {
public:
    struct ColorChangeData {
        match3::Entity* Entity;
        ColorType PreviousColor, NewColor;
    };
    KEY("amountToColor") int AmountToColor = 0;  // pieces each time
    KEY("pieceToTarget") EntityType PieceToTarget;
    KEY("fullBoardIsArea") bool FullBoardIsArea = false;

    void Clone(const ColorChanger& source) {
        AmountToColor = source.AmountToColor;
        PieceToTarget = source.PieceToTarget;
        FullBoardIsArea = source.FullBoardIsArea;
    }

    Event<const ColorChangeData&> EntityColored;
    Event<HittedColorChanger&> ColorChangerRemoved;  // it goes off
};

// A colour changer that has gone off.
class HittedColorChanger {
public:
    explicit HittedColorChanger(class ColorChanger& changer);

    class ColorChanger& ColorChanger;
    ColorType Color;
    std::string PieceToTargetId;
    int amountLeftToColor;

    Event<> FoundNoTargets;
};

class BOARDCOMPONENT(28) Counter : public Component<Counter> {
public:
    KEY("startValue") int StartValue() const { return startValue; }
    void SetStartValue(int value) {  // and begins anew
        startValue = value;
        SetCurrentCount(value);
    }
    KEY("currentCount") int CurrentCount() const { return currentCount; }
    void SetCurrentCount(int value) {
        currentCount = value;
        CounterChanged.Raise(*this);
    }
    void Clone(const Counter& source) { SetStartValue(source.startValue); }

    Event<Counter&> CounterChanged;  // on every call

private:
    int startValue = 0;
    int currentCount = 0;
};

class BOARDCOMPONENT(45) Repeatable : public Component<Repeatable> {};

// On a cell: what lies there keeps its colour.
class BOARDCOMPONENT(5) PreventColoring : public Component<PreventColoring> {};

// For boards on which pieces are swapped.
class BOARDCOMPONENT(25) ColorStealer : public Component<ColorStealer> {
public:
    void OnSwap(const Entity& other);
};

class HittableColorChangerSystem : public SystemOf<Hittable, Health, Colorable, ColorChanger> {
public:
    explicit HittableColorChangerSystem(Random& random) : random(random) {}

    void GoOff(ColorChanger& changer);  // once until the next repainting

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override;

private:
    Colorable* FindPieceToColor(Entity& cell, const HittedColorChanger& changer) const;

    Random& random;
    AttackSystem* attacks = nullptr;
    GravitySystem* gravity = nullptr;
    SpawnerSystem* spawner = nullptr;
    std::vector<std::unique_ptr<HittedColorChanger>> waiting;
    std::set<ColorChanger*> marked;
};

class HittableColorChangerRepeatableSystem : public SystemOf<Hittable, Repeatable, Counter, ColorChanger, Colorable> {
public:
    bool IsColorChangerAvailable(ColorType color) const;

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;

private:
    HittableColorChangerSystem* changers = nullptr;
    GravitySystem* gravity = nullptr;
    SpawnerSystem* spawner = nullptr;
};

class HittableColorerSystem : public SystemOf<Hittable, HittableColorer> {
public:
    explicit HittableColorerSystem(LevelSimulation& simulation) : simulation(simulation) {}

protected:
    void EntityAdded(Entity& entity) override;

private:
    LevelSimulation& simulation;
};

}  // namespace match3
