#include "game/levelplay/LevelCompleted.h"

#include "engine/assets/Resources.h"
#include "game/foundation/FiberHelper.h"

namespace levelplay {

Routine<> LevelCompletedSequence::Run() {
    // Whatever cuts the show short, the reward is there.
    if (!reward.ItemId.empty()) inventory.Add(reward.ItemId, reward.Amount, "levelCompleted");

    auto& view =
        engine::Resources::Load<engine::Template>("MainLevels/LevelCompletedView")->Create<LevelCompletedView>();
    view.coinLabel->SetText(fmt::format("+{}", CoinsReceived));
    view.coinLabel->GetObject().SetActive(CoinsReceived > 0);
    views::ScopedView closed(&view);
    On clicked{view.Clicked, [this] { isClicked = true; }};
    auto state = views.ShowView(view);
    ViewShown.Raise(view);
    co_await FadingIn.InvokeAll(view);
    while (!isClicked && !state->ClosingResult.has_value()) co_await Frame{};
    if (state->ClosingResult.has_value()) co_return;
    ViewClicked.Raise(view);
    const Vec3 star = (view.starPivot ? *view.starPivot : view.GetObject()).transform.Position(),
               coins = view.coinLabel->GetTransform().Position();
    co_await FiberHelper::RunParallel(
        gains->Animate([=](const std::string& item) { return item == economy::InventoryItem::Coin ? coins : star; }),
        Claiming.InvokeAll(view));
    co_await AfterStarAwarded.InvokeAll(view);
    co_await FiberHelper::Wait(0.1f);
    view.Close();
    co_await AfterViewClosed.InvokeAll();
}

Routine<> LevelCompletedSequenceFactory::ShowLevelCompleted(LevelAttempt& attempt) {
    LevelCompletedSequence sequence(attempt, views, inventory, visualInventory, StarReward());
    LevelCompletedSequenceCreated.Raise(sequence);
    co_await sequence.Run();
}

}  // namespace levelplay
