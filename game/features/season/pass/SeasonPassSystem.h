#pragma once

// How a season meets the game: levels bring points, a button and pop-ups on the map open it, the shop delivers tickets.

#include "engine/scene/Colliders.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/feature/GiftSales.h"
#include "game/feature/MapButton.h"
#include "game/features/season/pass/DoubleTokens.h"
#include "game/features/season/pass/SeasonMoments.h"
#include "game/features/season/pass/SeasonScreens.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/PlayLevel.h"
#include "game/liveops/LinkedPopUps.h"
#include "game/tutorials/Tutorials.h"

namespace views {
class InternetRequiredCommandFlow;
}

namespace features::season {

struct SeasonPassSystemComposer : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        foundation::ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        InventoryService& inventory;
        GameItemsDistributor& items;
        LivesManager& lives;
        RewardGiver& rewards;
        BoughtItems& bought;
        IShop& shop;
        store::Store& store;
        Prizes& prizes;
        Day& day;
        performance::DeviceTier& tier;
        accounts::Account& account;
        profile::Profile& profile;
        accounts::AvatarFrames& frames;
        levelplay::MainLevelsManager& levels;
        story::StorylineProgressionCollection& storylines;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::PlayFlowEvents& flows;
        levelplay::PlayLevelFactory& playLevels;
        content::DownloadRequestFactory& bundles;
        content::RequiredDownloads& downloads;
        composition::ApplicationLifeCycleEvents& life;
        composition::Prerequisites& prerequisites;
        Placements& placements;
        LinkedPopUps& linked;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        views::InternetRequiredCommandFlow& internet;
        tutorials::Tutorials& tutorials;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<SeasonPassConfig> config = needs.configuration.GetConfiguration<SeasonPassConfig>();

    // ---- What it is ----
    SeasonFeature feature{needs.features,
                          {.type = "season-pass",
                           .metaVersion = 17,
                           .enabled = [this] { return config->FeatureEnabled; },
                           .conditions = {{"LevelReached", [this] { return IsLevelReached(); }},
                                          {"DayReached", [this] { return IsDayReached(); }}},
                           .begun = [this](auto&) { Begin(); },
                           .ended = [this](auto& over) { season.End(over); },
                           .remindAt = [this] { return RemindersOfEnd(); },
                           .reminder = [this](int secondsLeft, auto&) { return ReminderOfEnd(secondsLeft); },
                           .upgrade = UpgradedSeason}};
    SkinnedBundle assets{{needs.bundles, needs.life, needs.prerequisites}, "SeasonPass", feature, [this] {
                             return IsLevelReached() && IsDayReached();
                         }};
    PROVIDES SeasonPass season{feature, needs.rewards, needs.inventory, config,
                               needs.configuration.GetConfiguration<SeasonPassClientConfig>()};
    DoubleTokens doubleTokens{needs.features, needs.configuration.GetConfiguration<SeasonPassDoubleTokensConfig>(),
                              season};
    SeasonReports reports{season, needs.analytics};
    SeasonScreens screens{{season, doubleTokens, assets, needs.shop, needs.store, needs.inventory, needs.prizes,
                           needs.bought, needs.lives, needs.account, needs.profile, needs.views, needs.storage, reports,
                           needs.tier}};

    // ---- What the player gets, and what he gets it for ----
    GiftSales sales{needs.items, needs.shop};
    On gave{season.Gave, [this](auto& gifts) { sales.Tell(gifts, SeasonPass::claimTag); }};
    composition::Step sold{[this] { needs.items.RegisterSupportedGameItems(season); }};
    On given{needs.inventory.InventoryChanged, [this](auto& change) { season.Take(change); }};
    int justWon = 0;  // by the latest level
    On decided{needs.results.LevelDecided, [this](auto& level) {
                   justWon = season.Count(level);
                   if (level.ComesAgain() && season.IsOn()) ForgetTries();
                   if (justWon > 0) reports.PointsWon(justWon, level.LevelHumanNumber);
               }};
    On synced{needs.settings.SettingsSynced, [this] {
                  season.TakeBackWhatWasPaidTwice();
                  OwnersMayHaveChanged();
              }};
    std::string frame;  // of who has the ticket
    composition::Step owners{[this] {
        needs.lives.RegisterMaxLivesProvider(
            [this] { return season.HasTicket() ? config->NumberOfLivesAfterSeasonPassPurchase : 0; });
        KeepFrame();
    }};
    On configured{needs.configuration.ConfigurationUpdated, [this] {
                      KeepFrame();
                      OwnersMayHaveChanged();
                  }};
    On ticketGiven{season.TicketGiven, [this] {
                       OwnersMayHaveChanged();
                       if (config->NumberOfLivesAfterSeasonPassPurchase > 0) needs.lives.FillAllLives(std::nullopt);
                   }};
    On changed{feature.Changed, [this] {
                   OwnersMayHaveChanged();
                   doubleTokens.EndWithSeason();
               }};

    On dressed{assets.AssetsDownloaded, [this] { DressPoints(); }};

    Fiber watch;  // reports say when a gift's time was over, and not when he looked next
    On booted{needs.life.BootCompleted, [this] { watch.Start(Watch()); }};

    // ---- On the map ----
    SeasonMoments moments{season, needs.day};
    std::optional<int> shownPoints;  // on the map, or in the season's view
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "Widgets/SeasonPassMapButton",
                      .assets = &assets,
                      // Also at its end: his gifts wait there.
                      .isThere = [this] { return season.IsOn() || !season.LeftOver().empty(); },
                      .clicked = [this] { return season.IsOn() ? Open(needs.views) : screens.ShowEnded(needs.views); },
                      .created = [this](auto&) { shownPoints = shownPoints.value_or(season.Points()); },
                      .secondsLeft = [this] { return feature.SecondsLeft(); },
                      .hasNews = [this] { return season.Points() > *std::exchange(shownPoints, season.Points()); }}};
    NoBreakPopUp ended{needs.placements, "SeasonPassEnded", Turn::End,
                       [this](auto& views) { return screens.TellOfEnd(views); }};
    CanBreakPopUp popUp{needs.placements, "SeasonPassMainView", Turn::Event,
                        [this](auto& views, bool& breakFlow) { return PopUp(views, breakFlow); },
                        true};  // it has a price
    NoBreakPopUp twice{needs.placements, "SeasonPassDoubleTokensActivation",
                       [this](auto& views) { return TellOfDoubleTokens(views); }};
    // Each season tells of itself; the first one of his life tells more.
    On taught{needs.tutorials.Ended, [this](auto& lesson, auto*) {
                  if (lesson.persistId == "SeasonPass") needs.tutorials.SetCompletedTutorial("SeasonPassAgain", true);
              }};
    persistence::Saved<tutorials::TutorialPersistableState> lessons{needs.settings};
    composition::Step lesson{[this] {
        needs.tutorials.AddModel("SeasonPass", LessonKeptAs([this](auto& id) { return LessonOfSeason(id); }));
        needs.tutorials.AddModel("SeasonPassOneTimeTutorial", LessonKeptAs([](auto& id) { return id; }));
        needs.tutorials.AddCondition("SeasonPass/FirstTimeEnterThisSeason", [this] {
            return season.IsOn() && config->TutorialEnabled && season.CanClaim(Side::Free, 1) &&
                   !season.Data()->MainViewShownForCurrentFeatureInstance;
        });
    }};
    LinkedPopUp link{needs.linked, "season-pass", [this](auto& views, bool&) { return Follow(views); }};

    // ---- Around a level ----
    std::string difficulty;  // of the level that is played, or was last
    int levelNumber = 0;
    bool comesAgain = false;
    On visited{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   difficulty = levelplay::ToString(flow.LevelProxy.Difficulty());
                   levelNumber = flow.LevelProxy.HumanNumber();
                   comesAgain = flow.PlayFlowContext->Identifier() == levelplay::levelsThatComeAgain;
               }};
    On interactive;
    On created{needs.playLevels.NewGameStarted, [this](levelplay::PlayLevelImplementation& game) {
                   interactive = On(game.GameboardInteractionEnabled, [this] {
                       if (auto counter = around.OnBoard()) counter->Get<SeasonPassGameBoardWidget>()->Multiply();
                   });
               }};
    MapButton badge{
        needs.buttons,
        {.area = ButtonAreaCategory::LevelStartFeatures,
         .look = "Widgets/SeasonPassDoubleTokensLevelStartBadge",
         .assets = &assets,
         .isThere = [this] { return doubleTokens.IsOn(); },
         .clicked = [this] { return screens.ShowDoubleTokens(needs.views); },
         .created = [this](SeasonPassDoubleTokensLevelStartBadge& made) { made.Show(doubleTokens.Multiplier()); },
         .secondsLeft = [this] { return doubleTokens.SecondsLeft(); }}};
    levelplay::AroundLevel around{needs.places,
                                  {.id = "SeasonPass",
                                   .assets = &assets,
                                   .board = {.look = "Widgets/SeasonPassGameBoardWidget",
                                             .fill = [this](Object& made) { FillBoard(made); },
                                             .isThere = [this] { return UsualPoints() > 0; }},
                                   .result = {.look = "Widgets/SeasonPassLevelPoints",
                                              .fill = [this](Object& made) { FillGain(made); },
                                              .isThere = [this] { return justWon > 0; }},
                                   .loses = {.look = "Screens/SeasonPassQuitConsequencesDisplay",
                                             .fill = [this](Object& made) { FillLoss(made); },
                                             .isThere = [this] { return UsualPoints(1) < UsualPoints(); },
                                             .report = [this] { return DescribeLoss(); }}}};

    bool IsTicketForSale() const;
    Routine<> Open(views::IViewPresentation& views);

private:
    int DayOfStory() const {  // 0 while the game starts
        const bool hasBegun = needs.storylines.DoesStorylineExist(story::StorylineDatabase::Main);
        return hasBegun ? needs.storylines.GetMainStorylineProgression().CurrentChapter() : 0;
    }
    bool IsLevelReached() const { return needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired; }
    bool IsDayReached() const { return config->DayRequired <= 0 || DayOfStory() >= config->DayRequired; }
    void Begin();
    void ForgetTries();  // of the level that he plays next: it begins with a first one
    std::string LessonOfSeason(const std::string& id) const { return id + "_" + feature.Meta()->SeasonId; }
    tutorials::TutorialModel LessonKeptAs(std::function<std::string(const std::string& id)> name);
    Routine<> Watch();
    void OwnersMayHaveChanged();
    void DressPoints();  // as on the season's own screens, wherever else they are given
    void KeepFrame();    // for owners of the ticket; the service may name a newer one
    std::vector<int> RemindersOfEnd() const;
    std::string ReminderOfEnd(int secondsLeft) const;
    Routine<> Follow(PlacementViewMediator& views);           // a link
    Routine<> GreetAndOpen(views::IViewPresentation& views);  // who is new to a season is greeted first
    Routine<> PopUp(PlacementViewMediator& views, bool& breakFlow);
    Routine<> TellOfDoubleTokens(PlacementViewMediator& views);
    int UsualPoints(int attemptsLater = 0) const;  // that the level brings which is played now
    void FillBoard(Object& made) const;
    void FillGain(Object& made) const;
    void FillLoss(Object& made) const;
    std::string DescribeLoss() const;
};

}  // namespace features::season
