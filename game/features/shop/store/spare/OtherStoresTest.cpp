#include "game/features/shop/store/spare/OtherStores.h"

namespace features::store {

TEST(OtherStoresTest, ProveTheirOrdersInTheirOwnWay) {
    const std::string receipt = R"({"receiptId": "r", "userId": "u", "sku": "c1", "productType": "CONSUMABLE",
        "purchaseDate": "Thu May 7 13:04:09 GMT+00:00 2026"})";
    EXPECT_EQ(
        ReadAmazonOrder("c1", "t", receipt).Receipt,
        R"({"userData":{"userId":"u"},"receipt":{"receiptId":"r","sku":"c1","productType":"CONSUMABLE","purchaseDate":1778159049}})");
    EXPECT_TRUE(ReadAmazonOrder("c1", "t", R"({"purchaseDate": "today"})").Receipt.contains(R"("purchaseDate":0)"));
    const auto apple = ReadIOSOrder("c1", "t", R"({"Payload": "proof"})", "signed");
    EXPECT_EQ(apple.Receipt + apple.JwsRepresentation, "proofsigned");
}

}  // namespace features::store
