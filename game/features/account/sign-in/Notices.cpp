#include "game/features/account/sign-in/Notices.h"

#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/liveops/FeatureManager.h"
#include "game/ui/Label.h"

namespace features::account {

using Reason = LogoutNotices::Reason;

Routine<> PlatformAuthenticationViewsClientSystem::TellAtMap() {
    co_await Frame{};  // then there is a notice, unless he has left by himself
    if (needs.notices.pending) needs.features.NewsCame.Raise();
}

Routine<> PlatformAuthenticationViewsClientSystem::TellOfLogout(views::IViewPresentation& views) {
    if (!needs.notices.pending || needs.notices.pending->reason == Reason::UnsupportedAccountType) co_return;
    const auto notice = *std::exchange(needs.notices.pending, std::nullopt);
    // Who has found the way back by himself needs no word of it.
    if (needs.account.IsUserLoggedIn() || std::exchange(hasAlreadySeen, true)) co_return;
    const bool isNatively = notice.reason == Reason::Natively;
    auto& view = Create<LogoutNotificationView>(isNatively ? "PlatformAuthentication/LogoutNativelyNotificationView"
                                                           : "PlatformAuthentication/LogoutFromGWSNotificationView");
    if (!isNatively)
        view.description->SetText(
            L::Format("You have switched to a different provider in another device, you have been signed out from "
                      "{0}.\n\n Do you want to sign-in into a different provider?",
                      accounts::NameOfAccountType(notice.accountType)));
    if (!co_await views::Ask<bool>(views, view, {{view.Confirm, true}})) co_return;
    if (isNatively) {
        if (!co_await needs.account.DoLogin(notice.accountType))
            co_await needs.authentication.ShowResult({AuthenticationType::Login, false, notice.accountType});
    } else {
        co_await needs.authentication.Login();
    }
}

Routine<> PlatformAuthenticationViewsClientSystem::TellOfUnsupportedAccount(views::IViewPresentation& views) {
    if (!needs.notices.pending || needs.notices.pending->reason != Reason::UnsupportedAccountType) co_return;
    needs.notices.pending.reset();
    if (needs.account.IsUserLoggedIn()) co_return;
    co_await views.ShowViewAndWait(Create<views::UIView>("UnsupportedAccountLogoutView"));
}

Routine<> PlatformAuthenticationViewsClientSystem::WarnOfExpiry(views::IViewPresentation& views, bool& breakFlow) {
    if (std::exchange(wasWarned, true) || !needs.account.IsInDetachedMode()) co_return;
    breakFlow = true;
    auto& view = Create<FacebookExpiringWarningView>("FacebookExpiringWarningView");
    if (co_await views::Ask<bool>(views, view, {{view.ChangeAccount, true}})) co_await needs.authentication.Switch();
}

}  // namespace features::account
