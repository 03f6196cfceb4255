#include "game/features/teams/window/Banners.h"

#include "game/ui/Sprite.h"

namespace features::teams {

const Banner& BannerSpriteContainer::GetBanner(const std::string& id) const {
    const auto found = std::ranges::find(banners, id, &Banner::id);
    return found == banners.end() ? defaultBanner : *found;
}

const BannerSpriteContainer& BannersOf(const TeamAssets& assets) {
    static const BannerSpriteContainer none;
    const auto all = assets.Load<BannerSpriteContainer>("TeamBannerAssets/BannerSpriteContainer");
    return all ? *all : none;
}

void ShowEmblem(const TeamAssets& assets, ui::UISprite& sprite, const std::string& banner) {
    sprite.SetSprite(banner.empty() ? "EmblemNone" : BannersOf(assets).GetBanner(banner).spriteName);
}

}  // namespace features::teams
