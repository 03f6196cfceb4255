#include "game/features/account/consent/Consent.h"

#include "engine/base/Clock.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Localization.h"
#include "game/home/HomeScreen.h"
#include "game/platform/SystemInfo.h"
#include "game/ui/Label.h"

namespace features::consent {

// ---- All of them ----

void PlayerConsents::Add(PlayerConsent consent) {
    consents.push_back(std::move(consent));
    std::ranges::stable_sort(consents, std::greater(), &PlayerConsent::Priority);
}

Routine<> PlayerConsents::Show() {
    for (size_t i = 0; i < consents.size(); ++i)
        if (consents[i].ShouldShow()) co_await consents[i].Show();
}

// ---- Age ----

void AgeInfoIncrementButton::Started() {
    auto& button = *GetObject().Get<ui::UIButton>();
    pressed = On(button.PressedDown, [this] {
        Step(1);
        repeating.Start(Repeat());
    });
    released = On(button.ButtonReleased, [this] { repeating.Terminate(); });
}

Routine<> AgeInfoIncrementButton::Repeat() {
    constexpr float initialWait = 0.5f, interval = 0.1f;
    constexpr int stepsOfOneSize = 20;  // two seconds
    float held = -initialWait;
    for (int count = 0, size = 1;; co_await Frame{}) {
        held += engine::Clock::FrameTime();
        for (; held > interval * static_cast<float>(count + 1); ++count) {
            if (count > 0 && count % stepsOfOneSize == 0) size = size == 1 ? 2 : size + 2;
            Step(size);
        }
    }
}

void AgeInfoView::Started() {
    more = On(buttonIncrement->OnValueIncrement, [this](int by) { Step(by); });
    less = On(buttonDecrement->OnValueIncrement, [this](int by) { Step(by); });
}

void AgeInfoView::Step(int by) {
    selectedAge = std::clamp(selectedAge + by, 0, maxAge);
    labelAge->SetText(std::to_string(selectedAge) + (selectedAge == maxAge ? "+" : ""));
}

void AgeInfoView::SayFromWhichAge(int age) const {
    question->SetText(L::Format("You can play from the age of {0}.", age));
}

// ---- The prompt ----

AgeInfoManager::AgeInfoManager(ConfigurationService& configuration, ILocalStorage& storage,
                               views::IViewPresentation& views, analytics::IAnalytics& analytics)
    : config(configuration.GetConfiguration<AgeInfoConfig>()),
      stored(storage, "AgeInfo", "age_info_collected"),
      views(views),
      analytics(analytics) {}

std::optional<CountryConsentRequirement> AgeInfoManager::Requirement() const {
    const std::string country = platform::SystemInfo::GetLocaleCountryCode();
    const auto& countries = config->CountryFilter.CountryConsentRequirements;
    const auto own = std::ranges::find(countries, country, &CountryConsentRequirement::CountryCode);
    return country.empty() || own == countries.end() ? std::nullopt : std::optional(*own);
}

bool AgeInfoManager::ShouldShowPopup() const { return config->IsActive && !stored.Load().IsCollected && Requirement(); }

// Without his consent there is no game; but who only clicks a window away must not think that it has crashed.
Routine<> AgeInfoManager::AskToLeave() {
    auto& question = Create<home::QuitGameFromMapView>("VistelMap/QuitGameFromMapView");
    if (co_await views::Ask<bool>(views, question, {{question.OnQuitGame, true}, {question.Dismissed, false}}))
        engine::Application::Quit();
}

Routine<> AgeInfoManager::TryShowPopup() {
    if (!ShouldShowPopup()) co_return;
    const auto required = *Requirement();
    auto& view = required.RequireAge ? Create<AgeInfoView>("Consent/AgeInfoView")
                                     : Create<UserConsentView>("Consent/UserConsentView");
    Handle<AgeInfoView> ageView = dynamic_cast<AgeInfoView*>(&view);
    const auto opens = [](engine::Object& button, Event<>& clicked, const std::string& address, const char* page) {
        button.SetActive(!address.empty() || !Constants::LEGAL_PAGES_URL.empty());
        return On(clicked, [=] { engine::OpenAddress(address.empty() ? Constants::LegalPage(page) : address); });
    };
    On terms = opens(*view.terms, view.TermsClicked, config->TermsOfServiceURL, "tos");
    On privacy = opens(*view.privacy, view.PrivacyClicked, config->PrivacyPolicyURL, "privacy");
    view.pages->SetActive(view.terms->IsActive() || view.privacy->IsActive());
    Fiber leaving;
    On refused{view.CloseClicked, [&] {
                   if (leaving.IsTerminated()) leaving.Start(AskToLeave());
               }};
    std::optional<int> age;  // none as long as he has not agreed
    Handle<UserConsentView> shown = &view;
    On agreed{view.Confirmed, [&] {
                  const int his = ageView ? ageView->SelectedAge() : 0;
                  if (required.RequireAge && his < required.AgeThreshold)
                      return ageView->SayFromWhichAge(required.AgeThreshold);
                  age = his;
                  if (shown && !shown->IsClosing()) shown->Close();
              }};
    auto state = views.ShowView(view);
    OnConsentViewShown.Raise();
    co_await state->WaitForClose();
    if (!age) co_return;
    stored.Save({.IsCollected = true});
    UserConsentEvent event;
    event.ViewName = required.RequireAge ? "AgeInfoView" : "UserConsentView";
    event.Age = *age;
    analytics.LogEvent(event);
    OnConsentViewClosed.Raise();
}

}  // namespace features::consent
