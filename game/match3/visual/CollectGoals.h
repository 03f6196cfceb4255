#pragma once

// What the level still wants, outside the board. The rules count a piece at once; here its picture first flies into its
// slot, and the number goes down when it lands.

#include "engine/scene/Curve.h"
#include "game/match3/visual/VisualWorld.h"
#include "game/ui/Names.h"

namespace engine {
class Template;
}

namespace match3 {

class CollectGoal;
class Level;
class LevelSimulation;
class VisualAnimator;
struct AnimationData;

// One goal: its picture, and how many are left.
class COMPONENT() CollectGoalSlot : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> picture;
    FIELD() Handle<ui::UILabel> label;
    FIELD() Handle<Object> goalCompletePivot;  // the check mark
    FIELD() Handle<Object> hitTransform;       // pulses whenever a piece lands
    FIELD() Curve hitCurve;
    FIELD() Handle<ui::UIFilledSprite> checkMark;
    FIELD() Curve checkMarkFillCurve;

    void SetGoal(const Entity& piece);
    void UpdateUI(int amountLeft);
    void StartHit();
    int ShownAmount() const { return shownAmount; }

private:
    int shownAmount = -1;
    Fiber hitAnimationFiber, fillCheckMarkFiber;
};

class COMPONENT() CollectGoalAnimator : public VisualSystem {
public:
    struct Layout {
        FIELD() Handle<Object> pivot;  // is there while this one is used
        FIELD() std::vector<Handle<ui::UIElement>> slots;
    };
    FIELD() Handle<ui::UIElement> area;   // lays the slots out
    FIELD() std::vector<Layout> Layouts;  // in place of that, the first one for just so many goals
    FIELD() Handle<engine::Template> slotTemplate;
    FIELD() Handle<VisualAnimator> defaultCollectAnimator;  // of pieces whose template has none
    // Where there is neither, pieces fly in an arc.
    FIELD() Curve movementCurve;
    FIELD() float downwardsMovement = 0;  // at its middle

    CollectGoalAnimator() : VisualSystem(MaskOf<Identifiable, CollectGoal>(), {}) {}

    std::vector<Handle<Object>> GetCollectGoalCenters() const;
    // What the slot will show after the next landing.
    int GetMaxAmountLeftForCollectGoal(const CollectGoal& goal) const;
    Event<> PieceLanded, GoalCompleted;

    // The order and the delays of pieces that were collected in one moment: as one reads a page.
    struct CollectedPieceOrder {
        Vec2 StartPosition{0, 0};
        int LogicStep = 0;
        const CollectGoal* Goal = nullptr;
        int AmountLeft = 0;
        float Delay = 0;
    };
    static void Order(std::vector<std::shared_ptr<CollectedPieceOrder>>& pieces);

protected:
    void LogicEntityAdded(Entity& goal) override;
    void LogicWorldCleared() override;

private:
    void GoalCollected(CollectGoal& goal, Entity& piece, CollectGoalSlot& slot);
    Routine<> CollectPiece(Entity& twin, Transform2d& place, Vec2 cells, std::string sprite, CollectGoalSlot& slot,
                           std::shared_ptr<CollectedPieceOrder> order, Handle<VisualAnimator> animator);
    Routine<> FlyInArc(AnimationData data) const;
    void PlaceSlots();
    void FitSlots();

    std::vector<Handle<CollectGoalSlot>> slots;
    std::vector<std::shared_ptr<CollectedPieceOrder>> collectedPieceOrders;  // in the air
    int landed = 0;                                                          // since the air was last empty
};

// The goals on other views: before a level, and when it is left.
class COMPONENT() ObjectiveGrid : public engine::Component {
public:
    FIELD() Handle<engine::Template> slotTemplate;
    // With a running level, what is left of them.
    void Initialize(const Level& level, const LevelSimulation* running = nullptr);
};

}  // namespace match3
