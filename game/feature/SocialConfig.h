#pragma once

// The game's pages in social networks, and what who visits one gets once; and what a player may do with his account.

#include "game/economy/Items.h"
#include "game/foundation/Configuration.h"

namespace features {

enum class SocialPlatform { None, Facebook, Twitter, Instagram, YouTube };

struct CONFIG("SocialConfig") SocialConfig {
    struct Page {
        KEY("Platform") SocialPlatform Platform = SocialPlatform::None;
        KEY("AppURL") std::string AppURL;
        KEY("Rewards") std::vector<economy::ItemAmount> Rewards;
    };
    KEY("Platforms") std::vector<Page> Platforms;
    KEY("LevelRequired") int LevelRequired = 0;  // nobody likes what he has not seen yet
    KEY("LoginEnabled") DESCRIPTION("Has no effect: AccountTypes says who can sign in") bool LoginEnabled = false;
    KEY("DeleteAccountEnabled") bool DeleteAccountEnabled = true;
};

}  // namespace features
