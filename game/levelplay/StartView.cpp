#include "game/levelplay/StartView.h"

#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace levelplay {

void LevelStartView::ShowDifficulty(match3::LevelDifficulty difficulty) {
    const bool isEvent = hardLevelsPivot && hardLevelsPivot->IsActive();  // which has a frame of its own
    for (auto& frame : difficultyFrames)
        for (auto& pivot : frame.pivots) pivot->SetActive(!isEvent && frame.difficulty == difficulty);
}

Routine<> ShowLevelStartView(CorePlayFlow& flow, views::IViewPresentation& views, bool isRetrying,
                             LevelStartInfo& info) {
    auto& view = Create<LevelStartView>("LevelPlaying/LevelStartView");
    view.Parameters = {flow.LevelProxy.LevelAssetName()};
    if (view.levelName)
        view.levelName->SetText(isRetrying ? L::Get("Level Failed")
                                           : flow.PlayFlowContext->GetLevelDescriptionForEndUser());
    if (view.playLabel && isRetrying) view.playLabel->SetText(L::Get("Try again"));
    view.ShowDifficulty(flow.LevelProxy.Difficulty());
    const auto level = flow.LevelProxy.GetLevelAsset();
    if (view.objectiveGrid && level) view.objectiveGrid->Initialize(*level);
    const Handle<LevelStartView> shown = &view;
    const auto answer = [&](bool starts, bool extraMoves) {
        return [&info, shown, starts, extraMoves] {
            if (shown->IsClosing()) return;
            info.DidStart = starts;
            info.RequestExtraMoves = extraMoves;
            shown->Close();
        };
    };
    On play{view.PlayButtonClicked, answer(true, false)};
    On playWithMoves{view.PlayButtonWithExtraMovesClicked, answer(true, true)};
    On dismiss{view.DismissButtonClicked, answer(false, false)};
    auto state = views.ShowView(view);
    views::ScopedView closed(shown);
    co_await flow.StartViewInitializedHook.InvokeAll(flow.LevelProxy, isRetrying);
    while (!state->ClosingResult.has_value() && flow.PlayFlowContext->IsStillToPlay()) co_await Frame{};
    co_await state->Close();
}

}  // namespace levelplay
