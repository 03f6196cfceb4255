#pragma once

// The number of moves left. When few remain, the board says so, the screen's edges glow, and it pulses; it counts up when some
// are added.

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Curve.h"
#include "game/levelplay/BoardAnimator.h"
#include "game/levelplay/LevelSession.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Names.h"

namespace levelplay {

class COMPONENT() GameBoardMovesLeftAnimator : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> movesLabel;
    FIELD() Handle<ui::UILabel> movesCaption;     // says what the number counts
    FIELD() Handle<ui::UILabel> extraMovesLabel;  // flies from the board's middle to the counter
    FIELD() Curve pulseCurve;                     // 0 at rest, 1 at its largest
    FIELD() float scaleMultiplier = 1.35f;
    FIELD() int movesLeftToAnimate = 5;
    FIELD() int movesLeftToAnimateWithLoopingAnimation = 3;
    // How that one comes up with a hop, waits and flies, in seconds; it arrives as large as the number that it joins.
    FIELD() float initialBounceAnimationDuration = 0.3f;
    FIELD() Curve initialBounceAnimationCurve = Curve::EaseInOut();
    FIELD() float initialBounceMovementHeight = 70;
    FIELD() float waitTimeBetweenInitialBounceAndMovement = 0.25f;
    FIELD() Curve flyCurve;
    FIELD() float movementDuration = 0.45f;
    FIELD() float finalScale = 0.5f;
    FIELD() Curve finalFadeOutAnimationCurve;  // how far it has shrunk and faded; none: on its way, and at its end
    FIELD() float extraMovesAnimationDuration = 0.5f;
    FIELD() Curve extraMovesAnimationCurve = Curve::Linear();    // as the counter counts up
    FIELD() Handle<match3::SpawnedEffect> vignette;              // as the last moves begin
    FIELD() Handle<engine::ParticleSystem> particleSystem;       // for each of them
    FIELD() Handle<engine::ParticleSystem> extraMovesParticles;  // where added ones arrive

    void Initialize(LevelSession& session, GameBoardAnimator& board);
    void UpdateMovesLeft();
    void TellOfLastMoves();             // once, if they have just begun
    void Say(std::string words) const;  // over the board
    void SetMovesLeft(int moves);
    Vec3 MovesLabelPosition() const;
    void End() { animationFiber.Terminate(); }

private:
    Routine<> AnimateMovesCounterInLoop();
    Routine<> AnimateExtraMovesGiven();

    LevelSession* session = nullptr;
    GameBoardAnimator* board = nullptr;
    int currentShownMoves = -1;
    bool loopAnimation = false, haveLastMovesBegun = false;
    On sessionEnded;
    Fiber animationFiber;
};

}  // namespace levelplay
