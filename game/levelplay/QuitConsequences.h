#pragma once

// What leaving a level costs besides a life, such as a streak of wins: features register it here. And how close a lost
// level was, for statistics.

#include "engine/assets/Resources.h"
#include "game/levelplay/GameBoard.h"
#include "game/match3/Goals.h"

namespace levelplay {

class IQuitConsequencesPlugin {
public:
    virtual ~IQuitConsequencesPlugin() = default;
    virtual bool WillShowConsequence() const = 0;
    virtual std::string GetConsequenceInfoForAnalytics() const = 0;
};

class QuitConsequencesController {
public:
    // Higher ranks come first, equal ones in the order of their registration.
    void RegisterPlugin(IQuitConsequencesPlugin& plugin, int rank = 0) { plugins.emplace(-rank, &plugin); }
    IQuitConsequencesPlugin* GetFirstPluginToShowConsequence() const {
        for (auto& [rank, plugin] : plugins)
            if (plugin->WillShowConsequence()) return plugin;
        return nullptr;
    }
    bool WillAnyShow() const { return GetFirstPluginToShowConsequence(); }

private:
    std::multimap<int, IQuitConsequencesPlugin*> plugins;
};

class ASSET() NearWinRatioSettings : public engine::DataAsset {
public:
    struct WinRatioRange {
        FIELD() int FromGoals = 0;
        FIELD() int ToGoals = -1;  // -1: no upper bound
        FIELD() int NearWinRange = 0;
    };
    FIELD() std::vector<WinRatioRange> Ranges;  // the first that holds the level's goals decides

    bool IsNearWin(int initialGoals, int remainingGoals) const {
        for (auto& range : Ranges)
            if (range.FromGoals <= initialGoals && (range.ToGoals == -1 || initialGoals <= range.ToGoals))
                return remainingGoals <= range.NearWinRange;
        return false;
    }
    bool IsNearWin(const GameBoard& board) const {
        int initial = 0, remaining = 0;
        for (auto& goal : board.Session().Level.GetLevelAsset()->collectGoals) initial += goal.goal;
        for (auto* goal : board.Simulation().System<match3::CollectSlotAssignSystem>().Goals())
            remaining += goal->AmountLeft();
        return IsNearWin(initial, remaining);
    }
};

}  // namespace levelplay
