#pragma once

// Tells who is in no team yet what teams are good for, and leads him there.

#include "engine/base/DateTime.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/features/teams/window/TeamWindow.h"
#include "game/liveops/ComesUp.h"
#include "game/liveops/Placements.h"

namespace features::teams {

class COMPONENT() IntroView : public views::UIView {
public:
    BUTTON(Continue) Event<> ContinuePressed;
    BUTTON(Dismiss) Event<> ClosePressed;
};

struct TeamIntro : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        TeamsAccess& access;
        MyTeam& mine;
        TeamWindow& window;
        NewToday& news;
        liveops::Placements& placements;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
    } needs;
    struct Seen {
        KEY("lastTimeIntroWasSeen") engine::DateTime LastTimeIntroWasSeen;
    };
    const persistence::PlayersRecord<Seen> seen{needs.settings, needs.storage, "Team", "IntroCooldownData"};
    liveops::CanBreakPopUp popUp{needs.placements, "TeamIntroPlacement", liveops::Turn::Event,
                                 [this](auto& views, bool& leads) { return Introduce(views, leads); }};
    const bool comesUp = liveops::ComesUpOnMap(needs.placements, "TeamIntroPlacement");
    composition::Step announced{[this] { needs.news.Announce("teams", [this] { return comesUp && IsItsTime(); }); }};

private:
    engine::DateTime Now() const { return engine::DateTime::FromUnix(static_cast<double>(needs.mine.Now())); }
    bool IsItsTime() const;
    Routine<> Introduce(liveops::PlacementViewMediator& views, bool& leads);
};

}  // namespace features::teams
