#pragma once

// Whoever has done all that the story has so far hears when it goes on: right after the last task, and whenever he looks for
// the next one. Where the newer version is already there, he is offered that. A day that lies in the game, but opens later, is
// told in the same way.

#include "game/feature/SocialConfig.h"
#include "game/features/ads/cross-promotion/CrossPromotion.h"
#include "game/features/contact/live-version/LiveVersion.h"
#include "game/features/contact/notifications/PushNotifications.h"
#include "game/home/HomeScreen.h"
#include "game/liveops/FeatureManager.h"
#include "game/platform/Notifications.h"
#include "game/story/Release.h"
#include "game/story/TaskPanel.h"

namespace features::end_of_story {

class COMPONENT() EndOfStoryContentView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> nextUpdateLabel;
    FIELD() Handle<ui::UILabel> updateDescriptionLabel;
    FIELD() Handle<Object> teasers;                             // what he waits for, by the number of the next day
    FIELD() Handle<ui::UILabel> words;                          // the last teaser, for all other days
    FIELD() Handle<Object> notificationButton, facebookButton;  // one of them is there
    FIELD() Handle<Object> crossPromoButton;
    BUTTON(CloseClicked) Event<> OnCloseClicked;
    BUTTON(NotificationButtonClicked) Event<> OnAcceptNotificationClicked;
    BUTTON(FacebookButtonClicked) Event<> OnFacebookClicked;
    BUTTON(CrossPromoButtonClicked) Event<> OnCrossPromoClicked;

    void HandleButtons(bool notificationsIsTurnedOn, bool hasPage);
    void ShowNextDay(int day, bool isWritten, const std::string& otherwise);
};

std::string TimeUntil(DateTime nextUpdate);  // "3 days", or "Soon"

struct EndOfStory : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        story::StorylineProgressionCollection& storylines;
        story::StoryEvents& events;
        story::AvailableChapters& chapters;
        home::MainMapStateFactory& maps;
        views::IViewPresentation& views;
        live_version::LiveVersion& version;
        cross_promotion::CrossPromotion& promotion;
        platform::LocalNotifications& notifications;
        platform::AskForNotifications& asking;
        notifications::PushNotifications& push;
        liveops::FeatureManager& features;
        content::IVistelAssetLoader& assets;
    } needs;
    const ConfigGetter<SocialConfig> social = needs.configuration.GetConfiguration<SocialConfig>();

    bool isDue = false;
    On completed{needs.events.TaskCompleted, [this](auto&) { isDue = true; }};
    On asked{needs.events.OutOfStoryContent, [this] { isDue = true; }};
    On idle, created{needs.maps.StateCreated,
                     [this](auto& map) { idle = map.MapIdleHook.Register([this](auto&) { return ShowIfDue(); }); }};

private:
    Routine<bool> ShowIfDue();
    Routine<> Show();
    int NextDay() const;
    bool IsWritten(int day) const;  // it lies in the game, and opens later
    DateTime NextDate() const;
    void AcceptNotifications();
};

}  // namespace features::end_of_story
