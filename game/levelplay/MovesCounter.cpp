#include "game/levelplay/MovesCounter.h"

#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Geometry.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace levelplay {

using FiberAnimation::EvaluateNormalized;

void GameBoardMovesLeftAnimator::Initialize(LevelSession& newSession, GameBoardAnimator& newBoard) {
    session = &newSession;
    board = &newBoard;
    sessionEnded = On(session->Ended, [this] { loopAnimation = false; });
    extraMovesLabel->GetObject().SetActive(false);
}

void GameBoardMovesLeftAnimator::SetMovesLeft(int moves) {
    if (std::exchange(currentShownMoves, moves) == moves) return;
    movesLabel->SetText(std::to_string(moves));
    if (movesCaption) movesCaption->SetText(L::Get(moves == 1 ? "move" : "moves"));
}

void GameBoardMovesLeftAnimator::UpdateMovesLeft() {
    const int moves = session->MovesLeft;
    const bool isIdle = animationFiber.IsTerminated();
    if (currentShownMoves >= 0 && currentShownMoves < moves && isIdle) {
        animationFiber.Start(AnimateExtraMovesGiven());
        return;
    }
    const bool isNew = currentShownMoves != moves;
    SetMovesLeft(moves);
    if (isNew && moves <= movesLeftToAnimateWithLoopingAnimation && particleSystem) particleSystem->Play();
    // Who has paid for more moves is not hurried again.
    const bool pulses = moves > 0 && moves <= movesLeftToAnimate &&
                        session->GetExtraMovesAddedBySource(ExtraMovesSource::Continue) == 0;
    haveLastMovesBegun = pulses && isNew && moves == movesLeftToAnimate;
    if (!pulses) {
        loopAnimation = false;
    } else if (isIdle) {
        loopAnimation = moves <= movesLeftToAnimateWithLoopingAnimation;
        animationFiber.Start(AnimateMovesCounterInLoop());
    }
}

void GameBoardMovesLeftAnimator::TellOfLastMoves() {
    if (!std::exchange(haveLastMovesBegun, false)) return;
    audio::Sounds::Play("FewMoves");
    if (vignette) vignette->StartEffect(false, {});
    Say(L::Format("{0} moves left", currentShownMoves));
}

void GameBoardMovesLeftAnimator::Say(std::string words) const {
    const Object& middle = extraMovesLabel->GetObject();
    match3::EffectPool::Instance().SpawnEffect("GameMessage", {middle.transform.Position(), middle.layer},
                                               {.text = std::move(words)});
}

Routine<> GameBoardMovesLeftAnimator::AnimateMovesCounterInLoop() {
    do {
        co_await FiberAnimation::Animate(0, pulseCurve, [this](float part) {
            movesLabel->GetTransform().SetLocalScale(1 + (scaleMultiplier - 1) * part);
        });
    } while (loopAnimation);
}

Routine<> GameBoardMovesLeftAnimator::AnimateExtraMovesGiven() {
    while (!board->IsAtRest()) co_await Frame{};  // some are given before it comes
    ui::InputLock locked;
    if (session->GetExtraMovesAddedBySource(ExtraMovesSource::Continue) > 0) co_await Wait{0.25f};
    const int from = currentShownMoves, added = session->MovesLeft - from;

    Object& item = extraMovesLabel->GetObject();
    const Vec3 start = item.transform.LocalPosition();
    item.SetActive(true);
    OnExit hide([this, &item, start] {
        item.SetActive(false);
        item.transform.SetLocalPosition(start);
        extraMovesLabel->SetAlpha(1);
    });
    extraMovesLabel->SetText(fmt::format("+{}", added));
    audio::Sounds::Play("ExtraMoves");
    co_await FiberAnimation::Animate(
        initialBounceAnimationDuration, initialBounceAnimationCurve, [&](float part) {  // with a hop
            const float height = initialBounceMovementHeight;
            item.transform.SetLocalScale(part);
            item.transform.SetLocalPosition(start + Vec3(0, height * std::sin(std::numbers::pi_v<float> * part), 0));
        });
    co_await Wait{waitTimeBetweenInitialBounceAndMovement};
    const Vec3 middle = item.transform.Position(), to = MovesLabelPosition(), bend(middle.x, to.y, middle.z);
    co_await FiberAnimation::Animate(movementDuration, [&](float time) {
        const float part = EvaluateNormalized(flyCurve, time, time);
        item.transform.SetPosition(Bezier::CalculateBezierPoint(middle, to, bend, part));
        const float shrunk = EvaluateNormalized(finalFadeOutAnimationCurve, time, part);
        item.transform.SetLocalScale(1 + (finalScale - 1) * shrunk);
        const float faded = EvaluateNormalized(finalFadeOutAnimationCurve, time, 4 * part - 3);
        extraMovesLabel->SetAlpha(std::clamp(1 - faded, 0.0f, 1.0f));
    });
    item.SetActive(false);
    if (extraMovesParticles) extraMovesParticles->Play();
    co_await FiberAnimation::Animate(extraMovesAnimationDuration, extraMovesAnimationCurve, [=, this](float part) {
        const int more = session->MovesLeft - from;  // others may have come meanwhile
        SetMovesLeft(from + static_cast<int>(static_cast<float>(more) * part));
    });
}

Vec3 GameBoardMovesLeftAnimator::MovesLabelPosition() const { return movesLabel->GetTransform().Position(); }

}  // namespace levelplay
