#pragma once

// For a while each main level brings two stars: an item, whose amount is seconds. Whoever is playing as its time runs out has a
// last chance: that level still counts. A player without main levels gets unlimited lives in its place.

#include "game/economy/Inventory.h"
#include "game/economy/TimedItems.h"
#include "game/feature/MapButton.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayFlow.h"
#include "game/liveops/Placements.h"

namespace economy {
class VisualInventory;
}

namespace features::double_stars {

using namespace economy;
using namespace liveops;

class COMPONENT() DoubleStarsView : public views::UIView {
public:
    FIELD() Handle<Object> playButtonPivot;
    FIELD() Handle<Object> continueButtonPivot;
    FIELD() Handle<Object> timer;
    BUTTON(PlayButtonClick) Event<> PlayClicked;
    BUTTON(DissmisButtonClick) Event<> DismissClicked;
};

struct DoubleStars : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
        UnlimitedItemsService& unlimitedItems;
        VisualInventory& visualInventory;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayFlowEvents& flows;
        levelplay::LevelFlows& levelFlows;
        levelplay::LevelCompletedSequenceFactory& wonLevels;
        levelplay::LevelPlaces& places;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
    } needs;
    static constexpr auto Item = "DoubleStars";

    bool isPlaying = false, isLastChance = false;
    int SecondsLeft() const { return needs.unlimitedItems.GetTimeLeft(Item); }
    int secondsSeen = SecondsLeft();  // before the latest gift
    int SecondsSeen();                // without what is just flying to him
    bool IsActive() const { return SecondsLeft() > 0 || isLastChance; }
    bool HasStarsToWin() const { return !needs.levels.AllLevelsCompleted(); }
    bool IsOnMap() { return SecondsSeen() > 0 && HasStarsToWin(); }

    composition::Step rewards{[this] {
        needs.wonLevels.StarReward = [this] { return ItemAmount{InventoryItem::Star, IsActive() ? 2 : 1}; };
        needs.inventory.GivenInstead[Item] = [this] { return HasStarsToWin() ? "" : InventoryItem::UnlimitedLives; };
    }};
    // What is given becomes time at once.
    On given{needs.inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
                 if (change.Item != Item || change.ChangeByAmount < 1) return;
                 needs.inventory.Consume(Item, change.ChangeByAmount, "");
                 needs.unlimitedItems.Add(Item, change.ChangeByAmount, change.ProductOrCause.value_or(""),
                                          change.PurchaseSessionId.value_or(""), change.TransactionId.value_or(""));
                 isLastChance = false;
                 isNews = true;
             }};
    On expired{needs.unlimitedItems.UnlimitedItemExpired, [this](const std::string& item) {
                   if (item == Item) isLastChance = isPlaying;
               }};
    On left;
    On visited{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   isPlaying = true;
                   left = On(flow.PlayFlowEnded, [this] { isPlaying = isLastChance = false; });
               }};

    levelplay::AroundLevel around{
        needs.places,
        {.id = "DoubleStars",
         .isThere = [this] { return IsActive() && HasStarsToWin(); },
         .prize = {.look = "DoubleStars/DoubleStarsPrize", .fill = [this](Object& made) { ShowTimeLeft(made); }},
         .loses = {.look = "DoubleStars/DoubleStarsConsequenceDisplay", .isThere = [this] { return isLastChance; }}}};

    // Once after each start while it is on, and after each gift.
    bool isNews = IsActive();
    NoBreakPopUp popUp{needs.placements, "DoubleStarsPopup", Turn::Event,
                       [this](auto& views) { return Remind(views); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::Features,
                      .look = "DoubleStars/DoubleStarsMapButton",
                      .isThere = [this] { return IsOnMap(); },
                      .clicked = [this] { return Show(needs.views, true); },
                      .created = [this](ButtonAreaButton& made) { ShowTimeLeft(made.GetObject()); }}};
    // The counter of his stars tells of it, too; at other times the garden behind it can be touched there.
    MapButton counter{needs.buttons,
                      {.area = ButtonAreaCategory::None,
                       .look = "DoubleStars/DoubleStarsCounterButton",
                       .isThere = [this] { return IsOnMap(); },
                       .clicked = [this] { return Show(needs.views, true); }}};

    Routine<> Show(views::IViewPresentation& views, bool canPlay);

private:
    void ShowTimeLeft(Object& made);
    Routine<> Remind(PlacementViewMediator& views);
};
using DoubleStarsSystemBuilder = DoubleStars;

}  // namespace features::double_stars
