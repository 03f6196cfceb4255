#pragma once

// What is told about offers of all kinds.

#include "engine/base/DateTime.h"
#include "game/analytics/Events.h"

namespace features::offers {

struct EVENT() SpecialOfferBasicEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;             // The offer's own, from the schedule.
    std::string SpecialOfferType;              // Its type there, such as special-offer.
    std::string AnalyticsId;                   // The readable name of the offer.
    engine::DateTime GlobalCooldownTimestamp;  // When one of its kind was shown last.
    std::string Location;                      // Where it is shown.
};
// An offer begins for the player.
struct EVENT("specialOfferActivated", "SpecialOffers") SpecialOfferActivatedEvent : SpecialOfferBasicEvent {};
// Its time is up, or nothing is left of it to buy.
struct EVENT("specialOfferDeactivated", "SpecialOffers") SpecialOfferDeactivatedEvent : SpecialOfferBasicEvent {
    std::string DeactivationReason;  // Expiration or RewardGiven
};
// It is about to be shown.
struct EVENT("specialOfferFlowStarted", "SpecialOffers") SpecialOfferFlowStartedEvent : SpecialOfferBasicEvent {
    std::string FlowStartedReason;  // Automatic or UserClick
};

struct EVENT() SpecialOfferPurchaseBasicEvent : SpecialOfferBasicEvent {
    int OfferIndex = 0;         // Which one of a chain. The first one is 0.
    std::string PurchaseType;   // IAP, Coins, Stars or Free
    std::string IAPIdentifier;  // The product as the store knows it; empty if it costs no money.
    int CoinPrice = 0;          // In coins or stars.
    std::string Rewards;        // 500xCoin,5xBoosterBomb
};
// The player has pressed its button, and the purchase starts.
struct EVENT("specialOfferBuyStarted", "SpecialOffers") SpecialOfferBuyStartedEvent : SpecialOfferPurchaseBasicEvent {};
// It was bought, or taken for nothing.
struct EVENT("specialOfferBuyPurchased", "SpecialOffers") SpecialOfferBuyPurchasedEvent
    : SpecialOfferPurchaseBasicEvent {
    bool DeferredPurchase = false;  // it came later, while he was busy with something else
};
// The purchase did not succeed, such as for who leaves the store.
struct EVENT("specialOfferBuyAborted", "SpecialOffers") SpecialOfferBuyAbortedEvent : SpecialOfferPurchaseBasicEvent {};

}  // namespace features::offers
