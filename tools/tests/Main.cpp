// Runs the tests of a program, those of one folder with --folder=game/home. A crash tells in which test it was, and where.

#include <execinfo.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

extern "C" const char __executable_start;

// By then anything may be broken, so a program of its own turns the addresses into names.
static void TellCrash(int signal) {
    ::signal(signal, SIG_DFL);
    auto* test = testing::UnitTest::GetInstance()->current_test_info();
    fmt::print(stderr, "{} in {}.{}\n", strsignal(signal), test ? test->test_suite_name() : "no test",
               test ? test->name() : "");
    void* calls[48];
    const int count = backtrace(calls, std::size(calls));
    std::vector<std::string> words{"llvm-symbolizer-19", "--obj=/proc/" + std::to_string(getpid()) + "/exe",
                                   "--pretty-print", "--functions=short"};
    for (int i = 2; i < count; ++i)
        words.push_back(fmt::format("{:#x}", static_cast<char*>(calls[i]) - &__executable_start - 1));
    std::vector<char*> arguments;
    for (auto& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    fflush(nullptr);
    if (const pid_t child = fork(); child == 0) {
        dup2(STDERR_FILENO, STDOUT_FILENO);
        execvp(arguments[0], arguments.data());
        _exit(1);
    } else {
        waitpid(child, nullptr, 0);
    }
    raise(signal);
}

static std::string TestsOf(const std::string& folder) {
    std::string names;
    auto& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        auto& suite = *all.GetTestSuite(i);
        for (int j = 0; j < suite.total_test_count(); ++j) {
            auto& test = *suite.GetTestInfo(j);
            const std::string file = test.file();
            if (file.substr(0, file.rfind('/')) == folder) names += fmt::format("{}.{}:", suite.name(), test.name());
        }
    }
    if (names.empty()) throw std::runtime_error("No test lies in " + folder);
    return names;
}

int main(int count, char** words) {
    testing::InitGoogleMock(&count, words);
#if !__has_feature(address_sanitizer)
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) ::signal(signal, TellCrash);
#endif
    if (count > 1 && std::string_view(words[1]).starts_with("--folder="))
        testing::GTEST_FLAG(filter) = TestsOf(words[1] + strlen("--folder="));
    return RUN_ALL_TESTS();
}
