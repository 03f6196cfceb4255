#pragma once

// What the player can own, by name. ItemDefinitions.h has what the game knows of each item.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace economy {

// Items that code refers to.
struct InventoryItem {
    // clang-format off
    static constexpr const char
        *Coin = "Coin", *Life = "Life", *Star = "star",
        *ExtraLives = "ExtraLives",          // fills up the lives, at once
        *UnlimitedLives = "UnlimitedLives",  // of this and all others that are unlimited, the amount is in seconds
        *BoosterRocket = "BoosterRocket", *BoosterRocket_Unlimited = "BoosterRocket_Unlimited",
        *BoosterBomb = "BoosterBomb", *BoosterBomb_Unlimited = "BoosterBomb_Unlimited",
        *BoosterMagic = "BoosterMagic", *BoosterMagic_Unlimited = "BoosterMagic_Unlimited",
        *BoosterCross = "BoosterCross", *BoosterCross_Unlimited = "BoosterCross_Unlimited",
        *BoosterHelperMissile = "BoosterMissile",
        *BoosterHelperMissile_Unlimited = "BoosterMissile_Unlimimted",  // saved records spell it so
        *BoosterSlot1Wildcard = "BoosterSlot1Wildcard", *BoosterSlot2Wildcard = "BoosterSlot2Wildcard",
        *BoosterClearSingle = "BoosterClearSingle", *BoosterClearCross = "BoosterClearCross",
        *BoosterSwap = "BoosterSwap", *BoosterShuffle = "BoosterShuffle",
        *Continue = "Continue", *ExtraMoves = "ExtraMoves", *RestoreDailyProgress = "RestoreDailyProgress",
        *DoubleStars = "DoubleStars", *MergeBoardEnergy = "merge-board-energy",
        *PhotoAlbumCurrency = "photo-album-currency", *SeasonPassTicket = "season-pass",
        *SeasonPassPoints = "season-pass-points", *SeasonPassExtraStages = "season-pass-extra-stages", *None = "";
    // clang-format on
};

ENUMVALUES("InventoryItems") std::vector<std::string> InventoryItemIds();

struct ItemAmount {
    KEY("Type") REQUIRED SCHEMAENUM("InventoryItems") std::string ItemId;
    KEY("Amount") REQUIRED int Amount = 0;

    static int GetAmount(const std::vector<ItemAmount>& list, const std::string& item);  // of the first such entry
    static std::vector<ItemAmount> GetMergedItems(const std::vector<ItemAmount>& list);  // one entry for each item
};

}  // namespace economy
