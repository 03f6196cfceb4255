#pragma once

// A lock for which all wait. It goes to whoever has had the least of it while others waited, and not to whoever asks most: nobody
// waits for more than one question of another.
//
//     FairLock::asker = address;               // for whom this thread works now
//     const std::unique_lock lock(answering);
//
//     const auto turn = reading.Enter();
//     if (!turn) …                             // so many of his own wait there already that he comes again another time
//
// What each has had is counted in the processor's time: by the clock, whoever met a slow disk would wait for it once more. Who comes
// anew begins where the others are, and once nobody waits, all is forgotten.

namespace service {

class FairLock {
public:
    static constexpr size_t mostWaiting = 20;
    static thread_local std::string asker;

    std::unique_lock<FairLock> Enter();
    void lock();
    void unlock();

private:
    struct Line {
        double& had;  // what its asker has had, in seconds
        std::condition_variable turn;
    };
    bool Take(size_t mostOfOne);
    Line* Next() const;  // none if nobody waits

    std::mutex guard;
    std::map<std::string, double> askers;
    std::vector<Line*> waiting;  // in the order in which they came
    double* holder = nullptr;
    double since = 0;  // of this thread's time
    double least = 0;  // where those begin who come anew
};

}  // namespace service
