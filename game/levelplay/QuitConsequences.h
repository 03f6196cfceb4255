#pragma once

// What leaving a level costs besides a life, in both views that ask; features hand it in as `loses` (AroundLevel.h). And how
// close a lost level was, for statistics.

#include "engine/base/Asset.h"
#include "engine/scene/Curve.h"
#include "game/levelplay/GameBoard.h"
#include "game/match3/Goals.h"
#include "game/views/View.h"

namespace levelplay {

// The kind `losses`. As it is created, free places are filled; then this shows them, or what is there without them.
class COMPONENT() QuitConsequencesContainer : public views::UIViewAnimator {
public:
    FIELD() Handle<Object> items;
    FIELD() Handle<Object> instead;
    FIELD() engine::Curve curve =  // of the size of each, as it comes
        engine::Curve({{0, 0, 0, 4}, {0.18f, 1.12f, 0, 0}, {0.26f, 1, 0, 0}});
    FIELD() float animateTime = 0.25f;  // until the shelf below them is there

    struct Loss {
        std::string id;  // of the feature
        Handle<Object> shown;
        std::string report;             // in words for statistics
        std::function<bool()> isThere;  // its event may end while he looks
    };
    std::vector<Loss> Losses;
    void Refresh();
    Routine<> AnimateIn() override;  // one after the other
    Routine<> AnimateOut() override { co_return; }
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
