// Runs the real program on a header with wrong marks. TYPES is its path, COMPILER the one whose rules it follows.

#include <gmock/gmock.h>

#include "engine/base/Files.h"

// Writes a header to a temporary folder, runs the program on it through the shell, and expects a
// failing exit status plus one error for each wrong mark.
TEST(TypesTest, RefusesMarksThatCouldNotWork) {
    // The process id keeps test processes that run at once out of each other's folders.
    const std::string folder = fmt::format("/tmp/types-test-{}", getpid());
    engine::Files::Write(folder + "/Purse.h", R"(
        struct Purse {
            KEY("c") int Coins = 0;
            KEY("s") int Stars = 0;
            KEY("c") int Cups = 0;
            KEY("b") int Bit : 1;
            KEY("t") static int Total;
        };
        struct FullPurse : Purse {
            KEY("s") int Shells = 0;
        };)");
    // popen reads only standard output, hence 2>&1 to catch errors too.
    const std::string command =
        fmt::format("'{0}' --module purse --root {1} --out {1}/out Purse.h -- '{2}' -std=c++23 -I{1} -I. 2>&1", TYPES,
                    folder, COMPILER);
    FILE* pipe = popen(command.c_str(), "r");
    std::string said;
    for (int c; (c = fgetc(pipe)) != EOF;) said += static_cast<char>(c);
    EXPECT_NE(pclose(pipe), 0);
    // Columns point at the member's name, not its mark: 12 spaces, KEY("c") and "int" put Cups at
    // 26, and "static" moves Total to 33.
    for (auto* problem : {"Purse.h:5:26: error: the key \"c\" belongs to Purse::Coins already",
                          "Purse.h:6:26: error: a marked member can't be a bit-field",
                          "Purse.h:7:33: error: a marked member can't be static",
                          "Purse.h:10:26: error: the key \"s\" belongs to Purse::Stars already"})
        EXPECT_THAT(said, testing::HasSubstr(problem));
    engine::Files::Delete(folder);
}
