#pragma once

// The story of each level that is played: opened, started, continued, and won, lost or left.

#include "game/analytics/Analytics.h"
#include "game/composition/Container.h"
#include "game/economy/Inventory.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayFlow.h"

namespace reports {

using namespace foundation;

struct EVENT() BasicMissionEventBase {
    std::optional<std::string> Character;
    std::string AssetBundleName, AssetBundleUrl;
    int AvailableMainMapLevels = 0;
    bool IsHard = false, IsTutorial = false;
    std::string LevelDatabaseName;
    int LevelDatabaseRevision = 0;
    std::string LevelFilename, LevelHash;
    int LevelNumber = 0;
    std::string LevelType, LevelDifficulty;
};
struct EVENT("levelSessionCreated", "LevelPlaying") LevelSessionCreatedEvent : BasicMissionEventBase {};

struct EVENT() BasicMissionEvent : BasicMissionEventBase {
    std::optional<int> PregameBoostersUsed, LevelSeed;
};
struct EVENT("levelStarted", "LevelPlaying") MissionStartedEvent : BasicMissionEvent {
    int PregameRegularBoostersUsed = 0, PregameUnlimitedBoostersUsed = 0;
    std::string PregameRegularBoostersUsedIds, PregameUnlimitedBoostersUsedIds;
    int UnlimitedLivesTimeLeft = 0;
    std::string BoosterInventory;
};

struct EVENT() MissionEndEvent : BasicMissionEvent {
    std::string LevelGoalsLeft;  // by piece, as JSON
    int LevelGoalPiecesCollected = 0, ContinuesUsed = 0, IngameBoostersUsed = 0, LevelPoints = 0;
    int LevelSecondsPlayed = 0;
    int MovesAddedByContinue = 0, MovesAddedByGamePiece = 0, MovesAddedByInGameBooster = 0;
    int MovesAddedByPreGameBooster = 0;
    int MovesLeft = 0, MovesUsed = 0;
};
struct EVENT("levelContinued", "LevelPlaying") LevelContinuedEvent : MissionEndEvent {
    int LevelGoalsRemaining = 0;
    int CoinBalance = 0;  // after it was paid
    std::string OutOfMovesType;
    int MovesAddedByLastContinue = 0;
};
struct EVENT("levelCompleted", "LevelPlaying") MissionCompletedEvent : MissionEndEvent {
    int LevelStars = 0;
};
struct EVENT("levelFailed", "LevelPlaying") MissionFailedEvent : MissionEndEvent {};
struct EVENT("levelAbandoned", "LevelPlaying") MissionAbandonedEvent : MissionEndEvent {};

struct LevelReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        levelplay::PlayFlowEvents& events;
        levelplay::MainLevelsManager& levels;
        economy::InventoryService& inventory;
    } needs;
    std::vector<On> hooks;
    const levelplay::LevelSessionRunner* session = nullptr;  // the present one
    On created{needs.events.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) { Follow(flow); }};

    void Follow(levelplay::CorePlayFlow& flow);
    void Describe(BasicMissionEventBase& event, const levelplay::LevelProxy& level) const;
    void Describe(BasicMissionEvent& event, const levelplay::LevelAttempt& attempt) const;
    void Describe(MissionEndEvent& event, const levelplay::LevelAttempt& attempt) const;
    Routine<> Started(levelplay::LevelAttempt& attempt) const;
    Routine<> Continued(levelplay::LevelAttempt& attempt, levelplay::KeepPlayingResult how) const;
    Routine<> Ended(levelplay::LevelAttempt& attempt) const;
};

}  // namespace reports
