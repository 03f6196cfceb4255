/*
 * Keeps the table of what can be sent with a letter, and answers one question from it: whether a
 * gift is counted in time. Both functions work on the one table that SupportedAttachments builds,
 * so IsTime knows a new row without further change. Nothing here hands out a gift or holds an
 * amount to its MaxAmount.
 */
#include "game/backend/SupportGifts.h"

namespace backend {

const std::vector<AttachmentData>& SupportedAttachments() {
    constexpr auto boolean = AttachmentData::DisplayType::boolean, time = AttachmentData::DisplayType::time;
    // For gifts without a practical ceiling: MaxAmount is an int, and this is the highest it can
    // hold.
    constexpr int any = std::numeric_limits<int>::max();
    constexpr int otherGroup = 0, mainGroup = 2, seasonPassGroup = 4, mergeBoardGroup = 5;
    // Built on the first call and kept until the program ends, so the reference handed out stays
    // valid. Values go by position, in the order of the fields of AttachmentData: a row that stops
    // after the amount, such as Coin, keeps the type number, while UnlimitedLives has to name
    // time.
    static const std::vector<AttachmentData> all{
        {"AdsOff", "Ads off", "Set the user to be a paying user, and thus the game stops displaying ads.", otherGroup,
         "", 1, boolean},
        {"endless_offer", "Endless Offer Progression", "Change the user's endless offer progression by this amount",
         otherGroup, "Other", any},
        {"consecutive_offers_progression", "Consecutive Offers Progression",
         "Unlock current offer in all active consecutive offers.", otherGroup, "Other", 500, boolean},
        {"Coin", "Coins", "", mainGroup, "Common", any},
        {"star", "Star", "", mainGroup, "Common", any},
        {"BoosterRocket", "Rocket", "", mainGroup, "Common", any},
        {"BoosterRocket_Unlimited", "Rocket Unlimited", "", mainGroup, "Common", any, time},
        {"BoosterBomb", "Bomb", "", mainGroup, "Common", any},
        {"BoosterBomb_Unlimited", "Bomb Unlimited", "", mainGroup, "Common", any, time},
        {"BoosterMagic", "Magic", "", mainGroup, "Common", any},
        {"BoosterMagic_Unlimited", "Magic Unlimited", "", mainGroup, "Common", any, time},
        {"BoosterClearSingle", "Hammer", "", mainGroup, "Common", any},
        {"BoosterClearCross", "Robot Vacuum", "", mainGroup, "Common", any},
        {"Life", "Life", "", mainGroup, "Common", any},
        {"UnlimitedLives", "Unlimited Lives", "", mainGroup, "Common", any, time},
        {"BoosterMissile", "Missile", "", mainGroup, "Common", any},
        {"BoosterMissile_Unlimimted", "Missile Unlimited", "", mainGroup, "Common", any, time},
        {"BoosterCross", "Cross", "", mainGroup, "Common", any},
        {"BoosterCross_Unlimited", "Cross Unlimited", "", mainGroup, "Common", any, time},
        {"DoubleStars", "Double Stars", "", mainGroup, "Common", any, time},
        {"merge-board-energy", "Merge Board Energy", "Energy bolts used in the Merge Board Feature", mergeBoardGroup,
         "Merge Board Feature", any},
        {"level_progression", "Level Progression", "Set the user's level progression to this amount", otherGroup,
         "Other", any},
        {"level_progression_without_stars", "Level Progression Without Stars",
         "Set the user's level progression to this amount, without giving out any stars", otherGroup, "Other", any},
        {"PiggyBankCoins", "Piggy Bank Coins", "Give coins to add to the Piggy Bank's vault", otherGroup, "Other", any},
        {"PiggyBankOpen", "Piggy Bank Claim", "Give the current coins in the Piggy Bank's vault", otherGroup, "Other",
         500, boolean},
        {"season-pass", "Season Pass Ticket", "", seasonPassGroup, "Season Pass", 1},
        {"season-pass-points", "Season Pass Points", "", seasonPassGroup, "Season Pass", 1000},
        {"season-pass-extra-stages", "Season Pass With Extra Stages", "", seasonPassGroup, "Season Pass", 1},
        {"story_day", "Story Day", "Set the user's story day to this amount", otherGroup, "Other", any},
    };
    return all;
}

// Looks for a row that fits in both name and type. UnlimitedLives gives true, Coin false; a name
// without a row, such as an animal's, gives false as well.
bool IsTime(const std::string& gift) {
    return std::ranges::any_of(SupportedAttachments(), [&](auto& one) {
        return one.GameEnum == gift && one.Type == AttachmentData::DisplayType::time;
    });
}

}  // namespace backend
