#pragma once

// The page of an app at Facebook. Pages that the game shows come with their whole address (game/feature/SocialConfig.h).

#include "engine/device/Simulators.h"

namespace platform {

inline void OpenFacebookApp(std::string_view facebookAppId, std::string_view host = "www.facebook.com") {
    engine::OpenAddress(fmt::format("https://{}/{}", host, facebookAppId));
}

}  // namespace platform
