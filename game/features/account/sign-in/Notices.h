#pragma once

// What the player is told about his account when he comes to the map: that he was logged out without having asked for it,
// or that his account will not work much longer.

#include "game/accounts/Account.h"
#include "game/features/account/sign-in/SignIn.h"
#include "game/liveops/Placements.h"

namespace liveops {
class FeatureManager;
}

namespace features::account {

using accounts::LogoutNotices;

class COMPONENT() LogoutNotificationView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;
    BUTTON(ConfirmClicked) Event<> Confirm;
};
class COMPONENT() FacebookExpiringWarningView : public views::UIView {
public:
    BUTTON(ChangeAccountClicked) Event<> ChangeAccount;
};

struct PlatformAuthenticationViewsClientSystem : composition::SystemComposer {
    struct Needs {
        LogoutNotices& notices;
        accounts::Account& account;
        Authentication& authentication;
        liveops::Placements& placements;
        liveops::FeatureManager& features;
    } needs;
    bool hasAlreadySeen = false, wasWarned = false;  // once a run
    liveops::NoBreakPopUp loggedOut{needs.placements, "LogoutNatively", liveops::Turn::Account,
                                    [this](auto& views) { return TellOfLogout(views); }};
    liveops::NoBreakPopUp unsupported{needs.placements, "UnsupportedAccountLogout", liveops::Turn::Account,
                                      [this](auto& views) { return TellOfUnsupportedAccount(views); }};
    liveops::CanBreakPopUp expiring{needs.placements, "FacebookExpiringWarning", liveops::Turn::Someday,
                                    [this](auto& views, bool& breakFlow) { return WarnOfExpiry(views, breakFlow); }};

    // Whoever is on the map already need not play first to hear of it.
    Fiber telling;
    On leaves{needs.account.UserChanged, [this](auto* user) {
                  if (!user) telling.Start(TellAtMap());
              }};

    Routine<> TellAtMap();
    Routine<> TellOfLogout(views::IViewPresentation& views);
    Routine<> TellOfUnsupportedAccount(views::IViewPresentation& views);
    Routine<> WarnOfExpiry(views::IViewPresentation& views, bool& breakFlow);
};

}  // namespace features::account
