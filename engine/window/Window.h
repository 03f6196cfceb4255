#pragma once

// The phone-shaped window, or an invisible one of the same size. Reports what SDL tells to Input and Application.

#include "engine/base/Math.h"

namespace engine {

struct WindowOptions {
    std::string title;
    std::string icon = {};      // a picture's file
    int width = 0, height = 0;  // 0: as a phone looks on this desktop; 720 x 1280 if it is invisible
    bool visible = true;
    bool draws = true;  // off: nothing is drawn at all, everything else works
};

class Window {
public:
    static void Open(const WindowOptions& options);
    static void PumpEvents();
    static void Show();  // what has been drawn; waits for the rest of the frame's time, unless time is virtual
    // Each frame is seen equally long, whatever the screen: 72 come in a second on one that shows 144, 75 on one of 75.
    static int RefreshesPerFrame(int refreshRate);
    // While a bar shows how far work has come: frames don't wait, and only some of them need a picture.
    static void Hurry(float seconds);
    static bool IsPictureDue();
    static void Close();

    static void BringToFront();  // also when it is minimised
    static float PixelsPerInch();
    static void OpenAddress(const std::string& url);     // http, https and market addresses only
    static void KeepAwake(bool awake);                   // else the screen sleeps as the system says
    static bool FindVibrator();                          // of the device itself, or of a gamepad
    static void Vibrate(float strength, float seconds);  // up to 1
    static void ShowAlert(const std::string& title, const std::string& text, const std::string& button);  // waits
    static void CopyText(const std::string& text);
};

}  // namespace engine
