#pragma once

// The game's pages elsewhere: who visits one gets a gift, once for each page. The button on the map comes after some
// levels, shows the next page, and is gone after the last.

#include "game/economy/Inventory.h"
#include "game/feature/MapButton.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/SocialConfig.h"
#include "game/levelplay/MainLevels.h"
#include "game/persistence/UserSettings.h"
#include "game/views/Presentation.h"

namespace features::like_us {

struct RECORD("lu") LikeUsPersistableState {
    KEY("fbFreebie") bool FacebookFreeGiftConsumed = false;
    KEY("twFreebie") bool TwitterFreeGiftConsumed = false;
    KEY("igFreebie") bool InstagramFreeGiftConsumed = false;
    KEY("ytFreebie") bool YouTubeFreeGiftConsumed = false;
    bool* Of(SocialPlatform platform);  // none for None
    void MergeFromOther(const LikeUsPersistableState& newest, const LikeUsPersistableState* last);
};

// Shows the one of its signs that belongs to a page.
class COMPONENT() LikeUsSigns : public engine::Component {
public:
    FIELD() Handle<Object> facebook, twitter, instagram, youTube;
    void ConfigureForPlatform(SocialPlatform platform) const;
};
class COMPONENT() LikeUsView : public views::UIView {
public:
    FIELD() Handle<LikeUsSigns> signs;
    FIELD() Handle<ui::UILabel> words;
    FIELD() Handle<Object> gift;
    BUTTON(Confirm) Event<> ConfirmClicked;
};

struct LikeUsSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        InventoryService& inventory;
        RewardGiver& rewards;
        levelplay::MainLevelsManager& levels;
    } needs;
    const ConfigGetter<SocialConfig> config = needs.configuration.GetConfiguration<SocialConfig>();
    const persistence::Saved<LikeUsPersistableState> state{needs.settings};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::TopRight,
                      .look = "Social/LikeUsButton",
                      .isThere = [this] { return CurrentPlatform() && KnowsTheGame(); },
                      .clicked = [this] { return Show(); },
                      .created = [this](auto&) { Refresh(); }}};
    On synced{needs.settings.SettingsSynced, [this] { Refresh(); }};

    const SocialConfig::Page* CurrentPlatform() const;  // the first that he has not visited; none after the last
    Routine<> Show();

private:
    bool KnowsTheGame() const { return needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired; }
    void Refresh();
};

}  // namespace features::like_us
