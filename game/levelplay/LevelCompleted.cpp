#include "game/levelplay/LevelCompleted.h"

#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/levelplay/PlayFlow.h"

namespace levelplay {

using economy::InventoryItem;

// The star itself flies to its counter, turning and shrinking on the way.
class LevelCompletedStarAnimator final : public economy::IFlyingItemsAnimator {
public:
    void FlyIn(LevelCompletedView& view) {
        star = view.starPivot;
        trail = view.trailParticles;
        hit = view.starHit;
    }

    Routine<> AnimateFlyingItems(std::string, int, Vec3, Vec3 destination, int) override {
        if (!star) co_return;
        const Vec3 source = star->transform.Position(), size = star->transform.LocalScale();
        if (trail) trail->Play();
        co_await FiberAnimation::Animate(0.75f, [=, star = star](float part) {
            if (!star) return;
            const float way = part * part * (3 - 2 * part), dip = std::sin(glm::pi<float>() * part) * 0.12f;
            star->transform.SetPosition(source + (destination - source) * way - Vec3(0, 1, 0) * (dip * 960.f));
            star->transform.SetLocalAngles({0, 0, 360 * way});
            star->transform.SetLocalScale(size * (1 - 0.78f * part));
        });
        Progress = 1;
        if (!star) co_return;
        if (trail) trail->Stop();
        if (hit) {
            hit->transform.SetPosition({Vec2(destination), hit->transform.Position().z});
            hit->SetActive(true);
        }
        star->Get<ui::UISprite>()->SetEnabled(false);  // its trail dies out
        ItemDestroyed.Raise(*star);
    }

private:
    Handle<Object> star;
    Handle<engine::ParticleSystem> trail;
    Handle<Object> hit;
};

void LevelCompletedView::ShowCoins(int coins) {
    coinLabel->SetText(fmt::format("+{}", coins));
    coinLabel->GetObject().SetActive(coins > 0);
}

void LevelCompletedView::Update() {
    const float dt = engine::Clock::FrameTime();
    shownFor += dt;
    rays->transform.SetLocalAngles(rays->transform.LocalAngles() + Vec3(0, 0, 12 * dt));
    if (!isWaiting) return;
    const float pulse = shownFor - popCurve.Length();
    if (pulse >= 0 && !std::exchange(isPulsating, true)) {
        streakParticles->Play();
        pulsateParticles->Play();
    }
    starPivot->transform.SetLocalScale(pulse < 0 ? popCurve.Evaluate(shownFor)
                                                 : pulseCurve.Evaluate(std::fmod(pulse, pulseCurve.Length())));
}

void LevelCompletedView::StarClicked() {
    isWaiting = false;
    pulsateParticles->Stop();
    streakParticles->Stop();
    activateParticles->Play();
}

void LevelCompletedView::ShowStars(int amount) {
    starAmount->SetText(fmt::format("x{}", amount));
    starAmount->GetObject().SetActive(amount > 1);
    hasNoStar = amount < 1;
    if (hasNoStar) starPivot->Get<ui::UISprite>()->SetSprite("Trophy");
}

Routine<> LevelCompletedView::FadeOut() {
    const Handle<Object> text = textPivot, turning = rays, stays = hasNoStar ? starPivot : nullptr;
    co_await FiberAnimation::Animate(0.3f, [=](float part) {
        if (stays) stays->transform.SetLocalScale(1 - part);
        if (text) text->transform.SetLocalScale(1 - part);
        if (turning) turning->transform.SetLocalScale(1 - part);
    });
}

Routine<> LevelCompletedSequence::FlyRewards(LevelCompletedView& view) {
    // What the counter has got is gone from the view's own number.
    const int before = visualInventory.GetVisualAmount(InventoryItem::Coin);
    On counted{visualInventory.VisualInventoryChanged, [&, shown = Handle<LevelCompletedView>(&view)](auto& item) {
                   if (shown && item == InventoryItem::Coin)
                       shown->ShowCoins(won.coins - (visualInventory.GetVisualAmount(item) - before));
               }};
    const Vec3 coinPlace = view.coinPivot->transform.Position();
    co_await FiberHelper::RunParallel(won.stars->Animate([](auto&) { return Vec3(0); }),
                                      won.coinFlight->Animate([coinPlace](auto&) { return coinPlace; }));
    won.stars = won.coinFlight = nullptr;
}

Routine<> LevelCompletedSequence::Run() {
    auto& view = Create<LevelCompletedView>("MainLevels/LevelCompletedView");
    won.flight->FlyIn(view);
    view.ShowCoins(won.coins);
    view.ShowStars(won.star.Amount);
    views::ScopedView closed(&view);
    auto state = views.ShowView(view);
    ViewShown.Raise(view);
    co_await FadingIn.InvokeAll(view);  // taps end what is shown there
    On clicked{view.Clicked, [this] { isClicked = true; }};
    while (!isClicked && !state->ClosingResult.has_value()) co_await Frame{};
    if (state->ClosingResult.has_value()) co_return;
    view.StarClicked();
    ViewClicked.Raise(view);
    co_await FiberHelper::RunParallel(Claiming.InvokeAll(view), view.FadeOut(), FlyRewards(view));
    co_await AfterStarAwarded.InvokeAll(view);
    co_await Wait{0.1f};
    view.Close();
    co_await AfterViewClosed.InvokeAll();
}

void LevelCompletedSequenceFactory::Give(int coins, bool givesStar) {
    const auto only = [](const char* wanted) {
        return [wanted](const std::string& item, int change) { return item == wanted && change > 0; };
    };
    won = {.star = givesStar ? StarReward() : economy::ItemAmount(),
           .coins = coins,
           .flight = std::make_shared<LevelCompletedStarAnimator>()};
    won.stars =
        visualInventory.CreateAnimator({.flyingItemsAnimator = won.flight, .filter = only(InventoryItem::Star)});
    won.coinFlight = visualInventory.CreateAnimator({.filter = only(InventoryItem::Coin)});
    if (!won.star.ItemId.empty()) inventory.Add(won.star.ItemId, won.star.Amount, "levelCompleted");
    if (coins > 0) inventory.Add(InventoryItem::Coin, coins, "Aftermath");
}

Routine<> LevelCompletedSequenceFactory::ShowLevelCompleted(LevelAttempt& attempt) {
    LevelCompletedSequence sequence(attempt, views, visualInventory, std::exchange(won, {}));
    LevelCompletedSequenceCreated.Raise(sequence);
    co_await sequence.Run();
}

}  // namespace levelplay
