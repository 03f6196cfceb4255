#pragma once

// Texts and pictures that change with time.
//
//     timer.Setup(secondsLeft, {.TimeFormatOptions = UnifiedTimerFormatting});
//     On over{timer.TimerExpired, [&] { … }};

#include "engine/scene/Curve.h"
#include "game/foundation/Localization.h"
#include "game/views/View.h"

namespace views {

struct TimerOptions {
    bool StartUpdatingImmediately = true;
    std::string TimesUpLocalizedString = L::Get("Ended");
    int TimeFormatOptions = 0;
    std::function<int64_t()> SecondsLeft;  // asked again each time, where the end may move
};

// Counts down, twice a second. What has no end shows no time.
class COMPONENT() TimerWithLabel : public Component {
public:
    using Options = TimerOptions;
    FIELD() Handle<UILabel> timeLeftLabel;

    Event<> TimerExpired;  // once for each Setup, unless its end moves

    void Setup(float seconds, Options with = {});
    void StartUpdating();
    void StopUpdating() { isRunning = false; }  // the label keeps its text

protected:
    void Update() override;

private:
    void UpdateTimerLabel();
    Options options{.TimesUpLocalizedString = ""};  // the build makes some before there are languages
    double secondsLeft = 0, lastTimerUpdateTimestamp = 0, nextUpdate = 0;
    bool isRunning = false, isOver = false, isEndless = false;
};

// Several things at one place, one after the other: each turns like a card and is the next one. Runs until it is ended.
struct ItemCycle {
    Handle<Object> pivot;                              // of them all
    std::vector<std::vector<Handle<UIWidget>>> items;  // the widgets of each
    engine::Curve scaleAnimationCurve;                 // of the width; 0 in the middle
    float scaleAnimationDuration = 0.5f;
};
Routine<> AnimateItemSequence(ItemCycle cycle);

}  // namespace views
