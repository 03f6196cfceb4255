#pragma once

// What is told about the garden fair: each visit, each wish that was granted, and what that has brought into the album. A
// visit that the game did not survive is told at the next start.

#include "game/analytics/Events.h"
#include "game/features/fair/merge-board/MergeEnergy.h"

namespace features::merge_board {

struct EVENT() MergeBoardAnalyticsBaseEvent : analytics::BasicEvent {
    KEY("mergeFeatureInstanceId") std::string MergeFeatureInstanceId;  // Active Feature Instance ID for Merge Feature
    DESCRIPTION("Unique random identifier of the Merge Board session")
    KEY("mergeLevelSessionId") std::string MergeLevelSessionId = "00000000-0000-0000-0000-000000000000";  // none yet
};
// Player enters Merge Board
struct EVENT("mergeLevelStarted", "MergeBoard") MergeLevelStarted : MergeBoardAnalyticsBaseEvent {
    int EnergyAmount = 0;      // The amount of energy at the beginning of the session
    std::string MergeContext;  // The context or type of theme the merge is running
};
// Player finishes or exits a Merge Board level
struct EVENT("mergeLevelEnded", "MergeBoard") MergeLevelEnded : MergeBoardAnalyticsBaseEvent {
    KEY("secondsPlayed") int SecondsPlayed = 0;                  // Total seconds played in the session
    KEY("energyConsumed") int EnergyConsumed = 0;                // Total energy consumed during the session
    KEY("mergeCount") int MergeCount = 0;                        // Amount of merges made in the level
    KEY("piecesSpawned") int PiecesSpawned = 0;                  // Amount of pieces that were spawned in the level
    KEY("webbedBlockerUnlocked") int WebbedBlockerUnlocked = 0;  // Amount of webbed pieces unlocked by merging
    KEY("boxedBlockerUnlocked") int BoxedBlockerUnlocked = 0;    // Amount of boxed pieces unlocked by merging
    KEY("emptyTilesLeft") int EmptyTilesLeft = 0;                // Number of empty tiles left in the board
    KEY("bubbledPiecesSpawned") int BubbledPiecesSpawned = 0;    // Amount of pieces spawned in a bubble
    DESCRIPTION("The status of the session when the event was sent (COMPLETED or ABORTED)")
    KEY("sessionStatus") std::string SessionStatus = "ABORTED";
};
// A task within the Merge Board is completed
struct EVENT("mergeTaskCompleted", "MergeBoard") MergeTaskCompleted : MergeBoardAnalyticsBaseEvent {
    std::string TaskId;               // Unique identifier of the completed task
    std::string TaskCost;             // List of items required for completing the task
    std::string PieceReceived;        // Item type a player may receive from completing the task
    int TokensReceived = 0;           // Amount of tokens received
    std::string TokenType = "other";  // Type of tokens received
    int TaskProgression = 0;          // Amount of tasks completed by player
};
struct EVENT() PhotoAlbumAnalyticsBaseEvent : analytics::BasicEvent {
    DESCRIPTION("Active Feature Instance ID for Merge Feature containing Photo Album")
    std::string MergeFeatureInstanceId;
    std::string MergeLevelSessionId;          // Unique random identifier of the Merge Board session
    std::string PhotoAlbumFeatureInstanceId;  // Active Feature Instance ID for Photo Album
};
// Player receives a photo or group photo
struct EVENT("photoAlbumPhotoReceived", "PhotoAlbum") PhotoAlbumPhotoReceivedEvent : PhotoAlbumAnalyticsBaseEvent {
    std::string AlbumId;                 // ID of the album that contains the group and photo
    std::string GroupId;                 // ID of the group photo that contains individual photos
    std::optional<std::string> PhotoId;  // Optional individual photo ID when it's not a group photo
};
// Player unlocked a stage
struct EVENT("photoAlbumStageUnlockedEvent", "PhotoAlbum") PhotoAlbumStageUnlockedEvent : PhotoAlbumAnalyticsBaseEvent {
    int StageOrder = 0;  // Index of the stage based on current stage definitions setup
    DESCRIPTION("Amount of cameras (photo-album-currency) needed to unlock the stage")
    int CamerasRequiredStage = 0;
    DESCRIPTION("Current amount of cameras (photo-album-currency) the user has when unlocking the stage")
    int CurrentAmountCameras = 0;
};
// Player claimed a reward
struct EVENT("photoAlbumRewardClaimedEvent", "PhotoAlbum") PhotoAlbumRewardClaimedEvent : PhotoAlbumAnalyticsBaseEvent {
    DESCRIPTION("Index of the stage, containing the reward, based on current stage definitions setup")
    int StageOrder = 0;
    DESCRIPTION("Amount of cameras (photo-album-currency) needed to unlock the stage containing the reward")
    int CamerasRequiredStage = 0;
    DESCRIPTION("Current amount of cameras (photo-album-currency) the user has when claiming the reward")
    int CurrentAmountCameras = 0;
    DESCRIPTION("ID of the reward, this is not unique, the same reward can be used for several stages")
    std::string RewardId;
    int RewardAmount = 1;  // Amount rewarded
    DESCRIPTION("Denotes which kind of reward this was: handled by the Client or a Photo reward")
    std::string RewardType;
};
struct RECORD("mergeBoardAnalyticsPersistableState") MergeBoardAnalyticsPersistableState {
    KEY("persistableMergeLevelEnded") std::optional<MergeLevelEnded> Visit;  // that has not been told yet
    // Each device tells of its own visits.
    void MergeFromOther(const MergeBoardAnalyticsPersistableState&, const MergeBoardAnalyticsPersistableState*) {}
};

class MergeStatistics {
public:
    MergeStatistics(persistence::UserSettings& settings, analytics::IAnalytics& analytics, const Fair& fair,
                    album::PhotoAlbum& album, InventoryService& inventory,
                    composition::ApplicationLifeCycleEvents& life);

    using AlsoGiven = std::function<std::vector<ItemAmount>(const mergeboard::ObjectiveDefinition&)>;
    void Start(mergeboard::MergeGame& game, AlsoGiven ordersAlsoGive);
    void End();
    // By film that has come in, since there was so much of it; what it has won there is told before.
    void TellReachedStages(std::optional<int> since = {});

    // While what is left of a fair is paid out: it has gone by then, and what is told is about that one.
    struct EndingFair {
        std::string Id;
        int Film = 0;
    };
    std::optional<EndingFair> Ending;

private:
    void Completed(const mergeboard::ObjectiveDefinition& objective);
    void Count();
    void Keep();
    Routine<> KeepOn();
    template <class T> T OfAlbum() const;
    template <class T> T OfStage(const album::PhotoAlbum::Stage& stage, int film) const;

    const persistence::Saved<MergeBoardAnalyticsPersistableState> state;
    analytics::IAnalytics& analytics;
    const Fair& fair;
    album::PhotoAlbum& album;
    InventoryService& inventory;
    mergeboard::MergeGame* game = nullptr;
    AlsoGiven alsoGiven;
    MergeLevelEnded visit;
    double start = 0;  // in game time: he may put the phone away over night
    int energy = 0, toldFilm = 0;
    std::vector<On> subscriptions;
    Fiber keeping;
    On boot, photo, claimed;
};

}  // namespace features::merge_board
