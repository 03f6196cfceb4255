#include "game/backend/spare/TieredGifts.h"

TEST(TieredGiftsTest, EachTierOfAnOfferIsAGiftOfItsOwn) {
    std::string told;
    for (auto& tier : backend::TiersOf({"Picnic", "Summer picnic", "A picnic", 3}))
        told += fmt::format("{} ({}), ", tier.GameEnum, tier.Name);
    EXPECT_EQ(told,
              "Picnic-0 (Summer picnic Tier 0), Picnic-1 (Summer picnic Tier 1), Picnic-2 (Summer picnic Tier 2), ");
}
