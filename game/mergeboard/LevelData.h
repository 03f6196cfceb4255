#pragma once

// A merge board as text, both as it was designed and as the player left it:
//
//     {"bd": {"width": 7, "height": 9, "cells": [{"x": 0, "y": 0}, …], "pcs": [{"x": 3, "y": 4, "id": "Shed"}, …]},
//      "sd": {"mb": {"_type_": "mb", …}}}
//
// x grows to the right, y upward. Cells that are not listed are holes; no cell listed at all means all of them. A free
// cell needs no entry in "pcs".

#include "engine/base/DateTime.h"
#include "game/mergeboard/Pieces.h"

namespace mergeboard {

using engine::DateTime;

struct Coord {
    KEY("x") int x = 0;
    KEY("y") int y = 0;
    friend Coord operator+(Coord a, Coord b) { return {a.x + b.x, a.y + b.y}; }
    friend Coord operator-(Coord a, Coord b) { return {a.x - b.x, a.y - b.y}; }
    friend auto operator<=>(const Coord&, const Coord&) = default;
};

// A moment in UTC. Fields that are no date count as long past, so that a damaged wait is simply over.
struct SerializableDateTime {
    KEY("y") int Year = 0;
    KEY("mon") int Month = 0;
    KEY("d") int Day = 0;
    KEY("h") int Hour = 0;
    KEY("min") int Minute = 0;
    KEY("s") int Second = 0;
    KEY("ms") int Millisecond = 0;

    static SerializableDateTime FromDateTime(DateTime moment);
    DateTime ToDateTime() const;
};

// What has happened to a piece.
struct RuntimeState {
    virtual ~RuntimeState() = default;
    virtual std::shared_ptr<RuntimeState> CreateCopy() const = 0;
};
struct JSONTYPE("SpawnerRuntimeState") SpawnerRuntimeState : RuntimeState {
    KEY("spawnCount") int SpawnCount = 0;  // since its last rest
    KEY("lastWaitStartDateTime") std::optional<SerializableDateTime> LastWaitStartDateTime;
    KEY("lastWaitTimeDurationInSeconds") int LastWaitTimeDurationInSeconds = 0;
    KEY("wasWaiting") bool WasWaiting = false;
    std::shared_ptr<RuntimeState> CreateCopy() const override { return std::make_shared<SpawnerRuntimeState>(*this); }
};
struct JSONTYPE("ConsumerRuntimeState") ConsumerRuntimeState : SpawnerRuntimeState {
    KEY("wasMaxLevelReached") bool WasMaxLevelReached = false;  // it is full, and spawns
    KEY("consumedPiecesIds") std::vector<std::string> ConsumedPiecesIds;
    std::shared_ptr<RuntimeState> CreateCopy() const override { return std::make_shared<ConsumerRuntimeState>(*this); }
};
struct JSONTYPE("BubbleRuntimeState") BubbleRuntimeState : RuntimeState {
    KEY("CreationTime") std::optional<SerializableDateTime> CreationTime;
    KEY("lastWaitTimeDurationInSeconds") int LastWaitTimeDurationInSeconds = 0;
    KEY("shouldWaitUntilBought") bool ShouldWaitUntilBought = false;  // the first one is a gift, and stays
    std::shared_ptr<RuntimeState> CreateCopy() const override { return std::make_shared<BubbleRuntimeState>(*this); }
};

struct PieceData {
    KEY("x") int x = 0;
    KEY("y") int y = 0;
    KEY("id") std::string id;
    KEY("sd") std::vector<std::shared_ptr<RuntimeState>> states;
};
// What a board knows of a cell beside its place, one of each class; the fair's cells have none.
struct CellTrait {
    virtual ~CellTrait() = default;
};
struct CellData {
    KEY("x") int x = 0;
    KEY("y") int y = 0;
    KEY("trts", foundation::NullOmissionOption::AlwaysOmitNull) std::optional<std::vector<std::shared_ptr<CellTrait>>>
        Traits;
    operator Coord() const { return {x, y}; }
};
struct JSONTYPE("BD") BoardData {
    KEY("width") int width = 0;
    KEY("height") int height = 0;
    KEY("cells") std::vector<CellData> cells;
    KEY("pcs") std::vector<PieceData> pieces;
};

struct JSONTYPE("kp") KnownPieces {
    KEY("p") std::vector<std::string> Pieces;  // in the order in which the player met them
    void Add(const std::string& id) {
        if (!Contains(id)) Pieces.push_back(id);
    }
    bool Contains(const std::string& id) const { return std::ranges::find(Pieces, id) != Pieces.end(); }
};
struct GoalPersistableData {
    KEY("tpid") std::string TargetPieceId;
    KEY("tpa") std::string TargetPieceAmount;
};
struct ObjectivePersistableData {
    KEY("oid") std::string ObjectiveId;
    KEY("mbcr") std::string MergeBoardCurrencyReward = "None";
    KEY("mbpr") std::string MergeBoardPieceReward = "None";
    KEY("gspd") std::vector<GoalPersistableData> GoalsPersistableData;
};
struct JSONTYPE("co") CompletedObjectives {
    KEY("od") std::vector<ObjectivePersistableData> TrackedCompletedObjectives;
    KEY("t") int Total = 0;
};
struct JSONTYPE("coids") CurrentObjectivesIDs {
    KEY("ids") std::vector<std::string> Ids;
};
struct JSONTYPE("tpd") TutorialsPersistableData {
    KEY("ps") std::vector<std::string> PlayedSequences;
};

struct LevelFeatureData {
    virtual ~LevelFeatureData() = default;
};
struct JSONTYPE("mb") MergeLevelBasicData : LevelFeatureData {
    KEY("me") int MaxEnergy = 50;  // of a level with energy of its own; the fair's is in the inventory
    KEY("mee") int MaxExtraEnergy = 10;
    KEY("e") int Energy = 30;
    KEY("err") int EnergyRechargeRate = 180;
    KEY("kp") KnownPieces KnownPieces;
    KEY("co") CompletedObjectives CompletedObjectives;
    KEY("coids") CurrentObjectivesIDs CurrentObjectivesIDs;
    KEY("t") TutorialsPersistableData TutorialsData;
    KEY("pa") int PhotoAlbumCurrency = 0;  // film that the orders have brought
};
struct JSONTYPE("mGoal") MergeLevelGoal {
    KEY("id") std::string PieceId;
    KEY("pg") int PieceGoal = 0;
    KEY("ca") bool IsClearAllGoal = false;
    KEY("ci") bool IsCollectItemGoal = false;
    int OnBoardCount = 0;  // that are still to be cleared, for whoever counts them
};
struct JSONTYPE("mGoals") MergeLevelGoals : LevelFeatureData {  // kept for games that play for them
    KEY("gl") std::vector<MergeLevelGoal> Goals;
};
enum class SpawnerMode { Always = 0, StopWhenEnoughOnBoard = 1, StopWhenGoalReached = 2 };
struct MergeBoardSpawner {
    KEY("wt") float Weight = 1;
    KEY("plc") int BoardCap = -1;
    KEY("pmc") int PerMoveCap = -1;
    KEY("mode") SpawnerMode Mode = SpawnerMode::Always;
    KEY("pid") std::string PieceId;
    KEY("dsl") std::vector<Coord> DisabledSpawnLocations;
    KEY("sd") std::vector<std::shared_ptr<RuntimeState>> PieceStates;
};
struct JSONTYPE("MergeBoardSpawnC") MergeBoardSpawningConfiguration : LevelFeatureData {
    KEY("sp") std::vector<MergeBoardSpawner> Spawners;  // no rule asks for them
    // The first free cells of their column get them, the lowest first.
    KEY("pdsp") std::vector<PieceData> PreDeterminedPieces;
};

struct JSONTYPE("Lvl") LevelData {
    KEY("s") int Seed = -1;  // none: another one at each visit
    KEY("bd") BoardData BoardData;
    KEY("sd") std::map<std::string, std::shared_ptr<LevelFeatureData>> LevelSubDatas;

    template <class T> T* GetData(const std::string& name) const {
        const auto found = LevelSubDatas.find(name);
        return found == LevelSubDatas.end() ? nullptr : dynamic_cast<T*>(found->second.get());
    }
    // Of what the player has made of it. Whoever only looks changes nothing, though rests end and bubbles burst meanwhile.
    int Hash() const;
};

// All boards that the player has ever opened, by the level's guid.
struct MergeBoardDataDictionary {
    KEY("persistedMergeBoardDataGuids") std::vector<std::string> Guids;
    KEY("persistedMergeBoardLevelsData") std::vector<LevelData> LevelsData;

    const LevelData* Find(const std::string& guid) const;  // also none where the two lists don't fit together
    void Update(const std::string& guid, LevelData data);
    void Remove(const std::string& guid);
};
struct RECORD("mergeBoardDataPersistableState") MergeBoardDataPersistableState {
    KEY("mergeBoardDataDictionary") MergeBoardDataDictionary Boards;
    KEY("taught") std::vector<std::string> Lessons;  // on boards that are gone
    void AddLessons(const std::vector<std::string>& more);

    // A board that was changed there since the last common state comes from the cloud; all others stay.
    void MergeFromOther(const MergeBoardDataPersistableState& newest, const MergeBoardDataPersistableState* last);
    int TakenOver = 0;  // boards from there, in this run of the game: who has one open plays on an old one
};

}  // namespace mergeboard
