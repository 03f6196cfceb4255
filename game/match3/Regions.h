#pragma once

// A board may be divided into rectangles, of which one is open to play. The blast board has none: every point is open.

#include "engine/base/Math.h"
#include "game/match3/Spawning.h"

namespace match3 {

struct Region {
    int number = 0;
    Point bottomLeft, topRight;  // both inside
    Color color;
};

// A kind of goal that counts its own pieces in the open region.
class IRegionSystemCountGoalItem {
public:
    virtual ~IRegionSystemCountGoalItem() = default;
    virtual bool IsValidItem(const std::string& pieceId) const = 0;
    virtual int Count() const = 0;
};

class RegionSystem : public SystemOf<BoardPosition, Identifiable, CellElement> {
public:
    void Reset() { activeRegion.reset(); }

    // Only the index changes; listeners are told.
    void SetActiveRegion(int index) {
        activeRegionIndex = index;
        RegionChanged.Raise(activeRegion);
    }
    int GetActiveRegionIndex() const { return activeRegionIndex; }

    static bool IsInRegion(Point point, const Region& region) {
        return point == point.Max(region.bottomLeft).Min(region.topRight);
    }
    bool IsInActiveRegion(Point point) const { return !activeRegion || IsInRegion(point, *activeRegion); }

    // Pieces of the goal's kind in the active region; 0 without one.
    int CountGoalItems(const EntityType& goal) const;
    void AddCountGoalItem(std::shared_ptr<IRegionSystemCountGoalItem> item) {
        countGoalItems.push_back(std::move(item));
    }
    bool IsASpawnType(const EntityType& goal) const;  // more of it comes from above

    Event<const Region&> RegionDeactivated;
    Event<const std::optional<Region>&> RegionChanged;

private:
    std::optional<Region> activeRegion;
    int activeRegionIndex = 0;
    std::vector<std::shared_ptr<IRegionSystemCountGoalItem>> countGoalItems;
};

}  // namespace match3
