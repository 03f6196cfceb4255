/*
 * Collects what the window reports and turns it into the state of one frame. Reports change the
 * pointers, the values ending in Next and the queues of the switches; BeginFrame takes these over,
 * and the getters read the result. All of it lives in the one state object. A pointer that shows
 * as the mouse also feeds the queue of button 0, and an open TextEntry gets the keys last, once
 * the frame's changes are known.
 */
#include "engine/input/Input.h"

#include "engine/base/Clock.h"
#include "engine/input/TextEntry.h"

namespace engine {

namespace {

constexpr int buttonCount = 3, keyCount = static_cast<int>(Key::Count);

// Something that is up or down. Changes wait for the next frame; at most one of them shows in a frame.
struct Switch {
    struct Change {
        bool down, cancelled = false;
        std::optional<Vec2> place = {};  // of the pointer then; it may have moved on since
    };
    bool held = false, wentDown = false, wentUp = false, wasCancelled = false;
    std::deque<Change> waiting;

    // Shows one waiting change and returns its place, if it has one. A press and release from the
    // same frame thus show in two frames. A repeated press of a held key uses up a frame but isn't
    // a new press.
    std::optional<Vec2> BeginFrame() {
        wentDown = wentUp = wasCancelled = false;
        if (waiting.empty()) return std::nullopt;
        const Change change = waiting.front();
        waiting.pop_front();
        wentDown = change.down && !held;
        wentUp = !change.down && held;
        wasCancelled = wentUp && change.cancelled;
        held = change.down;
        return change.place;
    }
};

// Goes from fresh to ending to over, each shown in a frame of its own, and is erased in the frame
// after that.
struct Pointer {
    int64_t id;
    Touch touch;
    bool isFirst = false;  // also shows as the mouse
    bool fresh = true, ending = false, cancelled = false, moved = false, over = false;
    Vec2 start, position;
    double downAt = Clock::RealTime();
    bool hasLeft = false;  // the place where it went down

    // Held for more than 0.3 seconds without ever having gone far from its start.
    bool IsResting() const {
        constexpr double aWhile = 0.3;  // seconds
        return !ending && !hasLeft && Clock::RealTime() - downAt > aWhile;
    }
};

struct State {
    std::vector<Pointer> pointers;
    std::vector<Touch> touches;
    std::array<Switch, buttonCount> buttons;
    std::array<Switch, keyCount> keys;
    Vec2 mouse{0, 0}, mouseNext{0, 0};
    float wheel = 0, wheelNext = 0;
    std::string typed, typedNext;
    bool multiTouch = true, anythingDown = false;

    // Skips pointers that are ending, so the same id can go down again before its last end has
    // been shown.
    Pointer* Find(int64_t id) {
        for (auto& pointer : pointers)
            if (pointer.id == id && !pointer.ending) return &pointer;
        return nullptr;
    }
} state;

}  // namespace

const std::vector<Touch>& Input::Touches() { return state.touches; }
Vec2 Input::MousePosition() { return state.mouse; }
bool Input::MouseHeld(int button) { return state.buttons[button].held; }
bool Input::MouseWentDown(int button) { return state.buttons[button].wentDown; }
bool Input::MouseWentUp(int button) { return state.buttons[button].wentUp; }
bool Input::MouseWasCancelled(int button) { return state.buttons[button].wasCancelled; }
float Input::Wheel() { return state.wheel; }
bool Input::KeyHeld(Key key) { return state.keys[static_cast<int>(key)].held; }
bool Input::KeyWentDown(Key key) { return state.keys[static_cast<int>(key)].wentDown; }
bool Input::KeyWentUp(Key key) { return state.keys[static_cast<int>(key)].wentUp; }
bool Input::AnythingWentDown() { return state.anythingDown; }
const std::string& Input::TypedText() { return state.typed; }
void Input::SetMultiTouch(bool on) { state.multiTouch = on; }

void Input::PointerDown(int64_t id, Vec2 position) {
    // A second press of an id that is still down is ignored, as is any further finger while
    // multi-touch is off.
    if (state.Find(id) || (!state.multiTouch && !std::ranges::all_of(state.pointers, &Pointer::ending))) return;
    int finger = 0;
    // A finger that is ending keeps its number until its end has been shown, or two touches of one
    // frame would share it.
    auto isTaken = [&](auto& other) { return !other.over && other.touch.finger == finger; };
    while (std::ranges::any_of(state.pointers, isTaken)) ++finger;
    for (auto& other : state.pointers)
        if (other.isFirst && other.IsResting()) {
            other.isFirst = false;
            // Queued before the new finger's press, so the mouse goes up, without a click, one
            // frame before it goes down again.
            state.buttons[0].waiting.push_back({.down = false, .cancelled = true, .place = other.position});
        }
    // A quick second tap begins before the first one's end has been shown.
    const bool isFirst =
        std::ranges::none_of(state.pointers, [](auto& other) { return other.isFirst && !other.ending; });
    state.pointers.push_back({.id = id,
                              .touch = {finger, position, TouchPhase::Began},
                              .isFirst = isFirst,
                              .start = position,
                              .position = position});
    if (isFirst) {
        state.mouseNext = position;
        state.buttons[0].waiting.push_back({.down = true, .place = position});
    }
}

void Input::PointerMoved(int64_t id, Vec2 position) {
    constexpr float wobble = 15;  // pixels
    auto* pointer = state.Find(id);
    if (pointer) {
        // Collected over all reports since the last frame; a move there and back still counts as
        // one.
        pointer->moved |= pointer->position != position;
        pointer->position = position;
        // Stays set even if the finger returns: it is no longer a resting one.
        pointer->hasLeft |= glm::distance(position, pointer->start) > wobble;
    }
    // Without a press the mouse still moves the position, but a finger that isn't the first never
    // does.
    if (pointer ? pointer->isFirst : id == Mouse) state.mouseNext = position;
}

void Input::PointerUp(int64_t id, Vec2 position, bool cancelled) {
    auto* pointer = state.Find(id);
    if (!pointer) return;
    // Before ending is set, because PointerMoved wouldn't find the pointer afterwards and the last
    // position would be lost.
    PointerMoved(id, position);
    pointer->ending = true;
    pointer->cancelled = cancelled;
    if (pointer->isFirst)
        state.buttons[0].waiting.push_back({.down = false, .cancelled = cancelled, .place = position});
}

void Input::ButtonChanged(int button, bool down) {
    // Button 0 is fed by the pointers alone; numbers outside the range are dropped.
    if (button > 0 && button < buttonCount) state.buttons[button].waiting.push_back({down});
}
void Input::WheelMoved(float by) { state.wheelNext += by; }
void Input::KeyChanged(Key key, bool down) { state.keys[static_cast<int>(key)].waiting.push_back({down}); }
void Input::Typed(std::string_view text) { state.typedNext += text; }

void Input::ReleaseAll() {
    for (size_t i = 0; i < state.pointers.size(); ++i)
        PointerUp(state.pointers[i].id, state.pointers[i].position, true);
    for (auto& key : state.keys)
        if (key.held || !key.waiting.empty()) key.waiting.push_back({false});
    // For a button that isn't down this shows nothing.
    for (int i = 1; i < buttonCount; ++i) state.buttons[i].waiting.push_back({.down = false, .cancelled = true});
}

void Input::BeginFrame() {
    std::erase_if(state.pointers, [](auto& pointer) { return pointer.over; });
    state.touches.clear();
    state.anythingDown = false;
    for (auto& pointer : state.pointers) {
        // Began comes first even if the pointer is already ending, and keeps the place where it
        // went down.
        if (std::exchange(pointer.fresh, false)) {
            pointer.touch.phase = TouchPhase::Began;
            state.anythingDown = true;
        } else if (pointer.ending) {
            pointer.touch.phase = pointer.cancelled ? TouchPhase::Cancelled : TouchPhase::Ended;
            pointer.touch.position = pointer.position;
            pointer.over = true;
        } else {
            pointer.touch.phase = std::exchange(pointer.moved, false) ? TouchPhase::Moved : TouchPhase::Still;
            pointer.touch.position = pointer.position;
        }
        state.touches.push_back(pointer.touch);
    }
    state.mouse = state.mouseNext;
    for (auto& button : state.buttons) {
        // A change of the button brings its own place, which counts for this frame instead of the
        // latest position.
        if (auto place = button.BeginFrame()) state.mouse = *place;
        state.anythingDown |= button.wentDown;
    }
    for (auto& key : state.keys) {
        key.BeginFrame();
        state.anythingDown |= key.wentDown;
    }
    state.wheel = std::exchange(state.wheelNext, 0.f);
    state.typed = std::exchange(state.typedNext, {});
    // After the keys have had their turn, since Escape has to show as pressed. It is also true in
    // the frame that finishes the entry, so the Return that ends it reaches nobody else.
    if (TextEntry::TakeKeys(state.typed, KeyWentDown(Key::Escape))) {
        state.typed.clear();
        const bool leavesArrows = TextEntry::LeavesArrows();
        for (int i = 0; i < static_cast<int>(Key::Count); ++i) {
            // Relies on the order in Key: Tab, Left, Right, Up and Down stand together.
            const bool isArrow = i >= static_cast<int>(Key::Tab) && i <= static_cast<int>(Key::Down);
            auto& key = state.keys[static_cast<size_t>(i)];
            // With held cleared too, letting the key go later shows no release.
            if (!leavesArrows || !isArrow) key.held = key.wentDown = key.wentUp = false;
        }
    }
}

// Also drops all that waits and turns multi-touch on again.
void Input::Reset() { state = State(); }

}  // namespace engine
