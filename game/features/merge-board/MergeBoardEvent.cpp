#include "game/features/merge-board/MergeBoardEvent.h"

#include "game/features/merge-board/MergeVisit.h"

namespace features::merge_board {

OpenVisit::~OpenVisit() {
    if (auto last = visit.lock()) last->End();
}

const mergeboard::MergeContent& MergeBoardEvent::Content() {
    if (!content) content = std::make_unique<mergeboard::MergeContent>(mergeboard::MergeContent::FromResources());
    return *content;
}

// At a quiet moment on the map: the old one ends, the next one begins with full energy and a word of welcome.
Routine<> MergeBoardEvent::AtMap(PlacementViewMediator& views, bool& breakFlow) {
    if (activation.HasActiveFeature() && !activation.FeatureEnabled()) activation.DeactivateFeature();
    if (activation.ShouldDeactivateFeature()) co_await End(views);
    if (!activation.ShouldActivateFeature() || !activation.ActivateFeature()) co_return;
    energy.EnsureHasEnoughEnergy();

    auto& made = engine::Create<MergeBoardStartView>("MergeBoard/MergeBoardStartView");
    Handle<MergeBoardStartView> view = &made;
    Fiber timer(views::ShowCountdown({view->timerLabel, [this] { return activation.GetSecondsLeft(); }, L::Get("Ended"),
                                      [](int seconds) {
                                          return L::FormatSecondsAsColumnSeparated(seconds, L::Get("Ended"),
                                                                                   UnifiedTimerFormatting);
                                      }}));
    const bool wantsToPlay =
        co_await views::Ask<bool>(views, *view, views::Closes::InHandler, {{view->Confirmed, true}}, false);
    if (!wantsToPlay) co_return;
    breakFlow = true;
    struct Flow : IFlow {
        explicit Flow(MergeBoardEvent& event) : event(event) {}
        Routine<> Run() override { return event.Visit(); }
        MergeBoardEvent& event;
    };
    needs.flows.Push(std::make_shared<Flow>(*this));
}

Routine<> MergeBoardEvent::Clicked() { return activation.GetSecondsLeft() > 0 ? Visit() : End(needs.views); }

Routine<> MergeBoardEvent::Visit() {
    auto visit = std::make_shared<MergeVisit>(*this);
    open.visit = visit;
    co_await needs.screens.Push(visit);
    co_await visit->Play();
    const bool wantsLevel = visit->WantsLevel();
    co_await needs.screens.Pop();
    if (wantsLevel) needs.levelFlows.StartNextLevelFlow();
}

int MergeBoardEvent::CoinsForEnergy() const {
    const float coins = std::ceil(config->MergeEnergyConversionRate * static_cast<float>(energy.CurrentEnergy()));
    return std::isfinite(coins) ? std::max(static_cast<int>(coins), 0) : 0;
}

// Counted, paid and over in one frame: nobody is paid twice, and nobody misses it.
Routine<> MergeBoardEvent::End(views::IViewPresentation& views) {
    const auto* board = boards->Boards.Find(BoardId());
    const auto* basic = board ? board->GetData<mergeboard::MergeLevelBasicData>("mb") : nullptr;
    const auto& goals = Content().Objectives.Objectives;
    const bool hasWon = basic && basic->CompletedObjectives.Total >=
                                     std::ranges::count(goals, false, &mergeboard::ObjectiveDefinition::CanBeLooped);
    const int amount = energy.CurrentEnergy(), coins = CoinsForEnergy();

    auto& made = engine::Create<MergeBoardEndView>("MergeBoard/MergeBoardEndView");
    Handle<MergeBoardEndView> view = &made;
    view->words->SetText(hasWon ? L::Get("Everybody got what they wished for!") : L::Get("What a lovely fair it was!"));
    view->energyToConvertLabel->SetText(L::FormatNumber(amount));
    view->coinsToReceiveLabel->SetText(L::FormatNumber(coins));
    co_await views::Ask<bool>(views, *view, views::Closes::InHandler, {{view->ClaimClicked, true}});

    if (!activation.HasActiveFeature()) co_return;
    const int now = std::min(energy.CurrentEnergy(), amount);
    needs.inventory.Consume(InventoryItem::MergeBoardEnergy, now, "MergeEnergyConversion");
    RewardGiver::Granted granted;
    if (coins > 0) granted = needs.rewards.Grant({{InventoryItem::Coin, coins}}, "MergeEnergyConversion");
    boards->Boards.Remove(BoardId());
    boards.Save();
    activation.DeactivateFeature();
    if (granted) co_await needs.rewards.Show(granted, DefaultRewardData{});
}

}  // namespace features::merge_board
