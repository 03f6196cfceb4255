#include "game/features/shop/prices/Prices.h"

#include "engine/base/Files.h"

namespace features::prices {

TEST(PricesTest, EachOfferIsWorthMoreThanCoinsForTheSameMoneyAndNoLabelPromisesTooMuch) {
    const auto all = AllThatIsSold();
    ASSERT_GT(all.size(), 20u);
    for (auto& one : all) {
        const double usual = CoinsForOneInShop(all, one);
        EXPECT_GE(one.CoinsForOne(), usual) << one.where << " " << one.what << " is worth less than a pack of coins";
        EXPECT_GE(100 - 100 * usual / one.CoinsForOne(), one.discount) << one.where << " " << one.what;
        if (one.before > 0)
            EXPECT_GE(100 - 100 * one.price / one.before, std::max(one.discount, 1))
                << fmt::format("{} {} says -{}%, but costs {} in place of {}", one.where, one.what, one.discount,
                               one.price, one.before);
    }
}

TEST(PricesTest, ThePageIsUpToDate) {
    EXPECT_TRUE(engine::Files::Read("docs/prices.md").value_or("").contains(PricePage(AllThatIsSold())))
        << "Prices have changed: cmake --build build/dev --target prices && build/dev/prices >docs/prices.md";
}

}  // namespace features::prices
