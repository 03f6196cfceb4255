#pragma once

// The story of each level that is played: opened, started, continued, and won, lost or left.

#include "game/analytics/Analytics.h"
#include "game/composition/Container.h"
#include "game/economy/Inventory.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/MovesAdjustment.h"
#include "game/levelplay/PlayFlow.h"

namespace match3 {
struct ClientSpecificGameBoardStats;
}

namespace reports {

struct EVENT() BasicMissionEventBase {
    std::optional<std::string> Character;
    std::string AssetBundleName, AssetBundleUrl;
    int AvailableMainMapLevels = 0;
    bool IsHard = false, IsTutorial = false;
    std::string LevelCollection, LevelDatabaseName;
    int LevelDatabaseRevision = 0;
    std::string LevelFilename;
    int LevelGoalPiecesTotal = 0;
    std::string LevelHash;
    int LevelNumber = 0;
    std::string LevelType, LevelDifficulty;
};
// The player has opened the initial level start view, thereby creating level session which lasts from the level start
// view until a level has definitively been completed, failed or abandoned.
struct EVENT("levelSessionCreated", "LevelPlaying") LevelSessionCreatedEvent : BasicMissionEventBase {};

struct EVENT() BasicMissionEvent : BasicMissionEventBase {
    int LevelTypeOfGoalsNumber = 0;
    std::string LevelGoals;  // a JSON list, as CollectGoalData
    int MovesAdjusted = 0;   // those that the level had more at its start
    std::string MovesAdjustmentPerId, MovesAdjustedByIds;
    std::optional<int> PregameBoostersUsed, LevelSeed;
};
// The level has been started with a fresh board by clicking the play button in the level start view or the retry view
struct EVENT("levelStarted", "LevelPlaying") MissionStartedEvent : BasicMissionEvent {
    int PregameRegularBoostersUsed = 0, PregameUnlimitedBoostersUsed = 0;
    std::string PregameRegularBoostersUsedIds, PregameUnlimitedBoostersUsedIds;
    int UnlimitedLivesTimeLeft = 0;
    std::string BoosterInventory;
};

struct EVENT() MissionEndEvent : BasicMissionEvent {
    int AdContinuesUsed = 0, MovesAddedByAdsContinue = 0;
    int PreLevelAdsWatched = 0, MovesAddedByPreLevelAds = 0;
    std::string LevelGoalsLeft;
    int TotalGoalsDistance = 0;
    std::optional<bool> CharacterChanged;     // since the level was started
    std::optional<bool> ChoiceReminderShown;  // another one was suggested before it
    int LevelGoalPiecesCollected = 0, ContinuesUsed = 0, IngameBoostersUsed = 0, LevelPoints = 0;
    int LevelSecondsPlayed = 0;
    int MovesAddedByContinue = 0, MovesAddedByGamePiece = 0, MovesAddedByInGameBooster = 0;
    int MovesAddedByPreGameBooster = 0;
    int MovesLeft = 0, MovesUsed = 0;
    int TotalUselessMoves = 0, BiggestStreakOfUselessMoves = 0;
    std::string GoalsDistancePerMove;  // "12, 9, 9": what was still to do after each
};
// The player used a 'continue', and the level resumes from where the player ran out of moves.
struct EVENT("levelContinued", "LevelPlaying") LevelContinuedEvent : MissionEndEvent {
    int LevelGoalsRemaining = 0;
    int CoinBalance = 0;  // after it was paid
    std::string OutOfMovesType;
    bool RewardedVideoDisplayed = false;  // he might have had them for a film
    int MovesAddedByLastContinue = 0;
};
struct EVENT("levelCompleted", "LevelPlaying") MissionCompletedEvent : MissionEndEvent {
    int LevelStars = 0;
    bool FirstComplete = false;
    std::optional<int> ReachedLevelNumber;  // the farthest one while this was played
    std::optional<std::string> ReachedLevelFilename;
};
// The player failed the level, either by running out of moves or no having no valid move, and chose not buy additional
// moves via a 'continue'
struct EVENT("levelFailed", "LevelPlaying") MissionFailedEvent : MissionEndEvent {};
// Level was abandoned by the player, through the pause menu while on the game board.
struct EVENT("levelAbandoned", "LevelPlaying") MissionAbandonedEvent : MissionEndEvent {};

// This event is tracking what kind of Out Of Moves situation the player has reached.
struct EVENT("levelOutOfMoves", "LevelPlaying") LevelOutOfMovesEvent : MissionEndEvent {
    bool SoClose = false;  // nearly won
    int CoinBalance = 0;
    std::string OutOfMovesType;           // how he paid for more, or "fail"
    bool RewardedVideoDisplayed = false;  // he might have had them for a film
};

// Whether he left although he saw what a feature would take away.
struct EVENT("reactOnConsequenceView", "PlayLevel") ReactOnConsequenceView : analytics::BasicEvent {
    bool PlayOn = false;
    int LevelNumber = 0;
    std::string ConsequenceType, ConsequenceInfo;
};

// Sent with every failed, abandoned, and completed level. It holds information about how many boosters that was
// activated during a level session.
struct EVENT("inGameBoostersActivated", "LevelPlaying") InGameBoostersActivatedEvent : analytics::BasicEvent {
    std::string LevelEvent;  // "levelCompleted"
    int TotalAmount = 0, CombosAmount = 0, UniqueCombosAmount = 0;
    int RocketRocketCombo = 0, RocketBombCombo = 0, RocketBombCrossCombo = 0, RocketMagicCombo = 0;
    int BombBombCombo = 0, BombMagicCombo = 0, MagicMagicCombo = 0;
    int RocketsInSoloTotal = 0, BombsInSoloTotal = 0, MagicsInSoloTotal = 0;
};
InGameBoostersActivatedEvent PowersOf(const match3::ClientSpecificGameBoardStats& made);

// Which visit to a level all that is told belongs to.
struct EVENT("LevelGlobalState", "GlobalState") LevelFacts : analytics::GlobalState {
    std::string LevelSessionId;  // empty between levels
};

struct LevelReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        levelplay::PlayFlowEvents& events;
        levelplay::MainLevelsManager& levels;
        economy::InventoryService& inventory;
        levelplay::MovesAdjustment& movesAdjustment;
        levelplay::RpgModel& characters;
        levelplay::LeaveLevelViews& leaving;
    } needs;
    std::vector<On> hooks;
    const levelplay::LevelSessionRunner* session = nullptr;  // the present one
    std::vector<std::pair<std::string, int>> adjustedMoves;  // of that, by who has changed them
    std::string characterAtStart;
    composition::Step facts{[this] {
        needs.analytics.RegisterState<LevelFacts>(
            [this](LevelFacts& facts) { facts.LevelSessionId = session ? session->SessionId : ""; });
    }};
    On created{needs.events.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) { Follow(flow); }};
    On reacted{HearReactions()};

    void Follow(levelplay::CorePlayFlow& flow);
    On HearReactions() const;
    void Open(const levelplay::LevelSessionRunner& opened);
    void Describe(BasicMissionEventBase& event, const levelplay::LevelProxy& level) const;
    void Describe(BasicMissionEvent& event, const levelplay::LevelAttempt& attempt) const;
    void Describe(MissionEndEvent& event, const levelplay::LevelAttempt& attempt) const;
    void TellOfOutOfMoves(const levelplay::LevelAttempt& attempt, const std::string& how) const;
    Routine<> Started(levelplay::LevelAttempt& attempt);
    Routine<> Continued(levelplay::LevelAttempt& attempt, levelplay::KeepPlayingResult how) const;
    Routine<> Ended(levelplay::LevelAttempt& attempt) const;
};

}  // namespace reports
