#include "engine/device/Preferences.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/Files.h"
#include "engine/base/Log.h"

using namespace engine;

namespace {

struct PreferencesTest : testing::Test {
    const std::string folder = testing::TempDir() + "preferences-" + std::to_string(getpid());
    const std::string file = folder + "/preferences.db";
    PreferencesTest() { Preferences::Open(file); }
    ~PreferencesTest() override {
        Preferences::Open("");
        Files::Delete(folder);
    }
};

}  // namespace

TEST_F(PreferencesTest, ValuesComeBack) {
    const std::string text("a\0b \xF0\x9F\x8D\x93", 8);
    Preferences::Set("text", text);
    Preferences::Set("empty", std::string());
    Preferences::Set("int", -7);
    Preferences::Set("float", 0.1f);
    Preferences::Set("gone", 1);
    Preferences::EndFrame();
    Preferences::Delete("gone");
    EXPECT_EQ(Preferences::GetInt("gone", 5), 5);
    EXPECT_EQ(Preferences::GetInt("text", 3), 3) << "a value of another kind counts as missing";

    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Preferences::GetText("text"), text);
        EXPECT_TRUE(Preferences::Has("empty"));
        EXPECT_EQ(Preferences::GetInt("int"), -7);
        EXPECT_EQ(Preferences::GetFloat("float"), 0.1f);
        EXPECT_FALSE(Preferences::Has("gone"));
        EXPECT_EQ(Preferences::ToJson().Entries().size(), 4u);
        Preferences::Open(file);
    }
    Preferences::DeleteAll();
    Preferences::Open(file);
    EXPECT_TRUE(Preferences::ToJson().Entries().empty());
}

// Each frame moves coins between two keys. Whenever the process dies, the sum must hold.
TEST_F(PreferencesTest, AKillLeavesTheStateOfAWholeFrame) {
    Preferences::Open("");
    int last = 0;
    for (int run = 0; run < 30; ++run) {
        int ready[2];
        ASSERT_EQ(pipe(ready), 0);
        const pid_t child = fork();
        if (child == 0) {
            Preferences::Open(file);
            for (int frame = Preferences::GetInt("spent") + 1;; ++frame) {
                Preferences::Set("spent", frame);
                Preferences::Set("padding", std::string(static_cast<size_t>(frame) % 5000, 'x'));
                Preferences::Set("left", 1'000'000 - frame);
                Preferences::EndFrame();
                if (write(ready[1], "", 1) < 0) _exit(1);
                usleep(100);
            }
        }
        char byte;
        ASSERT_EQ(read(ready[0], &byte, 1), 1);
        usleep(static_cast<unsigned>(run * 337 % 5000));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        close(ready[0]);
        close(ready[1]);

        Preferences::Open(file);
        const int spent = Preferences::GetInt("spent");
        ASSERT_EQ(Preferences::GetInt("left", 1'000'000), 1'000'000 - spent);
        ASSERT_EQ(Preferences::GetText("padding").size(), static_cast<size_t>(spent) % 5000);
        ASSERT_GE(spent, last);
        last = spent;
        Preferences::Open("");
    }
    EXPECT_GT(last, 30);
}

TEST_F(PreferencesTest, ADamagedFileIsKeptAside) {
    Preferences::Set("coins", 5);
    Preferences::Open("");
    Files::Write(file, std::string(5000, '?'));
    EngineLog::SetTerminal(false);
    Preferences::Open(file);
    EngineLog::SetTerminal(true);
    EXPECT_FALSE(Preferences::Has("coins"));
    EXPECT_EQ(Files::List(folder, "*.damaged-*").size(), 1u);
    Preferences::Set("coins", 6);
    Preferences::Open(file);
    EXPECT_EQ(Preferences::GetInt("coins"), 6);
}
