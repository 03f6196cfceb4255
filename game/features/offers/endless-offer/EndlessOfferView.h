#pragma once

// A path of gifts, as the player sees it: the one in front is for now, the others wait behind it. Once it is taken, all others
// come one step nearer.

#include "game/economy/RewardGrid.h"
#include "game/views/TimerLabel.h"

namespace features::offers {

using namespace economy;

class COMPONENT() EndlessOfferTierWidget : public engine::Component {
public:
    FIELD() Handle<RewardGrid> rewards;
    FIELD() Handle<ui::UISprite> chest;                   // for more than fits on a step
    FIELD() Handle<views::RewardTooltip> inChest;         // a tap on it
    FIELD() std::vector<Handle<engine::Object>> inFront;  // shown only there
    FIELD() std::vector<Handle<engine::Object>> waiting;  // shown only behind
    FIELD() Handle<engine::Object> free;                  // what costs nothing looks so
    FIELD() Handle<ui::UILabel> price;
    FIELD() Handle<ui::UILabel> priceDisabled;
    FIELD() Handle<engine::Object> button, taken, lock;
    FIELD() engine::Curve btnScaleCurve = engine::Curve::EaseInOut(0, 1, 0.15f, 0);  // once it is pressed
    FIELD() engine::Curve checkMarkScaleCurve =                                      // and then
        engine::Curve({{0, 0, 0, 3}, {0.25f, 1.3f, 0, 0}, {0.4f, 1, 0, 0}, {0.6f, 1, 0, 0}});
    FIELD() float smallSize = 0, mediumSize = 0, largeSize = 0;  // of 3, 2 or 1 things; 0: as their grid has it

    int position = 0;  // on the path

    struct Content {
        int position = 0;
        std::vector<ItemAmount> rewards;
        std::string chest;  // its sprite; empty: they lie open
        std::string price;
        bool isFree = false;
    };
    void Show(const InventoryService& inventory, const Content& content);
    void ShowPrice(const std::string& text);
    void SetInFront(bool isInFront);
    Routine<> Tick();    // its button makes room for a check mark
    Routine<> Unlock();  // it is about to be in front

private:
    std::optional<Vec2> usualSize;  // of things in the grid
};

class COMPONENT() EndlessOfferView : public views::UIView {
public:
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() std::vector<Handle<EndlessOfferTierWidget>> tierWidgets;  // the one in front first
    FIELD() std::vector<std::string> chests;                          // sprites; a tier names one by its number, from 1
    // Of a step nearer.
    FIELD() engine::Curve animationCurve = engine::Curve::EaseInOut();
    FIELD() float duration = 0.4f;
    FIELD() float delayBetweenMovements = 0.07f;
    BUTTON(OnClose) Event<> Dismissed;
    BUTTON(ClaimTier) Event<> Claimed;

    using Content = EndlessOfferTierWidget::Content;
    void Show(const InventoryService& inventory, const std::vector<Content>& tiers);
    // The one in front has been taken, and `last` comes into sight.
    Routine<> Advance(InventoryService& inventory, Content last);

private:
    struct Step {
        Vec3 place;
        float size;
    };
    Routine<> Move(Handle<engine::Object> tier, Step from, Step to, float delay) const;
    std::vector<Step> steps;
};

}  // namespace features::offers
