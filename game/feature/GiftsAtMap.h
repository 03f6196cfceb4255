#pragma once

// What the player gets while nobody can show it, such as at the end of an event: it is his at once, and he sees it when he
// next comes to the map.
//
//     .ended = [this](auto& over) { needs.gifts.Give(over.meta.Rewards, "Acorns"); }

#include "game/feature/RewardGiver.h"
#include "game/liveops/Placements.h"

namespace features {

class GiftsAtMap {
public:
    GiftsAtMap(RewardGiver& rewards, liveops::Placements& placements)
        : rewards(rewards), popUp(placements, "GiftsAtMap", liveops::Turn::End, [this](auto&) { return Show(); }) {}

    struct Part {
        std::vector<ItemAmount> Items;
        std::string Tag;  // for statistics
    };
    void Give(const std::vector<ItemAmount>& items, const std::string& tag) { Give({Part{items, tag}}); }
    void Give(std::vector<Part> gift);  // all in one

private:
    struct Gift {
        RewardGiver::Granted granted;
        std::string tag;
    };
    Routine<> Show() {
        while (!granted.empty()) {
            const Gift next = std::move(granted.front());
            granted.erase(granted.begin());
            DefaultRewardData show;
            show.BlockOtherViews = true;
            show.Context = next.tag;
            co_await rewards.Show(next.granted, show);
        }
    }
    RewardGiver& rewards;
    std::vector<Gift> granted;
    liveops::NoBreakPopUp popUp;
};

}  // namespace features
