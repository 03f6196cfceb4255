#pragma once

// What a player must agree to before he plays: the terms, and in some countries that he is old enough.
//
// Asked between the loading bar and the start button, and again whenever the map is quiet, until he has agreed. Another
// consent joins with needs.consents.Add({.Priority = 0, .ShouldShow = …, .Show = …}); the highest comes first.

#include "game/analytics/EventReporter.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/BeforeStart.h"
#include "game/foundation/Configuration.h"
#include "game/liveops/Placements.h"
#include "game/persistence/Saved.h"
#include "game/reports/FirstSteps.h"
#include "game/ui/Button.h"

namespace features::consent {

// ---- All of them ----

struct PlayerConsent {
    int Priority = 0;
    std::function<bool()> ShouldShow;
    std::function<Routine<>()> Show;  // ends when it is answered
};
class PlayerConsents {
public:
    void Add(PlayerConsent consent);
    Routine<> Show();  // those that are due, one after the other

private:
    std::vector<PlayerConsent> consents;
};

// ---- Age and terms ----

struct CountryConsentRequirement {
    KEY("CountryCode") std::string CountryCode;  // as the phone writes it, such as DE
    KEY("RequireAge") bool RequireAge = false;
    KEY("AgeThreshold") int AgeThreshold = 0;
};
struct CountryCodeContainer {
    KEY("CountryConsentRequirements") std::vector<CountryConsentRequirement> CountryConsentRequirements;
};
struct CONFIG("AgeInfoConfig") AgeInfoConfig {
    KEY("isActive") bool IsActive = false;
    KEY("countryFilter") CountryCodeContainer CountryFilter;
    KEY("termsOfServiceURL") std::string TermsOfServiceURL;  // empty: the page that the settings open
    KEY("privacyPolicyURL") std::string PrivacyPolicyURL;
};

struct EVENT("userConsent", "AgeInfo") UserConsentEvent : analytics::BasicEvent {
    REQUIRED std::string ViewName;  // UserConsentView, or AgeInfoView where he must say how old he is
    REQUIRED int Age = 0;           // 0: nobody has asked
};

class COMPONENT() UserConsentView : public views::UIView {
public:
    FIELD() Handle<engine::Object> terms, privacy;  // each is there while its page has an address
    FIELD() Handle<engine::Object> pages;           // both; without any, the words stand in the middle
    BUTTON(Confirm) Event<> Confirmed;
    BUTTON(Close) Event<> CloseClicked;  // he doesn't agree
    BUTTON(ShowTerms) Event<> TermsClicked;
    BUTTON(ShowPrivacy) Event<> PrivacyClicked;
};

// Steps once when it is pressed, then on and on while it is held, in steps that grow.
class COMPONENT() REQUIRES(ui::UIButton) AgeInfoIncrementButton : public engine::Component {
public:
    FIELD() bool IsNegative = false;
    Event<int> OnValueIncrement;

protected:
    void Started() override;
    void Disabled() override { repeating.Terminate(); }
    void FocusChanged(bool focused) override {
        if (focused) repeating.Terminate();
    }

private:
    Routine<> Repeat();
    void Step(int by) const { OnValueIncrement.Raise(IsNegative ? -by : by); }
    Fiber repeating;
    On pressed, released;
};

class COMPONENT() AgeInfoView : public UserConsentView {
public:
    static constexpr int maxAge = 100;
    FIELD() Handle<ui::UILabel> question, labelAge;
    FIELD() Handle<AgeInfoIncrementButton> buttonIncrement;
    FIELD() Handle<AgeInfoIncrementButton> buttonDecrement;
    int SelectedAge() const { return selectedAge; }
    void SayFromWhichAge(int age) const;  // he may play

protected:
    void Started() override;

private:
    void Step(int by);
    int selectedAge = 0;
    On more, less;
};

class AgeInfoManager {
public:
    AgeInfoManager(ConfigurationService& configuration, ILocalStorage& storage, views::IViewPresentation& views,
                   analytics::IAnalytics& analytics);
    Event<> OnConsentViewShown, OnConsentViewClosed;  // the latter once he has agreed
    bool ShouldShowPopup() const;
    Routine<> TryShowPopup();

private:
    Routine<> AskToLeave();
    struct Collected {
        KEY("age_info_collected") bool IsCollected = false;
    };
    std::optional<CountryConsentRequirement> Requirement() const;
    const ConfigGetter<AgeInfoConfig> config;
    const persistence::DeviceRecord<Collected> stored;
    views::IViewPresentation& views;
    analytics::IAnalytics& analytics;
};

struct Consent : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        ILocalStorage& storage;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        analytics::EventReporter& reporter;
        BeforeStart& beforeStart;
        liveops::Placements& placements;
    } needs;
    PROVIDES PlayerConsents consents;
    PROVIDES AgeInfoManager ageInfo{needs.configuration, needs.storage, needs.views, needs.analytics};
    composition::Step age{[this] {
        consents.Add(
            {.Priority = 1, .ShouldShow = [] { return true; }, .Show = [this] { return ageInfo.TryShowPopup(); }});
    }};
    composition::Step reporting{[this] {  // events wait on the phone until he has agreed
        needs.reporter.MayReport = [this] { return !ageInfo.ShouldShowPopup(); };
    }};
    On shown{ageInfo.OnConsentViewShown, [this] { Tell(reports::FirstTimeExperienceStep::TermsOfServiceShown); }};
    On agreed{ageInfo.OnConsentViewClosed, [this] { Tell(reports::FirstTimeExperienceStep::TermsOfServiceAccepted); }};
    void Tell(reports::FirstTimeExperienceStep step) const {
        needs.analytics.LogEvent(reports::FirstTimeExperienceEvent::Of(step));
    }

    On atStart = needs.beforeStart.Asked.Register([this] { return consents.Show(); });
    liveops::NoBreakPopUp atMap{needs.placements, "AppTrackingConsentPresenter", liveops::Turn::Consent,
                                [this](auto&) { return consents.Show(); }};
};

}  // namespace features::consent
