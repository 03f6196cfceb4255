#include "game/foundation/FlowStack.h"

#include "engine/base/ClassName.h"

namespace foundation {

// Also of a class that only one source file knows.
std::string IFlow::Name() const {
    const std::string name = engine::ClassName(typeid(*this));
    return name.substr(name.rfind(':') + 1);  // all of it where there is no namespace
}

std::shared_ptr<IFlow> FlowOf(std::string name, std::function<Routine<>()> run) {
    struct Flow : IFlow {
        Flow(std::string name, std::function<Routine<>()> run) : name(std::move(name)), run(std::move(run)) {}
        std::string Name() const override { return name; }
        Routine<> Run() override { return run(); }
        const std::string name;
        const std::function<Routine<>()> run;
    };
    return std::make_shared<Flow>(std::move(name), std::move(run));
}

void FlowStack::Push(std::shared_ptr<IFlow> flow) { fiberRunner.Run(PushRunAndPop(std::move(flow))); }

Routine<> FlowStack::PushAndWait(std::shared_ptr<IFlow> flow) {
    auto finished = std::make_shared<bool>(false);  // the flow may outlive this routine
    fiberRunner.Run(
        [](this auto, FlowStack& flows, std::shared_ptr<IFlow> flow, std::shared_ptr<bool> finished) -> Routine<> {
            co_await flows.PushRunAndPop(std::move(flow));
            *finished = true;
        }(*this, std::move(flow), finished));
    while (!*finished) co_await Frame{};
}

Routine<> FlowStack::PushRunAndPop(std::shared_ptr<IFlow> flow) {
    stack.push_back(flow);
    co_await ChangeTop(flow);
    co_await flow;
    if (top == flow) {
        co_await Pop();
    } else if (auto place = std::ranges::find(stack, flow); place != stack.end()) {
        stack.erase(place);  // another lies above it: nobody is told
    }
}

Routine<> FlowStack::Pop() {
    if (!top) co_return;
    if (auto place = std::ranges::find(stack, top); place != stack.end()) stack.erase(place);
    co_await ChangeTop(stack.empty() ? nullptr : stack.back());
}

Routine<> FlowStack::ChangeTop(std::shared_ptr<IFlow> flow) {
    if (auto* notified = dynamic_cast<INotifiedFlow*>(top.get())) {
        notified->Leave(flow.get());
    } else if (auto* withTransitions = dynamic_cast<IFlowWithTransitions*>(top.get())) {
        co_await withTransitions->Leave(flow.get());
    }
    const auto old = std::exchange(top, flow);
    Changed.Raise(flow.get(), old.get());
    if (auto* notified = dynamic_cast<INotifiedFlow*>(flow.get())) {
        notified->Enter(old.get());
    } else if (auto* withTransitions = dynamic_cast<IFlowWithTransitions*>(flow.get())) {
        co_await withTransitions->Enter(old.get());
    }
}

void FlowStack::TerminateAll() {
    if (auto* notified = dynamic_cast<INotifiedFlow*>(top.get())) {
        notified->Leave(nullptr);
    } else if (auto* withTransitions = dynamic_cast<IFlowWithTransitions*>(top.get())) {
        withTransitions->LeaveInstantly();
    }
    stack.clear();
    top = nullptr;
    fiberRunner.Terminate();
}

}  // namespace foundation
