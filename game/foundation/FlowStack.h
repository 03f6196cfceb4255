#pragma once

// The running flows of the application: the map at the bottom, above it levels and features. A pushed flow runs on a
// fiber of its own until its routine ends; then the flow below is on top again. To be covered is a notice, not a pause:
// the flows below go on running.
//
//     flows.Push(std::make_shared<LevelFlow>(level));                // Enter, Run up to its first wait
//     co_await flows.PushAndWait(std::make_shared<ShopFlow>());      // until it has run and has been taken off
//     if (auto level = flows.Find<LevelFlow>()) …

#include "game/foundation/FiberRunner.h"

namespace foundation {

class IFlow : public IFiberRunnable {
public:
    virtual std::string Name() const;  // of its class; reports tell with it where the player is
};
std::shared_ptr<IFlow> FlowOf(std::string name, std::function<Routine<>()> run);  // one routine and no more

// Told when it comes on top and when another does; the other flow is none at the ends of the stack.
class INotifiedFlow : public IFlow {
public:
    virtual void Enter(IFlow* previousFlow) = 0;
    virtual void Leave(IFlow* nextFlow) = 0;
};

// The same, and the change waits for its routines.
class IFlowWithTransitions : public IFlow {
public:
    virtual Routine<> Enter(IFlow* oldFlow) = 0;
    virtual Routine<> Leave(IFlow* newFlow) = 0;
    virtual void LeaveInstantly() = 0;  // the whole stack is cleared
};

class FlowStack {
public:
    Event<IFlow*, IFlow*> Changed;  // the new flow on top and the old one

    IFlow* Top() const { return top.get(); }
    const std::vector<std::shared_ptr<IFlow>>& TraverseStack() const { return stack; }  // the lowest first

    void Push(std::shared_ptr<IFlow> flow);
    Routine<> PushAndWait(std::shared_ptr<IFlow> flow);

    template <class T> std::shared_ptr<T> Find() const {  // the lowest of this kind
        for (auto& flow : stack)
            if (auto found = std::dynamic_pointer_cast<T>(flow)) return found;
        return nullptr;
    }
    template <class T> bool IsFlowInStack() const { return Find<T>() != nullptr; }

    // Ends all flows; only the one on top is told, and Changed is not raised.
    void TerminateAll();

    void Step() { fiberRunner.Step(); }  // a step more than the frame's
    bool FibersAreDone() const { return fiberRunner.IsDone(); }

private:
    Routine<> PushRunAndPop(std::shared_ptr<IFlow> flow);
    Routine<> Pop();
    Routine<> ChangeTop(std::shared_ptr<IFlow> flow);

    std::vector<std::shared_ptr<IFlow>> stack;
    std::shared_ptr<IFlow> top;
    FiberRunner fiberRunner;  // the last member: what it ends refers to the others
};

using IFlowStack = FlowStack;

// A service in the place of something that lives a while: the container keeps it for the whole run.
template <class T> std::shared_ptr<T> Lent(T& service) { return {std::shared_ptr<void>(), &service}; }

}  // namespace foundation
