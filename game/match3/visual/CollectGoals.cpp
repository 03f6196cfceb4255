#include "game/match3/visual/CollectGoals.h"

#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/match3/Goals.h"
#include "game/match3/LevelSimulation.h"
#include "game/match3/visual/GoalFlights.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace match3 {

void CollectGoalSlot::SetGoal(const Entity& piece) {
    picture->SetSprite(VisualPieceSprite::WholeSpriteName(*picture->Atlas, piece));
    goalCompletePivot->SetActive(false);
}

void CollectGoalSlot::UpdateUI(int amountLeft) {
    shownAmount = amountLeft;
    label->GetObject().SetActive(amountLeft > 0);
    label->SetText(std::to_string(amountLeft));
    const bool wasComplete = goalCompletePivot->IsActive();
    goalCompletePivot->SetActive(amountLeft < 1);
    if (amountLeft < 1 && !wasComplete && checkMark)
        fillCheckMarkFiber.Start(FiberAnimation::Animate(0, checkMarkFillCurve, [this](float part) {
            checkMark->fillAmount = part;
            checkMark->MarkAsChanged();
        }));
}

void CollectGoalSlot::StartHit() {
    if (hitTransform)
        hitAnimationFiber.Start(FiberAnimation::ScaleTransform(hitTransform, Vec3(0), Vec3(1), hitCurve, 0));
}

void CollectGoalAnimator::LogicEntityAdded(Entity& entity) {
    auto& goal = *entity.GetComponent<CollectGoal>();
    auto& slot = slotTemplate->Create<CollectGoalSlot>(&area->GetObject());
    slot.GetObject().SetLayerBelow(area->GetObject().layer);
    slot.SetGoal(entity);
    slot.UpdateUI(goal.AmountLeft());
    slot.StartHit();
    slots.push_back(&slot);
    PlaceSlots();
    FitSlots();
    Listen(entity, goal.GoalCollected,
           [this, &slot](CollectGoal& collected, Entity& piece) { GoalCollected(collected, piece, slot); });
    Listen(entity, goal.GoalChanged, [this, &slot](CollectGoal& changed) {
        // Weeds count what is left of them, and grow: those in the air are counted down to that, one by one.
        int left = changed.AmountLeft();
        for (auto& piece : collectedPieceOrders | std::views::reverse)
            if (piece->Goal == &changed) piece->AmountLeft = left++;
        Runner().Run([this, &slot, goal = &changed, amount = changed.AmountLeft()] {
            const bool isOnItsWay = std::ranges::count(collectedPieceOrders, goal, &CollectedPieceOrder::Goal) > 0;
            if (isOnItsWay && amount < slot.ShownAmount()) return;
            slot.UpdateUI(amount);
            slot.StartHit();
        });
    });
}

void CollectGoalAnimator::PlaceSlots() {
    if (Layouts.empty()) return;
    const auto isFor = [](auto& layout) { return layout.slots.size(); };
    const auto used = std::ranges::find(Layouts, slots.size(), isFor);
    for (auto layout = Layouts.begin(); layout != Layouts.end(); ++layout) layout->pivot->SetActive(layout == used);
    for (size_t i = 0; i < slots.size(); ++i) {
        Object& slot = slots[i]->GetObject();
        const auto& place = used == Layouts.end() ? area : used->slots[i];
        const Vec2 room = place->Size() / ui::GetElementSize(slot);
        slot.SetParent(&place->GetObject(), engine::Keep::Local);
        slot.transform.SetLocalPosition({0, 0, 0});
        slot.transform.SetLocalScale(place == area ? 1 : std::min(room.x, room.y));
    }
}

// Four or five goals are smaller, so that they stand side by side in the same panel.
void CollectGoalAnimator::FitSlots() {
    const Vec2 room = area->Size() * area->GetTransform().LocalScale().x;
    const float one = ui::GetElementSize(slots.front()->GetObject()).x + 8,
                all = one * static_cast<float>(slots.size());
    const float scale = std::min(1.0f, room.x / all);
    area->GetTransform().SetLocalScale(scale);
    area->SetSize(room / scale);
    area->MarkNeedsLayout();
}

void CollectGoalAnimator::LogicWorldCleared() {
    for (auto& slot : slots)
        if (slot) slot->GetObject().Destroy();
    slots.clear();
    collectedPieceOrders.clear();
    landed = 0;
}

void CollectGoalAnimator::GoalCollected(CollectGoal& goal, Entity& piece, CollectGoalSlot& slot) {
    Entity* twin = EntityReference::Of(piece);
    if (!twin) return;
    // Stays readable after the twin, which may have gone before the last hit: a flower bed has put something in its place.
    auto& place = *twin->GetComponent<Transform2d>();
    auto order = std::make_shared<CollectedPieceOrder>(place.Position, Runner().LogicStep, &goal, goal.AmountLeft());
    collectedPieceOrders.push_back(order);
    Order(collectedPieceOrders);
    // Its object will soon show another piece; how it flies stays the same.
    const auto& look = twin->GetComponent<Renderable>()->SceneObject;
    auto* own = look ? look->FindBelow<VisualAnimator>(Inactive::Include) : nullptr;
    Runner().Run(CollectPiece(*twin, place, VisualPieceSprite::SizeInCells(piece),
                              VisualPieceSprite::WholeSpriteName(*slot.picture->Atlas, piece), slot, order,
                              own ? own : defaultCollectAnimator));
}

void CollectGoalAnimator::Order(std::vector<std::shared_ptr<CollectedPieceOrder>>& pieces) {
    // Rows are formed first: to compare heights with a tolerance would be no order.
    std::ranges::stable_sort(pieces, [](auto& a, auto& b) {
        return a->LogicStep != b->LogicStep ? a->LogicStep < b->LogicStep : a->StartPosition.y > b->StartPosition.y;
    });
    for (size_t first = 0, end = 0; first < pieces.size(); first = end) {
        const auto& top = pieces[first];
        for (end = first + 1; end < pieces.size() && pieces[end]->LogicStep == top->LogicStep &&
                              top->StartPosition.y - pieces[end]->StartPosition.y < 5;)
            ++end;
        std::ranges::stable_sort(pieces.begin() + static_cast<std::ptrdiff_t>(first),
                                 pieces.begin() + static_cast<std::ptrdiff_t>(end), {},
                                 [](auto& piece) { return piece->StartPosition.x; });
    }
    for (size_t first = 0, end = 0; first < pieces.size(); first = end) {
        while (end < pieces.size() && pieces[end]->LogicStep == pieces[first]->LogicStep) ++end;
        // A whole board of them must not hang over the next move.
        const float pause = std::min(0.1f, 2.0f / static_cast<float>(end - first));
        for (size_t i = first; i < end; ++i) pieces[i]->Delay = pause * static_cast<float>(i - first);
    }
}

Routine<> CollectGoalAnimator::CollectPiece(Entity& twin, Transform2d& place, Vec2 cells, std::string sprite,
                                            CollectGoalSlot& slot, std::shared_ptr<CollectedPieceOrder> order,
                                            Handle<VisualAnimator> animator) {
    const Object& board = GetObject();
    Vec3 start;
    do {  // it is still being destroyed
        start = board.transform.PointToWorld({place.Position + (cells - 1.0f) * cellSize / 2.0f, 0});
        if (!twin.IsRemoved()) co_await Frame{};
    } while (!twin.IsRemoved());

    Object& copy = slot.picture->GetObject().Copy(area->GetObject().Parent());
    OnExit remove([copy = Handle<Object>(&copy)] {
        if (copy) copy->Destroy();
    });
    copy.Get<ui::UISprite>()->SetSprite(sprite);
    // Above the panel, and those that come later above the earlier ones, also of another tap.
    const auto rank = landed + (std::ranges::find(collectedPieceOrders, order) - collectedPieceOrders.begin());
    start.z = slot.picture->GetTransform().Position().z - 20 - 0.05f * static_cast<float>(rank);
    Vec3 end = slot.picture->GetTransform().Position();
    end.z = start.z;
    const float size = std::max(cells.x, cells.y) * cellSize * board.transform.Scale().x;
    const float picture = slot.picture->Size().x * copy.Parent()->transform.Scale().x;
    const float slotScale = slot.GetTransform().Scale().x / copy.Parent()->transform.Scale().x;
    const AnimationData flight{&copy, start, end, size / picture, slotScale, order->Delay};
    if (!animator) animator = defaultCollectAnimator;
    co_await (animator ? animator->Animate(flight) : FlyInArc(flight));

    slot.StartHit();
    // Whichever lands, the number goes down by one: the rules have counted them in an order of their own.
    for (auto& other : collectedPieceOrders)
        if (other->Goal == order->Goal && other->AmountLeft > order->AmountLeft)
            std::swap(other->AmountLeft, order->AmountLeft);
    const bool isLast = order->AmountLeft == 0 && slot.ShownAmount() > 0;
    if (slot.ShownAmount() >= order->AmountLeft) slot.UpdateUI(order->AmountLeft);
    std::erase(collectedPieceOrders, order);
    landed = collectedPieceOrders.empty() ? 0 : landed + 1;
    PieceLanded.Raise();
    if (isLast) GoalCompleted.Raise();
}

Routine<> CollectGoalAnimator::FlyInArc(AnimationData data) const {
    return FiberAnimation::Animate(
        movementCurve.Length() + data.delay, movementCurve, [=, height = downwardsMovement](float t) {
            if (!data.piece) return;
            const float part = std::clamp(t, 0.0f, 1.0f), bow = std::sin(std::numbers::pi_v<float> * t) * height;
            data.piece->transform.SetPosition(glm::mix(data.startPosition, data.endPosition, part) + Vec3(0, bow, 0));
            data.piece->transform.SetLocalScale(glm::mix(data.startScale, data.endScale, part));
        });
}

int CollectGoalAnimator::GetMaxAmountLeftForCollectGoal(const CollectGoal& goal) const {
    int most = -1;
    for (auto& piece : collectedPieceOrders)
        if (piece->Goal == &goal) most = std::max(most, piece->AmountLeft);
    return most < 0 ? goal.AmountLeft() : most;
}

std::vector<Handle<Object>> CollectGoalAnimator::GetCollectGoalCenters() const {
    std::vector<Handle<Object>> centres;
    for (auto& slot : slots) centres.push_back(&slot->GetObject());
    return centres;
}

void ObjectiveGrid::Initialize(const Level& level, const LevelSimulation* running) {
    GetObject().DestroyChildren();
    for (auto& goal : level.collectGoals) {
        auto& slot = slotTemplate->Create<CollectGoalSlot>(&GetObject());
        slot.GetObject().SetLayerBelow(GetObject().layer);
        slot.SetGoal(*goal.type.GetEntity());
        auto* live = running ? running->System<CollectSlotAssignSystem>().GetCollectGoal(goal.type) : nullptr;
        slot.UpdateUI(live ? live->AmountLeft() : goal.goal);
    }
    if (auto* element = ui::GetElement(GetObject())) element->MarkNeedsLayout();
}

}  // namespace match3
