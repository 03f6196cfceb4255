#pragma once

// A tap reaches the board as a point, and every clickable piece there learns of it. What a tap does is decided by those
// who listen to the pieces (Merging.h).

#include "game/match3/Board.h"

namespace match3 {

class BOARDCOMPONENT(17) Clickable : public Component<Clickable> {
public:
    KEY("AllowDoubleClickToActivate") bool AllowDoubleClickToActivate = true;

    void Click() { Clicked.Raise(*this); }
    void Clone(const Clickable& source) { AllowDoubleClickToActivate = source.AllowDoubleClickToActivate; }

    Event<Clickable&> Clicked;
};

class ClickSystem : public SystemOf<BoardPosition, Clickable> {
public:
    void Click(Point position);

    std::function<bool(Entity&)> Predicate;  // when set, only pieces that it accepts are tapped
    std::function<void()> Clicked;           // after each tapped piece
    Event<Point> LocationClicked;            // on every tap, before any piece learns of it
};

// A piece that holds back taps for a while when it acts or leaves the board.
class BOARDCOMPONENT(40) InputBlocker : public Component<InputBlocker> {
public:
    KEY("blockDurationWhenRemoved") float BlockDurationWhenRemoved = 0;

    void InvokeBlockInput() { BlockInput.Raise(*this); }
    void Clone(const InputBlocker& source) { BlockDurationWhenRemoved = source.BlockDurationWhenRemoved; }

    Event<InputBlocker&> BlockInput;
};

// Whether the piece is in focus when the board appears.
class BOARDCOMPONENT(39) InitialFocus : public Component<InitialFocus> {
public:
    KEY("focusOnBoardInitialization") bool FocusOnBoardInitialization() const { return focus; }
    void SetFocusOnBoardInitialization(bool value) {
        if (std::exchange(focus, value) != value) FocusChanged.Raise(value);
    }
    void OnFocusChanged(bool focused) { FocusChanged.Raise(focused); }  // the value stays

    void Clone(const InitialFocus& source) { SetFocusOnBoardInitialization(source.focus); }

    Event<bool> FocusChanged;

private:
    bool focus = false;
};

// Asks for the piece to be drawn in front of the others.
class BOARDCOMPONENT(52) ZModifier : public Component<ZModifier> {
public:
    void Foreground() { OnForeground.Raise(); }
    void Clone(const ZModifier&) {}

    Event<> OnForeground;
};

class BOARDCOMPONENT(47) Swappable : public Component<Swappable> {
public:
    bool IsSelected() const { return selected; }
    void ToggleSelect() {
        selected = !selected;
        (selected ? Selected : Deselected).Raise(*this);
    }
    void Select() {
        if (!selected) ToggleSelect();
    }
    void Deselect() {
        if (selected) ToggleSelect();
    }
    void OnSwapped() { Swapped.Raise(*this); }

    void Clone(const Swappable&) {}

    Event<Swappable&> Selected, Deselected, Swapped;

private:
    bool selected = false;
};

}  // namespace match3
