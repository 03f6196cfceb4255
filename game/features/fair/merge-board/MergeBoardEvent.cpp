#include "game/features/fair/merge-board/MergeBoardEvent.h"

#include "game/features/fair/merge-board/MergeVisit.h"

namespace features::merge_board {

// What people say before and after it: assets/bundles/Story_MergeBoardFeature_01.
static constexpr auto storyline = "MergeBoardFeature";

OpenVisit::~OpenVisit() {
    if (auto last = visit.lock()) last->End();
}

const mergeboard::MergeContent& MergeBoardEvent::Content() {
    if (!content) content = std::make_unique<mergeboard::MergeContent>(mergeboard::MergeContent::FromResources());
    return *content;
}

const mergeboard::MergeLevelBasicData* MergeBoardEvent::BoardNow() {
    const auto* board = fair.Data() ? boards->Boards.Find(BoardId()) : nullptr;
    return board ? board->GetData<mergeboard::MergeLevelBasicData>("mb") : nullptr;
}

std::optional<album::AlbumOfFair> MergeBoardEvent::AlbumNow() {
    const auto meta = fair.Meta();
    if (!meta) return std::nullopt;
    const auto* board = BoardNow();
    return album::AlbumOfFair{{meta, &meta->Album}, board ? board->PhotoAlbumCurrency : 0, fair.Data()->Album};
}

// At a quiet moment on the map: the old one ends, the next one begins with full energy and a word of welcome.
Routine<> MergeBoardEvent::AtMap(PlacementViewMediator& views, bool& breakFlow) {
    if (!config->Enabled) fair.End();
    if (fair.IsOver()) co_await End(views);
    if (fair.Begin()) {
        energy.EnsureHasEnoughEnergy();
        SetWaitsForGreeting(true);
    }
    if (WaitsForGreeting() && fair.SecondsLeft() > 0) co_await Greet(views, breakFlow);
}

void MergeBoardEvent::SetWaitsForGreeting(bool waits) {
    if (WaitsForGreeting() == waits) return;
    fair.Data()->WaitsForGreeting = waits;
    fair.Save();
}

Routine<> MergeBoardEvent::Greet(PlacementViewMediator& views, bool& breakFlow) {
    co_await needs.story.PlayTask(storyline, "Intro");
    SetWaitsForGreeting(false);

    auto& made = engine::Create<MergeBoardStartView>("MergeBoard/MergeBoardStartView");
    Handle<MergeBoardStartView> view = &made;
    Fiber timer(views::ShowCountdown({view->timerLabel, [this] { return fair.SecondsLeft(); }, L::Get("Ended"),
                                      [](int seconds) {
                                          return L::FormatSecondsAsColumnSeparated(seconds, L::Get("Ended"),
                                                                                   UnifiedTimerFormatting);
                                      }}));
    const bool wantsToPlay =
        co_await views::Ask<bool>(views, *view, views::Closes::InHandler, {{view->Confirmed, true}}, false);
    if (wantsToPlay) Enter(breakFlow);
}

Routine<> MergeBoardEvent::Linked(bool& breakFlow) {
    if (fair.SecondsLeft() > 0 && !WaitsForGreeting()) Enter(breakFlow);
    co_return;
}

void MergeBoardEvent::Enter(bool& breakFlow) {
    breakFlow = true;
    needs.flows.Push(FlowOf([this] { return Visit(); }));
}

void MergeBoardEvent::ShowEnergy() {
    if (button.Live()) button.Live()->GetObject().Get<MergeEnergyGauge>()->Show(energy, fair.SecondsLeft() <= 0);
}

Routine<> MergeBoardEvent::Clicked() { return fair.SecondsLeft() > 0 ? Visit() : End(needs.views); }

Routine<> MergeBoardEvent::Visit() {
    SetWaitsForGreeting(false);
    auto visit = std::make_shared<MergeVisit>(*this);
    open.visit = visit;
    co_await needs.screens.Push(visit);
    co_await visit->Play();
    const bool wantsLevel = visit->WantsLevel();
    co_await needs.screens.Pop();
    if (wantsLevel)
        needs.levelFlows.StartNextLevelFlow();
    else if (fair.SecondsLeft() <= 0)
        co_await End(needs.views);
}

int MergeBoardEvent::CoinsForEnergy() const {
    const float coins = std::ceil(config->MergeEnergyConversionRate * static_cast<float>(energy.CurrentEnergy()));
    return std::isfinite(coins) ? std::max(static_cast<int>(coins), 0) : 0;
}

// Counted, paid and over in one frame: nobody is paid twice, and nobody misses it.
Routine<> MergeBoardEvent::End(views::IViewPresentation& views) {
    const bool hasWon = album.AreAllPhotosWon();
    co_await needs.story.PlayTask(storyline, hasWon ? "OutroWin" : "OutroLose");
    const int amount = energy.CurrentEnergy(), coins = CoinsForEnergy();

    auto& made = engine::Create<MergeBoardEndView>("MergeBoard/MergeBoardEndView");
    Handle<MergeBoardEndView> view = &made;
    view->words->SetText(hasWon ? L::Get("Everybody got what they wished for!") : L::Get("What a lovely fair it was!"));
    view->ShowAmounts(amount, coins);
    bool isClaimed = false;
    On claimed{view->ClaimClicked, [&] { isClaimed = true; }};
    auto state = views.ShowView(*view);
    views::ScopedView closes{view};
    while (!isClaimed && !state->ClosingResult.has_value()) co_await Frame{};

    if (!fair.Data()) co_return;
    const int now = std::min(energy.CurrentEnergy(), amount);
    needs.inventory.Consume(InventoryItem::MergeBoardEnergy, now, "MergeEnergyConversion");
    RewardGiver::Granted granted;
    if (coins > 0) granted = needs.rewards.Grant({{InventoryItem::Coin, coins}}, "MergeEnergyConversion");
    fair.End();
    if (granted && isClaimed) co_await FlyCoins(view, granted, amount, coins);
}

void MergeBoardEvent::ClearBoard(const std::string& id) {
    boards->Boards.Remove(BoardOf(id));
    boards.Save();
}

// While they fly to their counter, what is left of both amounts dwindles.
Routine<> MergeBoardEvent::FlyCoins(Handle<MergeBoardEndView> view, RewardGiver::Granted granted, int energy,
                                    int coins) {
    On landed{needs.shown.VisualInventoryChanged, [&](const std::string& item) {
                  if (!view || item != InventoryItem::Coin) return;
                  const int left = needs.inventory.Coins() - needs.shown.GetVisualAmount(item);
                  const float part = std::clamp(static_cast<float>(left) / static_cast<float>(coins), 0.f, 1.f);
                  view->ShowAmounts(static_cast<int>(std::nearbyint(part * static_cast<float>(energy))), left);
              }};
    const Vec3 from = view->coinsToReceiveLabel->GetTransform().Position();
    co_await granted->Animate([from](auto&) { return from; });
}

}  // namespace features::merge_board
