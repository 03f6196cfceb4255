#pragma once

// Bubbles that pop up beside what they explain and go with the next tap anywhere. Kind `tooltip`.
//
//     button info -> OnClicked            # on the tooltip's own object
//
//     tooltip.Initialize({{"Coin", "250"}, {"Life", "30m"}});      // a RewardTooltip: pictures with amounts
//     tooltip.Show();

#include "engine/scene/Curve.h"
#include "engine/scene/Template.h"
#include "game/ui/Layouts.h"
#include "game/views/View.h"

namespace views {

// A box is as far to the side as it takes to be whole in its view; its child "arrow" stays at what it explains.
void KeepInView(Object& box, const engine::Transform& explained);

// The press that closes a bubble. It may be a slow tap on what opens it, which doesn't open it again.
class ClosingPress {
public:
    bool Closes(bool isOpen);  // in each frame
    bool IsHeld() const { return isHeld; }

private:
    bool isHeld = false;
};

class COMPONENT() HideableTooltip : public Component {
public:
    FIELD() Handle<Object> tooltipPivot;  // what is shown and scaled
    FIELD() engine::Curve tooltipCurve;
    FIELD() float tooltipTime = 0.18f;
    FIELD() bool manualHide = false;  // taps don't close it

    Event<> Shown;   // as it begins to come
    Event<> Hidden;  // when it has gone

    virtual bool ReadyToShow() const { return true; }
    bool IsOpen() const { return tooltipOpen; }
    void Show();
    void ShowForDuration(float seconds);  // and it goes by itself
    void ShowInstantly();
    void HideInstantly();
    // One bubble for many things: it goes from the one at once, and is free for the other. False: the press was one on what it
    // stood at, and has closed it there.
    bool MoveTo(Vec2 place);
    HANDLER void OnClicked(UIEvent) {
        if (!closingPress.IsHeld()) Show();
    }

protected:
    void Update() override;
    void Disabled() override;
    virtual void Place() {}  // before it is seen

private:
    Routine<> ShowTooltip();
    Routine<> ShowAndHide(float seconds);
    Routine<> HideTooltip();
    bool tooltipOpen = false;
    ClosingPress closingPress;
    Fiber fiber;
};

// Says what is in a chest or behind a goal.
class COMPONENT() RewardTooltip : public HideableTooltip {
public:
    struct Item {
        std::string sprite, amount;  // as it is shown
    };
    FIELD() Handle<UILabel> tooltipLabel;                 // for a text in place of items
    FIELD() Handle<UILabel> progressLabel;                // where there is one
    FIELD() Handle<engine::Template> rewardItemTemplate;  // has a sprite and a label
    FIELD() Handle<UILayout> rewardLayout;                // its children are the items
    FIELD() Handle<UIElement> boxSprite;
    FIELD() bool controlBoxSize = true;     // as wide as its content
    FIELD() bool controlXposition = false;  // and then to the left of what it explains
    FIELD() float tooltipWidthPerItem = 50;
    FIELD() float tooltipWidthBase = 5;
    FIELD() float tooltipWidthForText = 5;

    bool ReadyToShow() const override { return initialized; }
    void Initialize(const std::vector<Item>& items);
    void Initialize(const std::vector<Item>& items, int progress, int total);
    void Initialize(const std::string& text);
    void SetColor(const Color& color);  // of the amounts
    void SetNewLabelAmounts(const std::vector<Item>& items);

protected:
    void Place() override;

private:
    std::vector<UILabel*> Amounts() const;
    void KeepInList();
    void Turn();  // between above and below what it explains
    bool initialized = false, isTurned = false;
};

}  // namespace views
