#include "game/tutorials/spare/Scroller.h"

#include "game/foundation/Logging.h"

namespace tutorials {

namespace {
Routine<> ScrollThrough(Handle<ui::UIListPanelBase> list, std::vector<TutorialScrollData> moves, float delay) {
    co_await Wait{delay};
    for (auto& move : moves) {
        if (!list) co_return;
        co_await list->AnimateScrollToItem(move.indexToScroll, move.scrollDuration, move.animationCurve);
        co_await Wait{move.delayAfterScroll};
    }
}
}  // namespace

void TutorialElementScroller::SetupElement(const Stage& stage) {
    auto* target = FindInView(stage.view, scrollTutorialViewElementPath);
    auto* list = target ? target->Get<ui::UIListPanelBase>() : nullptr;
    if (!list) return Log::Error("Tutorials", "There is no list '{}' to scroll", scrollTutorialViewElementPath);
    const auto* extension = GetObject().Get<IExtension>();
    auto moves = extension ? extension->GetScrollDefinition() : std::vector<TutorialScrollData>();
    if (moves.empty()) moves = scrollDefinitions;
    FiberCtrl::Pool.Run(ScrollThrough(list, std::move(moves), delayBeforeStart), true);
}

}  // namespace tutorials
