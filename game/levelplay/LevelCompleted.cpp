/*
 * Gives the player what a win brings, shows it, and lets it fly to the counters on the next
 * screen. Give() adds the items to the inventory at once and keeps an animator for each in "won".
 * ShowLevelCompleted() moves these to "shown" and runs the view with its hooks in a fixed order.
 * The next change of screen then starts the flights, once nothing is changing any more. Give()
 * therefore has to come before ShowLevelCompleted().
 */
#include "game/levelplay/LevelCompleted.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Geometry.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/PlayFlow.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/Presentation.h"

namespace levelplay {

using economy::InventoryItem;

namespace {

constexpr float betweenItems = 0.12f, toTheCounter = 0.9f;  // seconds

// The star leads, the coins follow, and then what an event adds: all are seen and heard to land.
int TurnOf(const std::string& item) { return item == InventoryItem::Star ? 0 : item == InventoryItem::Coin ? 1 : 2; }

// What was won leaps up, and goes to its counter in a bow. Stars turn, and leave sparks.
class WonItemAnimator final : public economy::FlyingItemsAnimator {
public:
    // The turn becomes a delay: 0 seconds for the star, 0.12 for coins, 0.24 for anything else.
    WonItemAnimator(const economy::InventoryItemMetaData& metaData, const std::string& item)
        : FlyingItemsAnimator(metaData, betweenItems * static_cast<float>(TurnOf(item))),
          isStar(item == InventoryItem::Star) {}

private:
    Routine<> Move(Handle<Object> picture, Vec3 from, Vec3 to) override {
        // Grows from nothing to one and a half times its size early in the flight, holds nearly
        // that, and shrinks to 0.7 on arrival.
        static const Curve size({{0, 0, 12, 12}, {0.15f, 1.5f, 0, 0}, {0.6f, 1.4f, 0, 0}, {1, 0.7f, 0, 0}});
        // The bend of the bow lies at the starting height, half the sideways distance beyond the
        // target: from (0, 0) to (100, 400) it is (150, 0).
        const Vec3 by(to.x + 0.5f * (to.x - from.x), from.y, to.z);
        // Kept by value for the effect at the end, when the picture may no longer exist.
        const int layer = picture->layer;
        if (isStar) Create("MainLevels/StarTrail", &*picture).SetLayerBelow(layer);
        co_await FiberAnimation::Animate(toTheCounter, [=, turns = isStar](float time) {
            if (!picture) return;
            // Starts and ends gently: a quarter of the time covers about 0.16 of the way, half the
            // time half of it. The size follows the plain time instead.
            const float way = time * time * (3 - 2 * time);
            picture->transform.SetPosition(Bezier::CalculateBezierPoint(from, to, by, way));
            picture->transform.SetLocalScale(size.Evaluate(time));
            if (turns) picture->transform.SetLocalAngles({0, 0, 360 * way});
        });
        if (isStar) match3::EffectPool::Instance().SpawnEffect("CollectEffect", {to, layer});
    }
    const bool isStar;
};

}  // namespace

void LevelCompletedView::ShowCoins(int coins) {
    coinLabel->SetText("+" + L::FormatNumber(coins));
    coinLabel->GetObject().SetActive(coins > 0);
}

void LevelCompletedView::Update() {
    const float dt = engine::Clock::FrameTime();
    // True in the first update, before any time has been added.
    if (shownFor == 0) streakParticles->Play();
    shownFor += dt;
    rays->transform.SetLocalAngles(rays->transform.LocalAngles() + Vec3(0, 0, 12 * dt));
    // After the tap the star's size is left to others; only the rays go on turning.
    if (!isWaiting) return;
    // Negative while the star still pops up, then the time spent pulsating. With curves of 0.5 and
    // 0.6 seconds, 1.2 seconds after the start gives 0.7, which is 0.1 into the second cycle.
    const float pulse = shownFor - popCurve.Length();
    // The exchange starts the particles once, and tells StarClicked() that the star has reached
    // its full size.
    if (pulse >= 0 && !std::exchange(isPulsating, true)) pulsateParticles->Play();
    starPivot->transform.SetLocalScale(pulse < 0 ? popCurve.Evaluate(shownFor)
                                                 : pulseCurve.Evaluate(std::fmod(pulse, pulseCurve.Length())));
}

void LevelCompletedView::StarClicked() {
    isWaiting = false;
    if (!isPulsating) starPivot->transform.SetLocalScale(1);  // who is quick sees it whole
    pulsateParticles->Stop();
    streakParticles->Stop();
    activateParticles->Play();
}

void LevelCompletedView::ShowStars(int amount) {
    // Written even for one or none, but shown only from two on.
    starAmount->SetText(fmt::format("x{}", amount));
    starAmount->GetObject().SetActive(amount > 1);
    if (amount < 1) starPivot->Get<ui::UISprite>()->SetSprite("Trophy");
    starPivot->transform.SetLocalScale(popCurve.Evaluate(0));  // the first picture comes before the first update
}

Routine<> LevelCompletedSequence::Run() {
    auto& view = Create<LevelCompletedView>("MainLevels/LevelCompletedView");
    view.ShowCoins(coins);
    view.ShowStars(stars);
    views::ScopedView closed(&view);
    auto state = views.ShowView(view);
    // Comes before the hooks, so what listeners do to the view is in place when FadingIn runs.
    ViewShown.Raise(view);
    // A hook may already call AutomaticTransitionToClaiming() here; the loop below then ends
    // without waiting for a tap.
    co_await FadingIn.InvokeAll(view);  // taps end what is shown there
    On clicked{view.Clicked, [this] { isClicked = true; }};
    while (!isClicked && !state->ClosingResult.has_value()) co_await Frame{};
    // A view that was closed from elsewhere ends the sequence here: neither the claiming hooks nor
    // AfterViewClosed run.
    if (state->ClosingResult.has_value()) co_return;
    view.StarClicked();
    ViewClicked.Raise(view);
    // Each list of hooks is awaited to its end before the next begins, so a slow feature delays
    // the closing of the view.
    co_await Claiming.InvokeAll(view);
    co_await AfterStarAwarded.InvokeAll(view);
    view.Close();
    co_await AfterViewClosed.InvokeAll();
}

LevelCompletedSequenceFactory::LevelCompletedSequenceFactory(FullScreenManager& screens,
                                                             views::IViewPresentation& views,
                                                             economy::InventoryService& inventory,
                                                             economy::VisualInventory& visualInventory)
    : screens(screens),
      views(views),
      inventory(inventory),
      visualInventory(visualInventory),
      arrived(screens.PostChange.Register([this](this auto, ChangeInfo) -> Routine<> {
          // Started as a fiber and not awaited: FlyToCounters() itself waits for the change of
          // screens to end, and must not hold it up.
          if (!shown.flights.empty()) flying.Start(FlyToCounters());
          co_return;
      })) {}

void LevelCompletedSequenceFactory::Give(int coins, bool givesStar) {
    // Asked for at the moment of giving, so a feature has to replace StarReward before the win.
    const economy::ItemAmount star = givesStar ? StarReward() : economy::ItemAmount();
    won.stars = star.Amount;
    won.coins = coins;
    Give(star, "levelCompleted");
    Give({InventoryItem::Coin, coins}, "Aftermath");
}

void LevelCompletedSequenceFactory::Give(const economy::ItemAmount& item, const std::string& source) {
    if (item.Amount < 1) return;
    // Opens the filter below again, which the end of the last show has closed; otherwise this item
    // would be missed.
    isOver = false;
    std::shared_ptr<WonItemAnimator> animator;
    // For an item without metadata the animator stays null.
    if (const auto* data = inventory.GetItemMetaData(item.ItemId))
        animator = std::make_shared<WonItemAnimator>(*data, item.ItemId);
    auto flight =
        visualInventory.CreateAnimator({.flyingItemsAnimator = std::move(animator),
                                        .filter = [this, id = item.ItemId](const std::string& changed, int by) {
                                            // Takes only gains of this very item, and none after
                                            // the show is over. Coins that he gets later on the
                                            // map don't join this flight.
                                            return changed == id && by > 0 && !isOver;
                                        }});
    flight->ShouldDisableInput = false;  // the player goes on meanwhile
    // Must follow CreateAnimator(), so that the flight is there to notice the change.
    inventory.Add(item.ItemId, item.Amount, source);
    won.flights.push_back(std::move(flight));
}

Routine<> LevelCompletedSequenceFactory::ShowLevelCompleted(LevelAttempt& attempt) {
    // Leaves "won" empty for the next level, while the flights wait in "shown" for the next
    // screen.
    shown = std::exchange(won, {});
    // Lives only as long as this routine: who gets it by the event below must not keep the
    // reference beyond that.
    LevelCompletedSequence sequence(attempt, views, shown.stars, shown.coins);
    LevelCompletedSequenceCreated.Raise(sequence);
    // Also runs if the routine is stopped early, so the filters of these flights don't stay open.
    OnExit done{[this] { isOver = true; }};
    co_await sequence.Run();
}

// Others may still cover the map as he arrives, such as thanks for a film.
Routine<> LevelCompletedSequenceFactory::FlyToCounters() {
    while (screens.IsChanging()) co_await Frame{};
    // Empties "shown", so that another change of screens doesn't start the same flights twice, and
    // keeps the animators alive here until all have landed.
    const WonItems items = std::exchange(shown, {});
    std::vector<Routine<>> flights;
    // Starting places one below the other: the star at 90, coins at -40, anything else at -170.
    const auto place = [](const std::string& item) { return Vec3(0, 90 - 130 * TurnOf(item), 0); };
    for (auto& flight : items.flights) flights.push_back(flight->Animate(place));
    co_await FiberHelper::RunParallel(std::move(flights));
}

}  // namespace levelplay
