#pragma once

// "Happy hour": each level won in a row is one more tier, and each tier puts boosters on the board of every level to come. A
// level that is lost or left ends it. Its places: a row below the start of a level, the result, what one loses, the map.

#include "game/analytics/Events.h"
#include "game/feature/MapButton.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/features/progress/win-streak/WinStreakViews.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/PlayLevel.h"
#include "game/liveops/ComesUp.h"
#include "game/liveops/Placements.h"

namespace levelplay {
class BoosterRunner;
}

namespace features::win_streak {

struct TierRewards {
    DESCRIPTION("New boosters the tier will provide besides the already given boosters from previous tiers")
    KEY("Boosters") std::vector<ItemAmount> Boosters;
};
struct CONFIG("WinStreak") REQUIREALL WinStreakConfig {
    DESCRIPTION("Is feature enabled")
    KEY("Enabled") bool FeatureEnabled = false;
    DESCRIPTION("Required level to have reached to unlock the feature")
    KEY("LevelRequired") int LevelRequired = 0;
    DESCRIPTION("List tiers the current stage gives")
    KEY("Tiers") std::vector<TierRewards> Tiers;

    // Each item once, in the order in which the tiers bring it; those above the last one bring no more.
    std::vector<ItemAmount> RewardsAtTier(int tier) const;
};

struct RECORD("winStreak") WinStreakPersistableState {
    KEY("ct") int CurrentTier = 0;  // wins in a row; may be above the last tier
    KEY("hsiv") bool HasSeenInfoView = false;
    void MergeFromOther(const WinStreakPersistableState& newest, const WinStreakPersistableState* last) {
        CurrentTier = levelplay::MergedRow(CurrentTier, newest.CurrentTier, last ? &last->CurrentTier : nullptr);
        HasSeenInfoView |= newest.HasSeenInfoView;
    }
};

struct EVENT() WinStreakBasicEvent : analytics::BasicEvent {
    DESCRIPTION("The players currently reached level number, given as a human readable number.")
    REQUIRED int LevelNumber = 0;
    DESCRIPTION(
        "The max win streak tier reached by the player at the time of the event. When progress is reset, it is given "
        "as the tier reached before resetting. Given as a human readable number.")
    REQUIRED int TierReached = 0;
};
// The win streak tier reached event is sent when the feature is active and the player progresses by beating a level for
// the first time.
struct EVENT("winStreakTierReached", "WinStreak") WinStreakTierReached : WinStreakBasicEvent {};
// The win streak lost event is sent when the feature is active and the player progress is reset. That happens when the
// player fails a level attempt.
struct EVENT("winStreakLost", "WinStreak") WinStreakLost : WinStreakBasicEvent {};
struct EVENT("winStreakBonusActivated", "WinStreak") WinStreakBonusActivated : WinStreakBasicEvent {
    DESCRIPTION("Comma separated list of booster item identifiers that has been activated.")
    REQUIRED std::string BonusActivated;
    REQUIRED int BonusAmount = 0;  // The total sum of boosters activated.
};

struct WinStreak : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::PlayLevelFactory& playLevels;
        levelplay::BoosterRunner& boosters;
        InventoryService& inventory;
        NewToday& news;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<WinStreakConfig> config = needs.configuration.GetConfiguration<WinStreakConfig>();
    const persistence::Saved<WinStreakPersistableState> state{needs.settings};
    int tierBefore = state->CurrentTier;  // the latest result

    bool IsLevelReached() const { return needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired; }
    bool IsEnabled() const { return config->FeatureEnabled && !config->Tiers.empty(); }
    bool IsActive() const { return IsEnabled() && IsLevelReached() && (state->HasSeenInfoView || !comesUp); }
    std::vector<ItemAmount> CurrentRewards() const { return config->RewardsAtTier(state->CurrentTier); }

    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }};

    On placed;
    On created{needs.playLevels.NewGameStarted, [this](levelplay::PlayLevelImplementation& game) {
                   placed.End();
                   if (IsActive())
                       placed =
                           game.TutorialCompleted.Register([this](auto& playing) { return PlaceBoosters(playing); });
               }};

    levelplay::AroundLevel around{
        needs.places,
        {.id = "WinStreak",
         .start = {.look = "WinStreak/WinStreakProgressWidget",
                   .fill = [this](Object& made) { Fill(*made.Get<WinStreakProgressWidget>()); },
                   .isThere = [this] { return IsActive() || IsAnnounced(); }},
         .result = {.look = "WinStreak/WinStreakGain",
                    .fill = [this](Object& made) { made.Get<WinStreakGain>()->Show(state->CurrentTier); },
                    .isThere = [this] { return IsActive() && state->CurrentTier > tierBefore; }},
         .loses = {.look = "WinStreakConsequenceDisplay",
                   .fill = [this](Object& made) { ShowLoss(made); },
                   .isThere = [this] { return IsActive() && state->CurrentTier > 0; },
                   .report = [this] { return DescribeLoss(); }}}};

    NoBreakPopUp popUp{needs.placements, "WinStreakInfoView", Turn::Event,
                       [this](auto& views) { return Introduce(views); }};
    const bool comesUp = ComesUpOnMap(needs.placements, "WinStreakInfoView");  // else he finds out by its button
    composition::Step announced{
        [this] { needs.news.Announce("win-streak", [this] { return comesUp && CanIntroduceItself(); }); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::Features,
                      .look = "WinStreakInfoButton",
                      .isThere = [this] { return IsActive(); },
                      .clicked = [this] { return ShowInfo(needs.views); }}};

    Routine<> ShowInfo(views::IViewPresentation& views);

private:
    bool CanIntroduceItself() const { return IsEnabled() && IsLevelReached() && !state->HasSeenInfoView; }
    void Count(const levelplay::LevelResult& level);
    bool IsAnnounced() const;
    std::string DescribeLoss() const;
    void ShowLoss(Object& made) const;
    void Fill(WinStreakProgressWidget& widget) const;
    Routine<> PlaceBoosters(levelplay::PlayLevelImplementation& game);
    Routine<> Introduce(PlacementViewMediator& views);
    template <class E> E Describe(int tier, E event = {}) const;
};
using WinStreakSystemComposer = WinStreak;

}  // namespace features::win_streak
