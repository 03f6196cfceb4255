/*
 * Lets two threads write the same file over and over, then checks that neither failed and that one
 * whole text is left.
 */
#include "engine/base/Files.h"

#include <unistd.h>

#include <thread>

using namespace engine;

TEST(FilesTest, OneOfTwoWhoWriteTheSameAtOnceDoesNotFail) {
    const std::string folder = fmt::format("{}/files-{}", testing::TempDir(), getpid());
    std::atomic<int> failures = 0;
    const auto write = [&](const std::string& text) {
        for (int i = 0; i < 200; ++i) try {
                Files::Write(folder + "/picture", text);
            } catch (const std::exception&) {
                ++failures;
            }
    };
    {
        const std::jthread one(write, std::string(5000, 'a')), two(write, std::string(9000, 'b'));
    }
    EXPECT_EQ(failures, 0);
    const std::string whole = *Files::Read(folder + "/picture");
    // Either thread may have been last, so the length is open, but a mixture would contain both
    // letters.
    EXPECT_EQ(whole, std::string(whole.size(), whole[0]));
    // No temporary file has stayed behind.
    EXPECT_EQ(Files::List(folder).size(), 1u);
    Files::Delete(folder);
}
