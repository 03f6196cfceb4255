#pragma once

// The buttons of boosters: before a level, and below the board. A tap selects one or puts it back; of one that the player
// lacks it offers some for sale.

#include "game/composition/ComponentLifecycle.h"
#include "game/economy/Shop.h"
#include "game/views/View.h"

namespace economy {
class InventoryLabel;
class VisualInventory;
}  // namespace economy
namespace liveops {
class ButtonAreaButton;
class ButtonAreaModel;
}  // namespace liveops
namespace views {
class IViewPresentation;
}

namespace levelplay {

class Booster;
class BoosterModel;

class COMPONENT() BoosterButton : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UISprite> lockedIcon;
    FIELD() Handle<economy::InventoryLabel> amount;
    FIELD() Handle<ui::UISprite> badge;  // behind the amount, as wide as that
    // Each is there in its state only.
    FIELD() Handle<Object> emptyPivot;  // a tap offers some for sale
    FIELD() Handle<Object> notEmptyPivot;
    FIELD() Handle<Object> selectedPivot;
    FIELD() Handle<Object> lockedPivot;
    FIELD() Handle<Object> unlockedPivot;
    FIELD() Handle<Object> freePivot;
    FIELD() Handle<Object> unlimitedPivot;
    FIELD() Handle<ui::UILabel> unlimitedTimerLabel;
    FIELD() Handle<Object> lockedTooltipPivot;
    FIELD() Handle<ui::UILabel> lockedTooltipLabel;

    void StartListen(Booster& booster, economy::VisualInventory& inventory);
    levelplay::Booster* Booster() const { return booster; }
    void RefreshVisuals();
    void ShowLockedTooltip();
    static std::string FormatAsHoursMinutesAndSeconds(int totalSeconds);

protected:
    void Update() override;

private:
    void FitBadge(int owned);
    Routine<> DisplayTooltip();
    levelplay::Booster* booster = nullptr;
    const economy::VisualInventory* inventory = nullptr;
    int shownSeconds = -1;
    On selected, freed;
    Fiber tooltip;
};

// Where boosters lie on a screen. There is no such place before the first of them is unlocked.
class COMPONENT() BoosterShelf : public engine::Component {
public:
    FIELD() Handle<Object> suggestion;  // says that one could take some along
    void ShowSuggestion() { suggesting.Start(Suggest()); }

private:
    Routine<> Suggest();  // until the next touch
    Fiber suggesting;
};

class BoosterButtonsListener {
public:
    BoosterButtonsListener(BoosterModel& model, liveops::ButtonAreaModel& areas, economy::VisualInventory& inventory);

    Event<Booster&> BoosterButtonClicked;
    BoosterButton* GetButton(const Booster& booster) const;  // that is on screen; or none
    // By default all that are to be seen, those that are unlocked first before the others.
    void UpdateBoosterLists(std::optional<std::vector<std::string>> preGame,
                            std::optional<std::vector<std::string>> inGame);
    const std::vector<std::string>& PreGameBoosters() const { return preGameBoosters; }  // that are offered now
    void ShowSuggestion() {
        if (startShelf) startShelf->ShowSuggestion();
    }
    // As if the player had tapped it.
    void ReportBoosterButtonClicked(Booster& booster) { BoosterButtonClicked.Raise(booster); }

private:
    std::vector<std::string> DefaultList(bool preGame) const;
    void RegisterButtons(const std::string& category, const std::vector<std::string>& ids);
    void ButtonCreated(liveops::ButtonAreaButton& button, Booster& booster);

    BoosterModel& model;
    liveops::ButtonAreaModel& areas;
    economy::VisualInventory& inventory;
    std::vector<Handle<BoosterButton>> visibleButtons;
    std::vector<std::string> preGameBoosters;
    Handle<BoosterShelf> startShelf;
    composition::OnComponent<BoosterShelf> shelves;
};

class COMPONENT() BuyBoosterView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UILabel> amount;
    FIELD() Handle<ui::UILabel> price;
    BUTTON(BuyClicked) Event<> Bought;
};

class BoosterSelectionController {
public:
    BoosterSelectionController(BoosterButtonsListener& buttons, economy::VisualInventory& visualInventory,
                               views::IViewPresentation& views, economy::IShop& shop, economy::IShopCatalog& catalog);

private:
    void Clicked(Booster& booster);
    Routine<> Buy(std::shared_ptr<economy::Purchase> purchase, int price, levelplay::Booster* booster);

    BoosterButtonsListener& buttons;
    economy::VisualInventory& visualInventory;
    views::IViewPresentation& views;
    economy::IShop& shop;
    economy::IShopCatalog& catalog;
    Booster* current = nullptr;  // tapped last
    On clicked;
    Fiber buying;
};

}  // namespace levelplay
