#include "game/features/account/sign-in/SignIn.h"

#include "engine/scene/Template.h"
#include "game/accounts/Account.h"
#include "game/accounts/Profile.h"
#include "game/economy/Lives.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/platform/DeviceUtils.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Layouts.h"
#include "game/views/Presentation.h"

namespace features::account {

using accounts::MigrateResult;
using accounts::NameOfAccountType;

// ---- Views ----

void ShowSign(const std::string& accountType, Handle<Object> google, Handle<Object> apple) {
    if (google) google->SetActive(accountType == "google");
    if (apple) apple->SetActive(accountType == "apple");
}

void PlatformButton::Initialize(AuthenticationType type, const std::string& externalAccountType) {
    ShowSign(externalAccountType, googlePivot, applePivot);
    const std::string name = NameOfAccountType(externalAccountType);
    label->SetText(type == AuthenticationType::Login ? L::Format("Sign in with {0}", name)
                                                     : L::Format("Sign out of {0}", name));
    ui::GetButton(*this)->mustBeRead = type == AuthenticationType::Logout;
}

void PlatformView::Offer(AuthenticationType type, const std::vector<std::string>& accountTypes) {
    for (auto& accountType : accountTypes) {
        auto& button = Create<PlatformButton>("PlatformAuthentication/PlatformButton", &grid->GetObject());
        button.Initialize(type, accountType);
        clicks.emplace_back(button.Clicked, [this, accountType] { Chosen = accountType; });
    }
    grid->Layout();
}

void AuthenticationResultView::Show(const AuthenticationResult& result) {
    const std::string name = NameOfAccountType(result.ExternalAccountType);
    const bool isDone = result.Succeeded;
    switch (result.Type) {
        case AuthenticationType::Login:
            info->SetText(isDone ? L::Format("You have succesfully signed in to {0}.", name)
                                 : L::Format("An error occurred when trying to sign in to {0}.", name));
            break;
        case AuthenticationType::Logout:
            info->SetText(
                L::Get(isDone ? "You have succesfully signed out." : "An error occurred when trying to sign out."));
            break;
        case AuthenticationType::Switch:
            info->SetText(isDone ? L::Format("You have succesfully switched to {0}.", name)
                                 : L::Format("An error occurred when trying to switch to {0}.", name));
            break;
    }
    if (!isDone && !platform::InternetConnectionStatus().IsConnected())
        info->SetText(info->text + "\n" + L::Get("No internet connection"));
}

void PlatformBenefitsComponent::Initialize(const std::string& externalAccountType,
                                           const std::vector<std::string>& texts) {
    ShowSign(externalAccountType, googlePivot, applePivot);
    constexpr float lineHeight = 60;
    for (size_t i = 0; i < benefits.size(); ++i) {
        const bool isThere = i < texts.size();
        const float y = lineHeight * ((static_cast<float>(texts.size()) - 1) / 2 - static_cast<float>(i));
        for (auto* part : {&benefits[i]->GetObject(), rings[i].Get(), activeCheckMarks[i].Get()}) {
            const engine::Vec3 place = part->transform.LocalPosition();
            part->transform.SetLocalPosition({place.x, y, place.z});
        }
        if (isThere) benefits[i]->SetText(texts[i]);
        benefits[i]->GetObject().SetActive(isThere);
        rings[i]->SetActive(isThere);
        activeCheckMarks[i]->SetActive(false);
    }
}

Routine<> PlatformBenefitsComponent::ShowMarks() {
    co_await Wait{0.4f};  // the view comes first
    for (size_t i = 0; i < rings.size(); ++i) {
        if (!rings[i] || !rings[i]->IsActive()) continue;
        const Handle<Object> mark = activeCheckMarks[i];
        rings[i]->SetActive(false);
        mark->SetActive(true);
        co_await FiberAnimation::ScaleTransform(mark, engine::Vec3(0), engine::Vec3(1), ringsAnimationCurve,
                                                ringsAnimationDuration);
    }
}

void PlatformBenefitsComponent::Finish() {
    marks.Terminate();
    for (size_t i = 0; i < benefits.size(); ++i) {
        if (!benefits[i]->GetObject().IsActive()) continue;
        rings[i]->SetActive(false);
        activeCheckMarks[i]->SetActive(true);
        activeCheckMarks[i]->transform.SetLocalScale(engine::Vec3(1));
    }
}

void InfoView::DoneClicked() {
    const auto panels = GetObject().FindAllBelow<PlatformBenefitsComponent>();
    const bool isDone = std::ranges::none_of(panels, [](auto* panel) { return panel->IsAnimating(); });
    for (auto* panel : panels) panel->Finish();
    if (isDone) CloseClicked();
}

// ---- Flows ----

Authentication::Authentication(accounts::Account& account, accounts::ExternalAccountRepository& externalAccounts,
                               views::IViewPresentation& views, ILocalStorage& storage,
                               ConfigGetter<economy::LivesConfig> lives)
    : account(account),
      externalAccounts(externalAccounts),
      views(views),
      info(storage, "PlatformAuthentication", "AuthenticationInfoViewWasShown"),
      lives(std::move(lives)) {}

std::vector<std::string> Authentication::GetValidExternalAccountTypes() const {
    std::vector<std::string> types;
    for (auto* one : externalAccounts.GetRegisteredAccountTypes())
        if (one->IsAccountSupportedOnPlatform() && account.IsAccountTypeEnabled(one->AccountType()))
            types.push_back(one->AccountType());
    return types;
}

Routine<AuthenticationResult> Authentication::AuthenticateBasedOnLoginState() {
    return account.IsInDetachedMode() ? Switch() : account.IsUserLoggedIn() ? Logout() : Login();
}

Routine<> Authentication::Choose(PlatformView& view) {
    const Handle<PlatformView> shown = &view;
    const auto state = views.ShowView(view);
    while (shown && shown->Chosen.empty() && !state->ClosingResult.has_value()) co_await Frame{};
}

Routine<AuthenticationResult> Authentication::Login() {
    AuthenticationResult result{AuthenticationType::Login};
    const auto offered = GetValidExternalAccountTypes();
    if (!info.Load().WasShown) {
        co_await ShowInfo(offered);
        info.Save({true});
    }
    const Handle<LoginView> view = &Create<LoginView>("PlatformAuthentication/LoginView");
    const views::ScopedView closes{view};
    view->Offer(AuthenticationType::Login, offered);
    if (view->disclaimerInfo) view->disclaimerInfo->SetActive(offered.size() > 1);
    Fiber explanation;
    {
        On asked{view->InfoButtonClicked, [&] {
                     if (explanation.IsTerminated()) explanation.Start(ShowInfo(offered));
                 }};
        co_await Choose(*view);
    }
    if (!view || view->Chosen.empty()) co_return result;
    result.ExternalAccountType = view->Chosen;
    result.Succeeded = co_await account.DoLogin(view->Chosen);
    co_await ShowResult(result);
    result.Succeeded = result.Succeeded && account.IsUserLoggedIn();
    co_return result;
}

Routine<AuthenticationResult> Authentication::Logout() {
    AuthenticationResult result{AuthenticationType::Logout};
    const auto current = externalAccounts.GetLoggedInAccountType();
    if (!current) co_return result;
    const Handle<LogoutView> view = &Create<LogoutView>("PlatformAuthentication/LogoutView");
    const views::ScopedView closes{view};
    view->Offer(AuthenticationType::Logout, {*current});
    co_await Choose(*view);
    if (!view || view->Chosen.empty()) co_return result;
    result.ExternalAccountType = *current;
    result.Succeeded = co_await account.DoLogout();
    if (result.Succeeded) synchronizing.Start(account.Profiles().Synchronize());  // he needn't wait for it
    co_await ShowResult(result);
    co_return result;
}

// Its result reads as a login: to the player it is one, by another account.
Routine<AuthenticationResult> Authentication::Switch() {
    AuthenticationResult result{AuthenticationType::Login};
    OnExit over{[this] { isSwitching = false; }};
    for (bool triesAgain = true; triesAgain;) {
        triesAgain = false;
        result = {AuthenticationType::Login};
        const auto current = account.GetExternalUser();
        if (!current) break;
        isSwitching = true;
        auto offered = GetValidExternalAccountTypes();
        std::erase(offered, current->AccountType);
        const Handle<SwitchView> view = &Create<SwitchView>("PlatformAuthentication/SwitchView");
        const views::ScopedView closes{view};
        view->Offer(AuthenticationType::Login, offered);
        co_await Choose(*view);
        if (!view || view->Chosen.empty()) break;
        result.ExternalAccountType = view->Chosen;
        const auto state = (co_await account.DoMigrateAccount(view->Chosen)).State;
        result.Succeeded = state == MigrateResult::Success;
        if (state == MigrateResult::AlreadyLoggedInToThisAccountType) {
            triesAgain = co_await ShowAlreadyLoggedIn(result.ExternalAccountType);
        } else {
            co_await ShowResult(result);
        }
    }
    co_return result;
}

Routine<> Authentication::ShowInfo(std::vector<std::string> accountTypes) {
    std::vector<std::string> benefits{L::Get("Your garden is safe"), L::Get("It comes to your next phone")};
    if (lives->LoggedInMaxlives > lives->NotLoggedInMaxlives)
        benefits.push_back(L::Format("{0} lives instead of {1}", lives->LoggedInMaxlives, lives->NotLoggedInMaxlives));
    auto& view = Create<InfoView>("PlatformAuthentication/InfoView");
    for (auto& type : accountTypes) {
        auto& panel = Create<PlatformBenefitsComponent>("PlatformAuthentication/PlatformBenefitsComponent",
                                                        &view.grid->GetObject());
        panel.Initialize(type, benefits);
        panel.Animate();
    }
    view.grid->ShrinkPanel();
    co_await views.ShowViewAndWait(view);
}

Routine<> Authentication::ShowResult(AuthenticationResult result) {
    auto& view = Create<AuthenticationResultView>("PlatformAuthentication/AuthenticationResultView");
    view.Show(result);
    // Who is asked meanwhile which progress he wants, and keeps this phone's, is not signed in any more, and knows it.
    const bool saysSignedIn = result.Succeeded && result.Type == AuthenticationType::Login;
    const auto shown = views.ShowView(view);
    while (!shown->ClosingResult.has_value() && (!saysSignedIn || account.IsUserLoggedIn())) co_await Frame{};
    co_await shown->Close();
}

Routine<bool> Authentication::ShowAlreadyLoggedIn(std::string accountType) {
    auto& view =
        Create<AlreadyLoggedInToThisAccountTypeView>("PlatformAuthentication/AlreadyLoggedInToThisAccountTypeView");
    view.description->SetText(L::Format(
        "The selected {0} account is already connected to another Corvane account. Please try with a different "
        "provider account.\n\nIf you want to use the selected account for logging in, then contact user support from a "
        "device, where the account is logged in and ask to have it deleted first.",
        NameOfAccountType(accountType)));
    return views::Ask<bool>(views, view, {{view.Accept, true}});
}

}  // namespace features::account
