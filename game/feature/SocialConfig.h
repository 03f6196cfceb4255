#pragma once

// The game's pages in social networks.

#include "game/foundation/Configuration.h"

namespace features {

enum class SocialPlatform { None, Facebook, Twitter, Instagram, YouTube };

struct CONFIG("SocialConfig") SocialConfig {
    struct Page {
        KEY("Platform") SocialPlatform Platform = SocialPlatform::None;
        KEY("AppURL") std::string AppURL;
    };
    KEY("Platforms") std::vector<Page> Platforms;
};

}  // namespace features
