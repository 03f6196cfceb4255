#pragma once

// Fibers that are ended together.
//
//     FiberRunner effects;
//     effects.Run(Sparkle());                   // stepped every frame, ended with `effects`

#include "game/foundation/Routine.h"

namespace foundation {

// Several fibers in one bucket. From inside one of them others may be added, all may be ended, and the runner may go.
class FiberRunner {
public:
    explicit FiberRunner(FiberBucket bucket = FiberBucket::Update) : bucket(bucket) {}
    FiberRunner(FiberRunner&&) noexcept = default;
    ~FiberRunner();
    void Run(Routine<> code, bool stepOnce = false);
    void Step();  // each once; in bucket Update this is a step more than the frame's
    bool IsDone() const;
    void Terminate();

private:
    struct Set {
        std::list<Fiber> fibers;
        int walks = 0;  // nothing is removed from the list meanwhile
    };
    class Walk;
    FiberBucket bucket;
    std::shared_ptr<Set> set = std::make_shared<Set>();
};

}  // namespace foundation
