#pragma once

// Which gifts of others the player has had, such as those of a letter or of his team. The service gives each once; but it
// may go back to an older copy of its world, and then it does so again:
//
//     if (taken->Add(id)) rewards.Grant(items, "TeamGiftClaimed");        // in the frame in which the service has said yes
//     taken.Save();

#include "game/persistence/Saved.h"

namespace features {

struct RECORD("takenGifts") TakenGifts {
    KEY("ids") std::vector<std::string> Ids;  // the latest

    bool Has(const std::string& id) const { return Contains(Ids, id); }
    bool Add(const std::string& id) {  // false: he has had it before
        constexpr size_t most = 100;
        if (Has(id)) return false;
        Ids.push_back(id);
        if (Ids.size() > most) Ids.erase(Ids.begin());
        return true;
    }
    // What has gone on either phone does not come back from the other.
    void MergeFromOther(const TakenGifts& newest, const TakenGifts* last) {
        const auto isOld = [last](auto& id) { return last && last->Has(id); };
        const TakenGifts mine = std::exchange(*this, newest);
        std::erase_if(Ids, [&](auto& id) { return isOld(id) && !mine.Has(id); });
        for (auto& id : mine.Ids)
            if (!Has(id) && !isOld(id)) Ids.push_back(id);
    }
};

}  // namespace features
