#include "game/economy/FlyingItems.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"

namespace economy {

using engine::Clock;

bool IsPaidInCoins(const std::string& item, int changeByAmount) {
    return item == InventoryItem::Coin && changeByAmount < 0;
}

InventoryItemAnimator::InventoryItemAnimator(VisualInventory& visual, InventoryService& inventory, Options options)
    : visual(visual), inventory(inventory), options(std::move(options)) {
    if (!this->options.initialize) return;
    visual.TakeSnapshot();
    if (this->options.reportInstantly) ReportStart();
    changed = On(inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
        if (change.ProductOrCause == ItemChangeInfo::Merged) return;  // he has seen it on the phone on which he got it
        if (this->options.filter && !this->options.filter(change.Item, change.ChangeByAmount)) return;
        const int end = this->visual.AmountSeen(change.Item), before = end - change.ChangeByAmount;
        // He pays with what has come meanwhile without a flight, such as from his other phone.
        if (this->visual.IsFrozen() && this->visual.ExactAmount(change.Item) + change.ChangeByAmount < 0)
            this->visual.SetVisualAmount(change.Item, before - this->visual.onTheWay[change.Item]);
        AddItemChangeAnimation(change, ShowAmountOf(change.Item, before, end));
    });
}

void InventoryItemAnimator::ReportStart() {
    if (!std::exchange(wasStarted, true)) visual.Hold(visual.animations);
}
void InventoryItemAnimator::ReportEnd() {
    if (std::exchange(wasStarted, false)) visual.Release(visual.animations);
}

// Adds what has landed since the last time: others may be on their way to the same counter.
InventoryItemAnimator::AmountChanged InventoryItemAnimator::ShowAmountOf(std::string item, int startAmount,
                                                                         int endAmount) {
    struct Way {
        VisualInventory& visual;
        const std::string item;
        int last;
        const int end;
        Way(VisualInventory& visual, std::string item, int start, int end)
            : visual(visual), item(std::move(item)), last(start), end(end) {
            visual.onTheWay[this->item] += end - start;
        }
        ~Way() { visual.onTheWay[item] -= end - last; }
        void Show(int amount) {
            const int landed = amount - std::exchange(last, amount);
            visual.onTheWay[item] -= landed;
            visual.MoveVisualAmount(item, landed);
        }
    };
    auto way = std::make_shared<Way>(visual, std::move(item), startAmount, endAmount);
    return [way](int amount) { way->Show(amount); };
}

void InventoryItemAnimator::AddItemChangeAnimation(const ItemChangeInfo& change, AmountChanged amountChanged) {
    const int end = visual.AmountSeen(change.Item);
    if (change.Item == InventoryItem::UnlimitedLives) RemoveAnimationsOfType(InventoryItem::Life);
    if (change.Item == InventoryItem::Life && Contains(animations, InventoryItem::UnlimitedLives, &Flight::item))
        return amountChanged(end);
    animations.push_back({change.Item, end - change.ChangeByAmount, end, std::move(amountChanged)});
}

void InventoryItemAnimator::AddAnimatingItem(const std::string& item, int changeByAmount) {
    const int end = visual.AmountSeen(item) - visual.onTheWay[item];
    AddAnimatingItem(item, end - changeByAmount, end);
}
void InventoryItemAnimator::AddAnimatingItem(const std::string& item, int startAmount, int endAmount) {
    visual.SetVisualAmount(item, startAmount);
    animations.push_back({item, startAmount, endAmount, ShowAmountOf(item, startAmount, endAmount)});
}
void InventoryItemAnimator::AddAnimatingItem(const std::string& item, int startAmount, int endAmount,
                                             ButtonImpact impact) {
    visual.SetVisualAmount(item, startAmount);
    if (!impact) return;
    animations.push_back({item, startAmount, endAmount, ShowAmountOf(item, startAmount, endAmount), std::move(impact)});
}
void InventoryItemAnimator::AddAnimatingItemTransaction(const std::string& item, int changeByAmount) {
    const int start = visual.GetVisualAmount(item);
    animations.push_back({item, start, start + changeByAmount, ShowAmountOf(item, start, start + changeByAmount)});
}

void InventoryItemAnimator::RemoveAnimationsOfType(const std::string& item) {
    std::erase_if(animations, [&](auto& flight) { return flight.item == item; });
}
void InventoryItemAnimator::InterruptAnimation() {
    if (options.flyingItemsAnimator) options.flyingItemsAnimator->InterruptAnimation();
}

Routine<> InventoryItemAnimator::Animate(StartPoint from, bool reportStartAnimation) {
    auto self = shared_from_this();
    if (reportStartAnimation) ReportStart();
    OnExit end{[this] { ReportEnd(); }};
    startPoint = std::move(from);
    for (auto& flight : std::exchange(animations, {})) co_await Run(flight);
}

Routine<> InventoryItemAnimator::AnimateInventoryItem(Vec3 from, std::string item, int startAmount, int endAmount,
                                                      AmountChanged amountChanged) {
    startPoint = [from](auto&) { return from; };
    return Run({std::move(item), startAmount, endAmount, std::move(amountChanged)});
}

Routine<> InventoryItemAnimator::Run(Flight flight) {
    auto& [incoming, start, end, amountChanged, impact] = flight;
    std::string item = incoming;
    int visibleItems = std::abs(end - start);
    auto* metaData = inventory.GetItemMetaData(incoming);
    if (auto* unlimited = dynamic_cast<UnlimitedItemMetaData*>(metaData)) {  // flies to the item that costs nothing now
        item = unlimited->CorrespondingItem;
        start = end;
        visibleItems = 1;
    }
    std::optional<ui::InputLock> lock;
    if (ShouldDisableInput) lock.emplace();
    OnExit done{[&] { amountChanged(end); }};
    const std::string told = impact ? item : incoming;
    visual.AnimationStarted.Raise(told, start, end);
    if (!metaData || !visual.RewardAreaModel.GetTargetPosition(item)) co_return;
    co_await (impact ? impact([&] { amountChanged(end); }) : Fly(flight, item, visibleItems));
    visual.AnimationEnded.Raise(told, start, end);
}

// A counter of a view that has made room for another one comes back with it, and grows until it is in its place.
static Routine<> WaitUntilBack(Handle<InventoryCollectTarget> counter) {
    constexpr float mostSeconds = 2;
    const auto size = [&] { return counter ? counter->GetTransform().Scale().x : 1; };
    if (size() > 0.01f) co_return;
    float before = 0;
    for (float left = mostSeconds; left > 0 && (size() == 0 || size() != before); left -= Clock::FrameTime()) {
        before = size();
        co_await Frame{};
    }
}

Routine<> InventoryItemAnimator::Fly(Flight flight, std::string to, int visibleItems) {
    const auto& [item, start, end, amountChanged, _] = flight;
    co_await WaitUntilBack(visual.RewardAreaModel.GetTargetPosition(to));
    const auto* target = visual.RewardAreaModel.GetTargetPosition(to);
    if (!target) co_return;
    auto animator = options.flyingItemsAnimator;
    if (!animator) animator = std::make_shared<FlyingItemsAnimator>(*inventory.GetItemMetaData(item));
    On created{animator->ItemCreated, [this](Object& object) { ItemCreated.Raise(object); }};
    const bool arrives = end >= start;
    On destroyed{animator->ItemDestroyed, [&](Object& object) {
                     ItemDestroyed.Raise(object);
                     if (arrives) visual.ItemLanded.Raise(to);
                 }};
    Vec3 source = startPoint(item), destination = target->GetTransform().Position();
    if ((end < start) != ReverseAnimation) std::swap(source, destination);
    source.z = destination.z = std::min(source.z, destination.z) - 20;
    Fiber flying(animator->AnimateFlyingItems(item, target->GetObject().layer, source, destination, visibleItems),
                 FiberBucket::Manual);
    while (flying.Step()) {
        const float shown = static_cast<float>(end - start) * std::clamp(animator->Progress, 0.f, 1.f);
        amountChanged(start + static_cast<int>(std::nearbyint(shown + AmountChangeThreshold - 0.5f)));
        co_await Frame{};
    }
}

Routine<> FlyingItemsAnimator::AnimateFlyingItems(std::string, int layer, Vec3 source, Vec3 destination,
                                                  int visibleItems) {
    constexpr float untilAllHaveLeft = 0.5f;  // seconds
    const bool isUnlimited = dynamic_cast<const UnlimitedItemMetaData*>(&metaData);
    const int count = isUnlimited ? 1 : std::clamp(visibleItems, 1, MAX_ITEMS);
    Progress = 0;  // it may have shown others before
    ItemProgress.assign(static_cast<size_t>(count), 0);
    std::vector<Routine<>> flights;
    flights.push_back(FiberAnimation::Animate(1, [this](float part) { std::ranges::fill(ItemProgress, part); }));
    const auto part = [count](int i) { return static_cast<float>(i) / static_cast<float>(count); };
    for (int i = 0; i < count; ++i)
        flights.push_back(Fly(layer, source, destination, delay + (untilAllHaveLeft - delay) * part(i), part(i + 1)));
    co_await FiberHelper::RunParallel(std::move(flights));
}

Routine<> FlyingItemsAnimator::Fly(int layer, Vec3 source, Vec3 destination, float wait, float progress) {
    if (wait > 0) co_await Wait{wait};
    Object& flying = Object::Create("flyingSprite");
    Handle<Object> object = &flying;
    OnExit landed{[&] {
        if (object) {
            ItemDestroyed.Raise(*object);
            object->Destroy();
        }
        Progress = progress;
    }};
    flying.layer = layer;
    flying.transform.SetPosition(source);
    flying.Add<ui::UIElement>().SetSize({80, 80});
    auto& sprite = flying.Add<ui::UISprite>();
    sprite.KeepAspect = true;
    sprite.SetAtlas(metaData.IconAtlas);
    sprite.SetSprite(metaData.IconSpriteName);
    ItemCreated.Raise(flying);
    co_await Move(object, source, destination);
}

Routine<> FlyingItemsAnimator::Move(Handle<Object> picture, Vec3 source, Vec3 destination) {
    static const engine::Curve popsUp({{0, 0.2f, 2, 2}, {0.7f, 1.15f, 0, 0}, {1, 1, 0, 0}});
    co_await FiberHelper::RunParallel(
        FiberAnimation::ScaleTransform(picture, Vec3(0), Vec3(1), popsUp, 0.2f),
        FiberAnimation::MoveTransform(picture, source, destination, engine::Curve::EaseInOut(), 1));
}

}  // namespace economy
