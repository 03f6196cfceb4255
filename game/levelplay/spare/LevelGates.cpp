#include "game/levelplay/spare/LevelGates.h"

namespace levelplay {

static bool IsGate(const LevelStub& stub) { return stub.metaClassType == "GateMetaData"; }

int GetGateIndex(const LevelDatabase& database, int entry) {
    if (!database.ValidateLevelIndex(entry)) return -1;
    const LevelMetaData data = database.levelStubs[entry].MetaData();
    const auto* gate = std::get_if<GateMetaData>(&data);
    return gate ? gate->gateIndex : -1;
}

const LevelStub* GetGateStubFromIndex(const LevelDatabase& database, int gateIndex) {
    for (int i = 0; i < database.NumberOfAvailableLevels(); ++i)
        if (IsGate(database.levelStubs[i]) && GetGateIndex(database, i) == gateIndex) return &database.levelStubs[i];
    return nullptr;
}

int GetRewardAssetIndex(const LevelDatabase& database, int entry) {
    const auto& stubs = database.levelStubs;
    const bool isThere = database.ValidateLevelIndex(entry);
    const std::string group = isThere ? stubs[entry].collectionPath : "";
    const auto isBeside = [&](int other) { return stubs[other].collectionPath == group; };
    int first = isThere ? entry : 0;  // of its group
    while (first > 0 && !(isBeside(first) && stubs[first].placeInCollection == 0)) --first;
    int rewards = 0;
    for (int i = first; i < std::ssize(stubs); ++i) {
        if (!isBeside(i)) continue;
        if (i > first && stubs[i].placeInCollection == 0) break;  // the next group
        if (stubs[i].metaClassType != "RewardLevelMetaData") continue;
        if (i == entry) break;
        ++rewards;
    }
    return rewards;
}

int NonGateIndexToDotIndex(const LevelDatabase& database, int level) {
    int entry = level;
    for (int i = 0; level >= 0 && i < database.NumberOfAvailableLevels() && i <= entry; ++i)
        entry += IsGate(database.levelStubs[i]);
    return entry;
}

int DotIndexToNonGateIndex(const LevelDatabase& database, int entry) {
    if (entry < 0) return entry;
    const auto end = database.levelStubs.begin() + std::min(entry + 1, database.NumberOfAvailableLevels());
    return entry - static_cast<int>(std::count_if(database.levelStubs.begin(), end, IsGate));
}

LevelProxy GetLevelOfSequence(const LevelDatabase& database, int sequenceIndex, int place) {
    std::vector<int> groups;  // where each begins
    for (int i = 0; i < database.NumberOfAvailableLevels(); ++i)
        if (!database.levelStubs[i].collectionPath.empty() && database.levelStubs[i].placeInCollection == 0)
            groups.push_back(i);
    if (groups.empty() || sequenceIndex < 0) return {};
    const int entry = groups[static_cast<size_t>(sequenceIndex) % groups.size()] + place;
    const bool isThere = database.ValidateLevelIndex(entry) && database.levelStubs[entry].placeInCollection == place;
    return isThere ? LevelProxy(database.Id(), entry) : LevelProxy();
}

}  // namespace levelplay
