#pragma once

// An outside service that counts what advertisements earn. Only that is told to it, and what the player has agreed to.

#include "engine/device/Plugin.h"
#include "game/attribution/ExternalAnalytics.h"

namespace attribution {

enum class ConsentType { ANALYTICS_STORAGE, AD_STORAGE, AD_USER_DATA, AD_PERSONALIZATION };

class AnalyticsSdk {
public:
    explicit AnalyticsSdk(ExternalAnalytics& outside);

    void LogEvent(const std::string& name, const Json& parameters) const;  // only texts and real numbers
    void SetConsent(const std::map<ConsentType, bool>& isGranted) const;   // for whoever asks the player

private:
    engine::Plugin* const plugin;
    On tracked;
};

struct AnalyticsSdkSystem : composition::SystemComposer {
    struct Needs {
        ExternalAnalytics& outside;
    } needs;
    PROVIDES AnalyticsSdk sdk{needs.outside};
};
using AnalyticsSdkSystemComposer = AnalyticsSdkSystem;

}  // namespace attribution
