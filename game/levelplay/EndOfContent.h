#pragma once

// Whoever has won all levels goes on with earlier ones. They come in sequences: one begins after some hard level, and the
// next hard level ends it. They give coins, but no stars, and the player's place among the levels stays.

#include "game/analytics/Events.h"
#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Schema.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevelFlow.h"
#include "game/persistence/PlayersRecord.h"

namespace levelplay {

struct CONFIG("EndOfContentLevels") REQUIREALL EndOfContentLevelsConfig {
    DESCRIPTION("So many of the last levels do not come again yet")
    KEY("NumberOfLevelsFromTheEnd") int NumberOfLevelsFromTheEnd = 200;
    DESCRIPTION("From so many levels before those it is chosen what comes again")
    KEY("NumberOfLevelsToChoseFrom") int NumberOfLevelsToChooseFrom = 500;
};

struct RECORD("eocl") EndOfContentLevelsPersistableState {
    KEY("nnls") bool NeedsNewLevelSequence = true;
    KEY("nsp") int NumberOfSequencesPlayed = 0;
    KEY("pis") int ProgressionInSequence = 0;
    KEY("lssi") int LevelSequenceStartIndex = 0;
    KEY("lssl") std::vector<int> LastSequenceStartLevels;  // the newest one first; they don't come again at once
    // Whoever is further goes on: nobody plays again what he has just won.
    void MergeFromOther(const EndOfContentLevelsPersistableState& newest, const EndOfContentLevelsPersistableState*) {
        const auto place = [](auto& one) {
            return std::tuple(one.NumberOfSequencesPlayed, one.NeedsNewLevelSequence, one.ProgressionInSequence,
                              one.LevelSequenceStartIndex, one.LastSequenceStartLevels);  // or else both keep theirs
        };
        if (place(newest) > place(*this)) *this = newest;
    }
};

struct RECORD("lastLevelPlayed") EndOfContentLevelsLastLevelPlayed {
    KEY("lastLevelPlayed") int LastLevelPlayed = 0;   // the number of the last one that was begun, of any kind
    KEY("eocp") int LevelsPlayedSinceReachedEOC = 1;  // 0 again as soon as there are new levels
    void MergeFromOther(const EndOfContentLevelsLastLevelPlayed& newest,
                        const EndOfContentLevelsLastLevelPlayed* last) {
        for (auto* other : {&newest, last}) {
            if (!other) continue;
            LastLevelPlayed = std::max(LastLevelPlayed, other->LastLevelPlayed);
            LevelsPlayedSinceReachedEOC = std::max(LevelsPlayedSinceReachedEOC, other->LevelsPlayedSinceReachedEOC);
        }
    }
};

// Which one is next.
class EndOfContentLevelsLevelSelector {
public:
    EndOfContentLevelsLevelSelector(ConfigGetter<EndOfContentLevelsConfig> config, persistence::UserSettings& settings,
                                    const MainLevelsManager& levels)
        : config(config), state(settings), levels(levels) {}

    LevelProxy GetLevelProxy();
    void LevelWon(const LevelProxy& level);
    const EndOfContentLevelsPersistableState& State() const { return *state; }

private:
    struct Window {
        int first, count;
        int Distance(int from, int to) const { return ((to - from) % count + count) % count; }  // round the end
        int Wrapped(int index) const { return first + Distance(first, index); }
    };
    Window LevelsToChooseFrom() const;
    int FindStart(const Window& window) const;

    const ConfigGetter<EndOfContentLevelsConfig> config;
    const persistence::Saved<EndOfContentLevelsPersistableState> state;
    const MainLevelsManager& levels;
};

// End of Content Level Completed
struct EVENT("endOfContentLevelCompleted", "LevelPlaying") EndOfContentLevelEvent {
    int ProgressionInSequence = 0, LevelSequenceStartIndex = 0;
    std::string LevelContext;  // "started" or "completed"
    int LevelPlayedIndex = 0;
};

class EndOfContentLevelsPlayFlowContext : public MainLevelPlayFlowContext {
public:
    using MainLevelPlayFlowContext::MainLevelPlayFlowContext;
    std::string Identifier() const override { return std::string(levelsThatComeAgain); }
    std::string GetLevelDescriptionForEndUser() const override;  // which also says that it comes again
    bool IsStillToPlay() const override { return true; }
};

// The play button tells what follows before the first of these levels, and again only after a newer version of the game
// had more levels.
struct EndOfContentLevelsViewData {
    KEY("seenCards") int LastRevisionSeen = 0;  // the game's version code
};

struct EndOfContentLevelsSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        MainLevelsManager& levels;
        MainLevelFlowProvider& mainFlows;
        LevelCompletedSequenceFactory& sequences;
        LevelFlows& flows;
        PlayFlowEvents& playFlows;
        LevelResults& results;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    EndOfContentLevelsLevelSelector selector{needs.configuration.GetConfiguration<EndOfContentLevelsConfig>(),
                                             needs.settings, needs.levels};
    const persistence::PlayersRecord<EndOfContentLevelsViewData> seen{needs.settings, needs.storage,
                                                                      "EndOfContentLevels", "EndOfContentLevelsView"};
    const persistence::Saved<EndOfContentLevelsLastLevelPlayed> played{needs.settings};
    std::vector<std::function<bool()>> Conditions;  // of others, for telling what follows; all must hold
    struct Provider final : ILevelFlowProvider {
        explicit Provider(EndOfContentLevelsSystem& system) : system(system) {
            system.needs.flows.RegisterLevelFlowProvider(*this);
        }
        EndOfContentLevelsSystem& system;
        bool HasLevelFlow() const override { return system.needs.levels.AllLevelsCompleted(); }
        std::shared_ptr<ILevelFlow> GetLevelFlow() override { return system.MakeNextFlow(); }
        std::string GetLevelFlowType() const override { return "Main"; }
    } provider{*this};
    On begun{needs.playFlows.PlayFlowCreated, [this](CorePlayFlow& flow) {
                 played->LastLevelPlayed = flow.LevelProxy.HumanNumber();
                 played.Save();
             }};
    On decided{needs.results.LevelDecided, [this](const LevelResult& level) { LevelDecided(level); }};
    On booted{needs.life.BootCompleted, [this] { CheckForNewLevels(); }};
    On progressed{needs.levels.ProgressChanged, [this] { CheckForNewLevels(); }};

    void CheckForNewLevels();
    std::shared_ptr<ILevelFlow> MakeNextFlow();
    void LevelDecided(const LevelResult& level);
    void Report(std::string context, int index);
};

}  // namespace levelplay
