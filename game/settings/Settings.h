#pragma once

// The settings screen: what the player can switch on and off, and what support wants to know of his game.
//
// A switch is a line of the screen, with a template below resources/Settings. The screen's template says where it
// stands; a line whose switch nobody offers leaves no gap.
//
//     SettingsSwitch haptics{areas, "Settings/HapticsToggleButton", [this] { return isOn; },
//                            [this](bool on) { Set(on); }};
//     haptics.Refresh();                                  // it was changed elsewhere

#include "game/audio/AudioSettings.h"
#include "game/composition/SystemComposer.h"
#include "game/content/ContentManifest.h"
#include "game/foundation/FlowStack.h"
#include "game/liveops/Badges.h"
#include "game/liveops/ButtonAreas.h"
#include "game/platform/Notifications.h"
#include "game/ui/Layouts.h"
#include "game/views/Buttons.h"
#include "game/views/Presentation.h"

namespace backend {
class Backend;
}

namespace settings {

class COMPONENT() ToggleButton : public liveops::ButtonAreaButton {
public:
    FIELD() Handle<views::AnimatedButton> toggle;
    std::function<bool()> IsOn;
    void Refresh() {
        if (toggle && IsOn) toggle->SetIsOn(IsOn());
    }

protected:
    void FocusChanged(bool focused) override {  // the player may have been in the phone's own settings
        if (focused) Refresh();
    }
};

class SettingsSwitch {
public:
    SettingsSwitch(liveops::ButtonAreaModel& areas, const char* look, std::function<bool()> isOn,
                   std::function<void(bool)> set);
    SettingsSwitch(const SettingsSwitch&) = delete;
    void Refresh() {
        if (shown) shown->Refresh();
    }

private:
    Handle<ToggleButton> shown;
};

// On a column of lines: those whose button nobody offers leave no gap, and the panel around it gets lower.
class COMPONENT() REQUIRES(ui::UIVerticalLayout) OfferedLines : public engine::Component {
protected:
    void Started() override;
};

struct SettingsViewData {
    std::string Version;  // as players know it
    std::string VersionText, ConfigText, DatabaseText, DeviceId, ManifestText;
};

class COMPONENT() SettingsView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> versionLabel;
    FIELD() Handle<Object> details;  // for who is asked for them: in its place, after a tap on it
    FIELD() Handle<ui::UILabel> configAndVersionCombinedLabel;
    FIELD() Handle<ui::UILabel> databaseAndManifestCombinedLabel;
    FIELD() Handle<ui::UILabel> deviceIdLabel;
    FIELD() Handle<Object> legalPages;  // there while their address is known

    void Initialize(const SettingsViewData& data);
    HANDLER void ShowDetails();
    HANDLER void ShowPrivacyPolicy() { OpenLegalPage("privacy"); }
    HANDLER void ShowTermsOfService() { OpenLegalPage("tos"); }

private:
    static void OpenLegalPage(std::string_view page);
};

class SettingsFlowFactory {
public:
    SettingsFlowFactory(views::IViewPresentation& views, const ConfigurationService& configuration,
                        const backend::Backend& backend)
        : views(views), configuration(configuration), backend(backend) {}

    std::shared_ptr<IFlow> CreateFlow();  // until the screen is closed
    Event<> ForcedClose;                  // by whoever needs the place

    std::function<std::string()> ContentRevision;  // of the story
    SettingsViewData Data() const;

private:
    views::IViewPresentation& views;
    const ConfigurationService& configuration;
    const backend::Backend& backend;
};

// What waits behind the lines of the screen: the button that opens it shows how much.
struct SettingsNews {
    std::vector<std::function<int()>> Sources;
    Event<> Changed;  // without a view that opens or closes
    int Count() const {
        int count = 0;
        for (auto& source : Sources) count += source();
        return count;
    }
};

// Opens it, from the button areas of the category "Settings".
class SettingsButton {
public:
    SettingsButton(liveops::ButtonAreaModel& areas, FlowStack& flows, SettingsFlowFactory& factory,
                   liveops::NotificationBadges& badges, SettingsNews& news);

private:
    liveops::NotificationBadge badge;
    On changed;
};

struct SettingsSystem : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
        audio::AudioToggle& audio;
        views::IViewPresentation& views;
        ConfigurationService& configuration;
        backend::Backend& backend;
        FlowStack& flows;
        content::ContentRevision& content;
        liveops::NotificationBadges& badges;
    } needs;
    PROVIDES SettingsNews news;
    PROVIDES SettingsFlowFactory settingsFlowFactory{needs.views, needs.configuration, needs.backend};
    composition::Step content{
        [this] { settingsFlowFactory.ContentRevision = [this] { return needs.content.Describe(); }; }};
    SettingsButton button{needs.areas, needs.flows, settingsFlowFactory, needs.badges, news};
    SettingsSwitch sound{needs.areas, "Settings/SoundToggleButton", [this] { return needs.audio.Sound(); },
                         [this](bool on) { needs.audio.SetSound(on); }};
    SettingsSwitch music{needs.areas, "Settings/MusicToggleButton", [this] { return needs.audio.Music(); },
                         [this](bool on) { needs.audio.SetMusic(on); }};
    On soundChanged{needs.audio.SoundChanged, [this] { sound.Refresh(); }};
    On musicChanged{needs.audio.MusicChanged, [this] { music.Refresh(); }};
};

}  // namespace settings
