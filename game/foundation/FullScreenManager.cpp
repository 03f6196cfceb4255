#include "game/foundation/FullScreenManager.h"

namespace foundation {

namespace {
FullScreenManager* current = nullptr;
}

FullScreenManager::FullScreenManager(IFullScreenTransition& transition) : transition(transition) { current = this; }
FullScreenManager::~FullScreenManager() {
    if (current == this) current = nullptr;
}

void ChangeToSameScreen() {
    if (current)
        current->commandedChange.Start([](this auto, FullScreenManager& screens) -> Routine<> {
            co_await screens.WaitForChange();
            co_await screens.ChangeToSameScreen();
        }(*current));
}

Routine<> FullScreenManager::WaitForChange() const {
    while (IsChanging()) co_await Frame{};
}

Routine<> FullScreenManager::Push(Owner owner) {
    stack.push_back(owner);
    co_await ChangeWithTransition(owner);
}

Routine<> FullScreenManager::Pop() {
    if (top) co_await ChangeWithTransition(TakeOff());
}

Routine<> FullScreenManager::ChangeToSameScreen() { return ChangeWithTransition(top); }

void FullScreenManager::PushInstantly(Owner owner) {
    stack.push_back(owner);
    ChangeCurrent(std::move(owner));
}

void FullScreenManager::PopInstantly() {
    if (top) ChangeCurrent(TakeOff());
}

void FullScreenManager::PrepareStackWithoutNotifications(std::vector<Owner> screenOwners) {
    if (screenOwners.empty()) throw std::out_of_range("Trying to call Last on an empty collection.");
    stack = std::move(screenOwners);
    top = stack.back();
}

void FullScreenManager::PrepareStackImmediately(std::vector<Owner> screenOwners) {
    PrepareStackWithoutNotifications(std::move(screenOwners));
    AcquireAtOnce();
}

// The owner on top leaves the stack; returned is the one that follows it.
FullScreenManager::Owner FullScreenManager::TakeOff() {
    if (auto place = std::ranges::find(stack, top); place != stack.end()) stack.erase(place);
    return stack.empty() ? nullptr : stack.back();
}

Routine<> FullScreenManager::ChangeWithTransition(Owner owner) {
    const ChangeInfo info{top, owner};
    ++changes;
    OnExit end{[this] { --changes; }};
    co_await PreChange.InvokeAll(info);
    co_await transition.TransitionOut();
    if (auto old = top) {
        old->ScreenLost();
        if (old == owner) co_await Frame{};
    }
    transition.FullyOut();
    top = owner;
    co_await MidChange.InvokeAll(info);
    // Read anew each time: a hook may have changed the owner.
    if (auto present = top) co_await present->ScreenAcquired();
    co_await transition.TransitionIn();
    co_await PostChange.InvokeAll(info);
    if (auto present = top) present->ScreenReady();
}

void FullScreenManager::ChangeCurrent(Owner owner) {
    if (auto old = top) old->ScreenLost();
    transition.FullyOut();
    top = std::move(owner);
    if (top) AcquireAtOnce();
}

void FullScreenManager::AcquireAtOnce() {
    instantFiber.Start(top->ScreenAcquired());
    instantFiber.StepUntilTerminated();
    if (auto present = top) present->ScreenReady();
}

}  // namespace foundation
