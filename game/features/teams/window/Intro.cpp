#include "game/features/teams/window/Intro.h"

namespace features::teams {

bool TeamIntro::IsItsTime() const {
    const double pause = 60.0 * needs.access.config->IntroViewPlacementCooldown;
    return pause >= 0 && Now() - seen.Load().LastTimeIntroWasSeen >= pause && !needs.mine.IsMember() &&
           needs.access.IsUnlocked() && needs.assets.AreAssetsReady();
}

Routine<> TeamIntro::Introduce(liveops::PlacementViewMediator& views, bool& leads) {
    if (!IsItsTime() || !needs.news.Begins("teams")) co_return;
    auto& view = needs.assets.Create<IntroView>("TeamMainAssets/Views/IntroView");
    leads = co_await views::Ask<bool>(views, view, {{view.ContinuePressed, true}, {view.ClosePressed, false}});
    seen.Save({Now()});
    if (leads) FiberCtrl::Pool.Run(needs.window.Open(), false);
}

}  // namespace features::teams
