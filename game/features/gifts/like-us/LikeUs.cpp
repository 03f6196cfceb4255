#include "game/features/gifts/like-us/LikeUs.h"

#include "engine/device/Simulators.h"
#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::like_us {

bool* LikeUsPersistableState::Of(SocialPlatform platform) {
    switch (platform) {
        case SocialPlatform::Facebook:
            return &FacebookFreeGiftConsumed;
        case SocialPlatform::Twitter:
            return &TwitterFreeGiftConsumed;
        case SocialPlatform::Instagram:
            return &InstagramFreeGiftConsumed;
        case SocialPlatform::YouTube:
            return &YouTubeFreeGiftConsumed;
        case SocialPlatform::None:
            break;
    }
    return nullptr;
}

void LikeUsPersistableState::MergeFromOther(const LikeUsPersistableState& newest, const LikeUsPersistableState*) {
    FacebookFreeGiftConsumed |= newest.FacebookFreeGiftConsumed;
    TwitterFreeGiftConsumed |= newest.TwitterFreeGiftConsumed;
    InstagramFreeGiftConsumed |= newest.InstagramFreeGiftConsumed;
    YouTubeFreeGiftConsumed |= newest.YouTubeFreeGiftConsumed;
}

void LikeUsSigns::ConfigureForPlatform(SocialPlatform platform) const {
    for (auto [sign, its] : {std::pair(facebook, SocialPlatform::Facebook),
                             {twitter, SocialPlatform::Twitter},
                             {instagram, SocialPlatform::Instagram},
                             {youTube, SocialPlatform::YouTube}})
        if (sign) sign->SetActive(its == platform);
}

const SocialConfig::Page* LikeUsSystem::CurrentPlatform() const {
    for (auto& page : config->Platforms)
        if (const bool* isClaimed = state->Of(page.Platform); isClaimed && !*isClaimed) return &page;
    return nullptr;
}

void LikeUsSystem::Refresh() {
    button.Refresh();
    auto* page = CurrentPlatform();
    if (button.Live() && page)
        if (auto* signs = button.Live()->GetObject().FindBelow<LikeUsSigns>(engine::Inactive::Include))
            signs->ConfigureForPlatform(page->Platform);
}

Routine<> LikeUsSystem::Show() {
    if (!CurrentPlatform()) co_return;
    SocialConfig::Page page = *CurrentPlatform();  // the service may change its list meanwhile
    page.Rewards = needs.inventory.WhatCanBeGiven(std::move(page.Rewards));
    auto& view = Create<LikeUsView>("Social/LikeUsView");
    view.signs->ConfigureForPlatform(page.Platform);
    if (page.Rewards.empty()) {  // then its sign stands there alone, and large
        view.words->SetText(L::Get("News from the garden"));
        view.signs->GetTransform().SetLocalPosition(view.gift->transform.LocalPosition());
        view.signs->GetTransform().SetLocalScale(2);
        view.gift->SetActive(false);
    }
    if (!co_await views::Ask<bool>(needs.views, view, {{view.ConfirmClicked, true}})) co_return;
    // His other phone may have got it while he was reading this.
    const bool isClaimed = std::exchange(*state->Of(page.Platform), true);
    if (isClaimed) co_return engine::OpenAddress(page.AppURL);
    auto gift = needs.rewards.Grant(page.Rewards, "LikeUsFreebie");
    state.Save();
    Refresh();
    engine::OpenAddress(page.AppURL);
    if (page.Rewards.empty()) co_return;
    DefaultGiftRewardData show;
    show.RewardTier = GiftRewardTier::Gold;
    co_await needs.rewards.Show(gift, show);
}

}  // namespace features::like_us
