#include "engine/base/Threads.h"

#include "engine/base/Clock.h"
#include "engine/base/spare/Repeating.h"

using namespace engine;

namespace {
void WaitUntil(const std::function<bool()>& holds) {
    const double end = Clock::MachineTime() + 20;
    while (!holds() && Clock::MachineTime() < end) std::this_thread::yield();
    ASSERT_TRUE(holds());
}
}  // namespace

TEST(ThreadsTest, WorkRunsElsewhereAndReportsBackInOrder) {
    Clock::MakeReal();
    std::vector<int> seen;
    bool wasMain = true;
    auto work = Background::Run([&] {
        wasMain = MainThread::IsCurrent();
        for (int i = 0; i < 100; ++i)
            MainThread::Post([&seen, i] {
                seen.push_back(i);
                if (i == 99) MainThread::Post([&seen] { seen.push_back(100); });
            });
    });
    WaitUntil([&] { return work->IsDone(); });
    EXPECT_FALSE(wasMain);
    EXPECT_TRUE(seen.empty());
    MainThread::RunPosted();
    ASSERT_EQ(seen.size(), 101u);
    EXPECT_TRUE(std::ranges::is_sorted(seen));

    auto failing = Background::Run([] { throw std::runtime_error("no space left"); });
    WaitUntil([&] { return failing->IsDone(); });
    EXPECT_THROW(failing->Check(), std::runtime_error);
}

// A graphics driver leaves things with each thread that has drawn, and must still be there when that ends.
TEST(ThreadsTest, NoThreadIsLeftOnceAllHaveEnded) {
    Clock::MakeReal();
    static std::atomic<int> left = 0;
    struct Left {
        Left() { ++left; }
        ~Left() { --left; }
    };
    for (int time = 0; time < 2; ++time) {  // others begin when they are needed
        auto work = Background::Run([] { thread_local Left ofThread; });
        WaitUntil([&] { return work->IsDone(); });
        EXPECT_EQ(left, 1);
        Background::EndAll();
        EXPECT_EQ(left, 0);
    }
}

TEST(ThreadsTest, ARepeatedActionEndsWithItsOwner) {
    std::atomic<int> calls = 0;
    {
        Repeating often(0.001, [&] { ++calls; });
        WaitUntil([&] { return calls >= 3; });
    }
    const int last = calls;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(calls, last);
}
