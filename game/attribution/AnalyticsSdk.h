#pragma once

// An outside service that counts what advertisements earn. Only that is told to it, and what the player has agreed to.

#include "engine/device/Plugin.h"
#include "game/attribution/ExternalAnalytics.h"
#include "game/platform/UserMessagingPlatform.h"

namespace attribution {

enum class ConsentType { ANALYTICS_STORAGE, AD_STORAGE, AD_USER_DATA, AD_PERSONALIZATION };

class AnalyticsSdk {
public:
    explicit AnalyticsSdk(ExternalAnalytics& outside);

    void LogEvent(const std::string& name, const Json& parameters) const;  // only real numbers, and texts if not empty
    void SetConsent(const platform::UserConsent& consent) const;

private:
    engine::Plugin* const plugin;
    On tracked;
};

std::map<ConsentType, bool> GetConsentFromCmp(const platform::UserConsent& consent);  // true: granted

struct AnalyticsSdkSystem : composition::SystemComposer {
    struct Needs {
        ExternalAnalytics& outside;
        platform::UserMessagingPlatform& consent;
    } needs;
    PROVIDES AnalyticsSdk sdk{needs.outside};
    composition::Step agreedBefore{[this] {
        if (needs.consent.HasUserConsentBefore()) sdk.SetConsent(needs.consent.GetUserConsent());
    }};
    On agreed{needs.consent.OnUserConsent, [this](const platform::UserConsent& consent) { sdk.SetConsent(consent); }};
};

}  // namespace attribution
