#pragma once

// How the board and what stands around it come and go. What slides in carries a GameBoardAnimatorPivot: it waits at its
// hidden place until the board is shown.

#include "engine/scene/Curve.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Element.h"

namespace levelplay {

class COMPONENT() GameBoardAnimatorPivot : public engine::Component {
public:
    FIELD() Vec2 hiddenOffset{0, 0};  // from where it stands when it is shown
    FIELD() Curve movementCurve;
    FIELD() bool animateAfterSimulationCompleted = false;  // stays until the results of a win have been shown

    void Hide();
    Routine<> AnimateIn() { return Move(false); }
    Routine<> AnimateOut() { return Move(true); }

private:
    // Notes it, and says where it belongs then. That is reckoned from where it is now: another size of the window may have
    // moved it, also while it was hidden.
    Vec3 SetHidden(bool hides);
    Routine<> Move(bool out);
    bool isHidden = false;
};

class COMPONENT() GameBoardAnimator : public engine::Component {
public:
    FIELD() Handle<Object> scaleTransform;
    FIELD() float enabledScale = 1;
    FIELD() float disabledScale = 0;
    FIELD() Curve scaleCurve;

    void Initialize();
    bool IsAtRest() const { return isEnabled && !isAnimating; }  // all is shown, and stands where it belongs

    Routine<> Enable();
    Routine<> DisableBeforeSimulationCompleted() { return MovePivotsOut(false); }
    Routine<> DisableAfterSimulationCompleted();

private:
    Routine<> MovePivotsOut(bool afterSimulationCompleted);
    Routine<> ScaleTo(float scale);
    std::vector<Handle<GameBoardAnimatorPivot>> pivots;
    bool isEnabled = false, isAnimating = false;
};

}  // namespace levelplay
