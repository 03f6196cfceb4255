/*
 * Moves work between threads: Post queues actions for RunPosted, and Background::Run hands work to
 * a small pool that starts its threads with the first action. Each queue has its own mutex, which
 * is not held while an action runs, so actions may post or start further work. What an action
 * throws is logged by RunPosted or kept in the task by Execute.
 */
#include "engine/base/Threads.h"

#include <condition_variable>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

// Taken while statics are initialised, so the thread that does this counts as the main one.
const std::thread::id mainThread = std::this_thread::get_id();
std::mutex posting;
std::vector<std::function<void()>> posted;

class Pool {
public:
    ~Pool() { End(); }
    void Add(std::function<void()> action) {
        {
            std::lock_guard lock(guard);
            waiting.push_back(std::move(action));
            if (threads.empty()) Begin();
        }
        added.notify_one();
    }
    void End() {
        std::vector<std::jthread> ending;
        {
            std::lock_guard lock(guard);
            // Work not yet begun is dropped, and its task never becomes done.
            waiting.clear();
            ending.swap(threads);
        }
        // All are asked to stop before the destructor of ending joins them. That happens without
        // the lock, which the threads need in order to wake and leave.
        for (auto& thread : ending) thread.request_stop();
    }

private:
    void Begin() {
        // One to four threads: 8 cores give 5 - 1 = 4, an unknown count of 0 gives 2 - 1 = 1.
        const unsigned count = std::clamp(std::thread::hardware_concurrency(), 2u, 5u) - 1;
        for (unsigned i = 0; i < count; ++i) threads.emplace_back([this](std::stop_token stop) { Work(stop); });
    }
    void Work(std::stop_token stop) {
        std::unique_lock lock(guard);
        while (added.wait(lock, stop, [this] { return !waiting.empty(); }) && !stop.stop_requested()) {
            auto action = std::move(waiting.front());
            waiting.pop_front();
            lock.unlock();
            action();
            // Frees what the action captured before the lock is taken again.
            action = nullptr;
            lock.lock();
        }
    }
    std::mutex guard;
    std::condition_variable_any added;
    std::deque<std::function<void()>> waiting;
    std::vector<std::jthread> threads;
};

Pool& ThePool() {
    static Pool pool;
    return pool;
}

}  // namespace

void MainThread::Post(std::function<void()> action) {
    std::lock_guard lock(posting);
    posted.push_back(std::move(action));
}

bool MainThread::IsCurrent() { return std::this_thread::get_id() == mainThread; }

void MainThread::RunPosted() {
    for (;;) {
        std::vector<std::function<void()>> actions;
        {
            std::lock_guard lock(posting);
            actions.swap(posted);
        }
        if (actions.empty()) return;
        for (auto& action : actions) {
            try {
                action();
            } catch (...) {
                LogCurrentException("An action posted to the main thread");
            }
        }
    }
}

std::shared_ptr<Background> Background::Run(std::function<void()> action) {
    auto task = std::make_shared<Background>();
    if (Clock::IsVirtual()) {
        task->Execute(action);
    } else {
        ThePool().Add([task, action = std::move(action)] { task->Execute(action); });
    }
    return task;
}

void Background::EndAll() { ThePool().End(); }

void Background::Execute(const std::function<void()>& action) {
    try {
        action();
    } catch (...) {
        failure = std::current_exception();
    }
    // Set last, so that failure is already stored when the task counts as done.
    isDone = true;
}

}  // namespace engine
