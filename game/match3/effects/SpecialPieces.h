#pragma once

// Pieces that show more than one picture: they grow in and shake, count down, open and close, light up, lose petals.

#include "engine/particles/ParticleSystem.h"
#include "engine/render/Renderer.h"
#include "game/match3/Collectables.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/GoldNuggets.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/SwitchCollectables.h"
#include "game/match3/effects/EffectSpawners.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace match3 {

// A piece that is created during play grows in; one that outlives a hit shakes; one that gathers others gulps; and in
// between it may sway a little, in a wave over the board.
class COMPONENT() VisualHittableShaker : public VisualComponentBase {
public:
    FIELD() Handle<Object> shakePivot;
    FIELD() Curve growCurve;  // none: it is simply there
    FIELD() Curve shakeCurve;
    FIELD() Curve gatherCurve;  // of its size, whenever something that it gathers arrives
    FIELD() float maxAngle = 10;
    FIELD() float sway = 0;            // degrees to both sides
    FIELD() float breathing = 0;       // part of its size
    FIELD() bool turnsByCell = false;  // quarter turns, so that neighbours do not look alike
    FIELD() float askew = 0;           // the same, but by up to so many degrees

protected:
    void Create(Entity& piece) override;
    void Update() override;

private:
    void Answer();
    Point LieDown();  // as its cell wants it
    float restAngle = 0;
    Fiber fiber;
};

// How many pieces a gatherer still misses, as they arrive on screen; or where a counter stands.
class COMPONENT() VisualRocketFillCounter : public VisualComponentBase {
public:
    FIELD() Handle<ui::UILabel> counter;
    FIELD() int digits = 1;  // at least, with zeros before the number
    FIELD() Curve pulseCurve;

protected:
    void Create(Entity& piece) override;

private:
    void Show(int amount);
    int currentDisplayedAmount = 0;
    Fiber fiber;
};

// Each cell of a lock has its cover; one padlock with the number stands in the middle of all.
class COMPONENT() VisualLock : public VisualComponent<LockAndKey> {
public:
    FIELD() Handle<Object> padlock;
    FIELD() std::string openEffect;  // in each cell

protected:
    void OnCreated(LockAndKey& lock) override;
};

// Closed, open, and restless in its last open turn.
class COMPONENT() VisualSwitchCollectable : public VisualComponent<SwitchCollectable> {
public:
    FIELD() Handle<ui::UISprite> sprite;
    FIELD() std::vector<std::string> stageSprites{"", "", ""};
    FIELD() std::vector<Handle<engine::ParticleSystem>> stageParticles;  // a stage may have none
    FIELD() Curve changeCurve;
    FIELD() float restlessAngle = 8;

protected:
    void OnCreated(SwitchCollectable& component) override;
    void Update() override;

private:
    void SetStage(int stage);
    int currentStage = 0;
    bool isLastActiveLeft = false;
    Fiber fiber;
};

// Lights up when it is broken. A wire runs to the next one of its group.
class COMPONENT() VisualContiguousBlocker : public VisualComponent<ContiguousBlocker> {
public:
    FIELD() Handle<ui::UISprite> sprite;
    FIELD() Handle<engine::LineRenderer> wire;
    FIELD() Vec2 wirePivot{0, 30};  // where wires begin and end, from the piece's middle
    FIELD() float wireThickness = 6;
    FIELD() float wireDrawingTime = 0;  // it is drawn from its far end, in so many seconds
    FIELD() Curve retractCurve;         // how much of it has gone by then
    FIELD() std::string turnOnEffect;
    FIELD() std::string removeEffect;

    void RetractWire() { isRetracting = true; }  // from its far end, in the same time; nothing asks for it yet

protected:
    void OnCreated(ContiguousBlocker& component) override;
    void LateUpdate() override;

private:
    void Light(bool on);
    ContiguousBlocker* component = nullptr;
    const Transform2d* linked = nullptr;
    unsigned drawnAt = 0;
    float drawnPart = 1;
    bool isOn = false, isRetracting = false;
};

// A petal for each colour that is still to be removed.
class COMPONENT() VisualMultiColorFlower : public VisualComponent<MultiColorable> {
public:
    FIELD() std::vector<Handle<ui::UISprite>> petals;
    FIELD() float radius = 32;
    FIELD() std::string removeEffect;  // in the petal's colour
    FIELD() Curve pluckCurve;          // of a petal's size, until it has gone; none: it goes at once

protected:
    void OnCreated(MultiColorable& component) override;

private:
    void InitializePetals(const std::vector<ColorType>& colors);
    Routine<> Pluck(Handle<Object> petal) const;
    std::map<ColorType, Handle<ui::UISprite>> colorToPetal;
    std::map<ColorType, Fiber> plucked;
};

// A hole where pieces leave, and another where they come out.
class COMPONENT() VisualTeleport : public VisualComponent<Teleport> {
public:
    FIELD() Handle<Object> exitPortal;

protected:
    void OnCreated(Teleport& teleport) override { component = &teleport; }
    void Update() override;

private:
    const Teleport* component = nullptr;
};

class COMPONENT() VisualGoldNugget : public VisualComponent<GoldNugget> {
public:
    FIELD() Handle<ui::UISprite> sprite;
    FIELD() std::vector<std::string> nuggetVariation;  // its pictures; each piece has one of them
    FIELD() std::vector<Handle<Object>> enabledWhenShown;
    FIELD() std::vector<Handle<Object>> enabledWhenHidden;
    FIELD() std::vector<Handle<Object>> enabledWhenWanted;

protected:
    void OnCreated(GoldNugget& component) override;
};

}  // namespace match3
