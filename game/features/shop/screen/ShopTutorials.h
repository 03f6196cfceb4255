#pragma once

// Shows a player the day's gift in the shop, once: as he first opens it, or on the map when he has come far without it.
// Whoever had played for long before there was a shop is told of it by a pop-up. The steps are in TutorialsDatabase.list.

#include "engine/scene/Colliders.h"
#include "game/composition/LifeCycle.h"
#include "game/features/shop/screen/ShopScreen.h"
#include "game/levelplay/MainLevels.h"
#include "game/tutorials/Tutorials.h"

namespace features::shop {

class COMPONENT() TutorialPlacement : public views::UIView {
public:
    BUTTON(OnConfirmPressed) Event<> Confirmed;
};

struct ShopTutorials : composition::SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        ConfigurationService& configuration;
        composition::ApplicationLifeCycleEvents& life;
        levelplay::MainLevelsManager& levels;
        tutorials::Tutorials& tutorials;
        Placements& placements;
        store::Store& store;
        ShopScreen& screen;
    } needs;
    static constexpr auto PersistId = "ShopTutorial";
    const ConfigGetter<ShopViewConfig> config = needs.configuration.GetConfiguration<ShopViewConfig>();
    const std::shared_ptr<ILocalStorageString> existing = needs.storage.Signed("Shop", "NewShopExistingUser");

    On boot{needs.life.BootCompleted, [this] { Remember(); }};
    composition::Step conditions{[this] {
        needs.tutorials.AddModel("ShopTutorialModel", {});
        needs.tutorials.AddCondition("Shop/ExistingPlayers", [this] { return IsExistingPlayer() && CanLeadToShop(); });
        needs.tutorials.AddCondition("Shop/NewPlayersGuided",
                                     [this] { return !IsExistingPlayer() && CanLeadToShop(); });
        needs.tutorials.AddCondition("Shop/NewPlayersUnguided", [this] { return !IsExistingPlayer() && CanRun(); });
    }};
    CanBreakPopUp news{needs.placements, "NewShopTutorial", Turn::Someday,
                       [this](auto& views, bool& breakFlow) { return TellOfShop(views, breakFlow); }};

    bool IsExistingPlayer() const { return existing->Load() == "True"; }
    Event<bool> StatusUpdated;  // at each start: whether he is one

private:
    void Remember();
    bool HasReachedMinimumLevel() const;
    bool CanRun() const;
    bool CanLeadToShop() const;  // from the map; asked in both places, since the hint goes on there
    Routine<> TellOfShop(views::IViewPresentation& views, bool& breakFlow);
};

}  // namespace features::shop
