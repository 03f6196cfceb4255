#pragma once

// How often the player may ask others for lives. Whoever offers that asks here first, tells of every request that went out,
// and shows the rest of the time where it is too early.
//
//     if (!requests.CanMakeRequest()) co_return co_await ShowCooldown(requests, needs.views);
//     if (co_await Send()) requests.RequestSucceeded();

#include "engine/base/DateTime.h"
#include "game/economy/Lives.h"
#include "game/foundation/LocalStorage.h"
#include "game/ui/Label.h"
#include "game/views/Presentation.h"

namespace economy {

class SendRequestTimeHandler {
public:
    // Each kind of request keeps its time under a key of its own.
    SendRequestTimeHandler(ConfigurationService& configuration, std::unique_ptr<ILocalStorageString> timestampStorage);

    bool CanMakeRequest() const;  // never while the configuration has no time between two of them
    void RequestSucceeded();
    double GetTimeSpan() const;  // seconds until the next one; below 0 once it is allowed

private:
    const ConfigGetter<LivesConfig> config;
    const std::unique_ptr<ILocalStorageString> timestampStorage;
    engine::DateTime lastTimeSent;
};

class COMPONENT() LifeRequestCooldownView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> timer;
};

// Until the player closes it, or may ask again.
Routine<> ShowCooldown(const SendRequestTimeHandler& requests, views::IViewPresentation& views);

}  // namespace economy
