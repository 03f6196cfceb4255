#pragma once

// What is told about offers of all kinds.

#include "engine/base/DateTime.h"
#include "game/analytics/Events.h"

namespace features::offers {

struct EVENT() SpecialOfferBasicEvent : analytics::BasicEvent {
    std::string FeatureInstanceId, SpecialOfferType, AnalyticsId;
    engine::DateTime GlobalCooldownTimestamp;  // when one of its kind was shown last
    std::string Location;
};
struct EVENT("specialOfferActivated", "SpecialOffers") SpecialOfferActivatedEvent : SpecialOfferBasicEvent {};
struct EVENT("specialOfferDeactivated", "SpecialOffers") SpecialOfferDeactivatedEvent : SpecialOfferBasicEvent {
    std::string DeactivationReason;  // Expiration or RewardGiven
};
struct EVENT("specialOfferFlowStarted", "SpecialOffers") SpecialOfferFlowStartedEvent : SpecialOfferBasicEvent {
    std::string FlowStartedReason;  // Automatic or UserClick
};

struct EVENT() SpecialOfferPurchaseBasicEvent : SpecialOfferBasicEvent {
    int OfferIndex = 0;  // in a chain
    std::string PurchaseType, IAPIdentifier;
    int CoinPrice = 0;  // or stars
    std::string Rewards;
};
struct EVENT("specialOfferBuyStarted", "SpecialOffers") SpecialOfferBuyStartedEvent : SpecialOfferPurchaseBasicEvent {};
struct EVENT("specialOfferBuyPurchased", "SpecialOffers") SpecialOfferBuyPurchasedEvent
    : SpecialOfferPurchaseBasicEvent {
    bool DeferredPurchase = false;  // it came later, while he was busy with something else
};
struct EVENT("specialOfferBuyAborted", "SpecialOffers") SpecialOfferBuyAbortedEvent : SpecialOfferPurchaseBasicEvent {};

}  // namespace features::offers
