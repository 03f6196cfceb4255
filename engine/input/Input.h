#pragma once

// Fingers, mouse, keys and typed text as they stand in this frame. The window (or a script) reports what happens as it
// happens; BeginFrame makes it the state of the frame. Positions are pixels from the lower left corner.
//
// The first finger also shows as mouse button 0, and the mouse as finger 0: whoever reads one must not read the other. A thumb
// that only rests on the screen gives this place to the next finger.

#include "engine/base/Math.h"

namespace engine {

enum class TouchPhase { Began, Moved, Still, Ended, Cancelled };

struct Touch {
    int finger;  // the lowest number that was free, from 0
    Vec2 position;
    TouchPhase phase;
};

enum class Key { Escape, Return, Space, Delete, Tab, Left, Right, Up, Down, W, A, S, D, Count };

class Input {
public:
    static const std::vector<Touch>& Touches();
    static Vec2 MousePosition();
    static bool MouseHeld(int button = 0);
    static bool MouseWentDown(int button = 0);
    static bool MouseWentUp(int button = 0);
    static bool MouseWasCancelled(int button = 0);  // it went up, but nobody has let it go: no click
    static bool MouseClicked(int button = 0) { return MouseWentUp(button) && !MouseWasCancelled(button); }
    static float Wheel();
    static bool KeyHeld(Key key);
    static bool KeyWentDown(Key key);
    static bool KeyWentUp(Key key);
    static bool AnythingWentDown();         // a key, a button or a finger
    static const std::string& TypedText();  // of this frame; '\b' and '\n' for backspace and return

    static void SetMultiTouch(bool on);  // off: only the first finger counts

    // What the window reports. A press shorter than a frame still shows: it ends in the next one.
    static void PointerDown(int64_t pointer, Vec2 position);
    static void PointerMoved(int64_t pointer, Vec2 position);
    static void PointerUp(int64_t pointer, Vec2 position, bool cancelled = false);
    static constexpr int64_t Mouse = -1;               // the pointer of the mouse's left button
    static void ButtonChanged(int button, bool down);  // the other buttons
    static void WheelMoved(float by);
    static void KeyChanged(Key key, bool down);
    static void Typed(std::string_view text);
    static void ReleaseAll();  // the window has lost the focus

    static void BeginFrame();
    static void Reset();
};

}  // namespace engine
