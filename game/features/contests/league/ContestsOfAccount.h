#pragma once

// Leagues and garden shows belong to the player's account: who logs out leaves them there, and finds them at his next login.

#include "game/accounts/Account.h"
#include "game/composition/SystemComposer.h"
#include "game/liveops/FeatureManager.h"

namespace features::contests {

struct ContestsOfAccount : composition::SystemComposer {
    struct Needs {
        liveops::FeatureManager& features;
        accounts::Account& account;
    } needs;
    std::string user = needs.account.GetCloudUser() ? needs.account.GetCloudUser()->CloudId : "";
    On changed{needs.account.UserChanged, [this](const accounts::CloudUser* now) {
                   const std::string before = std::exchange(user, now ? now->CloudId : "");
                   if (!before.empty()) needs.features.PlayerLeft(before);
                   if (now) needs.features.PlayerCame(user);
               }};
};

}  // namespace features::contests
