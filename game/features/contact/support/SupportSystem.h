#pragma once

// How the player gets to his letters, and hears of answers: a line of the settings with the number of new ones, a pop-up on the
// map, and a message on his phone if he leaves without having read them. The service never calls, so it is asked whenever he
// comes to the game.

#include "game/composition/LifeCycle.h"
#include "game/feature/MapButton.h"
#include "game/features/contact/notifications/PushNotifications.h"
#include "game/features/contact/support/Conversation.h"
#include "game/platform/Notifications.h"
#include "game/settings/Settings.h"

namespace features::support {

struct CONFIG("UserSupport") UserSupportConfig {
    KEY("afnarab") TITLE("Ask For Notification Authorization Request Settings After Boot")
        DESCRIPTION("If enabled, we will always ask for notification authorization the first time opening User Support "
                    "after app boot "
                    "- if player has not already given notification "
                    "permissions.") bool AskForNotificationAuthorizationRequestAfterBoot = true;
    KEY("narrs") TITLE("Notification Authorization Request Repeat Step") DESCRIPTION(
        "The amount of times between notification authorization requests when opening User Support. I.e. if set to 3, "
        "we "
        "will ask every 3rd time the user opens User Support.") int NotificationAuthorizationRequestRepeatStep = 3;
};

class COMPONENT() AvailableMessagesPopupView : public views::UIView {
public:
    BUTTON(GotoMessagesButtonClicked) Event<> ConversationSelected;
    BUTTON(Close) Event<> ViewClosed;
};
class COMPONENT() NotificationAuthorizationView : public views::UIView {
public:
    BUTTON(OnRequestAuthorization) Event<> RequestAuthorization;
    BUTTON(Dismiss) Event<> ViewClosed;
};

// "We tell you when there is an answer": asked at some visits, until he has said yes or no.
struct NotificationAuthorizationRequest {
    struct RepeatCounter {
        KEY("rc") int Count = 0;
    };
    const ConfigGetter<UserSupportConfig> config;
    notifications::PushNotifications& push;
    const persistence::DeviceRecord<RepeatCounter> stored;
    bool isFirstQueryAfterBoot = true, isDue = false;

    void CountVisit();
    Routine<> Run(views::IViewPresentation& views);
};

struct UserSupportSystem : composition::SystemComposer {
    struct Needs {
        UserSupport& support;
        SavedGarden& garden;
        InventoryService& inventory;
        ConfigurationService& configuration;
        ILocalStorage& storage;
        backend::UrlCachingService& caching;
        liveops::ButtonAreaRegistration& buttons;
        Placements& placements;
        views::IViewPresentation& views;
        composition::ApplicationLifeCycleEvents& life;
        platform::LocalNotifications& messages;
        notifications::PushNotifications& push;
        settings::SettingsNews& news;
        accounts::Account& account;
    } needs;
    composition::Step onTheGear{[this] { needs.news.Sources.push_back([this] { return needs.support.CountNew(); }); }};
    NotificationAuthorizationRequest ringing{
        needs.configuration.GetConfiguration<UserSupportConfig>(), needs.push, {needs.storage, "UserSupport", "narrc"}};
    MapButton inSettings{needs.buttons,
                         {.look = "Settings/UserSupportButton",
                          .clicked = [this] { return ShowConversation(needs.views); },
                          .badge = {.redNumber = [this] { return needs.support.CountNew(); }}}};
    // Each time he comes to the map, until he has read them.
    CanBreakPopUp popUp{needs.placements, "UserSupportNewMessages", Turn::News,
                        [this](auto& views, bool& breakFlow) { return TellOfNews(views, breakFlow); }};

    // Not within the start, which waits for what it asks.
    Fiber asking;
    bool asksAgain = false;  // something has come since it began
    On booted{needs.life.BootCompleted, [this] { Ask(); }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] { Ask(); }};
    On signedIn{needs.account.UserChanged, [this](auto*) { Ask(); }};
    On pushed{needs.push.NotificationReceived, [this](const auto& message) { Hear(message); }};
    On updated{needs.support.Updated, [this] { Remind(); }};

private:
    void Ask();
    Routine<> AskForNews();
    void Hear(const notifications::PushNotification& push);  // the service may call after all
    void Remind();
    Routine<> ShowConversation(views::IViewPresentation& views);
    Routine<> AskToRing(views::IViewPresentation& views, std::function<bool()> isBusy);
    Routine<> TellOfNews(views::IViewPresentation& views, bool& breakFlow);
};

}  // namespace features::support
