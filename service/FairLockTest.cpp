/*
 * Checks in which order FairLock lets its askers in. The fixture holds the lock from the start,
 * Ask queues threads behind it, and Answered releases it, joins them and returns their letters in
 * the order of their turns. The threads spin instead of sleeping, because the lock counts
 * processor time.
 */
#include "service/FairLock.h"

#include "engine/base/Clock.h"

using service::FairLock;

namespace {

// Each line asks once, and takes so many milliseconds of the processor. Says who was answered, in which order.
class FairLockTest : public testing::Test {
protected:
    void Ask(const std::string& who, int lines, double milliseconds) {
        for (int i = 0; i < lines; ++i)
            threads.emplace_back([=, this] {
                FairLock::asker = who;
                // Counted just before the lock is asked for, so Ask still has to pause a little
                // once the number is reached.
                ++asking;
                const std::lock_guard turn(lock);
                // Needs no mutex of its own, since it happens under the lock that is tested.
                answered += who;
                for (const double end = Spent() + milliseconds / 1000; Spent() < end;) {
                }
            });
        while (asking < threads.size()) std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));  // now they wait
    }
    std::string Answered() {
        held.unlock();
        threads.clear();
        return answered;
    }
    static double Spent() {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    }

    FairLock lock;
    std::unique_lock<FairLock> held{lock};
    std::atomic<size_t> asking = 0;
    std::string answered;
    // Declared last and so destroyed first: the threads are joined while the fields that they use
    // still exist.
    std::vector<std::jthread> threads;
};

}  // namespace

TEST_F(FairLockTest, NobodyWaitsForMoreThanOneQuestionOfAnother) {
    Ask("e", 10, 1);
    Ask("a", 1, 1);
    // At first both have had nothing, and "e" came earlier. His one millisecond then puts him
    // behind "a".
    EXPECT_EQ(Answered(), "eaeeeeeeeee");
}

TEST_F(FairLockTest, WhoAsksForMuchWaitsForWhoAsksForLittle) {
    Ask("e", 4, 20);
    Ask("a", 6, 1);
    // Six turns of 1 ms are less than the 20 ms of the first "e", so they fit in before his
    // second.
    EXPECT_EQ(Answered(), "eaaaaaaeee");
}

TEST_F(FairLockTest, WhoComesAnewBeginsWhereTheOthersAre) {
    Ask("e", 10, 20);
    do {
        held.unlock();
        held.lock();
    } while (answered.size() < 3);
    Ask("n", 3, 20);
    // Had "n" begun at zero, his three turns of 20 ms would come in a row before "e" with his 60.
    EXPECT_FALSE(Answered().contains("nnn")) << answered;
}

TEST_F(FairLockTest, WhoWasThereWaitsOnlyForSomeOfThoseWhoComeAnew) {
    const auto goOn = [&] {
        held.unlock();
        FairLock::asker += "'";  // he comes anew, too
        held.lock();
    };
    Ask("a", 1, 20);
    goOn();
    Ask("a", 1, 1);
    for (char who = 'b'; who <= 'z' && std::ranges::count(answered, 'a') < 2; ++who) {
        Ask(std::string(1, who), 1, 5);
        goOn();
    }
    // Copied before Answered lets in whoever is left, which would bring the second "a" in any
    // case.
    const std::string soFar = answered;
    Answered();
    EXPECT_EQ(std::ranges::count(soFar, 'a'), 2) << soFar;
}
