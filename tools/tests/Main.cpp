// Runs the tests of a program, those of one folder with --folder=game/home. A crash tells in which test it was, and where.

#include <execinfo.h>
#include <fnmatch.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// Set by the linker; its address, not its value, tells where the program was loaded.
extern "C" const char __executable_start;

// By then anything may be broken, so a program of its own turns the addresses into names.
static void TellCrash(int signal) {
    ::signal(signal, SIG_DFL);
    // Null when the crash comes outside a test.
    auto* test = testing::UnitTest::GetInstance()->current_test_info();
    fmt::print(stderr, "{} in {}.{}\n", strsignal(signal), test ? test->test_suite_name() : "no test",
               test ? test->name() : "");
    void* calls[48];
    const int count = backtrace(calls, std::size(calls));
    // The path names this process by number, as "self" would mean the symbolizer once it runs. It
    // stays valid because the parent waits.
    std::vector<std::string> words{"llvm-symbolizer-19", "--obj=/proc/" + std::to_string(getpid()) + "/exe",
                                   "--pretty-print", "--functions=short"};
    // Skips this handler and the frame that called it. A return address lies behind its call, so 1
    // is taken off to land inside it: loaded at 0x10000, 0x11235 becomes 0x1234.
    for (int i = 2; i < count; ++i)
        words.push_back(fmt::format("{:#x}", static_cast<char*>(calls[i]) - &__executable_start - 1));
    // These point into `words`, which must not change until execvp has run.
    std::vector<char*> arguments;
    for (auto& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    // What is still buffered would be lost when the signal ends the program.
    fflush(nullptr);
    if (const pid_t child = fork(); child == 0) {
        dup2(STDERR_FILENO, STDOUT_FILENO);
        execvp(arguments[0], arguments.data());
        // Reached if the symbolizer could not be started; the child must not go on as a second
        // test run.
        _exit(1);
    } else {
        waitpid(child, nullptr, 0);
    }
    // The default action is back in place, so the program ends by the same signal and its caller
    // sees a crash.
    raise(signal);
}

// Those that a filter given from outside leaves, such as GTEST_FILTER='HoneyTest.*'.
static std::string TestsOf(const std::string& folder) {
    const std::string given = testing::GTEST_FLAG(filter);
    const auto isWanted = [&](const std::string& name) {
        const auto isAmong = [&](std::string_view patterns) {
            for (size_t from = 0; from <= patterns.size();) {
                // The last pattern has no colon after it, so it ends with the text. "A:B" is read
                // from 0, then from 2, and 4 ends the loop.
                const size_t end = std::min(patterns.find(':', from), patterns.size());
                const std::string pattern(patterns.substr(from, end - from));
                if (!pattern.empty() && fnmatch(pattern.c_str(), name.c_str(), 0) == 0) return true;
                from = end + 1;
            }
            return false;
        };
        // What follows the minus is left out. "-Slow*" has nothing before it, which means all but
        // those.
        const size_t minus = given.find('-');
        const std::string_view wanted = std::string_view(given).substr(0, minus);
        return (wanted.empty() || isAmong(wanted)) && !(minus != given.npos && isAmong(given.substr(minus + 1)));
    };

    std::string names;
    bool isThere = false;
    auto& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        auto& suite = *all.GetTestSuite(i);
        for (int j = 0; j < suite.total_test_count(); ++j) {
            auto& test = *suite.GetTestInfo(j);
            const std::string file = test.file();
            // The folder has to match exactly; tests in folders below it do not count.
            if (file.substr(0, file.rfind('/')) != folder) continue;
            isThere = true;
            const std::string name = fmt::format("{}.{}", suite.name(), test.name());
            if (isWanted(name)) names += name + ":";
        }
    }
    // A mistyped folder should fail, not pass with no test run.
    if (!isThere) throw std::runtime_error("No test lies in " + folder);
    return names.empty() ? "-*" : names;  // an empty one would mean all
}

int main(int count, char** words) {
    // Comes first, as it takes its own flags out of `words`, so that the folder can be words[1],
    // and sets the filter that TestsOf reads.
    testing::InitGoogleMock(&count, words);
#if !__has_feature(address_sanitizer)
    // The address sanitizer reports crashes itself, so the handler is left out there.
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) ::signal(signal, TellCrash);
#endif
    if (count > 1 && std::string_view(words[1]).starts_with("--folder="))
        testing::GTEST_FLAG(filter) = TestsOf(words[1] + strlen("--folder="));
    return RUN_ALL_TESTS();
}
