#pragma once

// Who has the whole screen: the map, a level's game screen, the merge board. A change covers the screen, lets the old
// owner go and the new one build its screen, and uncovers it; others join in by the three hook lists.
//
//     co_await screens.Push(shared_from_this());            // ends when this owner's screen is shown
//     co_await screens.Pop();                               // back to the one before
//     On clean = screens.MidChange.Register([this](ChangeInfo) { return FreeMemory(); });    // nothing is visible now

#include "engine/types/Marks.h"
#include "game/foundation/HookList.h"

namespace foundation {

class IFullScreenOwner {
public:
    virtual ~IFullScreenOwner() = default;
    virtual Routine<> ScreenAcquired() = 0;  // builds the screen; the change waits for it
    virtual void ScreenLost() = 0;
    virtual void ScreenReady() = 0;  // the change is complete and the screen is shown
};

class IFullScreenTransition {
public:
    virtual ~IFullScreenTransition() = default;
    virtual Routine<> TransitionOut() = 0;  // ends when the screen is covered
    virtual Routine<> TransitionIn() = 0;   // ends when it is uncovered
    virtual void FullyOut() = 0;            // covered, right before the owner changes
};

struct ChangeInfo {
    std::shared_ptr<IFullScreenOwner> PreviousOwner, NextOwner;  // either may be none
};

// clang-format off
COMMAND("ChangeToSameScreen",
        "Triggers the transition to the same screen to trigger placements as if it was going in and out of a level",
        "closes the console")
void ChangeToSameScreen();
// clang-format on

class FullScreenManager {
public:
    using Owner = std::shared_ptr<IFullScreenOwner>;

    explicit FullScreenManager(IFullScreenTransition& transition);
    ~FullScreenManager();

    HookList<ChangeInfo> PreChange, PostChange, MidChange;

    const Owner& Top() const { return top; }
    bool IsChanging() const { return changes > 0; }

    // With the transition. One change at a time, and none that waits for its turn: it would take the screen from whoever has
    // just begun on it. Whoever may be called during a change waits for its end, and then looks who is on top.
    Routine<> WaitForChange() const;
    Routine<> Push(Owner owner);
    Routine<> Pop();
    Routine<> ChangeToSameScreen();  // for those who wait for a return to the screen

    // Without transition and hooks; the new owner's screen is built within the call.
    void PushInstantly(Owner owner);
    void PopInstantly();

    void PrepareStackWithoutNotifications(std::vector<Owner> screenOwners);
    void PrepareStackImmediately(std::vector<Owner> screenOwners);  // only the last one is told

private:
    friend void foundation::ChangeToSameScreen();
    Routine<> ChangeWithTransition(Owner owner);
    void ChangeCurrent(Owner owner);
    void AcquireAtOnce();
    Owner TakeOff();
    int changes = 0;  // with the transition, under way

    IFullScreenTransition& transition;
    std::vector<Owner> stack;
    Owner top;
    Fiber instantFiber{FiberBucket::Manual}, commandedChange;
};

}  // namespace foundation
