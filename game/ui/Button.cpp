#include "game/ui/Button.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "game/ui/UICamera.h"

namespace ui {

using engine::Clock;

static constexpr double secondsToRead = 0.7, pauseAfterHaste = 0.4;

UIButton* GetButton(const Component& component) { return component.GetObject().Get<UIButton>(); }

bool UIButton::CountsPresses() const {
    return !mustBeRead || (readAt && Clock::RealTime() >= std::max(*readAt, UICamera::UncoveredAt() + secondsToRead));
}

void UIButton::ReadAnew() { readAt.reset(); }

void UIButton::FireEvent() {
    if (!CountsPresses()) {
        if (readAt) readAt = std::max(*readAt, Clock::RealTime() + pauseAfterHaste);
        return;
    }
    Handle<UIButton> self = this;
    timeSinceLastEventFired = 0;
    Clicked.Raise(*this);
    if (self) AnyClicked.Raise(*this);
    if (!self || !receiver || methodName.empty()) return;
    LastActivatedButton = this;
    LastActivatedMethod = methodName;
    const UIEvent event{&GetObject(), ID, payload};
    if (!receiver->Send(methodName, event))
        engine::LogError("Nothing on '{}' handles '{}' of the button '{}'", receiver->Path(), methodName,
                         GetObject().Path());
}

void UIButton::OnClick() {
    if (!IsEnabled() || clickType != ClickType::Click) return;
    Handle<UIButton> self = this;
    PressedDown.Raise(*this);
    if (self) FireEvent();
    if (self) ButtonReleased.Raise(*this);
}

void UIButton::OnPress(bool down) {
    if (!IsEnabled()) return;
    if (!down) return Release();
    isPressed = isOnButton = wasHeld = true;
    pressTimeStamp = Clock::Time();
    Handle<UIButton> self = this;
    PressedDown.Raise(*this);
    if (self && clickType != ClickType::Click) FireEvent();
}

void UIButton::Release() {
    const bool looksPressed = isPressed && isOnButton;
    isPressed = isOnButton = false;
    if (looksPressed) ButtonReleased.Raise(*this);
}

void UIButton::OnHeld(bool over) {
    if (!IsEnabled() || over == wasHeld) return;
    wasHeld = over;
    if (!isPressed) return;
    isOnButton = over;
    (over ? PressedDown : ButtonReleased).Raise(*this);
}

void UIButton::Disabled() { Release(); }

void UIButton::Update() {
    if (!readAt) readAt = Clock::RealTime() + secondsToRead;
    if (clickOnEscapeKey && !UICamera::InputDisabled() && IsEscapeForMe && IsEscapeForMe(*this)) return FireEvent();
    // A finger lifted while input was locked is never reported: whatever holds nothing lets go.
    if (isPressed && (UICamera::InputDisabled() || !UICamera::AnyPointerHeld())) return Release();
    if (clickType != ClickType::Hold || !isPressed || !isOnButton) return;
    const float rate = pressSpeedCurve.Evaluate(static_cast<float>(Clock::Time() - pressTimeStamp));
    timeSinceLastEventFired += Clock::FrameTime();
    if (rate > 0 && 1 / rate < timeSinceLastEventFired) FireEvent();
}

}  // namespace ui
