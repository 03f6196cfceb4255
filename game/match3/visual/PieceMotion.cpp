#include "game/match3/visual/PieceMotion.h"

#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/match3/Attacks.h"
#include "game/match3/Clicks.h"
#include "game/match3/visual/PieceLooks.h"

namespace match3 {

void BlastPieceMergerAnimator::LogicInitialize() {
    mergeStarted = On(LogicWorld().Find<ClickPieceMergerSystem>().MergeStarted,
                      [this] { Runner().IncrementLogicTime(curve.Length()); });
}

void BlastPieceMergerAnimator::LogicEntityAdded(Entity& piece) {
    Listen(piece, piece.GetComponent<PieceMerger>()->EntityMerged, [this](PieceMerger& merger, Entity& merged) {
        anyMerged = true;
        anyPowerMerged |= merged.HasComponent<Power>();
        Entity* twin = EntityReference::Of(merged);
        Entity* target = EntityReference::Of(*merger.entity);
        if (twin && target) Runner().Run(AnimatePiece(*twin, target->GetComponent<Transform2d>()->Position));
    });
}

Routine<> BlastPieceMergerAnimator::AnimatePiece(Entity& twin, Vec2 destination) {
    if (twin.HasComponent<Gravity>()) twin.RemoveComponent<Gravity>();  // falling lets go of it
    twin.GetComponent<Renderable>()->InFront = true;
    Vec2& position = twin.GetComponent<Transform2d>()->Position;
    const Vec2 start = position;
    Handle<Object> outline;
    if (const auto& piece = twin.GetComponent<Renderable>()->SceneObject; piece && outlineTemplate) {
        outline = &outlineTemplate->Create(&*piece);
        outline->SetLayerBelow(piece->layer);
    }
    OnExit remove([outline] {  // the piece's object is used again
        if (outline) outline->Destroy();
    });
    co_await FiberAnimation::Animate(0, curve, [&](float value) { position = start + (destination - start) * value; });
}

void PieceClickWobblerSystem::LogicInitialize() {
    locationClicked = On(LogicWorld().Find<ClickSystem>().LocationClicked, [this](Point point) {
        Entity* piece = FindEntityFromLocation(point);
        Entity* twin = piece ? EntityReference::Of(*piece) : nullptr;
        if (!twin || !twin->GetComponent<Renderable>()->SceneObject) return;
        auto& fiber = fibers.try_emplace(piece, FiberBucket::Manual).first->second;
        if (!fiber.IsTerminated()) return;
        const Point size = piece->GetComponent<CellElement>()->Size;
        // The far end of a large one moves no further than a small piece does.
        const float angle = maxAngle / static_cast<float>(std::max({size.x, size.y, 1}));
        fiber.Start(WobbleEntity(twin->GetComponent<Renderable>()->SceneObject, angle));
        Wobbled.Raise(*piece);
    });
}

static bool Covers(const Entity& piece, Point point) {
    const Point inside = point - piece.GetComponent<BoardPosition>()->Position();
    return inside == inside.Max({0, 0}).Min(piece.GetComponent<CellElement>()->Size - Point(1));
}

// A single piece that no tap can blast.
Entity* PieceClickWobblerSystem::FindEntityFromLocation(Point point) const {
    for (Entity* piece : LogicEntities()) {
        auto* matchable = piece->GetComponent<Matchable>();
        if (Covers(*piece, point) && piece->GetComponent<CellLayer>()->Layer == 0 && !piece->HasComponent<Power>() &&
            (!matchable || matchable->GroupSize() <= 1))
            return piece;
    }
    return nullptr;
}

Routine<> PieceClickWobblerSystem::WobbleEntity(Handle<Object> object, float angle) {
    OnExit straighten([&] {
        if (object) object->transform.SetLocalRotation({1, 0, 0, 0});
    });
    co_await FiberAnimation::RotateTransform(object, Vec3(0), Vec3(0, 0, angle), wobbleCurve, 0);
}

void PieceClickWobblerSystem::VisualStep(float) {
    for (auto& [piece, fiber] : fibers) fiber.Step();
}

void VisualShufflerAnimator::Initialize(World& logicWorld, std::function<bool()> atRest) {
    isBoardAtRest = std::move(atRest);
    auto& shuffle = logicWorld.Find<ShuffleSystem>();
    shuffleStarted = On(shuffle.ShuffleStarted, [this](const std::vector<Entity*>& pieces) {
        isShuffleAnimation = true;
        travels.clear();
        hidesSigns = std::make_shared<bool>();
        for (Entity* piece : pieces) {
            travels.emplace_back(piece, piece->GetComponent<BoardPosition>()->Position());
            if (auto* look = VisualNormalPiece::Of(*piece)) look->HideSign(hidesSigns);
        }
    });
    shuffleComplete =
        On(shuffle.ShuffleComplete, [this](const std::vector<Entity*>&) { fiber.Start(AnimatePieces()); });
}

void VisualShufflerAnimator::End() {
    fiber.Terminate();
    isShuffleAnimation = isFlying = false;
}

Routine<> VisualShufflerAnimator::AnimatePieces() {
    while (!isBoardAtRest()) co_await Frame{};
    isFlying = true;
    ShuffleAnimationStarted.Raise();
    std::vector<Routine<>> flights;
    for (auto& travel : travels) flights.push_back(AnimatePiece(travel));
    co_await FiberHelper::RunParallel(std::move(flights));
    isShuffleAnimation = isFlying = false;
    hidesSigns.reset();
    for (auto& travel : travels)
        if (auto* look = VisualNormalPiece::Of(*travel.piece)) look->UpdateInstantly();
    ShuffleAnimationComplete.Raise();
}

Routine<> VisualShufflerAnimator::AnimatePiece(TravelInfo travel) {
    Entity* twin = EntityReference::Of(*travel.piece);
    auto* element = travel.piece->GetComponent<CellElement>();
    if (!twin || !element || !element->Cell()) co_return;
    const Vec2 from = LogicToVisual(travel.source);
    const Vec2 to = LogicToVisual(element->Cell()->entity->GetComponent<BoardPosition>()->Position());
    auto& transform = *twin->GetComponent<Transform2d>();
    auto& renderable = *twin->GetComponent<Renderable>();
    renderable.InFront = true;
    OnExit back([&] { renderable.InFront = false; });
    co_await FiberAnimation::Animate(0, flyCurve, [&](float value) {
        transform.Position = from + (to - from) * value;
        transform.Position.y += std::sin(value * glm::pi<float>()) * flyUpAmount;
        if (scaleCurve.KeyCount()) transform.Scale = Vec2(scaleCurve.Evaluate(value));
    });
}

}  // namespace match3
