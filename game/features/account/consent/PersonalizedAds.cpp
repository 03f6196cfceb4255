#include "game/features/account/consent/PersonalizedAds.h"

#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"
#include "game/views/SharedViews.h"

namespace features::consent {

static const Category category = "Ads Mediation";

// Where the phone itself asks whether advertisements may follow him, who has not agreed to that need not be asked again.
static bool MayFollow() {
    using Status = platform::TrackingAuthorizationStatus;
    const Status status = platform::SystemInfo::GetTrackingAuthorizationStatus();
    return status == Status::NotSupported || status == Status::Authorized;
}

Routine<> PersonalizedAdsForm::AskIfDue() {
    if (MayFollow() && needs.platform.IsUserConsentRequired() && !needs.platform.HasUserConsentBefore())
        co_await ShowForm();
}

// Who began without a connection may turn out to live where nobody is asked: then there is no form, and nothing to tell.
Routine<> PersonalizedAdsForm::ShowForm() {
    constexpr float leastSecondsOfView = 0.1f;
    views::SpinnerViewController spinner(needs.views);
    spinner.ShowView(L::Get("Please wait"));
    bool isTold = false;
    const auto tell = [&] {
        if (!std::exchange(isTold, true)) needs.analytics.LogEvent(ConsentFormShownEvent{});
    };
    const On presented{needs.platform.OnConsentFormPresented, tell};
    const auto result = co_await needs.platform.ShowConsentForm();
    if (!result.Succeeded) {
        tell();
        Log::Error(category, "ErrorConsent: {0}: {1}", result.Error.Message, result.Error.Code);
    }
    if (isTold) needs.analytics.LogEvent(ConsentFormClosedEvent{});
    co_await Wait{leastSecondsOfView};
}

}  // namespace features::consent
