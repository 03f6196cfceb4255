#include "game/features/progress/double-stars/DoubleStars.h"

#include "game/economy/VisualInventory.h"
#include "game/views/TimerLabel.h"

namespace features::double_stars {

int DoubleStars::SecondsSeen() {
    if (!needs.visualInventory.IsFrozen()) secondsSeen = SecondsLeft();
    return std::min(secondsSeen, SecondsLeft());
}

void DoubleStars::ShowTimeLeft(Object& made) {
    made.FindBelow<views::TimerWithLabel>(engine::Inactive::Include)
        ->Setup(static_cast<float>(SecondsSeen()), {.TimesUpLocalizedString = L::Get("Last Chance!"),
                                                    .TimeFormatOptions = UnifiedTimerFormatting,
                                                    .SecondsLeft = [this] { return SecondsSeen(); }});
}

Routine<> DoubleStars::Remind(PlacementViewMediator& views) {
    if (std::exchange(isNews, false) && IsActive() && HasStarsToWin()) co_await Show(views, false);
}

Routine<> DoubleStars::Show(views::IViewPresentation& views, bool canPlay) {
    auto& view = Create<DoubleStarsView>("DoubleStars/DoubleStarsView");
    view.playButtonPivot->SetActive(canPlay);
    view.continueButtonPivot->SetActive(!canPlay);
    view.timer->Get<views::TimerWithLabel>()->Setup(static_cast<float>(SecondsLeft()),
                                                    {.TimeFormatOptions = UnifiedTimerFormatting});
    const bool plays = co_await views::Ask<bool>(views, view, views::Closes::NextFrame,
                                                 {{view.PlayClicked, true}, {view.DismissClicked, false}});
    if (plays) needs.levelFlows.StartNextLevelFlow();
}

}  // namespace features::double_stars
