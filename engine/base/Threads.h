#pragma once

// Work on other threads. The game itself lives on the main thread; no scene, asset or UI call may come from another.
//
//     auto unpacking = Background::Run([=] { Unpack(from, to); });
//     co_await unpacking;                                      // polled; a routine may wait for it
//     unpacking->Check();                                      // throws what the action has thrown
//
//     MainThread::Post([=] { progress.Show(percent); });       // from any thread; runs in order, in the next frame

namespace engine {

class MainThread {
public:
    static void Post(std::function<void()> action);
    static bool IsCurrent();
    static void RunPosted();  // for the frame loop: until nothing is left, later additions included
};

class Background {
public:
    // On a virtual clock the action has run when this returns, so that every run goes the same way.
    static std::shared_ptr<Background> Run(std::function<void()> action);
    // When this returns, no thread is left that could still use what goes now. Actions that have not begun are dropped.
    static void EndAll();

    bool IsDone() const { return isDone; }
    const std::exception_ptr& Failure() const { return failure; }  // once it is done
    void Check() const {
        if (failure) std::rethrow_exception(failure);
    }

private:
    void Execute(const std::function<void()>& action);
    std::atomic<bool> isDone = false;
    std::exception_ptr failure;
};

}  // namespace engine
