#pragma once

// Makes what all parts of the teams stand on (Team.h), and looks up the player's team whenever another phone may have changed it.

#include "game/composition/LifeCycle.h"
#include "game/features/teams/team/Team.h"

namespace features::teams {

struct TeamSystem : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        accounts::Account& account;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        ConfigurationService& configuration;
        const content::DownloadRequestFactory& downloads;
        composition::ApplicationLifeCycleEvents& life;
        levelplay::MainLevelsManager& levels;
        views::IViewPresentation& views;
        views::SpinnerViewController& spinner;
        backend::TargetingParameters& targeting;
        analytics::IAnalytics& analytics;
        liveops::FeatureManager& features;
    } needs;
    PROVIDES TeamsAccess access{needs.configuration.GetConfiguration<TeamConfig>(), needs.levels};
    PROVIDES TeamAssets assets{needs.downloads, needs.life, [] { return "TeamAssets"; },
                               [this] { return access.IsAvailable(); }};  // also for who gets here early
    PROVIDES MyTeam myTeam{needs.backend, needs.account,   needs.settings,
                           needs.storage, needs.analytics, needs.features};
    PROVIDES TeamCalls calls{needs.backend, needs.views, needs.spinner};
    On failed{needs.backend.OnHeadersReceived, LogIfFailed};
    Fiber lookUp;
    On boot{needs.life.BootCompleted, [this] { lookUp.Start(myTeam.LookUp(access.config->UseUserSettingsForCache)); }};
    On loggedIn{needs.account.LoggedIn, [this] { lookUp.Start(LookUpAnew()); }};
    // Whoever has only looked at another account is again who he was before.
    On loggedOut{needs.account.LoggedOut, [this] { lookUp.Start(LookUpAnew()); }};
    On foreground{needs.life.ApplicationWillEnterForeground, [this] { lookUp.Start(myTeam.LookUp()); }};
    On moved{myTeam.Moved, [this] {
                 if (!myTeam.IsMember()) needs.features.NewsCame.Raise();  // he may have been sent away
             }};
    Routine<> LookUpAnew() {
        co_await needs.account.Profiles().Synchronize();  // who he is
        co_await myTeam.LookUp();
    }
    composition::Step targets{[this] {
        needs.targeting.RegisterTargetingParametersProvider(
            [this] { return Json(Json::Object{{"teamId", myTeam.Get().Id}}); });
    }};
};

}  // namespace features::teams
