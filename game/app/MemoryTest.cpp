// What the game takes of a phone's memory on the map, with all places open and much going on. Most of it are pictures: one that
// is kept for nothing shows here.

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Random.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "engine/window/Window.h"
#include "game/app/Script.h"

using engine::Files;

namespace {

constexpr auto aLookRound = R"(
until BootPresentationView
service.configure NewToday "{\"Things\":[]}"
tutorials false
popups none
level 45
story 6
travel 31d
tap Start
until SkipView
dismiss skip
until MainMapButtonsView
wait 4
drag 0.2 0.5 0.9 0.5
wait 1
drag 0.2 0.5 0.9 0.5
wait 1
drag 0.2 0.3 0.2 0.9
wait 1
drag 0.2 0.3 0.2 0.9
wait 12
)";

int ResidentMegabytes() {
    int64_t reserved = 0, resident = 0;
    std::istringstream(Files::Read("/proc/self/statm").value_or("")) >> reserved >> resident;
    return static_cast<int>(resident * sysconf(_SC_PAGESIZE) >> 20);
}

[[noreturn]] void LookRound(int mostMegabytes) {
    const std::string data = fmt::format("{}/memory-{}", testing::TempDir(), getpid());
    Files::SetDataFolder(data);
    engine::Clock::MakeVirtual();
    engine::GlobalRandom::Seed(1);
    engine::Window::Open({.title = "test", .width = 720, .height = 1280, .visible = false});
    engine::Create("FirstScene");
    auto script = app::Script::Read(aLookRound);
    for (int frame = 0; script.BeforeFrame() && !script.HasFailed(); ++frame) {
        engine::Device::IsScreenSeen = frame % 10 == 0;
        engine::Application::Step(1 / 60.f);
        engine::Device::Current()->Finish();
    }
    const int megabytes = ResidentMegabytes();
    fmt::print(stderr, "{}{} MB\n", script.Complaint(), megabytes);
    Files::Delete(data);
    _exit(script.HasFailed() || megabytes > mostMegabytes);
}

}  // namespace

TEST(MemoryTest, AllPlacesOfTheMapFitIntoAPhone) {
    if (__has_feature(address_sanitizer)) GTEST_SKIP() << "The sanitizer takes more than the game";
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process of its own, which other tests have not filled
    constexpr int most = 255;                        // some 220 here, and what differs between machines
    EXPECT_EXIT(LookRound(most), testing::ExitedWithCode(0), "");
}
