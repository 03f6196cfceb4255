#pragma once

// A booster is presented, and some of it are given, when the player first comes to a level with it unlocked.

#include "engine/base/Collections.h"
#include "game/levelplay/BoosterPlay.h"
#include "game/levelplay/CharacterChoice.h"

namespace levelplay {

struct RECORD("boosterUnlocks") BoosterUnlockState {
    KEY("granted") std::vector<std::string> GrantedBoosters;
    void MergeFromOther(const BoosterUnlockState& newest, const BoosterUnlockState* last);
};

class BoosterUnlockModel {
public:
    explicit BoosterUnlockModel(persistence::UserSettings& settings) : state(settings) {}
    bool WereFreeBoostersGranted(const Booster& booster) const {
        return Contains(state->GrantedBoosters, booster.Id());
    }
    void SetFreeBoostersGranted(const Booster& booster);

private:
    const persistence::Saved<BoosterUnlockState> state;
};

class COMPONENT() BoosterUnlockedView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> nameLabel;
    FIELD() Handle<ui::UILabel> descriptionLabel;
    FIELD() Handle<ui::UILabel> amountLabel;
    FIELD() Handle<ui::UISprite> sprite;
    BUTTON(OnClicked) Event<> Clicked;
};

// By how many there are: their order, and how much higher each of them stands.
class ASSET() BoostersUnlockedViewCustomLayoutProperties : public engine::DataAsset {
public:
    struct PriorityPlacementRules {
        FIELD() int NumberOfElements = 0;
        FIELD() std::vector<std::string> Priority;  // a rule that lacks one of them is passed over
    };
    struct HeightOffset {
        FIELD() int ChildIndex = 0;
        FIELD() float HeightOffsetY = 0;
    };
    struct HeightOffsetRules {
        FIELD() int NumberOfElements = 0;
        FIELD() std::vector<HeightOffset> Offset;
    };
    FIELD() std::vector<PriorityPlacementRules> priorityPlacementRules;
    FIELD() std::vector<HeightOffsetRules> heightOffsetRules;

    void Sort(std::vector<std::string>& boosterIds) const;
    float HeightOf(size_t place, size_t count) const;
};

// Several at once; only those that are chosen before a level.
class COMPONENT() BoostersUnlockedView : public views::UIView {
public:
    FIELD() Handle<ui::UIElement> gridLayout;
    FIELD() Handle<engine::Template> itemTemplate;
    BUTTON(OnClicked) Event<> Clicked;
};
class COMPONENT() BoosterInBoostersUnlockedView : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> amountLabel;
    FIELD() Handle<ui::UISprite> sprite;
};

class BoosterUnlockController {
public:
    BoosterUnlockController(BoosterModel& model, BoosterUnlockModel& unlocks, ConfigGetter<BoosterConfig> config,
                            economy::InventoryService& inventory, economy::VisualInventory& visualInventory,
                            views::IViewPresentation& views, PlayFlowEvents& flows);

private:
    Routine<> CheckForNewBoosterUnlocks();
    Routine<> UnlockAndGrant(std::vector<std::string> boosterIds);

    BoosterModel& model;
    BoosterUnlockModel& unlocks;
    const ConfigGetter<BoosterConfig> config;
    economy::InventoryService& inventory;
    economy::VisualInventory& visualInventory;
    views::IViewPresentation& views;
    On flowCreated, startViewShown;
};

struct BoostersWrapperSystemComposer : composition::SystemComposer {
    struct Needs {
        economy::InventoryService& inventory;
        economy::UnlimitedItemsService& unlimitedItems;
        economy::VisualInventory& visualInventory;
        economy::IShop& shop;
        economy::IShopCatalog& catalog;
        liveops::ButtonAreaModel& areas;
        views::IViewPresentation& views;
        persistence::UserSettings& settings;
        ConfigurationService& configuration;
        MainLevelsManager& levels;
        PlayFlowEvents& flows;
        PlayLevelFactory& playLevels;
        RpgModel& characters;
    } needs;
    PROVIDES BoosterModel model{needs.inventory,
                                needs.unlimitedItems,
                                needs.levels,
                                {"BoosterRocket", "BoosterMissile", "BoosterBomb", "BoosterCross", "BoosterMagic",
                                 "BoosterClearSingle", "BoosterClearCross"}};
    PROVIDES BoosterUnlockModel unlockModel{needs.settings};
    PROVIDES BoosterUnlockController unlockController{
        model,           unlockModel,           needs.configuration.GetConfiguration<BoosterConfig>(),
        needs.inventory, needs.visualInventory, needs.views,
        needs.flows};
    PROVIDES BoosterButtonsListener buttonsListener{model, needs.areas, needs.visualInventory};
    BoosterSelectionController selection{buttonsListener, needs.visualInventory, needs.views, needs.shop,
                                         needs.catalog};
    PROVIDES BoosterRunner runner{model, buttonsListener, needs.inventory, needs.views, needs.flows, needs.playLevels};
    CharacterChoice characterChoice{needs.characters, model,       buttonsListener,
                                    needs.views,      needs.flows, needs.playLevels};
};
using BoosterClientSystem = BoostersWrapperSystemComposer;

}  // namespace levelplay
