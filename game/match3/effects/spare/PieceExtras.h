#pragma once

// Looks that no piece has yet: a bar that rises as it gathers, one that is smaller while something lies over it, a stack that
// bounces, parts that are there for one colour only, and a carpet.

#include "game/match3/Blockers.h"
#include "game/match3/Collectables.h"
#include "game/match3/effects/EffectPool.h"
#include "game/match3/visual/VisualGravity.h"
#include "game/ui/SpriteVariants.h"

namespace match3 {

class COMPONENT() VisualRocketFillWithAnimation : public VisualComponent<Gatherer> {
public:
    FIELD() Handle<ui::UIFilledSprite> bar;
    FIELD() Handle<Object> surface;  // below the bar, and rides on it
    FIELD() float duration = 0.2f;   // until it has risen
    FIELD() Curve fillCurve;         // of how much of the rise is done by then; none: steadily

protected:
    void OnCreated(Gatherer& gatherer) override;

private:
    void Fill(float part);
    Fiber rising;
};

class COMPONENT() VisualScalerInBox : public VisualComponent<CellElement> {
public:
    FIELD() Handle<Object> scalePivot;
    FIELD() float scaleInBox = 0.8f;

protected:
    void OnCreated(CellElement& element) override;

private:
    On added, removed;  // something, in its cell
};

// Not as it first comes down.
class COMPONENT() VisualBookStack : public VisualComponentBase {
public:
    FIELD() Handle<Object> pivot;
    FIELD() Curve bounce;  // of its height
    int Bounces = 0;

protected:
    void Create(Entity& piece) override;

private:
    bool hasLanded = false;
    Fiber bouncing;
};

// Is rolled out as it appears, also with the board.
class COMPONENT() VisualCarpet : public VisualComponent<Carpet> {
public:
    FIELD() Handle<Object> animationPivot;
    FIELD() Curve spawnScaleCurve;

protected:
    void OnCreated(Carpet& carpet) override;

private:
    Fiber growing;
};

// Of what lies below the pivot, children named "Red" and so on show for that colour, and "tinted" ones take it on.
class COMPONENT() VisualColorable : public VisualComponent<Colorable> {
public:
    FIELD() Handle<Object> pivot;

protected:
    void OnCreated(Colorable& colorable) override;
};

}  // namespace match3
