#include "game/match3/visual/GoalFlights.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"

namespace match3 {

using engine::GlobalRandom;

Routine<> CollectGoalBezierAnimator::AnimateBezier(AnimationData data, float tangentOffset) const {
    const Vec3 start = data.startPosition, end = data.endPosition, away(0, tangentOffset, 0);
    const Vec3 first = start + Vec3(startTangent, 0) + away, second = end + Vec3(endTangent, 0) + away;
    Handle<Object> shade;
    if (!shadow.empty() && data.piece) {
        shade = &data.piece->Copy(data.piece->Parent());
        shade->Get<ui::UISprite>()->SetSprite(shadow);
    }
    OnExit remove([shade] {
        if (shade) shade->Destroy();
    });
    co_await FiberAnimation::Animate(
        movementCurve.Length() + data.delay, movementCurve, [=, scaleCurve = scaleCurve](float t) {
            if (!data.piece) return;
            const float s = 1 - t;
            const Vec3 place = s * s * s * start + 3 * s * s * t * first + 3 * s * t * t * second + t * t * t * end;
            const float scale = glm::mix(data.startScale, data.endScale, t);
            data.piece->transform.SetPosition(place);
            data.piece->transform.SetLocalScale(scale * scaleCurve.Evaluate(t, 1));
            if (!shade) return;
            // Below the piece, as far on the straight way; it vanishes where the ground of the board ends.
            const float part = t * t * (3 - 2 * t);
            shade->transform.SetPosition({place.x, start.y + (end.y - start.y) * part, start.z + 5});
            shade->transform.SetLocalScale(scale * std::clamp(1.5f - t * 4, 0.0f, 1.0f));
        });
}

Routine<> CollectGoalAnimatePivot::Animate(AnimationData data) {
    data.piece->transform.SetPosition(data.startPosition);
    data.piece->transform.SetLocalScale(data.startScale);
    const Curve curve = movementCurve;
    const std::string sprite = flyingSprite;
    co_await Wait{data.delay};
    if (data.piece && !sprite.empty()) data.piece->Get<ui::UISprite>()->SetSprite(sprite);
    co_await FiberAnimation::Animate(0, curve, [=](float t) {
        if (!data.piece) return;
        data.piece->transform.SetPosition(FiberAnimation::LerpNoClamp(data.startPosition, data.endPosition, t));
        data.piece->transform.SetLocalScale(glm::mix(data.startScale, data.endScale, std::clamp(t, 0.0f, 1.0f)));
    });
}

// Through points beside the straight way, by turns to its left and right.
Routine<> CollectGoalWobbleMovementAnimator::Animate(AnimationData data) {
    const Vec2 start = data.startPosition, end = Vec2(data.endPosition) + endOffset, way = end - start;
    const float length = std::max(glm::length(way), 1.0f);
    const Vec2 aside = Vec2(-way.y, way.x) / length;
    const int count = distancePerNode > 0 ? std::max(static_cast<int>(std::ceil(length / distancePerNode)), 2) : 2;
    std::vector<Vec2> nodes{start};
    const float side = GlobalRandom::Float() < 0.5f ? -1.0f : 1.0f;
    for (int i = 1; i < count; ++i)
        nodes.push_back(start + way * (static_cast<float>(i) / static_cast<float>(count)) +
                        aside * (i % 2 ? side : -side) *
                            GlobalRandom::Float(minMaxWobbleOffset.x, minMaxWobbleOffset.y));
    nodes.push_back(end);
    if (endOffset != Vec2(0)) nodes.emplace_back(data.endPosition);
    const auto at = [nodes](float t) {
        const float place = std::clamp(t, 0.0f, 1.0f) * static_cast<float>(nodes.size() - 1);
        const auto i = std::min(static_cast<size_t>(place), nodes.size() - 2);
        const Vec2 before = nodes[i > 0 ? i - 1 : 0], after = nodes[std::min(i + 2, nodes.size() - 1)];
        const float s = place - static_cast<float>(i);
        return 0.5f * (2.0f * nodes[i] + (nodes[i + 1] - before) * s +
                       (2.0f * before - 5.0f * nodes[i] + 4.0f * nodes[i + 1] - after) * s * s +
                       (3.0f * nodes[i] - before - 3.0f * nodes[i + 1] + after) * s * s * s);
    };
    data.piece->transform.SetPosition(data.startPosition);
    data.piece->transform.SetLocalScale(data.startScale);
    const Curve curve = movementCurve, sizes = scaleCurve;
    const float angle = forwardAngleOffset, beats = flapping;
    co_await Wait{data.delay};
    co_await FiberAnimation::Animate(0, curve, [=](float t) {
        if (!data.piece) return;
        const Vec2 place = at(t), ahead = at(t + 0.02f) - place;
        const float wings =
            1 - 0.35f * static_cast<float>(std::abs(std::sin(engine::Clock::Time() * beats * glm::pi<double>())));
        const float grown = std::clamp(sizes.Evaluate(t, t), 0.0f, 1.0f);
        const float scale = glm::mix(data.startScale, data.endScale, grown);
        data.piece->transform.SetPosition({place, data.startPosition.z});
        data.piece->transform.SetLocalScale({scale * wings, scale, 1});
        if (t < 0.97f && glm::length(ahead) > 0)
            data.piece->transform.SetLocalAngles({0, 0, glm::degrees(std::atan2(ahead.y, ahead.x)) + angle});
    });
}

Routine<> CollectGoalMultiplePivotsAnimator::Animate(AnimationData data) {
    for (size_t i = 1; i < collectPivots.size(); ++i) {
        AnimationData part = data;
        part.piece = &data.piece->Copy(data.piece->Parent());
        part.piece->Get<ui::UISprite>()->SetSprite(collectPivots[i]);
        part.delay += 0.1f * static_cast<float>(i);
        // The goal counts the piece with its first part; the others may come later.
        FiberCtrl::Pool.Run(AnimatePart(part, GlobalRandom::Float(-tangentVariation, tangentVariation)), true);
    }
    if (!collectPivots.empty()) data.piece->Get<ui::UISprite>()->SetSprite(collectPivots[0]);
    co_await AnimateBezier(data, 0);
}

Routine<> CollectGoalMultiplePivotsAnimator::AnimatePart(AnimationData data, float tangentOffset) const {
    OnExit remove([part = data.piece] {
        if (part) part->Destroy();
    });
    co_await AnimateBezier(data, tangentOffset);
}

}  // namespace match3
