#pragma once

// What answers a tap: events for code, and the handler that the template names on a receiver.
//
//     {"class": "UIButton", "receiver": "/", "methodName": "PlayClicked", "payload": "3"}
//
// Whoever taps on as a window comes up hasn't read what lies under his finger. So a button that takes coins, plays a film or
// decides something for good has `mustBeRead`: it counts no press before it has been there to be read, with nothing over it.
// A press that comes earlier moves it, and nobody hears of it. Whoever raises a view's event goes past this.

#include "engine/scene/Component.h"
#include "engine/scene/Curve.h"
#include "game/ui/Names.h"

namespace engine {
class BoxCollider;
}

namespace ui {

class UIButton;

class COMPONENT() REQUIRES(engine::BoxCollider) UIButton : public Component {
public:
    enum class ClickType {
        // When it fires: released over it, at the press, again and again.
        Click = 0,
        Press = 1,
        Hold = 2
    };
    enum class ButtonMood { Neutral = 0, Confirm = 1, Dismiss = 2 };

    Event<UIButton&> PressedDown;     // it looks pressed
    Event<UIButton&> ButtonReleased;  // and no more
    Event<UIButton&> Clicked;

    FIELD() int ID = -1;
    FIELD() std::string payload;
    FIELD() Handle<Object> receiver;
    FIELD() std::string methodName;
    FIELD() bool clickOnEscapeKey = false;
    FIELD() bool mustBeRead = false;
    FIELD() ClickType clickType = ClickType::Click;
    FIELD() ButtonMood mood = ButtonMood::Neutral;
    FIELD() engine::Curve pressSpeedCurve;  // of Hold: fires a second, by the seconds held

    static inline Event<UIButton&> AnyClicked;
    static inline Handle<UIButton> LastActivatedButton;
    static inline std::string LastActivatedMethod;  // its name, also when the button has gone with its view
    // The back key went down, and the button's view is the topmost; set by the view layer.
    static inline std::function<bool(const UIButton&)> IsEscapeForMe;

    void FireEvent();
    bool CountsPresses() const;
    void ReadAnew();  // it says something else now, in the same place

    HANDLER void OnClick();
    HANDLER void OnPress(bool down);
    HANDLER void OnHeld(bool over);

protected:
    void Enabled() override { ReadAnew(); }
    void Update() override;
    void Disabled() override;

private:
    void Release();
    std::optional<double> readAt;  // none until it has been seen
    bool isPressed = false, isOnButton = false, wasHeld = false;
    double pressTimeStamp = 0;
    float timeSinceLastEventFired = 0;
};

UIButton* GetButton(const Component& component);

}  // namespace ui
