#pragma once

// What moves whole pieces on the board, apart from falling: a tapped cluster is pulled together, a piece that can't be
// blasted wobbles, a shuffle flies all pieces to their new cells, and portals flash.

#include "game/match3/Matching.h"
#include "game/match3/Merging.h"
#include "game/match3/Shuffle.h"
#include "game/match3/visual/VisualGravity.h"

namespace engine {
class Template;
}

namespace match3 {

// Pulls the pieces of a merge into the tapped one. What they become appears when they have arrived.
class COMPONENT() BlastPieceMergerAnimator : public VisualSystem {
public:
    FIELD() Curve curve;
    FIELD() Handle<engine::Template> outlineTemplate;  // behind each of them, on its way

    BlastPieceMergerAnimator() : VisualSystem(MaskOf<Matchable, PieceMerger, EntityReference>(), {}) {}
    bool AnyMerged() const { return anyMerged; }  // since the last frame
    bool AnyPowerMerged() const { return anyPowerMerged; }

protected:
    void LogicInitialize() override;
    void LogicEntityAdded(Entity& piece) override;
    void VisualStep(float) override { anyMerged = anyPowerMerged = false; }

private:
    Routine<> AnimatePiece(Entity& twin, Vec2 destination);
    bool anyMerged = false, anyPowerMerged = false;
    On mergeStarted;
};

class COMPONENT() PieceClickWobblerSystem : public VisualSystem {
public:
    FIELD() float maxAngle = 15;
    FIELD() Curve wobbleCurve;

    PieceClickWobblerSystem() : VisualSystem(MaskOf<BoardPosition, CellElement, CellLayer>(), {}) {}

    Event<Entity&> Wobbled;  // a tap that did nothing

protected:
    void LogicInitialize() override;
    void LogicEntityRemoved(Entity& piece) override { fibers.erase(&piece); }
    void LogicWorldCleared() override { fibers.clear(); }
    void VisualStep(float) override;

private:
    Entity* FindEntityFromLocation(Point point) const;
    Routine<> WobbleEntity(Handle<Object> object, float angle);
    std::unordered_map<const Entity*, Fiber> fibers;
    On locationClicked;
};

// Stands on the board's root. The shuffle has happened in the rules long before the pieces on screen have come to rest,
// so it waits for them.
class COMPONENT() VisualShufflerAnimator : public engine::Component {
public:
    FIELD() Curve flyCurve;
    FIELD() Curve scaleCurve;
    FIELD() float flyUpAmount = 100;

    void Initialize(World& logicWorld, std::function<bool()> isBoardAtRest);
    void Step() { fiber.Step(); }
    void End();                                                     // the pieces go
    bool IsShuffleAnimation() const { return isShuffleAnimation; }  // from the shuffle until all have landed
    bool IsAnimating() const { return isFlying; }

    Event<> ShuffleAnimationStarted;
    Event<> ShuffleAnimationComplete;

private:
    struct TravelInfo {
        Entity* piece;
        Point source;
    };
    Routine<> AnimatePieces();
    Routine<> AnimatePiece(TravelInfo travel);

    std::function<bool()> isBoardAtRest;
    std::vector<TravelInfo> travels;
    std::shared_ptr<const void> hidesSigns;  // until all have landed
    bool isShuffleAnimation = false, isFlying = false;
    On shuffleStarted, shuffleComplete;
    Fiber fiber{FiberBucket::Manual};
};

}  // namespace match3
