#pragma once

// Asks the player at some levels whether the game may send him messages, before his phone does. He is asked again every
// few levels, until he has said yes.

#include "game/features/contact/notifications/PushNotifications.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/platform/Notifications.h"

namespace features::notifications {

struct CONFIG("AskForNotifications") AskForNotificationConfig {
    KEY("LevelRequired") int LevelRequired = 0;
    KEY("RepeatStep") int RepeatStep = 0;  // in levels; below 1: never
};

class COMPONENT() AskForNotificationView : public views::UIView {
public:
    BUTTON(OnAccept) Event<> Accepted;
    BUTTON(OnDismiss) Event<> Dismissed;
};

struct AskForNotificationSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        levelplay::MainLevelsManager& levels;
        liveops::Placements& placements;
        platform::AskForNotifications& answer;
        PushNotifications& push;
    } needs;
    struct Asked {
        KEY("LastLevelUsedForNotification") int LastLevel = 0;
    };
    const ConfigGetter<AskForNotificationConfig> config =
        needs.configuration.GetConfiguration<AskForNotificationConfig>();
    const persistence::DeviceRecord<Asked> stored{needs.storage, "AskForNotifications", "LastLevelUsedForNotification"};
    liveops::NoBreakPopUp popUp{needs.placements, "AskForNotificationsPopup", liveops::Turn::Question,
                                [this](auto& views) { return Run(&views); }};

    bool ShouldShow(int level) const;  // true once for each level at which it is time
    Routine<> Run(views::IViewPresentation* views) const;
};

}  // namespace features::notifications
