#pragma once

// May advertisements be chosen for this player? Where the law wants him asked, he is, once: after the first one that he has
// watched. A line in the settings then lets him change his mind.
//
//     co_await form.AskIfDue();

#include "game/analytics/Events.h"
#include "game/feature/MapButton.h"
#include "game/foundation/Schema.h"
#include "game/platform/UserMessagingPlatform.h"
#include "game/views/Presentation.h"

namespace features::consent {

struct EVENT("cmpShown") DESCRIPTION("Reported when a user sees the consent form for personalized ads.")
    ConsentFormShownEvent {};
struct EVENT("cmpClosed") DESCRIPTION("Reported when a user closed the consent form for personalized ads.")
    ConsentFormClosedEvent {};

struct PersonalizedAdsForm : composition::SystemComposer {
    struct Needs {
        platform::UserMessagingPlatform& platform;
        analytics::IAnalytics& analytics;
        views::IViewPresentation& views;
        ButtonAreaRegistration& buttons;
    } needs;
    MapButton inSettings{needs.buttons,
                         {.look = "Settings/PersonalizedAdsButton",
                          .isThere = [this] { return needs.platform.HasUserConsentBefore(); },
                          .clicked = [this] { return ShowForm(); }}};

    Routine<> AskIfDue();

private:
    Routine<> ShowForm();
};

}  // namespace features::consent
