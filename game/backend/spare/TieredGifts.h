#pragma once

// Offers in tiers, as gifts that come with a letter: each tier has a name of its own, such as Picnic-0. This game has no such
// offer; whoever makes one adds its tiers to SupportedAttachments.

#include "game/backend/SupportGifts.h"

namespace backend {

struct TieredOfferDefinition {
    std::string Id, DashboardName, PlayerName;  // the last two: as the team calls it, and as the player does
    int NumberOfTiers = 0;
};

inline std::vector<AttachmentData> TiersOf(const TieredOfferDefinition& offer) {
    std::vector<AttachmentData> tiers;
    for (int tier = 0; tier < offer.NumberOfTiers; ++tier)
        tiers.push_back({.GameEnum = fmt::format("{}-{}", offer.Id, tier),
                         .Name = fmt::format("{} Tier {}", offer.DashboardName, tier),
                         .DisplayGroupName = "TieredOffers",
                         .Type = AttachmentData::DisplayType::boolean});
    return tiers;
}

}  // namespace backend
