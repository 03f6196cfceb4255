#include "game/match3/effects/spare/GoalShow.h"

#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"

namespace match3 {

Routine<> CollectGoalShowAnimator::Animate(AnimationData data) {
    const Handle<ui::UISprite> picture = data.piece->Get<ui::UISprite>();
    if (!flyingSprite.empty()) picture->SetSprite(flyingSprite);
    data.piece->transform.SetPosition(data.startPosition);
    data.piece->transform.SetLocalScale(data.startScale);
    Fiber fading;
    if (delay > 0 || fadeDuration > 0) {
        picture->SetAlpha(0);
        co_await Wait{delay};
        fading.Start(FiberAnimation::Animate(fadeDuration, [picture](float part) {
            if (picture) picture->SetAlpha(part);
        }));
    }
    if (figure) {
        picture->SetEnabled(false);
        Object& made = figure->Create(&*data.piece);
        made.SetLayerBelow(data.piece->layer);
        const Handle<engine::SkeletalAnimation> body = made.FindBelow<engine::SkeletalAnimation>();
        if (const auto first = body->GetTracks().Set(0, preMovementAnimation, false)) {
            first->timeScale = preAnimationSpeed;
            co_await Wait{first->Duration() / preAnimationSpeed + afterPreAnimationWaitDuration};
        }
        if (body && !flyingAnimation.empty()) body->GetTracks().Set(0, flyingAnimation, loopAnimation);
        co_await Wait{delayBetweenSkeletalAndBezier};
    }
    co_await AnimateBezier(std::move(data), 0);
}

Routine<> CollectGoalBounceCollectAnimator::Animate(AnimationData data) {
    data.piece->transform.SetPosition(data.endPosition);
    data.piece->transform.SetLocalScale(data.endScale);
    co_await Wait{data.delay};
    co_await FiberAnimation::MoveTransform(data.piece, data.endPosition, data.endPosition + Vec3(BounceVector, 0),
                                           BounceCurve, 0);
}

Routine<> CollectGoalFigureAnimator::Animate(AnimationData data) {
    data.piece->Get<ui::UISprite>()->SetEnabled(false);
    Object& made = figure->Create(&*data.piece);
    made.SetLayerBelow(data.piece->layer);
    made.FindBelow<engine::SkeletalAnimation>()->GetTracks().Set(0, flyingAnimation, true);
    return CollectGoalWobbleMovementAnimator::Animate(std::move(data));
}

Routine<> CollectGoalPartsAnimator::PlayFigure(AnimationData data) {
    Object& made = figure->Create(data.piece->Parent());
    OnExit gone([made = Handle<Object>(&made)] {
        if (made) made->Destroy();
    });
    made.SetLayerBelow(data.piece->layer);
    made.transform.SetPosition(data.startPosition);
    made.transform.SetLocalScale(data.startScale);
    const auto played = made.FindBelow<engine::SkeletalAnimation>()->GetTracks().Set(0, figureAnimation, false);
    if (played) co_await Wait{played->Duration()};
}

Routine<> CollectGoalPartsAnimator::Animate(AnimationData data) {
    const Handle<ui::UISprite> picture = data.piece->Get<ui::UISprite>();
    if (figure) {
        co_await Wait{std::exchange(data.delay, 0)};
        picture->SetEnabled(false);
        co_await PlayFigure(data);
        picture->SetEnabled(true);  // for the parts, which are made of it
    }
    std::vector<Routine<>> flights;
    for (auto& sprite : parts) {
        AnimationData part = data;
        part.piece = &data.piece->Copy(data.piece->Parent());
        part.piece->Get<ui::UISprite>()->SetSprite(sprite);
        part.delay += delayBetween * static_cast<float>(flights.size());
        flights.push_back(AnimatePart(part));
    }
    picture->SetEnabled(false);
    co_await FiberHelper::RunParallel(std::move(flights));
}

Routine<> CollectGoalPartsAnimator::AnimatePart(AnimationData data) {
    OnExit remove([part = data.piece] {
        if (part) part->Destroy();
    });
    co_await CollectGoalWobbleMovementAnimator::Animate(data);
}

}  // namespace match3
