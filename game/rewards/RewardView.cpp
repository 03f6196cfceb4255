#include "game/rewards/RewardView.h"

#include "engine/base/Collections.h"
#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Geometry.h"
#include "game/foundation/Localization.h"
#include "game/ui/InputOpening.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/Fading.h"

namespace rewards {

using FiberAnimation::EvaluateNormalized;

namespace {

constexpr float nearer = 20;  // what flies lies above all else

// Words that come and go; those that have gone take no place.
Routine<> Fade(Handle<Object> words, float from, float to) {
    if (!words || (from > to && !words->IsActive())) co_return;
    words->SetActive(true);
    co_await views::Fade(words, from, to, 0.3f);
    if (words && to == 0) words->SetActive(false);
}

// The picture of a counter, so that its number stays readable; or else the middle.
Object& LandingPlaceOf(const RewardReceiverAnimator& receiver) {
    auto* target = receiver.GetObject().FindBelow<InventoryCollectTarget>();
    return target ? target->GetObject() : receiver.GetObject();
}

}  // namespace

Routine<> RewardBackdrop::Fade(float from, float to) {
    return FiberAnimation::Animate(0.3f, [sprite = Handle(GetObject().Get<ui::UISprite>()), from, to](float part) {
        if (sprite) sprite->SetAlpha(from + (to - from) * part);
    });
}

// ---- Receivers ----

std::vector<std::string> RewardReceiverAnimator::GetTypesItReceives() const {
    std::vector<std::string> types;
    for (auto* target : GetObject().FindAllBelow<InventoryCollectTarget>()) types.push_back(target->TypeToCollect());
    return types;
}

Routine<> RewardReceiverAnimator::AnimateRewardsToReceiver(Handle<RewardItem> item) {
    Handle<Object> flying = &item->GetObject();
    const Vec3 from = flying->transform.Position(), to = LandingPlaceOf(*this).transform.Position();
    // A counter on the left is reached from the middle of the screen: a bow like those to the right would leave it there.
    const bool isOnTheLeft = GetTransform().LocalPosition().x < -ui::GetElementSize(GetObject()).x / 2;
    const Vec3 by = to + (isOnTheLeft ? Vec3(340, -300, 0) : bend);
    const float z = std::min(from.z, to.z) - nearer;
    const Vec2 size = ui::GetElementSize(*flying);
    const float landed = size.y > 0 ? std::min(1.f, ui::GetElementSize(GetObject()).y / size.y) : 1;
    const Quaternion turned = flying->transform.LocalRotation(), turnsTo = GetTransform().LocalRotation();
    const auto place = [=, this](float time) {
        if (!flying) return;
        const float way = EvaluateNormalized(speedAnimationCurve, time, time);
        const float turn = EvaluateNormalized(rewardMovementAnimationCurve, time, way);
        flying->transform.SetLocalRotation(glm::slerp(turned, turnsTo, turn));
        flying->transform.SetPosition({Vec2(Bezier::CalculateBezierPoint(from, to, by, way)), z});
        flying->transform.SetLocalScale(SizeAt(time, way, landed));
        if (item->label) item->label->SetAlpha(1 - EvaluateNormalized(rewardLabelFadeAnimationCurve, time, way));
        if (item->icon && rewardSpriteFadeAnimationCurve.KeyCount())
            item->icon->SetAlpha(1 - EvaluateNormalized(rewardSpriteFadeAnimationCurve, time));
    };
    co_await FiberAnimation::Animate(duration, place);
    if (item) item->GetObject().SetActive(false);
    Hit(GetObject().layer);
}

// Of what flies: to its largest, and on to that with which it lands.
float RewardReceiverAnimator::SizeAt(float time, float way, float landed) const {
    constexpr float top = 1.5f, rising = 0.6f;
    const float t = rewardScaleAnimationCurve.KeyCount() ? time : way;
    const auto part = [this](float phase) { return EvaluateNormalized(rewardScaleAnimationCurve, phase, phase); };
    return t < rising ? 1 + (top - 1) * part(t / rising) : top + (landed - top) * part((t - rising) / (1 - rising));
}

void RewardReceiverAnimator::Hit(int layer) {
    if (rewardEndEffect) {
        Object& effect = rewardEndEffect->Create(&GetObject());
        effect.transform.SetPosition(LandingPlaceOf(*this).transform.Position() - Vec3(0, 0, nearer));
        effect.SetLayerBelow(layer);
    }
    if (!receiverVisuals) return;
    dent.Start(
        FiberAnimation::Animate(0.2f, [visuals = receiverVisuals, curve = receivedVisualHitWobbleCurve](float t) {
            constexpr float depth = 0.15f;
            const bool isOnItsWayIn = t < 0.5f;
            const float half = isOnItsWayIn ? 2 * t : 2 * t - 1, part = EvaluateNormalized(curve, half, half);
            if (visuals) visuals->transform.SetLocalScale(1 - depth * (isOnItsWayIn ? part : 1 - part));
        }));
}

// ---- Gifts ----

void BasicVisualGift::Init(int tier) {
    const auto metal = static_cast<views::GiftRewardTier>(tier);
    if (!skinName.empty()) {
        chestVisual->SetSkin(skinName);
    } else if (isChest && metal > views::GiftRewardTier::Diamond) {
        chestVisual->Init(tier);
    } else {
        chestVisual->Init(metal);
    }
    GetObject().SetActive(false);
}

Routine<> BasicVisualGift::Appear() {
    GetObject().SetActive(true);
    chestVisual->PlayReadyAnimation();
    co_await FiberAnimation::ScaleTransform(&GetObject(), Vec3(0), GetTransform().LocalScale(), scaleCurve, 0.4f);
    chestVisual->Burst();
}

Routine<> BasicVisualGift::Disappear() {
    const Vec3 size = GetTransform().LocalScale();
    co_await FiberAnimation::ScaleTransform(&GetObject(), size, Vec3(0), scaleOutCurve, 0.25f);
    GetObject().SetActive(false);
    GetTransform().SetLocalScale(size);
}

Routine<> BasicVisualGift::AnimateOpen() {
    const char* sound = isChest ? "Chest" : "Present";
    co_await chestVisual->AnimateOpen();
    audio::Sounds::Play(sound);
}

// ---- The view ----

void BasicRewardView::Initialize(const InventoryService& from, VisualInventory& shown, std::vector<ItemAmount> things,
                                 std::shared_ptr<const DefaultGiftRewardData> wrapping, Steps how) {
    inventory = &from;
    visualInventory = &shown;
    items = std::move(things);
    gift = std::move(wrapping);
    steps = how;

    titleObject->SetActive(gift && !gift->AreLabelsHidden);
    // What stands behind the gift has words of its own then.
    if (gift && gift->AreLabelsHidden) shade->opacity = 0;
    if (gift && !gift->RewardText.empty()) title->SetText(gift->RewardText);
    if (titleObject->IsActive()) titleShow.Start(ShowTitle(titleObject, dissolveCurve));
    tapToContinue->SetActive(false);
    constexpr int most = 4;  // in a row
    const int count = static_cast<int>(items.size()), rows = (count + most - 1) / most;
    rewardGrid->itemArea->numColums = std::max(1, (count + rows - 1) / std::max(1, rows));
    rewardGrid->Initialize(*inventory, items);
    for (auto& slot : rewardGrid->GetSlotItems()) slot.RewardItem->GetObject().SetActive(false);
    FindReceivers();
}

// A moment after the gift.
Routine<> BasicRewardView::ShowTitle(Handle<Object> shown, engine::Curve curve) {
    for (auto* part : shown->FindAllBelow<ui::UIWidget>()) part->SetAlpha(0);
    co_await Wait{0.1f};
    co_await views::Fade(shown, 0, 1, 0.25f, curve);
}

void BasicRewardView::FindReceivers() {
    std::set<RewardReceiverAnimator*> used;
    const auto all = GetObject().FindAllBelow<RewardReceiverAnimator>();
    std::map<std::string, RewardReceiverAnimator*> byItem;  // the first one of each wins
    for (auto* receiver : all)
        for (auto& item : receiver->GetTypesItReceives()) byItem.try_emplace(item, receiver);
    const auto find = [&](const std::string& item) {
        const auto found = byItem.find(item);
        return found == byItem.end() ? nullptr : found->second;
    };
    for (auto& item : items) {
        auto* receiver = find(item.ItemId);
        auto* unlimited = inventory->GetItemMetaData<UnlimitedItemMetaData>(item.ItemId);
        if (!receiver && unlimited) receiver = find(unlimited->CorrespondingItem);
        if (!receiver) receiver = defaultRewardsReceiverAnimator.Get();
        receivers[item.ItemId] = receiver;
        used.insert(receiver);
    }
    for (auto* receiver : all) receiver->GetObject().SetActive(used.contains(receiver));
    int highest = 0;  // only that view is seen: its counters lie where others have theirs
    for (auto& [item, receiver] : byItem) {
        auto* target = visualInventory->RewardAreaModel.GetTargetPosition(item);
        if (!target || !used.contains(receiver) || target->GetObject().layer < highest) continue;
        if (target->GetObject().layer > std::exchange(highest, target->GetObject().layer)) covered.clear();
        covered.emplace_back(receiver, target);
    }
    itemContainers->GetObject().SetActive(false);
}

Routine<> BasicRewardView::Run() {
    {
        const ui::InputLock lock;  // a tap on a gift that opens by itself would send off what he has yet to see
        if (gift) co_await PresentGift();
        co_await AnimateRewardsIn();
        co_await AnimateItemContainersIn();
    }
    titleShow.Start(Fade(titleObject, 1, 0));
    if (steps.tapToContinue) co_await WaitForTap(L::Get("Tap to continue"));
    co_await AnimateGiveRewards();
    co_await RewardsAnimated.InvokeAll();
    co_await Wait{steps.pauseAtTheEnd};
    if (!IsClosing()) Close(HasShownAll{});
}

Routine<> BasicRewardView::AnimateOut() {
    std::vector<Routine<>> together;
    together.push_back(UIView::AnimateOut());
    together.push_back(Fade(&itemContainers->GetObject(), 1, 0));
    return FiberHelper::RunParallel(std::move(together));
}

Handle<IVisualGift> BasicRewardView::AddGift(Handle<IVisualGift> added, GiftRewardTier tier) {
    auto& wrapping = gift->HasChestVisuals ? chestVisualGift : basicVisualGift;
    if (!added) added = &wrapping->Create<BasicVisualGift>(rewardsPresenter.Get());
    Object& object = added->GetSceneObject();
    object.SetParent(rewardsPresenter.Get(), engine::Keep::Local);
    object.transform.SetLocalPosition({0, 0, 0});
    object.SetLayerBelow(GetObject().layer);
    added->Init(static_cast<int>(tier));
    visualGifts.push_back(added);
    return added;
}

Routine<> BasicRewardView::PresentGift() {
    const auto first = AddGift(gift->CustomVisualGift, gift->RewardTier);
    for (auto tier : gift->MoreGifts) AddGift(nullptr, tier);
    co_await first->Appear();
    if (!gift->MoreGifts.empty()) co_await SetGiftsSideBySide();
    if (!steps.tapToOpen) co_return co_await Wait{delayUntilPresentOpening};
    std::vector<On> taps;
    for (auto& one : visualGifts) taps.emplace_back(one->Click, [this] { Tap(); });
    co_await WaitForTap(L::Get("Tap to open"));
}

// The first one makes room, then the others come.
Routine<> BasicRewardView::SetGiftsSideBySide() {
    constexpr float width = 560, smaller = 0.78f;
    const auto count = static_cast<float>(visualGifts.size());
    const auto place = [=](size_t i) { return width / count * (static_cast<float>(i) - (count - 1) / 2); };
    Handle<Object> first = &visualGifts.front()->GetSceneObject();
    const Vec3 size = first->transform.LocalScale();
    co_await FiberAnimation::Animate(0.35f, moveGiftsCurve, [=](float t) {
        if (!first) return;
        first->transform.SetLocalPosition({place(0) * t, 0, 0});
        first->transform.SetLocalScale(size * (1 + (smaller - 1) * t));
    });
    for (size_t i = 1; i < visualGifts.size(); ++i) {
        auto& transform = visualGifts[i]->GetSceneObject().transform;
        transform.SetLocalPosition({place(i), 0, 0});
        transform.SetLocalScale(transform.LocalScale() * smaller);
        co_await visualGifts[i]->Appear();
    }
}

Routine<> BasicRewardView::WaitForTap(std::string what) {
    tapToContinue->Get<ui::UILabel>()->SetText(what);
    ui::InputOpening open;  // whoever has locked the input waits for this tap too
    tapFading.Start(Fade(tapToContinue, 0, 1));
    hasTapped = false;
    while (!hasTapped) co_await Frame{};
    tapFading.Start(Fade(tapToContinue, 1, 0));
}

Routine<> BasicRewardView::AnimateRewardsIn() {
    std::vector<Routine<>> movements;
    float delay = 0;
    for (auto& one : visualGifts) {
        movements.push_back(one->AnimateOpen());
        delay = delayBetweenPresentOpeningAndRewardsComingOut;
    }
    rewardGrid->itemArea->Layout();
    rewardGrid->itemArea->SetEnabled(false);  // from now on each thing moves by itself
    for (auto& slot : rewardGrid->GetSlotItems()) {
        movements.push_back(ComeOut(slot.RewardItem, slot.RewardItem->GetTransform().Position(), delay));
        delay += delayBetweenRewardsComingOutOfPresent;
    }
    co_await FiberHelper::RunParallel(std::move(movements));
    movements.clear();
    for (auto& one : visualGifts) movements.push_back(one->Disappear());
    co_await FiberHelper::RunParallel(std::move(movements));
}

Routine<> BasicRewardView::ComeOut(Handle<RewardItem> item, Vec3 place, float delay) {
    co_await Wait{delay};
    Handle<Object> object = &item->GetObject();
    const Vec3 from{Vec2(rewardsPresenter->transform.Position()), place.z}, by = (from + place) / 2.f + bendComingOut;
    object->SetActive(true);
    const auto fly = [=, this](float time) {
        const float t = EvaluateNormalized(rewardsMovementAnimationCurve, time, time);
        object->transform.SetPosition(Bezier::CalculateBezierPoint(from, place, by, t));
        object->transform.SetLocalScale(0.3f + 0.7f * t);
        const float shown = EvaluateNormalized(iconFadeInAnimationCurve, time, std::min(1.f, 2 * t));
        item->SetAlpha(shown);
        if (item->label) item->label->SetAlpha(EvaluateNormalized(labelFadeInAnimationCurve, time, shown));
    };
    co_await FiberAnimation::Animate(durationRewardsComingOutOfPresent, fly);
    const auto squash = [=, this](float t) {
        const float part = EvaluateNormalized(bounceAnimationCurve, t, std::sin(t * std::numbers::pi_v<float>));
        object->transform.SetLocalScale({1.f + (bounceScaleTarget - 1.f) * part, 1});
    };
    co_await FiberAnimation::Animate(bounceAnimationDuration, squash);
}

Routine<> BasicRewardView::AnimateItemContainersIn() {
    Handle<Object> counters = &itemContainers->GetObject();
    counters->SetActive(true);
    for (auto& [own, below] : covered) {
        if (!own || !below) continue;
        const Vec3 place =
            ui::UICamera::MovePosition(below->GetTransform().Position(), below->GetObject(), GetObject());
        const Vec2 way = place - LandingPlaceOf(*own).transform.Position();
        const Vec3 left = own->GetTransform().LocalPosition();
        own->GetTransform().SetPosition(own->GetTransform().Position() + Vec3(way, 0));
        ChangePlaces(*own, left);
    }
    const Vec3 place = counters->transform.LocalPosition();
    co_await FiberAnimation::MoveLocalTransform(counters, place + Vec3(0, 150, 0), place, engine::Curve::EaseInOut(),
                                                0.15f);
}

// Another counter that stands where this one has come to goes to where it was.
void BasicRewardView::ChangePlaces(const RewardReceiverAnimator& moved, Vec3 left) const {
    const Vec2 size = ui::GetElementSize(moved.GetObject());
    for (auto& [item, other] : receivers) {
        if (!other || other == &moved || Contains(covered, other, [](auto& pair) { return pair.first; })) continue;
        const Vec2 apart = glm::abs(other->GetTransform().LocalPosition() - moved.GetTransform().LocalPosition());
        if (apart.x < size.x && apart.y < size.y) other->GetTransform().SetLocalPosition(left);
    }
}

// ---- To the counters ----

Routine<> BasicRewardView::AnimateGiveRewards() {
    co_await Wait{delayBeforeRewardsFlyingToContainers};
    std::vector<Routine<>> flights;
    auto& slots = rewardGrid->GetSlotItems();
    for (size_t i = 0; i < slots.size(); ++i)  // the last one first
        flights.push_back(
            Give(slots[i], delayBetweenEachRewardFlyingToItsContainer * static_cast<float>(slots.size() - 1 - i)));
    co_await FiberHelper::RunParallel(std::move(flights));
}

int BasicRewardView::PicturesOf(const ItemAmount& item, const RewardReceiverAnimator& receiver) const {
    if (inventory->GetItemMetaData<UnlimitedItemMetaData>(item.ItemId)) return 1;
    const int worth = item.ItemId == InventoryItem::Coin ? 100 : 1;
    return std::clamp(item.Amount / worth, 1, std::max(1, receiver.maxVisualAnimatedItems));
}

Handle<RewardItem> BasicRewardView::CopyPicture(const RewardItem& item) const {
    auto& copy = *item.GetObject().Copy(item.GetObject().Parent()).Get<RewardItem>();
    if (copy.label) copy.label->GetObject().SetActive(false);
    return copy;
}

// The counter goes up with each picture that lands, and ends where it must.
Routine<> BasicRewardView::Give(RewardGrid::RewardGridSlot slot, float delay) {
    co_await Wait{delay};
    const auto& [item, amount] = slot.Item;
    const auto receiver = receivers[item];
    if (!receiver) co_return;
    const int start = visualInventory->GetVisualAmount(item), end = start + amount;
    const int count = PicturesOf(slot.Item, *receiver), step = amount / count;
    visualInventory->AnimationStarted.Raise(item, start, end);
    std::vector<Routine<>> flights;
    for (int i = 0; i < count; ++i) {
        const auto picture = keepItemsInGrid || i + 1 < count ? CopyPicture(*slot.RewardItem) : slot.RewardItem;
        flights.push_back([=, this](this auto) -> Routine<> {
            co_await Wait{0.1f * static_cast<float>(i)};
            co_await receiver->AnimateRewardsToReceiver(picture);
            visualInventory->MoveVisualAmount(item, step);
            visualInventory->ItemLanded.Raise(item);
        }());
    }
    co_await FiberHelper::RunParallel(std::move(flights));
    visualInventory->MoveVisualAmount(item, amount - count * step);
    visualInventory->AnimationEnded.Raise(item, start, end);
}

}  // namespace rewards
