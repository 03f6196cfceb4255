// A player's life from 20 December on, as he meets it. Each file in game/app/life is one run of the game, named by the day on
// which it ends ("day-08b" is the second one of his eighth day); there the game is killed, wherever it is just then. What is on
// on a day stands in docs/calendar.md. All happens on one phone, but for files with "on-a-" in their names: what follows is
// another phone. Whoever adds something that a player meets adds a few lines to a day, or writes a day of its own and takes
// a "travel 1d" out of the next one. Script.h has the language, and a run that fails says in which line, and what was on
// screen.
//
// Each of his days has a picture, named after it; docs/calendar.md shows them all, made by tools/life.
//
//     travel 1d                 a night
//     shot A frog.png           the picture of this day
//     item Coin 0 => 220        what he has: checks that the answer contains 220

#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/window/Window.h"
#include "game/app/OnScreen.h"
#include "game/app/Script.h"
#include "game/foundation/Shutdown.h"
#include "game/ui/UICamera.h"
#include "game/views/ViewManager.h"

using engine::Application;
using engine::Files;

namespace {

// The windows that come up by themselves on the map, from a start or the return from a level to "Play". What the player opens
// with a tap on the map is his own wish, and so is what follows it.
class WindowsBeforePlay {
public:
    void Look() {  // in each frame
        const Screen now = LookAtScreen();
        if (now.plays || HasBeenAway()) {
            names.clear();
            isWished = false;
        } else if (now.isOnMap) {
            Count(now.windows);
        }
        seen = now.windows;
    }
    const std::string& Complaint() const { return complaint; }

private:
    struct Screen {
        bool isOnMap = false, plays = false;
        std::vector<views::UIView*> windows;  // what asks for a tap before he can go on
    };
    static Screen LookAtScreen() {
        Screen now;
        auto* manager = views::UIViewManager::Instance();
        if (!manager) return now;
        for (auto& layer : manager->Layers()) {
            auto* view = layer->View.Get();
            const auto isOneOf = [&](std::initializer_list<const char*> names) {
                return view &&
                       std::ranges::any_of(names, [&](auto* name) { return view->GetObject().name.starts_with(name); });
            };
            now.isOnMap |= isOneOf({"MainMapButtonsView"});
            now.plays |= isOneOf({"LevelStartView", "GameView"});
            // The latter answer what he has done himself.
            const bool blocks = isOneOf({"DialogView"}) || (view && view->BlockOtherViews);
            if (blocks && !isOneOf({"BasicRewardView", "MessageBoxViewAds", "QuitGame", "SpinnerView"}))
                now.windows.push_back(view);
        }
        return now;
    }
    bool HasBeenAway() {
        constexpr int64_t aWhile = 5 * 60'000;
        const int64_t now = engine::Clock::UtcMilliseconds();
        return now - std::exchange(lookedAt, now) > aWhile;
    }
    void Count(const std::vector<views::UIView*>& windows) {
        if (windows.empty()) {
            if (engine::Input::AnythingWentDown()) tappedAt = engine::Clock::Time();
            isWished = engine::Clock::Time() - tappedAt < 1;
        }
        for (auto* view : windows)
            if (!isWished && !engine::Contains(seen, view)) names.push_back(view->GetObject().name);
        if (names.size() > 2) complaint = fmt::format("He is kept from playing by {}", fmt::join(names, ", "));
    }

    std::vector<views::UIView*> seen;  // in the last frame
    std::vector<std::string> names;
    std::string complaint;
    int64_t lookedAt = 0;
    double tappedAt = -9;
    bool isWished = false;
};

constexpr int64_t firstDay = 1'797'753'600'000;  // Sunday, 20 December 2026, 8:00

class LifeTest : public testing::Test {
protected:
    LifeTest() {
        engine::Clock::MakeVirtual();
        engine::GlobalRandom::Seed(1);
        setenv("GARDEN_WORLD", (root + "/world").c_str(), 1);  // both phones meet the same service
        engine::Input::Reset();
        engine::Device::SetScreenSize({720, 1280});
        engine::Device::IsScreenSeen = false;
        if (!pictures.empty()) {
            engine::Window::Open({.width = 720, .height = 1280, .visible = false});
            return;
        }
        auto device = std::make_unique<engine::RecordingDevice>();
        device->keeps = false;
        engine::Device::SetCurrent(std::move(device));
    }
    ~LifeTest() override {
        Close();
        if (!pictures.empty()) engine::Window::Close();
        engine::Device::SetCurrent(nullptr);
        engine::Device::IsScreenSeen = true;
        Files::Delete(root);
        Files::SetDataFolder("");
        unsetenv("GARDEN_WORLD");
    }
    // The phone ends a game in the background without a word: only what is saved by then is there next time.
    void Kill() {
        Application::SetHidden(true);
        Application::Step(1 / 60.f);
        const std::string saved = data + "-saved", cache = "cache";  // which is large, and the same afterwards
        std::filesystem::create_directories(saved);
        for (auto& entry : std::filesystem::directory_iterator(data))
            if (entry.path().filename() != cache)
                std::filesystem::copy(entry, std::filesystem::path(saved) / entry.path().filename(),
                                      std::filesystem::copy_options::recursive);
        Close();
        Files::Rename(data + "/" + cache, saved + "/" + cache);
        Files::Delete(data);
        Files::Rename(saved, data);
        Application::SetHidden(false);
    }
    static void Close() {
        Application::Quit();            // nothing is measured any more
        Application::Quitting.Raise();  // a story that is cut off sets the map right while that is there
        foundation::TerminateAllFibers();
        engine::Scene::Clear();
        ui::UICamera::ResetState();
        engine::TakeBackQuit();
    }
    void Live(const std::string& folder) {
        const auto days = Files::List(folder);
        ASSERT_FALSE(days.empty());
        for (auto& day : days) ASSERT_EQ(Run(folder + day), "") << "in " << day;
    }
    std::string Run(const std::string& file) {  // gives what went wrong
        const size_t other = file.find("on-a-");
        const std::string problem = Run(app::Script::Load(file), other == file.npos ? "phone" : file.substr(other));
        return problem +
               (file.contains(fmt::format("/day-{:02}", Today())) ? "" : fmt::format("It was day {}", Today()));
    }
    std::string Run(app::Script script, const std::string& phone) {
        data = root + "/" + phone;
        Files::SetDataFolder(data);
        engine::Phone::Get().id = phone;
        // Ten minutes later by the phone's clock. The days that he has travelled are the service's to add.
        engine::Clock::SetUtcMilliseconds(time += 600'000);
        engine::GlobalRandom::Seed(1);  // so that a day goes as it did, whatever comes before it
        engine::Create("FirstScene");
        seen = engine::Clock::Time();
        std::string stuck;
        while (script.BeforeFrame() && !script.HasFailed() && exception.empty() && stuck.empty()) {
            if (script.WantsPicture()) seenDays.insert(Today());
            script.pictures = fmt::format("{}/{:02} ", pictures, Today());
            engine::Device::IsScreenSeen = script.WantsPicture() && !pictures.empty();
            Application::Step(frameTime);
            script.AfterFrame();
            stuck = WhatIsStuck();
            windows.Look();
        }
        Kill();
        return script.Complaint() + exception + stuck;
    }

    std::set<int64_t> seenDays;  // of which there is a picture
    WindowsBeforePlay windows;
    float frameTime = 1 / 30.f;  // as on an older phone

private:
    static int64_t Today() { return (engine::Clock::UtcMilliseconds() - firstDay) / 86'400'000 + 1; }
    // Taps also reach what is behind a cover, so a day could go on in the dark to its end.
    std::string WhatIsStuck() {
        constexpr double longest = 10;  // seconds; changes of the screen take one or two
        auto* cover = engine::Scene::Find("FadeObject");
        const bool isCovered = cover && cover->IsActiveInHierarchy(), isDeaf = ui::UICamera::InputDisabled();
        if (!isCovered && !isDeaf) seen = engine::Clock::Time();
        if (engine::Clock::Time() - seen < longest) return {};
        return fmt::format("{} On screen: {}",
                           isCovered ? "The screen stays black." : "The screen takes no taps any more.",
                           app::WhatIsOnScreen());
    }

    double seen = 0;  // when the player last saw the game and could tap
    const std::string root = fmt::format("{}/life-{}", testing::TempDir(), getpid());
    const std::string pictures =
        getenv("GARDEN_LIFE") ? getenv("GARDEN_LIFE") : "";  // the folder for them; none: no drawing
    std::string data;                                        // of the phone in his hand
    int64_t time = firstDay;

    std::string exception;
    engine::On thrown{engine::EngineLog::Written, [this](const engine::LogEntry& entry) {
                          if (entry.type == engine::LogType::Exception && exception.empty()) exception = entry.text;
                      }};
};

}  // namespace

// He never pays, and meets all that there is.
TEST_F(LifeTest, GoesDayByDay) {
    Live("game/app/life/");
    if (HasFailure()) return;
    for (int day = 1; day <= 60; ++day) EXPECT_TRUE(seenDays.contains(day)) << "There is no picture of day " << day;
}

TEST_F(LifeTest, OfWhoPaysIsEasier) { Live("game/app/life-with-gold/"); }

// People are glad to see him, and ask for nothing.
TEST_F(LifeTest, OfWhoStaysAwayGoesOnWithAGift) {
    Live("game/app/life-with-pauses/");
    EXPECT_EQ(windows.Complaint(), "");
}

// A brother and a sister, each with a garden of his own, and sometimes with one phone.
TEST_F(LifeTest, OfAHouseholdLeavesToEachWhatIsHis) { Live("game/app/household/"); }

TEST_F(LifeTest, OfWhoHasAllStarsIsAStoryFromItsFirstMorningToItsEnd) {
    frameTime = 1 / 12.f;  // it takes twenty minutes to read
    Live("game/app/story/");
}

// The days above choose what they want to meet; here all that comes up by itself has its turn.
TEST_F(LifeTest, TwoWindowsAtMostComeBeforePlay) {
    frameTime = 1 / 8.f;
    for (int day = 1; day <= 60; ++day) {
        const std::string morning = fmt::format("until BootPresentationView\ntutorials false\nlevel {}\n{}tap Start\n",
                                                std::min(day * 6, 90), day > 1 ? "travel 1d\n" : "");
        ASSERT_EQ(Run(app::Script::Read(morning + *Files::Read("game/app/life-in-short")), "phone"), "")
            << "day " << day;
        ASSERT_EQ(windows.Complaint(), "") << "day " << day;
    }
}

// The map can still be seen then, and its buttons too.
TEST_F(LifeTest, WhoeverTapsAnythingJustAfterPlayPlays) {
    std::string script =
        "until BootPresentationView\ntutorials false\npopups none\nlevel 20\ntravel 3d\ntap Start\n"
        "until MainMapButtonsView\ncalm\n"
        "tap MainMapButtonsView(Clone)/Play\nuntil LevelStartView\nwait 2\n";
    for (int i = 0; i < 8; ++i) script += "dismiss BoosterUnlockedView(Clone)/panel/take\nwait 2\n";
    script +=
        "dismiss ChooseCharacterPowerView(Clone)/panel/close\nwait 1\ntap LevelStartView(Clone)/panel/close\nwait 1\n";
    const auto play = [&](const std::string& meanwhile) {
        for (const int frames : {1, 4, 7, 10})  // of 30 in a second
            script += fmt::format(
                "tap MainMapButtonsView(Clone)/Play\nuntil LevelStartView\nwait 2\n"
                "dismiss BoosterUnlockedView(Clone)/panel/take\nwait 2\n"
                "dismiss BoosterUnlockedView(Clone)/panel/take\nwait 2\ntap "
                "LevelStartView(Clone)/panel/play\n"
                "step {}\n{}\nuntil GameView\nwait 1\nwin\nuntil LevelCompletedView\n"
                "tap LevelCompletedView(Clone)/touch\nuntil MainMapButtonsView\ncalm\n",
                frames, meanwhile);
    };
    for (const char* place : {"0.108 0.862", "0.108 0.76", "0.892 0.862", "0.892 0.76", "0.1 0.07"})
        play(fmt::format("tap {}", place));
    play("SetLanguage DE\nwait 1\nSetLanguage EN");
    EXPECT_EQ(Run(app::Script::Read(script), "phone"), "");
}

TEST_F(LifeTest, WhoeverChangesHisLanguageInAStoryHearsItToItsEnd) {
    EXPECT_EQ(Run(app::Script::Read(R"(until BootPresentationView
        level 9
        popups none
        tutorials false
        tap Start
        until MainMapButtonsView
        calm
        item star 1
        wait 1
        tap TasksButton
        tap buy
        until DialogView
        SetLanguage DE
        wait 2
        dismiss DialogView
        until ChoosePropView
        SetLanguage EN)"),
                  "phone"),
              "");
}

// As a child does. A level has to be left on purpose; from all else the back key leads home.
TEST_F(LifeTest, WhoeverTapsAnywhereComesHome) {
    std::mt19937 random(11);
    const auto part = [&] { return static_cast<double>(random() % 1000) / 1000; };
    std::string script = "until BootPresentationView\nlevel 20\nitem Coin 9000\ntap Start\nwait 3\ncalm\n";
    for (int trip = 0; trip < 8; ++trip) {
        for (int tap = 0; tap < 25; ++tap) {
            const double x = tap % 2 ? part() : 0.5, y = part();  // most buttons stand in the middle
            script += fmt::format("tap {} {}\nwait {}\n", x, y, part());
        }
        for (int times = 0; times < 3; ++times)
            script +=
                "dismiss skipAll\ndismiss skip\nkey escape\nwait 1.5\ndismiss panel/leave\nwait 1.5\n"
                "dismiss panel/leave\nwait 2\n";
        script += "calm\ntap MainMapButtonsView(Clone)/Play\nuntil LevelStartView\ncalm\n";
    }
    EXPECT_EQ(Run(app::Script::Read(script), "phone"), "");
}
