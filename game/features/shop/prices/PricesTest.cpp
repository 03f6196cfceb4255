#include "game/features/shop/prices/Prices.h"

namespace features::prices {

TEST(PricesTest, EachOfferIsWorthMoreThanCoinsForTheSameMoneyAndNoLabelPromisesTooMuch) {
    const auto all = AllThatIsSold();
    ASSERT_GT(all.size(), 20u);
    for (auto& one : all) {
        const double usual = CoinsForOneInShop(all, one);
        EXPECT_GE(one.CoinsForOne(), usual) << one.where << " " << one.what << " is worth less than a pack of coins";
        EXPECT_GE(100 - 100 * usual / one.CoinsForOne(), one.discount) << one.where << " " << one.what;
    }
}

}  // namespace features::prices
