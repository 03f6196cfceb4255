#pragma once

// The pictures by which teams are known. They are data of the teams' bundle, so a new one needs no new build; a game whose
// bundle lacks it shows the default one.
//
//     ShowEmblem(assets, *sprite, team.Banner);

#include "engine/base/Asset.h"
#include "game/features/teams/team/TeamAssets.h"
#include "game/ui/Names.h"

namespace features::teams {

struct Banner {
    FIELD() std::string id;
    FIELD() std::string spriteName;  // in the atlas of who shows it
};

class ASSET() BannerSpriteContainer : public engine::DataAsset {
public:
    FIELD() Banner defaultBanner;
    FIELD() std::vector<Banner> banners;  // in the order in which they are offered
    const Banner& GetBanner(const std::string& id) const;
};

const BannerSpriteContainer& BannersOf(const TeamAssets& assets);
void ShowEmblem(const TeamAssets& assets, ui::UISprite& sprite, const std::string& banner);  // none: an empty shield

}  // namespace features::teams
