#pragma once

// The story of each level that is played: opened, started, continued, and won, lost or left.

#include "game/analytics/Analytics.h"
#include "game/composition/Container.h"
#include "game/economy/Inventory.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/MovesAdjustment.h"
#include "game/levelplay/PlayFlow.h"

namespace levelplay {
class MainLevelFlowProvider;
}
namespace match3 {
struct ClientSpecificGameBoardStats;
}

namespace reports {

struct EVENT() BasicMissionEventBase {
    std::optional<std::string> Character;
    std::string AssetBundleName;     // Name of assetbundle containing level
    std::string AssetBundleUrl;      // URL of assetbundle containing level
    int AvailableMainMapLevels = 0;  // Number of playable levels on main progression
    std::optional<bool> IsHard;      // The level is marked as hard
    std::optional<bool> IsTutorial;  // The level has tutorial steps
    DESCRIPTION(
        "The name of the LevelCollection containing the level. There can be multiple LevelCollections grouping levels "
        "within a LevelDatabase")
    std::optional<std::string> LevelCollection;
    std::string LevelDatabaseName;            // Name of the level database used
    int LevelDatabaseRevision = 0;            // Revision of the build used to generate the level database
    std::string LevelFilename;                // Name of the level
    std::optional<int> LevelGoalPiecesTotal;  // Total goal pieces to collect in level
    std::string LevelHash;                    // Hash of all content in level that defines player experience in any way
    int LevelNumber = 0;                      // The human number of the level
    std::optional<std::string> LevelType;     // Type of level. Client game can indicate a boss level for example
    std::optional<std::string> LevelDifficulty;  // The difficulty assigned to this level.
};
// The player has opened the initial level start view, thereby creating level session which lasts from the level start
// view until a level has definitively been completed, failed or abandoned.
struct EVENT("levelSessionCreated", "LevelPlaying") LevelSessionCreatedEvent : BasicMissionEventBase {};

struct EVENT() BasicMissionEvent : BasicMissionEventBase {
    int LevelTypeOfGoalsNumber = 0;    // Number of unique goals types
    std::string LevelGoals;            // Level goals as JSON. Contains goal id and required amount
    int MovesAdjusted = 0;             // Number of moves added or subtracted through the moves adjustment system.
    std::string MovesAdjustmentPerId;  // Number of moves added or subtracted per id as a JSON string.
    std::string MovesAdjustedByIds;    // Ids of systems involved in adjusting the moves. Comma separated.
    REQUIRED std::optional<int> PregameBoostersUsed;  // Number of pregame boosters used prior to playing level
    std::optional<int> LevelSeed;                     // Seed to initialize the RNG system
};
// The level has been started with a fresh board by clicking the play button in the level start view or the retry view
struct EVENT("levelStarted", "LevelPlaying") MissionStartedEvent : BasicMissionEvent {
    int PregameRegularBoostersUsed = 0;           // Number of regular pregame boosters used prior to playing level
    int PregameUnlimitedBoostersUsed = 0;         // Number of unlimited pregame boosters used prior to playing level
    std::string PregameRegularBoostersUsedIds;    // Ids of regular pregame boosters used prior to playing level
    std::string PregameUnlimitedBoostersUsedIds;  // Ids of unlimited pregame boosters used prior to playing level
    int UnlimitedLivesTimeLeft = 0;  // Seconds of Unlimited Lives remaining. 0 if no Unlimited Lives active.
    std::string BoosterInventory;    // The booster inventory of the player, after having started the level.
};

struct EVENT() MissionEndEvent : BasicMissionEvent {
    int AdContinuesUsed = 0;                  // Number of ads watched in OOM placement
    int PreLevelAdsWatched = 0;               // Number of ads watched pre-level
    int MovesAddedByAdsContinue = 0;          // Moves added by using ads continues
    int MovesAddedByPreLevelAds = 0;          // Sum of additional moves obtained from watching pre-level ads
    std::string LevelGoalsLeft;               // Level goal amount left as JSON. Contains goal id and amount left
    int TotalGoalsDistance = 0;               // Level goal total distance. Contains the sum of all goal distances
    std::optional<bool> CharacterChanged;     // since the level was started
    std::optional<bool> ChoiceReminderShown;  // another one was suggested before it
    // No level has gifts yet.
    bool FreebiePaid = false;                // Freebie gotten from paying coins
    bool FreebieVideoWatched = false;        // Freebie gotten from watching video
    std::optional<std::string> FreebieType;  // Type of Freebie gotten
    int LevelGoalPiecesCollected = 0;        // Total number of goal pieces collected
    int ContinuesUsed = 0;                   // Number of continues used
    int IngameBoostersUsed = 0;              // In-game boosters used
    int LevelPoints = 0;                     // Points accumulated in the level. Not all games support giving points
    int LevelSecondsPlayed = 0;              // Time played, in seconds
    int MovesAddedByContinue = 0;            // Moves added by using coins continues
    int MovesAddedByGamePiece = 0;           // Moves added by special pieces on gameboard
    int MovesAddedByInGameBooster = 0;       // Moves added by in-game booster
    int MovesAddedByPreGameBooster = 0;      // Moves added by pre-game booster
    int MovesLeft = 0;                       // Unused moves remaining
    int MovesUsed = 0;                       // Moves used
    int PresentsCollected = 0;               // Number of present-pieces collected; no level has any yet
    int TotalUselessMoves = 0, BiggestStreakOfUselessMoves = 0;
    std::string GoalsDistancePerMove;  // "12, 9, 9": what was still to do after each
};
// The player used a 'continue', and the level resumes from where the player ran out of moves.
struct EVENT("levelContinued", "LevelPlaying") LevelContinuedEvent : MissionEndEvent {
    int LevelGoalsRemaining = 0;          // Number of goal pieces remaining
    int CoinBalance = 0;                  // Balance of coins after the continue
    std::string OutOfMovesType;           // Did the player use coins or real money to continue
    bool RewardedVideoDisplayed = false;  // Did the player have the option to watch a rewarded video
    int MovesAddedByLastContinue = 0;     // The number of moves received by this last continue
};
// Level was completed by the player. Contains information about stars achieved, whether it was completed for the first
// time and what the next reached level is.
struct EVENT("levelCompleted", "LevelPlaying") MissionCompletedEvent : MissionEndEvent {
    int LevelStars = 0;          // Stars rewarded for completing. Games with points typically reward 1-3 stars
    bool FirstComplete = false;  // Level was completed for the first time by the player
    std::optional<int> ReachedLevelNumber;            // Player reached this next level human number
    std::optional<std::string> ReachedLevelFilename;  // Player reached this next level filename
};
// The player failed the level, either by running out of moves or no having no valid move, and chose not buy additional
// moves via a 'continue'
struct EVENT("levelFailed", "LevelPlaying") MissionFailedEvent : MissionEndEvent {};
// Level was abandoned by the player, through the pause menu while on the game board.
struct EVENT("levelAbandoned", "LevelPlaying") MissionAbandonedEvent : MissionEndEvent {};

// This event is tracking what kind of Out Of Moves situation the player has reached.
struct EVENT("levelOutOfMoves", "LevelPlaying") LevelOutOfMovesEvent : MissionEndEvent {
    bool SoClose = false;                       // Has the player received the So Close screen?
    int CoinBalance = 0;                        // Balance of coins after the continue
    std::optional<std::string> OutOfMovesType;  // Did the player use coins or real money to continue; else "fail"
    bool RewardedVideoDisplayed = false;        // Did the player have the option to watch a rewarded video
};

// Whether he left although he saw what a feature would take away.
struct EVENT("reactOnConsequenceView", "PlayLevel") ReactOnConsequenceView : analytics::BasicEvent {
    bool PlayOn = false;          // he stayed
    int LevelNumber = 0;          // as the player sees it
    std::string ConsequenceType;  // the feature: "WinStreak" …
    std::string ConsequenceInfo;  // what he would have lost, in words
};

// Sent with every failed, abandoned, and completed level. It holds information about how many boosters that was
// activated during a level session.
struct EVENT("inGameBoostersActivated", "LevelPlaying") MARK("ValidationRequired", false) InGameBoostersActivatedEvent
    : analytics::BasicEvent {
    DESCRIPTION("The end result of the level playing. It can be: levelCompleted, levelAbandoned, levelFailed")
    std::string LevelEvent;
    int TotalAmount = 0;   // Total amount of powers activated, including combos
    int CombosAmount = 0;  // The count of total power combos activated in the level, excluding solo powers activated
    DESCRIPTION(
        "The count of unique (distinct) power combinations activated, e.g. A + B, A + B, A + C are only two unique "
        "combinations")
    int UniqueCombosAmount = 0;
    int RocketRocketCombo = 0;     // The number of rocket and rocket combinations activated
    int RocketBombCombo = 0;       // The number of rocket and bomb combinations activated
    int RocketBombCrossCombo = 0;  // The number of rocket's and bomb combinations activated
    int RocketMagicCombo = 0;      // The number of rocket and magic combinations activated
    int BombBombCombo = 0;         // The number of bomb and bomb combinations activated
    int BombMagicCombo = 0;        // The number of bomb and magic combinations activated
    int MagicMagicCombo = 0;       // The number of magic and magic combinations activated
    int RocketsInSoloTotal = 0;    // Amount of rockets activated in solo, combo activated boosters is not counted
    int BombsInSoloTotal = 0;      // Amount of bombs activated in solo, combo activated boosters is not counted
    int MagicsInSoloTotal = 0;     // Amount of magics activated in solo, combo activated boosters is not counted
};
InGameBoostersActivatedEvent PowersOf(const match3::ClientSpecificGameBoardStats& made);

// Which visit to a level all that is told belongs to.
struct EVENT("LevelGlobalState", "GlobalState") LevelFacts : analytics::GlobalState {
    DESCRIPTION(
        "The ID of the current level session. A new ID is set prior to playing any level in the game, meaning when you "
        "press the play button on the main map, or when you replay a level after having failed it. If you run out of "
        "moves, but use one of the options to get more moves (i.e. pay with coins, IAP or watching an ad), the level "
        "session ID will remain the same. It is only when a level is (re)started that a new ID is generated.")
    std::optional<std::string> LevelSessionId;  // none before the first level since the start, empty between them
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
        levelplay::MainLevelFlowProvider& mainFlows;
    } needs;
    std::vector<On> hooks;
    const levelplay::LevelSessionRunner* session = nullptr;  // the present one
    bool hasPlayed = false;                                  // since the start of the game
    std::vector<std::pair<std::string, int>> adjustedMoves;  // of that, by who has changed them
    std::string characterAtStart;
    composition::Step facts{[this] {
        needs.analytics.RegisterState<LevelFacts>([this](LevelFacts& facts) {
            if (hasPlayed) facts.LevelSessionId = session ? session->SessionId : "";
        });
    }};
    On created{needs.events.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) { Follow(flow); }};
    On reacted{HearReactions()}, failed{HearFailures()};

    void Follow(levelplay::CorePlayFlow& flow);
    On HearReactions() const;
    On HearFailures() const;  // else nobody would learn that all players end at a level that came damaged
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
