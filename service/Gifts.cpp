/*
 * Answers the questions about web purchases, reward campaigns and the e-mail list, and lets
 * BuyOnTheWeb place a purchase. A purchase waits in the Purchases record of its owner until a
 * phone redeems it, and a Claim then remembers that phone. A reward waits nowhere: a packaged file
 * says what it is, and a Claim for player and campaign says that it has been taken.
 */
#include "game/backend/Gifts.h"

#include "engine/base/DateTime.h"
#include "service/Limits.h"
#include "service/Players.h"
#include "service/Service.h"

namespace service {

using namespace backend;

void AddGifts(Service& service) {
    service.On(WebshopGetProducts, [&](Asked& asked, const GetProductsParameters& wanted) {
        GetProductsResult result;
        // If the question has no Iap, what waits is listed whole. Otherwise a product that doesn't
        // say counts as false, so it comes when false is asked for and not when true is.
        for (auto& product : service.records.Get<Purchases>(OwnerOf(asked)).Waiting)
            if (!wanted.Iap || *wanted.Iap == product.Iap.value_or(false)) result.Products.push_back(product);
        return result;
    });
    // It is the phone's that claims it first. That one may ask again at any time, also once the player has logged in: it may
    // not have heard the answer.
    service.On(WebshopRedeemProducts, [&](Asked& asked, const RedeemProductsParameters& wanted) {
        Purchases purchases = service.records.Get<Purchases>(OwnerOf(asked));
        RedeemProductsResult result;
        for (auto& product : wanted.Products) {
            // The key holds the device, so another phone that names the same transaction later
            // finds no claim and isn't told that it has redeemed anything.
            const std::string claim = asked.device + "/" + product.TransactionId;
            if (std::erase_if(purchases.Waiting,
                              [&](auto& one) { return one.TransactionId == product.TransactionId; }) > 0) {
                service.records.Save(claim, Claim{asked.device, asked.now});
                service.records.Save(OwnerOf(asked), purchases);
            }
            // Counts new claims and earlier ones of this phone alike. Of three products, one
            // waiting, one claimed by this phone before and one unknown, the answer is 2, and
            // asking again gives 2 once more.
            if (service.records.Find<Claim>(claim)) ++result.RedeemedCount;
        }
        return result;
    });

    // Campaigns are files in assets/resources/Schedule/rewards.list, named by the id in their link.
    auto find = [&, campaigns = PackagedFiles("Schedule/rewards")](const std::string& id) {
        if (id.empty() || !campaigns.Has(id)) throw Refusal(ReturnCode::NotFound, "There is no such reward");
        auto reward = JsonSerializer::FromJson<EngagementRewardDTO>(campaigns[id]);
        // The id that was asked for replaces any in the file, so that the two can't differ.
        reward.RewardId = id;
        return reward;
    };
    // Once for each player.
    auto claimOf = [](const Asked& asked, const std::string& id) { return OwnerOf(asked) + "/" + id; };
    // The handler is called after AddGifts has returned, so it holds copies of find and claimOf,
    // which are locals here.
    service.On(EngagementRewardGet, [&, find, claimOf](Asked& asked, const EngagementRewardGetParameters& wanted) {
        EngagementRewardDTO reward = find(wanted.RewardId);
        const auto claim = service.records.Find<Claim>(claimOf(asked, wanted.RewardId));
        reward.CanClaim = !claim;
        if (claim) {
            reward.ClaimedByDeviceId = claim->Device;
            reward.ClaimedAt =
                engine::DateTime::FromUnix(static_cast<double>(claim->Time)).Format("yyyy-MM-ddTHH:mm:ssZ");
        }
        return EngagementRewardGetResult{reward};
    });
    service.On(EngagementRewardClaim, IfLost::UntilHeard,
               [&, find, claimOf](Asked& asked, const EngagementRewardClaimParameters& wanted) {
                   // Called for its refusal alone: an unknown id throws here, before a claim for
                   // it could be saved.
                   find(wanted.RewardId);
                   if (service.records.Find<Claim>(claimOf(asked, wanted.RewardId)))
                       return EngagementRewardClaimResult{false};
                   // The claim is found by the player but holds the id in the phone's record,
                   // which EngagementRewardGet later shows as ClaimedByDeviceId.
                   service.records.Save(claimOf(asked, wanted.RewardId),
                                        Claim{service.records.Get<Device>(asked.device).Record.Id, asked.now});
                   return EngagementRewardClaimResult{true};
               });

    service.On(EmailSubscriptionsSubscribe, [&](Asked& asked, const EmailSubscriptionsSubscribeParameters& wanted) {
        constexpr size_t longest = 254;
        // Something must stand on both sides of the first @: "a@b" passes, while "@b", "a@" and
        // "ab" are refused.
        const size_t at = wanted.ContactEmail.find('@');
        if (at == 0 || at == std::string::npos || at + 1 == wanted.ContactEmail.size() ||
            std::max(wanted.ContactEmail.size(), wanted.ListName.size()) > longest)
            throw Refusal(ReturnCode::ValidationError, "This is no address");
        CheckRoom(service);
        service.records.Save(asked.device, Subscription{wanted.ListName, wanted.ContactEmail, asked.now});
        return NullResult();
    });
}

// Reading, adding and saving happen under one lock, or a phone that redeems in between would have
// its change overwritten. The price is rounded to cents, not cut: 19.99 * 100 is slightly less
// than 1999 in binary, and a plain cast would make it 1998.
void Service::BuyOnTheWeb(const std::string& device, const std::string& product, double euros) {
    const auto lock = Lock();
    const std::string user = UserOn(records, records.Get<Device>(device));
    const std::string& owner = user.empty() ? device : user;
    Purchases purchases = records.Get<Purchases>(owner);
    purchases.Waiting.push_back({.Network = "garden-web",
                                 .TransactionId = NewId(),
                                 .ProductId = product,
                                 .Payment = WebshopProductPayment{.Price = static_cast<int>(std::lround(euros * 100)),
                                                                  .CurrencyCode = "EUR",
                                                                  .LocalPrice = euros,
                                                                  .LocalCurrencyCode = "EUR"}});
    records.Save(owner, purchases);
}

}  // namespace service
