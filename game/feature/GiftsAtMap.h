#pragma once

// What the player gets while nobody can show it, such as at the end of an event: it is his at once, and he sees it when he
// next comes to the map, also if he has closed the game before. Until then his counters are without it.
//
//     .ended = [this](auto& over) { needs.gifts.Give(over.meta.Rewards, "Acorns", "Acorn Days"); }

#include "game/economy/VisualInventory.h"
#include "game/feature/RewardGiver.h"
#include "game/liveops/Placements.h"
#include "game/persistence/Saved.h"

namespace features {

struct RECORD("giftsAtMap") GiftsNotSeen {
    struct Gift {
        KEY("i") std::vector<ItemAmount> Items;
        KEY("t") std::string Tag;
        KEY("n") std::string Title;
    };
    KEY("g") std::vector<Gift> Gifts;
    void MergeFromOther(const GiftsNotSeen&, const GiftsNotSeen*) {}  // each phone shows what it has given
};

class GiftsAtMap {
public:
    GiftsAtMap(RewardGiver& rewards, VisualInventory& shown, liveops::Placements& placements,
               persistence::UserSettings& settings);

    struct Part {
        std::vector<ItemAmount> Items;
        std::string Tag;  // for statistics
    };
    // The title says where it is from, in English.
    void Give(const std::vector<ItemAmount>& items, const std::string& tag, const std::string& title) {
        Give({Part{items, tag}}, title);
    }
    void Give(const std::vector<Part>& gift, const std::string& title);  // all in one
    // What he has already; its own show never came, since the game was closed.
    void ShowGranted(std::vector<ItemAmount> items, const std::string& tag, const std::string& title);

private:
    Routine<> Show();
    RewardGiver& rewards;
    VisualInventory& shown;
    const persistence::Saved<GiftsNotSeen> state;
    On notSeen;
    liveops::NoBreakPopUp popUp;
    const bool comesUp;  // else the service's lists leave it out, and nothing waits for it
};

}  // namespace features
