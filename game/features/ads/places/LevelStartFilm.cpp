/*
 * Offers a film for a gift before a level and shows what it brought. A new component goes through
 * Offer, which hides it, shows gifts that already wait, or shows the possible ones and listens for
 * a click. The click starts Watch, which draws a gift, lets films be watched, puts what was earned
 * among the pending gifts and has the component present it. All this needs the flow pointer, which
 * is set only between the creation and the end of a play flow.
 */
#include "game/features/ads/places/LevelStartFilm.h"

#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/TimerLabel.h"

namespace features::ads {

static std::string AmountOf(const InventoryService& inventory, const ItemAmount& gift) {
    // Five extra moves read "+5", a single booster has no text, and several get the formatted
    // quantity.
    if (gift.ItemId == InventoryItem::ExtraMoves) return fmt::format("+{}", gift.Amount);
    return gift.Amount == 1 ? "" : GetFormattedQuantity(inventory, gift);
}

void LevelStartViewAdComponent::ShowChoices(const std::vector<Choice>& choices) {
    Object& first = possibleGift->GetObject();
    const auto show = [](Object& object, const Choice& choice) -> std::vector<Handle<ui::UIWidget>> {
        auto& picture = *object.Get<ui::UISprite>();
        auto& amount = *object.FindBelow<ui::UILabel>(engine::Inactive::Include);
        picture.SetSprite(choice.icon);
        amount.SetText(choice.amount);
        // The picture has to come first: the parenting below takes element 0 as the object to
        // move.
        return {&picture, &amount};
    };
    filmGift->SetActive(true);
    // The first choice is read unconditionally, so the list must not be empty. A single choice
    // stays as a still picture.
    views::ItemCycle cycle{.pivot = &first,
                           .items = {show(first, choices.front())},
                           .scaleAnimationCurve = scaleAnimationCurve,
                           .scaleAnimationDuration = scaleAnimationDuration};
    if (choices.size() < 2) return;
    // All copies are made before any is hung below the first. In one loop, the third would be a
    // copy of a first that already carries the second.
    for (size_t i = 1; i < choices.size(); ++i) cycle.items.push_back(show(first.Copy(first.Parent()), choices[i]));
    for (size_t i = 1; i < choices.size(); ++i) cycle.items[i][0]->GetObject().SetParent(&first, engine::Keep::World);
    cycling.Start(AnimateItemSequence(std::move(cycle)));
}

void LevelStartViewAdComponent::ShowWon(const InventoryService& inventory, const std::vector<ItemAmount>& gifts) {
    filmGift->SetActive(true);
    adButton->SetActive(false);
    won->SetActive(true);
    // Gifts beyond the number of slots are not shown, and slots without a gift are switched off.
    const size_t count = std::min(gifts.size(), wonGifts.size());
    for (size_t i = 0; i < wonGifts.size(); ++i) {
        Object& gift = wonGifts[i]->GetObject();
        gift.SetActive(i < count);
        if (i >= count) continue;
        SetSpriteForItem(inventory, *wonGifts[i], gifts[i].ItemId);
        amounts[i]->SetText(AmountOf(inventory, gifts[i]));
        if (count == 1) continue;
        constexpr float apart = 58, smaller = 0.66f;
        // Centres the row: two gifts lie at -29 and 29, three at -58, 0 and 58. A single one keeps
        // the place and size it has in the layout.
        const float x = (static_cast<float>(i) - static_cast<float>(count - 1) / 2) * apart;
        gift.transform.SetLocalPosition({x, gift.transform.LocalPosition().y, gift.transform.LocalPosition().z});
        gift.transform.SetLocalScale(smaller);
    }
}

Routine<> LevelStartViewAdComponent::Present() {
    tick->SetActive(false);
    std::vector<Routine<>> flights;
    // Counted beforehand, since each start depends on the total. The number of flights so far
    // serves as index: one gift starts at 0, two at -115 and 115 with the default offset.
    const auto count = std::ranges::count_if(wonGifts, [](auto& gift) { return gift->GetObject().IsActive(); });
    for (auto& gift : wonGifts)
        if (gift->GetObject().IsActive())
            flights.push_back(Present(&gift->GetObject(), static_cast<float>(2 * std::ssize(flights) - count + 1) *
                                                              offsetFromCenterStartingPoint));
    co_await FiberHelper::RunParallel(std::move(flights));
    tick->SetActive(true);
    won->FindBelow<engine::ParticleSystem>()->Play();
    co_await FiberAnimation::Hop(won, 0.14f, 0.3f);
}

Routine<> LevelStartViewAdComponent::Present(Handle<Object> gift, float aside) const {
    // Place and size as ShowWon left them are the goal of the flight, so it must have run before.
    // The guard restores them even if the flight is cut short.
    const Vec3 home = gift->transform.LocalPosition();
    const float small = gift->transform.LocalScale().x;
    OnExit there{[=] {
        if (!gift) return;
        gift->transform.SetLocalPosition(home);
        gift->transform.SetLocalScale(small);
    }};
    constexpr float large = 2.4f;
    const Vec3 to = gift->transform.Position(), middle = GetTransform().Position() + Vec3(aside, 0, -20);
    gift->transform.SetPosition(middle);
    audio::Sounds::Play("Present");
    co_await FiberAnimation::Animate(scaleDuration, [gift, &curve = scaleCurve](float part) {
        // Stands in for an empty curve. It runs ahead of a straight line and still ends at 1:
        // halfway it gives 0.5 * 1.3 = 0.65, a scale of 1.56.
        const float usual = part * (1 + 0.3f * std::sin(part * std::numbers::pi_v<float>));
        if (gift) gift->transform.SetLocalScale(large * FiberAnimation::EvaluateNormalized(curve, part, usual));
    });
    co_await Wait{delayBeforeMovement};
    co_await FiberAnimation::Animate(movementDuration, movementAnimationCurve, [=, this](float part) {
        if (!gift) return;
        // The sine is 0 at both ends, so the bend changes neither start nor goal; halfway the
        // pivot counts in full.
        const Vec3 bend = bezierPivot * std::sin(part * std::numbers::pi_v<float>);
        gift->transform.SetPosition(middle + (to - middle) * part + bend);
        gift->transform.SetLocalScale(large + (small - large) * part);
    });
    audio::Sounds::Play("Gathered");
}

LevelStartFilm::LevelStartFilm(Services services)
    : services(services),
      components(
          composition::Timing::Created, [this](auto& component) { Offer(component); },
          [this](auto&) { claiming.Terminate(); }) {
    created = On(services.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& made) {
        flow = &made;
        ended = On(made.PlayFlowEnded, [this] { flow = nullptr; });
    });
}

void LevelStartFilm::Offer(LevelStartViewAdComponent& component) {
    wasOfferedMore = false;
    if (!flow) return component.Hide();
    const auto waiting = services.pending.For(*flow->PlayFlowContext);
    if (!waiting.empty()) return component.ShowWon(services.inventory, waiting);
    // A lesson needs the board as it is.
    if (flow->LevelProxy.LevelType() != "Default" || flow->GameImplementation().WillTeach() ||
        !services.gifts.MayOffer(Place))
        return component.Hide();
    std::vector<LevelStartViewAdComponent::Choice> choices;
    // A hidden reward becomes one neutral choice without an amount, so nothing cycles and nothing
    // is given away.
    if (services.gifts.ConfigOf(Place)->ShouldHideReward) {
        choices.push_back({.icon = "Gift"});
    } else {
        for (auto& one : services.gifts.Choices(Place)) {
            const ItemAmount gift = one.AsItemAmount();
            const auto* known = services.inventory.GetItemMetaData(gift.ItemId);
            choices.push_back({known ? known->IconSpriteName : "", AmountOf(services.inventory, gift)});
        }
    }
    component.ShowChoices(choices);
    offered = &component;
    services.films.Offered.Raise({Place, {}});  // what he gets is seen afterwards
    clicked = On(component.OnWatchAdButtonClicked, [this, shown = Handle(&component)] {
        // Clicks are ignored while an earlier one is still being dealt with.
        if (claiming.IsTerminated()) claiming.Start(Watch(shown));
    });
}

Routine<> LevelStartFilm::Watch(Handle<LevelStartViewAdComponent> component) {
    constexpr int mostFilms = 2;
    // Copied before the first wait, because flow becomes null when the play flow ends, and the
    // callback below still needs the context.
    const auto play = flow->PlayFlowContext;
    const auto gift = services.gifts.Draw(Place);
    if (!gift) co_return component->Hide();  // the service has just changed its mind
    // The callback records what is earned while the films run, so a component that disappears
    // meanwhile costs the animation but not the gift.
    const auto won = co_await services.next.WatchInARow(
        Place, *gift, mostFilms, [&](auto& earned) { services.pending.Add(earned, *play, Place); });
    if (!component) co_return;
    if (won.empty()) co_return component->Hide();
    component->ShowWon(services.inventory, won);
    // Counts as offered more if a second gift was won or another film may still follow.
    wasOfferedMore = won.size() > 1 || services.gifts.MayFollow(Place);
    // Flies the slots that ShowWon has just activated, so the order matters. The event comes after
    // the landing.
    co_await component->Present();
    Presented.Raise();
}

}  // namespace features::ads
