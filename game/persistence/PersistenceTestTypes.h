/*
 * Gives the persistence tests small records whose short keys and merge rules are easy to follow by
 * hand. The ledger merges after the post and the purse, and reads from a static member what the
 * post's merge left there.
 */
#pragma once

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"
#include "game/persistence/spare/Inspected.h"

namespace persistence {

struct RECORD("purse") PurseState {
    CATEGORY("Money") VISIBILITY(Always) KEY("co") int Coins = 10;
    KEY("fr") int Frame = 0;
    KEY("it") std::map<std::string, int> Items;
    void MergeFromOther(const PurseState& newest, const PurseState* last) {
        // Adds only what the other side gained since the last common copy: with 12 here, 10 in the
        // last and 30 in the newest it becomes 32. Without a last copy the whole amount is added.
        Coins += newest.Coins - (last ? last->Coins : 0);
        if (newest.Items.contains("cursed")) throw std::runtime_error("a rule that fails");
        // Where both have an item, insert keeps the amount that is here.
        Items.insert(newest.Items.begin(), newest.Items.end());
    }
};
struct RECORD("post", true) PostState {
    KEY("ad") std::string Address;
    static inline std::string mergedAddress;
    void MergeFromOther(const PostState& newest, const PostState*) { mergedAddress = Address = newest.Address; }
};
struct RECORD("ledger", false, "post", "purse") LedgerState {
    KEY("ea") int Earned = 10;
    KEY("sp") int Spent = 0;
    KEY("fr") int Frame = 0;
    void MergeFromOther(const LedgerState& newest, const LedgerState*) {
        Earned = std::max(Earned, newest.Earned);
        mergedAfter = PostState::mergedAddress;
    }
    // Has no key, so it isn't part of the saved text.
    std::string mergedAfter;
};

// What a feature keeps, about 900 bytes of it.
struct FeatureState {
    KEY("a") int Number = 0;
    KEY("b") bool IsSeen = false;
    KEY("c") std::string Id = "a-name-of-some-length-0123456789";
    KEY("d") std::vector<int> Steps = std::vector<int>(60, 12345);
    KEY("e") std::map<std::string, int> Amounts = {{"Coin", 1500},     {"Life", 5},        {"BoosterRocket", 12},
                                                   {"star", 77},       {"BoosterBomb", 3}, {"BoosterMagic", 4},
                                                   {"BoosterCross", 2}};
    KEY("f") std::vector<std::string> Names = std::vector<std::string>(12, "a text of thirty characters ..");
    void MergeFromOther(const FeatureState&, const FeatureState*) {}
};
#define FEATURE(n) \
    struct RECORD("feature" #n) Feature##n : FeatureState {};
// Pastes a digit from 0 to 7 to the number, so 1 gives Feature10 to Feature17.
#define FEATURES(n) \
    FEATURE(n##0) FEATURE(n##1) FEATURE(n##2) FEATURE(n##3) FEATURE(n##4) FEATURE(n##5) FEATURE(n##6) FEATURE(n##7)
FEATURES(1)
FEATURES(2)
FEATURES(3)
FEATURES(4)
FEATURES(5)
FEATURE(60)
#undef FEATURES
#undef FEATURE

}  // namespace persistence
