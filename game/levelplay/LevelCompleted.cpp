#include "game/levelplay/LevelCompleted.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/PlayFlow.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/Presentation.h"

namespace levelplay {

using economy::InventoryItem;

void LevelCompletedView::ShowCoins(int coins) {
    coinLabel->SetText("+" + L::FormatNumber(coins));
    coinLabel->GetObject().SetActive(coins > 0);
}

void LevelCompletedView::Update() {
    const float dt = engine::Clock::FrameTime();
    if (shownFor == 0) streakParticles->Play();
    shownFor += dt;
    rays->transform.SetLocalAngles(rays->transform.LocalAngles() + Vec3(0, 0, 12 * dt));
    if (!isWaiting) return;
    const float pulse = shownFor - popCurve.Length();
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
    ViewShown.Raise(view);
    co_await FadingIn.InvokeAll(view);  // taps end what is shown there
    On clicked{view.Clicked, [this] { isClicked = true; }};
    while (!isClicked && !state->ClosingResult.has_value()) co_await Frame{};
    if (state->ClosingResult.has_value()) co_return;
    view.StarClicked();
    ViewClicked.Raise(view);
    co_await Claiming.InvokeAll(view);
    co_await AfterStarAwarded.InvokeAll(view);
    view.Close();
    co_await AfterViewClosed.InvokeAll();
}

LevelCompletedSequenceFactory::LevelCompletedSequenceFactory(FullScreenManager& screens,
                                                             views::IViewPresentation& views,
                                                             economy::InventoryService& inventory,
                                                             economy::VisualInventory& visualInventory)
    : views(views),
      inventory(inventory),
      visualInventory(visualInventory),
      arrived(screens.PostChange.Register([this](ChangeInfo change) { return FlyToCounters(std::move(change)); })) {}

void LevelCompletedSequenceFactory::Give(int coins, bool givesStar) {
    const economy::ItemAmount star = givesStar ? StarReward() : economy::ItemAmount();
    won.stars = star.Amount;
    won.coins = coins;
    Give(star, "levelCompleted");
    Give({InventoryItem::Coin, coins}, "Aftermath");
}

void LevelCompletedSequenceFactory::Give(const economy::ItemAmount& item, const std::string& source) {
    if (item.Amount < 1) return;
    isOver = false;
    auto flight =
        visualInventory.CreateAnimator({.filter = [this, id = item.ItemId](const std::string& changed, int by) {
            return changed == id && by > 0 && !isOver;
        }});
    flight->ShouldDisableInput = false;  // the player goes on meanwhile
    inventory.Add(item.ItemId, item.Amount, source);
    won.flights.push_back(std::move(flight));
}

Routine<> LevelCompletedSequenceFactory::ShowLevelCompleted(LevelAttempt& attempt) {
    shown = std::exchange(won, {});
    LevelCompletedSequence sequence(attempt, views, shown.stars, shown.coins);
    LevelCompletedSequenceCreated.Raise(sequence);
    OnExit done{[this] { isOver = true; }};
    co_await sequence.Run();
}

Routine<> LevelCompletedSequenceFactory::FlyToCounters(ChangeInfo) {
    if (shown.flights.empty()) co_return;
    flying.Start([](this auto, WonItems items) -> Routine<> {
        std::vector<Routine<>> flights;
        for (auto& flight : items.flights) flights.push_back(flight->Animate([](auto&) { return Vec3(0); }));
        co_await FiberHelper::RunParallel(std::move(flights));
    }(std::exchange(shown, {})));
}

}  // namespace levelplay
