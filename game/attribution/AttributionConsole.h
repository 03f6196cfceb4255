#pragma once

// Plays the outside service, and events for it, so that one can try what the game makes of them. Only in builds that have
// an account there.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace attribution {

class Attribution;

COMMAND("LogConfiguration", "Shows the configuration values") std::string LogConfiguration();
COMMAND("SendEvent", "Sends a test event to the SDK") void SendEvent();
COMMAND("SendEventWithProperty", "Sends a test event to the SDK with a dummy property") void SendEventWithProperty();
COMMAND("EmulatePurchase", "Emulates a purchase of 1 USD") void EmulatePurchase();
COMMAND("EmulatePurchase2", "Emulates a purchase of 10 USD") void EmulatePurchase2();
COMMAND("EmulateAdRevenue", "Emulates Ad revenue") void EmulateAdRevenue();
COMMAND("TestDeeplinkCallback", "Manually triggers deeplink callback for testing") std::string TestDeeplinkCallback();

// Who has invited the player, by his profile's id.
COMMAND("TestUserInviteDeeplink",
        "Manually triggers deeplink to simulate a user invite link for testing the referral flow") std::string
TestUserInviteDeeplink(const std::string& profileId);
COMMAND("TriggerOnConversionDataSuccessCallback",
        "Manually triggers a OnConversionDataSuccess event for testing") std::string
TriggerConversion(const std::string& profileId);
COMMAND("TriggerOnAppOpenAttributionEvent",
        "Manually triggers a OnAppOpenAttributionSuccess event for testing") std::string
TriggerAppOpen(const std::string& profileId);
COMMAND("TriggerOnUserInviteReceived", "Simulates receiving a user invite with the given profile ID") std::string
TriggerInvite(Attribution& attribution, const std::string& profileId);

}  // namespace attribution
