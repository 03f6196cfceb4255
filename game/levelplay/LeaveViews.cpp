#include "game/levelplay/LeaveViews.h"

#include "game/foundation/Localization.h"
#include "game/levelplay/PlayLevel.h"

namespace levelplay {

template <class View> static View& CreateView(const char* path) {
    return engine::Resources::Load<engine::Template>(path)->Create<View>();
}

Routine<KeepPlayingResult> OfferMoreMoves(views::IViewPresentation& views, PlayLevelImplementation& game) {
    auto& view = CreateView<OutOfMovesView>("LevelPlaying/OutOfMovesView");
    const int moves = game.Board()->NormalContinueMoves();
    if (view.movesLabel) view.movesLabel->SetText(L::Format("+{0} moves", moves));
    if (view.objectiveGrid) view.objectiveGrid->Initialize(*game.Level.GetLevelAsset(), &game.Board()->Simulation());
    const bool goesOn = co_await views::Ask<bool>(views, view, views::Closes::InHandler,
                                                  {{view.ContinueClicked, true}, {view.CloseClicked, false}});
    co_return KeepPlayingResult{moves, goesOn, ContinueType::Coins};
}

Routine<bool> AskToAbandonLevel(views::IViewPresentation& views, economy::ILivesManager&, PlayLevelImplementation&) {
    auto& view = CreateView<AbandonLevelView>("LevelPlaying/AbandonLevelView");
    co_return co_await views::Ask<bool>(views, view, views::Closes::InHandler,
                                        {{view.ContinueClicked, true}, {view.QuitClicked, false}}, true);
}

Routine<> ShowLevelCantBePlayed(views::IViewPresentation& views) {
    co_await views.ShowViewAndWait(CreateView<views::UIView>("LevelPlaying/LevelCantBePlayedView"));
}

Routine<> ShowOutOfLives(views::IViewPresentation& views, economy::ILivesManager&) {
    co_await views.ShowViewAndWait(CreateView<views::UIView>("Lives/OutOfLivesView"));
}

}  // namespace levelplay
