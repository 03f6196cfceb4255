/*
 * Opens the SDL window and its OpenGL ES context, turns SDL's events into calls of Input,
 * Application and Device, and paces the frames. Open comes first, since it makes the window and
 * sets the current device; after that PumpEvents takes in what happened and Show presents the
 * picture and waits. Close ends the device and the background threads before it deletes the
 * contexts they use. The handles and times are shared by all functions here, so there is one main
 * window at a time.
 */
#include "engine/window/Window.h"

#include <SDL.h>
#include <malloc.h>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"

namespace engine {

namespace {

SDL_Window* window = nullptr;
SDL_GLContext context = nullptr;
SDL_Window* secondWindow = nullptr;  // never shown; for the thread that makes large textures
SDL_GLContext secondContext = nullptr;
SDL_Haptic* vibrator = nullptr;
bool isVisible = false;
// All three are seconds of Clock::Stopwatch: when the next frame may begin, when the screen can
// take another picture, and when a hurry ends.
double nextFrame = 0, nextPicture = 0, hurriesUntil = 0;
double frameTime = 1.0 / Application::TargetFrameRate;

// Where a keyboard writes no Latin letters, a key is known by its place.
SDL_Keycode LatinSign(const SDL_Keysym& key) {
    // Arrows and other keys without a sign carry the scancode bit and must stay as they are. A
    // Cyrillic letter on the V key has a code above 0x7F without that bit, so it becomes SDLK_v,
    // and pasting works there too.
    const bool isOther = key.sym > 0x7F && !(key.sym & SDLK_SCANCODE_MASK);
    const bool isLetter = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
    return isOther && isLetter ? SDLK_a + (key.scancode - SDL_SCANCODE_A) : key.sym;
}

std::optional<Key> KeyOf(SDL_Keycode code) {
    switch (code) {
        case SDLK_ESCAPE:
        case SDLK_AC_BACK:
            return Key::Escape;
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
            return Key::Return;
        case SDLK_SPACE:
            return Key::Space;
        case SDLK_DELETE:
            return Key::Delete;
        case SDLK_TAB:
            return Key::Tab;
        case SDLK_LEFT:
            return Key::Left;
        case SDLK_RIGHT:
            return Key::Right;
        case SDLK_UP:
            return Key::Up;
        case SDLK_DOWN:
            return Key::Down;
        case SDLK_w:
            return Key::W;
        case SDLK_a:
            return Key::A;
        case SDLK_s:
            return Key::S;
        case SDLK_d:
            return Key::D;
        default:
            return std::nullopt;
    }
}

// SDL counts window units from the top; the game counts pixels from the bottom.
Vec2 Place(float x, float y) {
    int width = 1, height = 1;
    SDL_GetWindowSize(window, &width, &height);
    const Vec2 screen = Device::ScreenSize();
    // In a window of 360 x 640 units with 720 x 1280 pixels, the point (90, 160) becomes (180,
    // 1280 - 320) = (180, 960).
    return {x * screen.x / width, screen.y - y * screen.y / height};
}

void FollowScreen() {
    SDL_DisplayMode mode{};
    // The index is negative when SDL can't tell the display; the first one is taken then.
    SDL_GetCurrentDisplayMode(std::max(SDL_GetWindowDisplayIndex(window), 0), &mode);
    const int refreshes = Window::RefreshesPerFrame(mode.refresh_rate);
    // Two refreshes per frame at 144 a second make 2 / 144, about 13.9 ms. A rate of 0 means that
    // it is unknown, so the target rate is used.
    frameTime = mode.refresh_rate > 0 ? double(refreshes) / mode.refresh_rate : 1.0 / Application::TargetFrameRate;
    if (context) SDL_GL_SetSwapInterval(refreshes);
}

void UpdateSize() {
    int width = 0, height = 0;
    // On a dense screen the drawable has more pixels than the window has units. Without a context
    // there is no drawable to ask, and units count as pixels.
    if (context) {
        SDL_GL_GetDrawableSize(window, &width, &height);
    } else {
        SDL_GetWindowSize(window, &width, &height);
    }
    // An empty size is passed over, and the last good one stays in force.
    if (width > 0 && height > 0) Device::SetScreenSize({width, height});
}

// What was copied elsewhere is written as if it had been typed, but nothing in it ends or deletes what is being written.
void Paste() {
    char* copied = SDL_GetClipboardText();
    std::string text(copied ? copied : "");
    SDL_free(copied);
    // Typed gets "\b" and "\n" as commands elsewhere, so control signs become spaces: "ab\ncd\n"
    // ends up as "ab cd". The cast matters: bytes of UTF-8 above 0x7F may be negative as char and
    // would be blanked as well.
    for (char& sign : text)
        if (static_cast<unsigned char>(sign) < ' ') sign = ' ';
    // If nothing but spaces is left, the search gives npos, npos + 1 is 0, and the whole text is
    // erased.
    text.erase(text.find_last_not_of(' ') + 1);
    Input::Typed(text);
}

void Report(const SDL_Event& event) {
    // With a modifier key the mouse has a second finger, on the other side of the middle: a pinch.
    static bool pinching = false;
    constexpr int64_t mirrored = -2;
    auto mirror = [](Vec2 place) { return Device::ScreenSize() - place; };
    switch (event.type) {
        case SDL_QUIT:
            return Application::Quit();
        case SDL_WINDOWEVENT:
            // The hidden second window has events of its own, and its being hidden or closed must
            // not count as the game's.
            if (event.window.windowID != SDL_GetWindowID(window)) return;
            switch (event.window.event) {
                case SDL_WINDOWEVENT_FOCUS_LOST:
                    return Application::SetFocus(false);
                case SDL_WINDOWEVENT_FOCUS_GAINED:
                    return Application::SetFocus(true);
                case SDL_WINDOWEVENT_MINIMIZED:
                case SDL_WINDOWEVENT_HIDDEN:
                    return Application::SetHidden(true);
                case SDL_WINDOWEVENT_RESTORED:
                case SDL_WINDOWEVENT_SHOWN:
                    return Application::SetHidden(false);
                case SDL_WINDOWEVENT_SIZE_CHANGED:
                    return UpdateSize();
                case SDL_WINDOWEVENT_DISPLAY_CHANGED:
                    return FollowScreen();
                case SDL_WINDOWEVENT_CLOSE:  // the second window is still there, so nobody quits by himself
                    return Application::Quit();
                default:
                    return;
            }
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP: {
            const bool down = event.type == SDL_MOUSEBUTTONDOWN;
            const Vec2 place = Place(event.button.x, event.button.y);
            if (event.button.button != SDL_BUTTON_LEFT)
                return Input::ButtonChanged(event.button.button == SDL_BUTTON_RIGHT ? 1 : 2, down);
            if (down) {
                Input::PointerDown(Input::Mouse, place);
                // The modifier is looked at only when the button goes down. Letting go of it
                // during the pinch changes nothing; the flag makes sure that the second finger is
                // lifted together with the first.
                pinching = SDL_GetModState() & (KMOD_CTRL | KMOD_ALT);
                if (pinching) Input::PointerDown(mirrored, mirror(place));
            } else {
                Input::PointerUp(Input::Mouse, place);
                if (std::exchange(pinching, false)) Input::PointerUp(mirrored, mirror(place));
            }
            return;
        }
        case SDL_MOUSEMOTION: {
            const Vec2 place = Place(event.motion.x, event.motion.y);
            Input::PointerMoved(Input::Mouse, place);
            if (pinching) Input::PointerMoved(mirrored, mirror(place));
            return;
        }
        case SDL_MOUSEWHEEL:
            return Input::WheelMoved(event.wheel.preciseY);
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP: {
            const Vec2 screen = Device::ScreenSize();
            // SDL gives fingers as fractions of the window, from the top: y = 0.25 on 1280 pixels
            // is 960 from the bottom.
            const Vec2 place{event.tfinger.x * screen.x, (1 - event.tfinger.y) * screen.y};
            if (event.type == SDL_FINGERDOWN) Input::PointerDown(event.tfinger.fingerId, place);
            if (event.type == SDL_FINGERMOTION) Input::PointerMoved(event.tfinger.fingerId, place);
            if (event.type == SDL_FINGERUP) Input::PointerUp(event.tfinger.fingerId, place);
            return;
        }
        case SDL_KEYDOWN:
        case SDL_KEYUP: {
            const bool down = event.type == SDL_KEYDOWN;
            // Stands before the filter for repeats, so a held key goes on deleting, while
            // KeyChanged hears of a press just once.
            if (down && event.key.keysym.sym == SDLK_BACKSPACE) Input::Typed("\b");
            if (down && (event.key.keysym.sym == SDLK_RETURN || event.key.keysym.sym == SDLK_KP_ENTER))
                Input::Typed("\n");
            if (down && LatinSign(event.key.keysym) == SDLK_v && event.key.keysym.mod & KMOD_CTRL) Paste();
            auto key = event.key.repeat ? std::nullopt : KeyOf(LatinSign(event.key.keysym));
            if (key) Input::KeyChanged(*key, down);
            return;
        }
        case SDL_TEXTINPUT:
            // Some keyboards write a letter with Ctrl, too. AltGr, which may come as Ctrl and Alt, does write.
            if (const int held = SDL_GetModState(); held & KMOD_CTRL && !(held & (KMOD_ALT | KMOD_MODE))) return;
            return Input::Typed(event.text.text);
        case SDL_APP_LOWMEMORY:
            return Application::LowMemory.Raise();
        default:
            return;
    }
}

// On a virtual clock all happens on one thread, so that every run goes the same way.
std::function<void(bool)> MakeSecondContext() {
    if (Clock::IsVirtual()) return {};
    // Sharing is with the context that is current at creation, so the main one must exist and be
    // current by now.
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
    secondWindow = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (secondWindow) secondContext = SDL_GL_CreateContext(secondWindow);
    // Creating a context makes it current, so the main one is put back, also after a failure.
    // Without a second context the empty function tells the device that there is none.
    SDL_GL_MakeCurrent(window, context);
    if (!secondContext) return {};
    // Binds the second context to the thread that calls it, or with false releases it from that
    // thread.
    return [](bool use) { SDL_GL_MakeCurrent(secondWindow, use ? secondContext : nullptr); };
}

// A desktop of 768 pixels still shows all of it, with its frame; on one with more pixels than usual it is no stamp.
std::pair<int, int> SizeOnDesktop() {
    constexpr int usual = 960, frame = 72;
    SDL_Rect desktop{0, 0, 1920, 1080};
    SDL_GetDisplayUsableBounds(0, &desktop);
    // With 1080 usable pixels the height is 960 and the width 540. With 768 it is 768 - 72 = 696
    // by 391, and with 2160 three quarters, 1620 by 911.
    const int height = std::min(std::max(usual, desktop.h * 3 / 4), desktop.h - frame);
    return {height * 9 / 16, height};
}

void SetIcon(const std::string& file) {
    const auto picture = file.empty() ? nullptr : Texture::Decode(file);
    if (!picture) return;
    auto pixels = picture->Pixels();
    // The surface only borrows the pixels, which must outlive it. SDL keeps a copy of its own for
    // the icon, so both can go afterwards.
    auto* surface = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), picture->width, picture->height, 32,
                                                       picture->width * 4, SDL_PIXELFORMAT_BGRA32);
    SDL_SetWindowIcon(window, surface);
    SDL_FreeSurface(surface);
}

// Large blocks go back to the system once they are free, or else pictures leave holes that nothing fills.
void KeepMemoryTight() {
    // Blocks from 256 KiB on are mapped one by one and unmapped when freed. Free space at the end
    // of the heap is returned above 1 MiB, and at most two arenas keep many threads from each
    // holding a reserve.
    mallopt(M_MMAP_THRESHOLD, 256 << 10);
    mallopt(M_TRIM_THRESHOLD, 1 << 20);
    mallopt(M_ARENA_MAX, 2);
}

}  // namespace

void Window::Open(const WindowOptions& options) {
    KeepMemoryTight();
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // Input mirrors them itself
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the first click plays, too
    SDL_SetHint(SDL_HINT_VIDEO_HIGHDPI_DISABLED, "0");
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");  // without a driver it says so; the older way ends the program
    isVisible = options.visible;
    if (!isVisible) {
        // Must be set before SDL_Init, which chooses the driver, and replaces a choice made
        // outside.
        setenv("SDL_VIDEODRIVER", options.draws ? "offscreen" : "dummy", 1);
        if (!getenv("XDG_RUNTIME_DIR")) setenv("XDG_RUNTIME_DIR", "/tmp", 1);
    }
    if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_EVENTS) != 0)
        throw std::runtime_error(fmt::format("No window: {}", SDL_GetError()));
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    // SDL may settle for a driver without a desktop, and the game would run unseen. Whoever names
    // a driver in the environment gets it without this check.
    if (isVisible && !getenv("SDL_VIDEODRIVER") && driver != "x11" && driver != "wayland")
        throw std::runtime_error(
            "No window: there is no desktop here, neither DISPLAY nor WAYLAND_DISPLAY leads to one");
    KeepAwake(false);  // the library does so by itself
    // These attributes must be set before the window and the context are created, or they have no
    // effect on them.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    const Uint32 flags = (options.draws ? SDL_WINDOW_OPENGL : 0) | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
    const auto [width, height] = options.width ? std::pair(options.width, options.height)
                                 : isVisible   ? SizeOnDesktop()
                                               : std::pair(720, 1280);
    window =
        SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
    if (!window) throw std::runtime_error(fmt::format("No window: {}", SDL_GetError()));
    SetIcon(options.icon);
    if (options.draws) {
        context = SDL_GL_CreateContext(window);
        if (!context) throw std::runtime_error(fmt::format("No OpenGL ES 3: {}", SDL_GetError()));
    }
    // Comes after the context, since the size in pixels is asked of the drawable, and before the
    // device is made.
    UpdateSize();
    if (isVisible) FollowScreen();
    if (options.draws) {
        Device::SetCurrent(MakeGlDevice(MakeSecondContext()));
    } else {
        auto device = std::make_unique<RecordingDevice>();
        device->keeps = false;
        Device::SetCurrent(std::move(device));
    }
    SDL_StartTextInput();
}

void Window::PumpEvents() {
    SDL_Event event;
    while (SDL_PollEvent(&event)) Report(event);
    // Doesn't return until the pause is over or the program quits. Events are still reported,
    // since one of them has to end the pause, and the wait of at most 200 ms lets WhilePaused be
    // raised even when none come.
    while (Application::IsPaused() && !Application::IsQuitting()) {  // no frames meanwhile
        if (SDL_WaitEventTimeout(&event, 200)) Report(event);
        Application::WhilePaused.Raise();
    }
}

void Window::Show() {
    // On a virtual clock the picture is presented even if nobody sees the screen.
    if (context && (Device::IsScreenSeen || Clock::IsVirtual())) {
        Device::Current()->Present();
        SDL_GL_SwapWindow(window);
        nextPicture = Clock::Stopwatch() + frameTime;
    }
    if (Clock::IsVirtual()) return;
    // The swap interval does nothing in software, so the loop itself waits out the frame.
    const double now = Clock::Stopwatch();
    constexpr double leastTime = 0.001;  // others work, too
    // On time, the plan moves by exactly one frame, so small delays don't add up: with a plan of
    // 10.000 and frames of 0.016, a call at 10.010 sleeps until 10.016. A call at 10.050 starts
    // afresh from there without a wait, instead of rushing through the missed frames.
    nextFrame = now < hurriesUntil ? now + leastTime : std::max(nextFrame + frameTime, now);
    if (nextFrame > now) std::this_thread::sleep_for(std::chrono::duration<double>(nextFrame - now));
}

int Window::RefreshesPerFrame(int refreshRate) {
    // With a target of 60, a rate of 119 gives 120 / 60 = 2, where without the added one it would
    // be 1. Slow screens and an unknown rate of 0 get 1, never 0, by which FollowScreen would make
    // frames of no length.
    return std::max((refreshRate + 1) / Application::TargetFrameRate, 1);  // some call 119.88 in a second 119
}

void Window::Hurry(float seconds) { hurriesUntil = Clock::Stopwatch() + seconds; }
bool Window::IsPictureDue() {
    const double now = Clock::Stopwatch();
    // Outside a hurry hurriesUntil lies in the past, so a picture is due at once. During one, it
    // is due when a frame's time has passed since the last picture, or when the hurry ends, if
    // that is sooner.
    return now >= std::min(hurriesUntil, nextPicture);
}

void Window::Close() {
    // The device goes while its context still exists. Each handle is set to null as it is deleted,
    // so a second Close doesn't delete it again.
    Device::SetCurrent(nullptr);
    Background::EndAll();  // a thread that has made textures needs the driver until its end
    if (secondContext) SDL_GL_DeleteContext(std::exchange(secondContext, nullptr));
    if (secondWindow) SDL_DestroyWindow(std::exchange(secondWindow, nullptr));
    if (context) SDL_GL_DeleteContext(std::exchange(context, nullptr));
    if (window) SDL_DestroyWindow(std::exchange(window, nullptr));
    SDL_Quit();
}

float Window::PixelsPerInch() {
    // The window stands for a phone of 2.7 inches across, whatever the monitor.
    return Device::ScreenSize().x / 2.7f;
}

void Window::OpenAddress(const std::string& url) {
    if (!url.starts_with("https://") && !url.starts_with("http://") && !url.starts_with("market://"))
        return LogWarning("An address of this kind is not opened: {}", url);
    if (SDL_OpenURL(url.c_str()) != 0) LogWarning("Can't open {}: {}", url, SDL_GetError());
}

void Window::BringToFront() {
    if (!window) return;
    SDL_RestoreWindow(window);
    SDL_RaiseWindow(window);
}

bool Window::FindVibrator() {
    if (!isVisible || SDL_InitSubSystem(SDL_INIT_HAPTIC) != 0) return false;
    // Stops at the first device that opens and can rumble; one that opens but can't is closed
    // again. A vibrator found earlier is kept.
    for (int i = 0; i < SDL_NumHaptics() && !vibrator; ++i) {
        vibrator = SDL_HapticOpen(i);
        if (vibrator && SDL_HapticRumbleInit(vibrator) != 0) SDL_HapticClose(std::exchange(vibrator, nullptr));
    }
    return vibrator != nullptr;
}

void Window::Vibrate(float strength, float seconds) {
    if (vibrator) SDL_HapticRumblePlay(vibrator, strength, static_cast<Uint32>(seconds * 1000));
}

void Window::KeepAwake(bool awake) { awake ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver(); }

void Window::ShowAlert(const std::string& title, const std::string& text, const std::string& button) {
    // With no visible window nobody could answer the box, and the program would wait for ever.
    if (!isVisible) return;
    const SDL_MessageBoxButtonData answer{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, 0, button.c_str()};
    const SDL_MessageBoxData box{SDL_MESSAGEBOX_ERROR, window, title.c_str(), text.c_str(), 1, &answer, nullptr};
    SDL_ShowMessageBox(&box, nullptr);
}

void Window::CopyText(const std::string& text) { SDL_SetClipboardText(text.c_str()); }

}  // namespace engine
