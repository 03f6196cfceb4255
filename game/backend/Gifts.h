#pragma once

// What a player gets from outside the game: purchases in the shop on the web, rewards behind a link. And the mailing list
// that tells of them.

#include "game/backend/Endpoint.h"

namespace backend {

// ---- Shop on the web: a purchase waits until the game has handed it over and says so ----

struct WebshopProductPayment {
    KEY("price") std::optional<int> Price;
    KEY("currencyCode") std::optional<std::string> CurrencyCode;
    KEY("localPrice") std::optional<double> LocalPrice;  // in the buyer's currency
    KEY("localCurrencyCode") std::optional<std::string> LocalCurrencyCode;
    KEY("transactionReceipt") std::optional<std::string> TransactionReceipt;
};
struct WebshopProduct {
    KEY("network") std::string Network;
    KEY("transactionId") std::string TransactionId;
    KEY("invoiceId") std::optional<std::string> InvoiceId;
    KEY("productId") std::string ProductId;
    KEY("iap") std::optional<bool> Iap;  // the store of the phone sells it, too
    KEY("metadata") Json Metadata;
    KEY("payment") std::optional<WebshopProductPayment> Payment;
};
struct GetProductsParameters {
    KEY("iap") std::optional<bool> Iap;  // only those that are so
};
struct GetProductsResult {
    KEY("products") std::vector<WebshopProduct> Products;
};
struct RedeemProductsParameters {
    KEY("products") std::vector<WebshopProduct> Products;
};
struct RedeemProductsResult {
    KEY("redeemedCount") int RedeemedCount = 0;
};
inline constexpr Endpoint<GetProductsParameters, GetProductsResult> WebshopGetProducts{"/webshop/get-products"};
inline constexpr Endpoint<RedeemProductsParameters, RedeemProductsResult> WebshopRedeemProducts{
    "/webshop/redeem-products"};

// ---- Rewards of a campaign, whose link opens the game ----

struct EngagementRewardPrizeDTO {
    KEY("amount") int Amount = 0;
    KEY("name") std::string Name;          // the kind of item
    KEY("gameEnum") std::string GameEnum;  // which one of that kind
};
struct EngagementRewardDTO {
    KEY("campaignId") std::string CampaignId;
    KEY("rewardId") std::string RewardId;
    KEY("network") std::string Network;
    KEY("prizes") std::vector<EngagementRewardPrizeDTO> Prizes;
    KEY("claimedByDeviceId") std::optional<std::string> ClaimedByDeviceId;
    KEY("claimedAt") std::optional<std::string> ClaimedAt;
    KEY("rejected") std::optional<bool> Rejected;
    KEY("canClaim") std::optional<bool> CanClaim;
};
struct EngagementRewardGetParameters {
    KEY("rewardId") std::string RewardId;
};
struct EngagementRewardGetResult {
    KEY("reward") std::optional<EngagementRewardDTO> Reward;
};
struct EngagementRewardClaimParameters {
    KEY("rewardId") std::string RewardId;
};
struct EngagementRewardClaimResult {
    KEY("claimed") bool Claimed = false;
};
inline constexpr Endpoint<EngagementRewardGetParameters, EngagementRewardGetResult> EngagementRewardGet{
    "/game/v1/engagement-reward/get"};
inline constexpr Endpoint<EngagementRewardClaimParameters, EngagementRewardClaimResult> EngagementRewardClaim{
    "/game/v1/engagement-reward/claim"};

// ---- Mailing list ----

struct EmailSubscriptionsSubscribeParameters {
    KEY("listName") std::string ListName;
    KEY("contactEmail") std::string ContactEmail;
};
inline constexpr Endpoint<EmailSubscriptionsSubscribeParameters> EmailSubscriptionsSubscribe{
    "/email-subscriptions/v1/subscribe"};

}  // namespace backend
