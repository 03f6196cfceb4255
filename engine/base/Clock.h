#pragma once

// All time that the game knows. The frame loop moves the clocks once a frame; nothing else reads the system's clock.
// In test mode nothing moves but by Advance, so that a run gives the same result every time.

namespace engine {

class Clock {
public:
    static float FrameTime();  // seconds of this frame, scaled; inside a fixed step, the step's
    static double Time();      // game time: the sum of frame times
    static float UnscaledFrameTime();
    static double RealTime();    // since the start, unscaled
    static double PlayedTime();  // the same without what the game has slept, as while the phone is locked
    static double SceneTime();   // game time since the first scene was loaded
    static int FrameCount();
    static float TimeScale();
    static void SetTimeScale(float scale);

    static int64_t UtcMilliseconds();  // since 1970
    static int UtcOffsetSeconds();     // of local time
    static double Stopwatch();         // monotonic seconds, also within a frame
    static double MachineTime();       // the same, of the machine also in test mode: for hangs and the disk only
    static double Uptime();            // seconds since the machine was started, also those that it has slept

    // For the frame loop.
    static void BeginFrame();            // reads the system's clock, unless virtual
    static void Advance(float seconds);  // one frame of this length, real time and UTC included
    static void MarkSceneLoaded();
    static void SetFixedStep(std::optional<float> step);  // what FrameTime answers until it is taken back

    // For tests and headless runs.
    static void MakeVirtual(int64_t utcMilliseconds = 1'767'225'600'000);  // starts at 0, on 1 January 2026
    static void MakeReal();
    static bool IsVirtual();
    static void SetUtcMilliseconds(int64_t utc);  // a player who sets the device's clock
    static void SetUtcOffsetSeconds(int offset);  // or travels; on a virtual clock
};

}  // namespace engine
