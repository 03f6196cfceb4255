/*
 * Hands the lock to the waiting asker who has had the least processor time. Take puts a Line from
 * its own stack into the queue and sleeps until nobody holds the lock and Next points to that
 * line; unlock adds the time spent to the holder's sum and wakes the next one. The guard covers
 * this bookkeeping, and not the time for which the lock is held.
 */
#include "service/FairLock.h"

#include <ctime>

namespace service {

thread_local std::string FairLock::asker;

static double TimeOfThread() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

FairLock::Line* FairLock::Next() const {
    // Of equal sums the first is found, so a tie goes to whoever came earlier.
    const auto next = std::ranges::min_element(waiting, {}, [](auto* line) { return line->had; });
    return next == waiting.end() ? nullptr : *next;
}

bool FairLock::Take(size_t mostOfOne) {
    std::unique_lock lock(guard);
    double& had = askers[asker];
    // A map doesn't move its values, so the address of the sum tells whose line it is.
    const auto isHis = [&](auto* line) { return &line->had == &had; };
    const auto his = std::ranges::count_if(waiting, isHis);
    if (std::cmp_greater_equal(his, mostOfOne)) return false;
    if (his == 0) had = std::max(had, least);
    Line own{had};
    waiting.push_back(&own);
    own.turn.wait(lock, [&] { return !holder && Next() == &own; });
    std::erase(waiting, &own);
    holder = &had;
    least = std::max(least, had);
    since = TimeOfThread();
    return true;
}

void FairLock::lock() { Take(std::numeric_limits<size_t>::max()); }

std::unique_lock<FairLock> FairLock::Enter() {
    return Take(mostWaiting) ? std::unique_lock(*this, std::adopt_lock) : std::unique_lock<FairLock>();
}

void FairLock::unlock() {
    const std::lock_guard lock(guard);
    // The clock is that of the running thread, so whoever took the lock must also release it.
    const double spent = TimeOfThread() - since;
    *holder += spent;
    holder = nullptr;
    least += spent / static_cast<double>(waiting.size() + 1);  // or those who come anew would always be the next
    if (Line* next = Next()) return next->turn.notify_one();
    askers.clear();
    least = 0;
}

}  // namespace service
