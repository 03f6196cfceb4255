#pragma once

// Points grow from win to win, and all of them are lost with a level. After each win the player saves them, or climbs
// on: only what he has saved counts, and of that the best. Whoever closes the game at that question is asked again on the map,
// or as he goes to play, if he is faster.

#include "game/accounts/Portraits.h"
#include "game/features/contests/league/LeagueScreens.h"
#include "game/features/contests/league/LevelGoal.h"
#include "game/features/contests/one-life-league/Beanstalk.h"
#include "game/foundation/Texts.h"
#include "game/levelplay/PlayFlow.h"
#include "game/views/Buttons.h"

namespace features::contests {

struct CONFIG("OneLifeLeague") OneLifeLeagueConfig : LeagueConfig {
    KEY("MinutesLeftBeforeSubmitWarning") int MinutesLeftBeforeSubmitWarning = 0;
    // From this level on he is asked only if there is something to save.
    KEY("LevelLimitForLimitingViews") int LevelLimitForLimitingViews = 0;
};

struct SCHEDULED("one-life-league") OneLifeLeagueMetaData : LeagueMetaData {};

class COMPONENT() LeagueClimbView : public views::UIView {
public:
    FIELD() Handle<Beanstalk> beanstalk;
    FIELD() Handle<LeaguePoints> points;
    FIELD() Handle<accounts::UserImageWidget> player;
    FIELD() Handle<ui::UILabel> rank;                               // that the points would bring him
    FIELD() Handle<Object> waiting;                                 // in its place, until the list is there
    FIELD() std::vector<Handle<accounts::UserImageWidget>> rivals;  // from the second stage on
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<Object> save;
    FIELD() Handle<views::AnimatedButton> goOn;
    FIELD() engine::Curve scaleButtonCurve = engine::Curve({{0, 0, 0, 3}, {0.7f, 1.05f, 0, 0}, {1, 1, 0, 0}});
    // Of the timer while little is left; in radians a second, and so once.
    FIELD() float pulseScaleAmount = 0.12f, pulseSpeed = 2 * std::numbers::pi_v<float>;
    void HideSave() const;
    Routine<> PopInButtons() const;
    BUTTON(ContinueClick) Event<> ContinueClicked;
    BUTTON(CommitClick) Event<> CommitClicked;

    FIELD() Handle<ui::UILabel> status;  // why nobody else is there
    void ShowProblem(TournamentRequestError error);
    void ShowRivals(const TournamentLeaderboard& board, int ownStage);
    Routine<> Ride(int from, int to);  // as the stalk grows
    void PlacePlayer(Vec2 at) const;   // with his points beside him
    static Vec2 PlaceOf(int stage);
};

// A stalk grows with what he collects.
class COMPONENT() OneLifeLeagueQualificationView : public LeagueQualificationView {
public:
    FIELD() Handle<Beanstalk> beanstalk;
    Routine<> Fill(int from, int to, int goal) override;

private:
    Fiber growing;
};

// At the end the stalk grows as high as he has come, from where he last saw himself.
class COMPONENT() OneLifeLeagueEndView : public LeagueEndView {
public:
    FIELD() Handle<Beanstalk> beanstalk;
    FIELD() Handle<Object> feast;  // what flies around it as he takes what it gives
    FIELD() Handle<Object> sky;    // in which fireworks burst, now here, now there
    FIELD() float fireworksSpawnInterval = 0.9f;
    void Show(const League::Outcome& outcome, const ObjectiveLook& objective,
              const InventoryService& inventory) override;
    Routine<> Celebrate(int rank) override;

private:
    Routine<> LightFireworks();
    Fiber growing, lighting;
};

struct OneLifeLeague : composition::SystemComposer {
    struct Needs {
        LeagueServices& league;
        LeagueScreenServices& screens;
        LevelGoalServices& goals;
        ConfigurationService& configuration;
        levelplay::LevelResults& results;
        levelplay::PlayFlowEvents& flows;
        levelplay::LevelPlaces& places;
        levelplay::MainLevelsManager& levels;
        accounts::ProfileAccess& profiles;
        analytics::IAnalytics& analytics;
        views::IViewPresentation& views;
    } needs;
    static constexpr auto name = "OneLifeLeague", title = "Beanstalk Climb";
    const ConfigGetter<OneLifeLeagueConfig> config = needs.configuration.GetConfiguration<OneLifeLeagueConfig>();
    League league{needs.league,
                  {.type = "one-life-league",
                   .name = name,
                   .config = [this]() -> const LeagueConfig& { return *config; },
                   .counts = [](auto& data, int points) { data.PendingLeagueProgress += points; },
                   .joined = [](auto& data, int points) { data.BestProgress = std::max(data.BestProgress, points); },
                   .metaVersion = 3}};
    LevelGoal goal{
        needs.goals,
        {.name = name,
         .title = title,
         .objective = [this] { return league.Objective(); },
         .alsoAtStake = [this] { return league.event.IsOn() ? league.event.Data()->PendingLeagueProgress : 0; },
         .canSave = [this] { return league.HasQualified(); },
         .start = {.look = "OneLifeLeague/OneLifeLeagueInfoDisplayLevelStart",
                   .fill = [this](Object& made) { ShowStanding(made); },
                   .isThere = [this] { return league.HasJoined(); }},
         .reportLoss =
             [this](int points) {
                 return fmt::format("Has Qualified: {} | Progress To Lose: {}", TrueOrFalse(league.HasQualified()),
                                    points);
             }}};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }};
    levelplay::AroundLevel choice{needs.places,
                                  {.id = "OneLifeLeagueChoice", .afterwards = [this] { return Choose(); }}};
    NoBreakPopUp unanswered{needs.screens.needs.placements, "OneLifeLeagueChoice", Turn::Account,
                            [this](auto&) { return ChooseAtStart(); }};
    On beginsLevel;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   beginsLevel = flow.StartViewInitializedHook.Register([this](auto&&...) { return ChooseAtStart(); });
               }};
    LeagueScreens screens{needs.screens,
                          league,
                          {.name = title,
                           .popUp = "OneLifeLeaguePopups",
                           .button = "OneLifeLeague/OneLifeLeagueMapButton",
                           .badge = "OneLifeLeague/OneLifeLeagueLevelStartBadge",
                           .board = "OneLifeLeague/OneLifeLeagueMapView",
                           .qualification = "OneLifeLeague/OneLifeLeagueQualificationView",
                           .qualificationInfo = "OneLifeLeague/OneLifeLeagueQualificationInfoView",
                           .end = "OneLifeLeague/OneLifeLeagueEndView",
                           .objective = [](auto& type) { return TournamentGoalData(type).Look(); },
                           .pending = [this] { return league.event.Data()->PendingLeagueProgress; },
                           .listed = [this](Object& board) { ShowStalk(board, growingAtList); }}};

    On accepted{league.PointsAccepted, [this](int) { screens.showsListSoon = true; }};  // he sees what they are worth

    Routine<> Choose();
    Routine<> ChooseAtStart();  // if he has something to save, and has not chosen
    void Commit();              // what he has climbed counts from now on
    void ClimbOn();             // he doesn't want that yet
    bool IsUrgent() const;      // the league ends soon

    std::string latestSession;     // of a level, for statistics
    bool mayChoose = false;        // he has just won, and not chosen yet
    bool hasJustCome = true;       // since this start he has neither played nor been asked
    Fiber growing, growingAtList;  // the stalks before a level, and beside the list
    Handle<Object> standing;       // before a level

private:
    void Count(const levelplay::LevelResult& level);
    Routine<> Climb(Handle<LeagueClimbView> view);
    int BestSaved() const;
    int StageSavedFor(int rank) const;  // 0 while he has saved nothing
    int SavedStage() const;             // as far as is known here
    void ShowStanding(Object& made);
    void ShowStalk(Object& view, Fiber& growing);
};

}  // namespace features::contests
