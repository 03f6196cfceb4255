#pragma once

// Levels that have come after the game was built: a bundle "Main" with a database Mainleveldatabase, its levels, what they
// explain (Tutorials/003), and their texts as the translations bundle has them. It takes the place of the game's own
// between two visits to a level, never within one. With one that this game can't play, such as for a newer piece, all of
// them make room for its own again, until the next start.

#include "game/content/ListedBundles.h"
#include "game/foundation/NewLanguage.h"
#include "game/levelplay/Levels.h"
#include "game/levelplay/MainLevelFlow.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayFlow.h"

namespace analytics {
class IAnalytics;
}

namespace levelplay {

struct ManagedLevelBundles : composition::SystemComposer {
    struct Needs {
        content::ManualAssetBundlesHandler& bundles;
        PlayFlowEvents& flows;
        MainLevelsManager& levels;
        MainLevelFlowProvider& mainFlows;
        LocalizationRuntime& texts;
        analytics::IAnalytics& analytics;
    } needs;
    static constexpr std::array<const char*, 1> Managed{"Main"};
    std::map<std::string, Handle<LevelDatabase>, std::less<>> databases{};
    std::set<std::string> told{};  // what is missing; it is asked for over and over
    bool isPlaying = false, isNewerThere = false;
    On ended{};
    On created{needs.flows.PlayFlowCreated, [this](CorePlayFlow& flow) {
                   isPlaying = true;
                   ended = On(flow.PlayFlowEnded, [this] { FlowEnded(); });
               }};
    On otherLanguage{foundation::TranslationsLoaded(), [this] {
                         for (auto& [_, database] : databases)
                             if (database) TakeTexts(*database);
                     }};
    composition::Step registration{[this] {
        for (auto* id : Managed) needs.bundles.RegisterForAutomaticDownload(id, [this] { Downloaded(); });
        LevelDatabaseCollection::SetDownloaded([this](std::string_view id) { return Find(id); });
    }};
    Fiber leaving{};
    On unplayable{needs.mainFlows.CantBePlayed,
                  [this](const LevelProxy& level, auto&) { leaving.Start(DoWithout(level.Database())); }};
    On missing{LevelDatabaseCollection::Missing, [this](const std::string& asset) { TellOfMissing(asset); }};
    ~ManagedLevelBundles() { LevelDatabaseCollection::SetDownloaded({}); }

    void Downloaded();
    void FlowEnded();
    void UpdateLevelDatabases();
    Routine<> DoWithout(std::string id);
    Handle<LevelDatabase> Find(std::string_view id);
    Handle<LevelDatabase> Load(const std::string& id);
    void TakeTexts(const LevelDatabase& database) const;
    void TellOfMissing(const std::string& asset);
};

}  // namespace levelplay
