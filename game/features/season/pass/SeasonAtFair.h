#pragma once

// Whoever helps at the garden fair comes on in the season too.

#include "game/features/fair/merge-board/MergeBoardEvent.h"
#include "game/features/season/pass/Season.h"

namespace features::season {

struct SeasonAtFair : composition::SystemComposer {
    struct Needs {
        merge_board::MergeBoardEvent& fair;
        SeasonPass& season;
    } needs;
    composition::Step points{[this] {
        needs.fair.OrdersAlsoGive = [this](const mergeboard::ObjectiveDefinition& order) {
            constexpr int filmPerPoint = 6;  // which grows with what an order has cost
            const int reward = order.SeasonReward < 0 ? order.PhotoAlbumReward / filmPerPoint : order.SeasonReward;
            const int points = needs.season.IsOn() ? reward : 0;
            return points > 0 ? std::vector<ItemAmount>{{InventoryItem::SeasonPassPoints, points}}
                              : std::vector<ItemAmount>();
        };
    }};
};

}  // namespace features::season
