#include "game/features/account/sign-in/AccountPopup.h"

#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::account {

void AccountButton::HandleLoginStateChanged(bool isLoggedIn) const {
    loggedInPivot->SetActive(isLoggedIn);
    loggedOutPivot->SetActive(!isLoggedIn);
    label->SetText(L::Get(isLoggedIn ? "Your account" : "Sign in"));
}

void AccountPopupView::Initialize(const Data& data) {
    const bool isDetached = data.isDetachedMode;
    ShowSign(data.accountType, googlePivot, applePivot);
    detachedModePivot->SetActive(isDetached);
    logoutPivot->SetActive(!isDetached);
    switchPivot->SetActive(isDetached);
    deleteAccountPivot->SetActive(!isDetached && data.isDeleteAccountEnabled);
    const std::string name = accounts::NameOfAccountType(data.accountType);
    description->SetText(isDetached ? L::Format("{0} will not work much longer", name)
                                    : L::Format("Signed in with {0}", name));
}

Routine<> SocialSystem::Open() {
    if (needs.account.IsUserLoggedIn()) co_return co_await ShowAccountPopup();
    co_await needs.authentication.AuthenticateBasedOnLoginState();
}

void SocialSystem::Refresh() {
    const bool hasBooted = needs.lives.LifeRegenerationMaxCount() > 0;  // else it is still to be found out
    if (hasBooted) needs.lives.MaxLivesMayHaveChanged();
    atStart.Refresh();
    if (auto* live = dynamic_cast<AccountButton*>(inSettings.Live()))
        live->HandleLoginStateChanged(needs.account.IsUserLoggedIn());
}

Routine<> SocialSystem::ShowAccountPopup() {
    enum class Wish { None, Logout, Delete };
    // Who changes his mind comes back to it, unless the service has signed him out meanwhile.
    for (bool isOpen = true; isOpen && needs.account.IsUserLoggedIn();) {
        const auto user = needs.account.GetExternalUser();
        auto& view = Create<AccountPopupView>("Social/AccountPopupView");
        view.Initialize({.accountType = user ? user->AccountType : "",
                         .isDeleteAccountEnabled = config->DeleteAccountEnabled,
                         .isDetachedMode = needs.account.IsInDetachedMode()});
        switch (co_await views::Ask<Wish>(
            needs.views, view, {{view.LogoutClicked, Wish::Logout}, {view.DeleteAccountClicked, Wish::Delete}})) {
            case Wish::None:
                isOpen = false;
                break;
            case Wish::Logout:
                isOpen = !(co_await needs.authentication.AuthenticateBasedOnLoginState()).Succeeded;
                break;
            case Wish::Delete:
                isOpen = !co_await DeleteAccount();
                break;
        }
    }
}

Routine<bool> SocialSystem::DeleteAccount() {
    accounts::DeleteUserResponse response;
    {
        auto& question = Create<ConfirmDeleteAccountView>("Social/ConfirmDeleteAccountView");
        const views::ScopedView closes{&question};  // stays below the spinner
        if (!co_await views::Ask<bool>(needs.views, question, views::Closes::ByCaller,
                                       {{question.Confirm, true}, {question.Keep, false}}))
            co_return false;
        response = co_await needs.account.DeleteUser();
    }
    auto& view = Create<DeleteAccountResultView>("Social/DeleteAccountResultView");
    view.descriptionLabel->SetText(L::Get(
        response.deleteUserSucceeded ? "Account has been deleted."
        : response.logoutSucceeded   ? "Failed to delete account. You have been logged out."
                                     : "Failed to delete account. Please try again later or contact user support."));
    co_await needs.views.ShowViewAndWait(view);
    co_return true;
}

}  // namespace features::account
