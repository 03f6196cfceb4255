#include "engine/window/Window.h"

#include <SDL.h>

#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/ApplicationTestTypes.h"

namespace engine {

namespace {

struct WindowTest : testing::Test {
    WindowTest() { Window::Open({.title = "test", .visible = false, .draws = false}); }
    ~WindowTest() override {
        Window::Close();
        Input::Reset();
        TakeBackQuit();
    }
    static void Press(SDL_Keycode key, SDL_Keymod with = KMOD_NONE, SDL_Scancode place = SDL_SCANCODE_UNKNOWN) {
        SDL_Event event{.type = SDL_KEYDOWN};
        event.key.keysym.sym = key;
        event.key.keysym.scancode = place;
        event.key.keysym.mod = with;
        SDL_PushEvent(&event);
        Window::PumpEvents();
        Input::BeginFrame();
    }
};

}  // namespace

TEST_F(WindowTest, ItsCrossClosesTheGameWhateverOtherWindowsItHas) {
    SDL_Event event{.type = SDL_WINDOWEVENT};
    event.window.event = SDL_WINDOWEVENT_CLOSE;
    for (event.window.windowID = 1; !SDL_GetWindowFromID(event.window.windowID);) ++event.window.windowID;
    SDL_PushEvent(&event);
    Window::PumpEvents();
    EXPECT_TRUE(Application::IsQuitting());
}

TEST_F(WindowTest, WhatIsPastedStaysOneTextAndDoesNotSendItself) {
    Window::CopyText("Two\nlines\n");
    Press(SDLK_v, KMOD_LCTRL);
    EXPECT_EQ(Input::TypedText(), "Two lines");
    Press(SDLK_v);
    EXPECT_EQ(Input::TypedText(), "");
}

// On a Cyrillic keyboard the key writes an м, also with Ctrl.
TEST_F(WindowTest, KeysOfOtherAlphabetsGoByTheirPlace) {
    constexpr SDL_Keycode em = 0x43C;
    Window::CopyText("Rosa");
    Press(em, KMOD_LCTRL, SDL_SCANCODE_V);
    EXPECT_EQ(Input::TypedText(), "Rosa");
    Press(em, KMOD_NONE, SDL_SCANCODE_V);
    EXPECT_EQ(Input::TypedText(), "") << "its letter comes by itself";

    const auto type = [](SDL_Keymod held) {
        SDL_SetModState(held);
        SDL_Event event{.type = SDL_TEXTINPUT};
        strcpy(event.text.text, "м");
        SDL_PushEvent(&event);
        Window::PumpEvents();
        Input::BeginFrame();
        SDL_SetModState(KMOD_NONE);
        return Input::TypedText();
    };
    EXPECT_EQ(type(KMOD_NONE), "м");
    EXPECT_EQ(type(KMOD_LCTRL), "");
    EXPECT_EQ(type(static_cast<SDL_Keymod>(KMOD_LCTRL | KMOD_RALT)), "м");
}

TEST(ScreenTest, FramesComeAsOftenAsUsualOrMore) {
    const std::pair<int, int> framesOnScreens[] = {{0, 0},    {50, 50},  {59, 59},  {60, 60},  {75, 75},  {90, 90},
                                                   {119, 59}, {120, 60}, {144, 72}, {165, 82}, {240, 60}, {360, 60}};
    for (const auto& [screen, frames] : framesOnScreens)
        EXPECT_EQ(screen / Window::RefreshesPerFrame(screen), frames) << screen;
}

}  // namespace engine
