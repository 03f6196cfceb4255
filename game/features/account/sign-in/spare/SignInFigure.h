#pragma once

// The button to sign in as a figure, which moves in another way where there are several accounts to choose from:
//
//     OnComponent<SocialLoginButtonSkeletal> figures{Timing::Start, [this](auto& figure) {
//                                                        figure.Play(needs.authentication.GetValidExternalAccountTypes());
//                                                    }};

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/foundation/Names.h"

namespace features::account {

class COMPONENT() SocialLoginButtonSkeletal : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletonAnimation;
    FIELD() std::string multiplatePlatformsAnimation, singlePlatformsAnimation;

    void Play(const std::vector<std::string>& accountTypes) const {
        skeletonAnimation->GetTracks().Set(
            0, accountTypes.size() < 2 ? singlePlatformsAnimation : multiplatePlatformsAnimation, true);
    }
};

}  // namespace features::account
