#pragma once

// Plays back what the rules did. They answer a tap in no time at all, while what is seen takes its own: each reaction
// is recorded with the logic time at which it happened, and begins once the visual time has come there.
//
//     runner.SyncronizeLogicTime();            // a tap: from here on things happen now
//     runner.Run(Pop(piece));                  // begins with the next frame
//     runner.IncrementLogicTime(0.3f);         // the next hit lands later
//     runner.Run([&] { piece.Hide(); });       // 0.3 s after the pop

#include "game/foundation/Routine.h"

namespace match3 {

class EventRunner {
public:
    // Instant: everything runs to its end as it is recorded. For boards that are only looked at.
    explicit EventRunner(bool instant = false) : Instant(instant) {}

    void Run(Routine<> code, float runAhead = 0);
    void Run(std::function<void()> action, float runAhead = 0);

    // Begins what is due, in the order of recording, and steps all that has begun.
    void Update(float dt);
    void Clear();

    void IncrementLogicTime(float dt);
    void SyncronizeLogicTime();  // logic time is now
    void CatchupLogicTime() { LogicTime = maximumLogicTime; }

    bool AnyRunning() const { return !runs.empty(); }
    bool AnyPending() const;  // something has not begun

    float LogicTime = 0;
    float Time = 0;
    int LogicStep = 0;  // counts the changes of logic time; 0 while the board is built for the first time
    bool Paused = false;
    const bool Instant;
    Event<> LogicTimeChanged;

private:
    struct TimedRun {
        float timeStamp;
        std::function<void()> action;
        Fiber fiber{FiberBucket::Manual};
        bool Step();  // true: something is left
    };
    void Record(std::shared_ptr<TimedRun> run);

    std::vector<std::shared_ptr<TimedRun>> runs;
    float maximumLogicTime = 0;
};

}  // namespace match3
