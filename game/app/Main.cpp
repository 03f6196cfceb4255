// The game as a program. What it can be told stands in `help`, below.
//
// The player's data lies in $GARDEN_DATA or ~/.local/share/garden. A headless run leaves it alone: without $GARDEN_DATA
// it starts as a new player, and is forgotten. With $GARDEN_PHONE=2 it runs on another phone.

#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/Console.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "engine/window/Window.h"
#include "game/app/Gallery.h"
#include "game/app/Script.h"
#include "game/app/Start.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Shutdown.h"
#include "game/levelplay/TestPlay.h"
#include "game/match3/Level.h"

using namespace engine;

namespace {

// ./play shows these lines, too.
constexpr std::string_view help = R"(
garden                     opens it in a phone-shaped window
garden --size 720x1280     the same in a window of this size
garden --headless          without a window, on a virtual clock
garden --no-pictures       the same, and nothing is drawn: faster, for scripts that take no pictures
garden --script FILE       does what the file says (see Script.h), and ends with it
garden --scene PATH        opens another first scene
garden --level FILE        plays this level over and over, apart from the player's data
garden --gallery FOLDER    writes pictures of all views, in all shapes; with a word behind it, of those with it in their name
garden --list-services     says which systems there are, and who gets what from whom
garden ADDRESS             opens it from a link, such as garden://season-pass/buy; also the one that runs already
garden --ask COMMAND       has the running game execute a console command; "help" lists them
GARDEN_DATA=FOLDER         where the player's data and the log lie, in place of ~/.local/share/garden
GARDEN_WORLD=FOLDER        the same for what the service knows, so that two phones can meet
GARDEN_PHONE=2             on another phone, of those without a window
GARDEN_ACCOUNT=NAME        who signs in on it
GARDEN_SETTINGS=FILE       with the service that wrote this file
)";

std::string ConsolePath() { return Files::DataFolder() + "/console"; }

int Ask(const std::string& command, int mostTries = 1) {
    auto answer = Console::Ask(ConsolePath(), command);
    while (!answer && --mostTries > 0) {  // it has only just been started
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        answer = Console::Ask(ConsolePath(), command);
    }
    if (!answer) return fmt::print(stderr, "garden: no game is running\n"), 1;
    fmt::print("{}{}", *answer, answer->empty() || answer->ends_with('\n') ? "" : "\n");
    return answer->starts_with("error: ") ? 1 : 0;
}

// Where a run that leaves the player's data alone keeps what it saves, until it ends.
class TemporaryData {
public:
    TemporaryData() : folder(fmt::format("{}/garden-{}", std::filesystem::temp_directory_path().string(), getpid())) {
        Files::Delete(folder);  // of a run with the same number that was killed
        Files::SetDataFolder(folder);
    }
    ~TemporaryData() { Files::Delete(folder); }

private:
    const std::string folder;
};

// Who plays in the window only hears in the terminal what went wrong; all else is in the file.
class LogFile {
public:
    LogFile() : file(Files::DataFolder() + "/log.txt") { EngineLog::SetTerminal(false); }
    ~LogFile() { EngineLog::SetTerminal(true); }

private:
    void Write(const LogEntry& entry) {
        file << entry.text << std::endl;  // at once, for when the game breaks off
        if (entry.type != LogType::Log && entry.type != LogType::Warning)
            fmt::print(stderr, "garden: {}\n", entry.text);
    }
    std::ofstream file;
    On written{EngineLog::Written, [this](const LogEntry& entry) { Write(entry); }};
};

}  // namespace

int main(int count, char** values) {
    WindowOptions window{.title = "Rose Garden"};
    std::string scene = "FirstScene";
    std::string link, gallery, galleryName;
    std::optional<TemporaryData> temporary;
    std::optional<app::Script> script;
    std::optional<LogFile> log;
    try {
        for (int i = 1; i < count; ++i) {
            const std::string_view option = values[i];
            auto last = [&] { return i + 1 < count ? values[++i] : ""; };
            auto next = [&] {
                if (i + 1 == count) throw std::invalid_argument(fmt::format("{} needs a word behind it", option));
                return values[++i];
            };
            if (option == "--headless")
                window.visible = false;
            else if (option == "--no-pictures")
                window.visible = window.draws = false;
            else if (option == "--size") {
                if (sscanf(next(), "%dx%d", &window.width, &window.height) != 2 || window.width < 1 ||
                    window.height < 1)
                    return fmt::print(stderr, "garden: a size looks like 720x1280\n"), 2;
            } else if (option == "--scene")
                scene = next();
            else if (option == "--level")
                levelplay::ReadLevelFile(app::Boot_DI::TestedLevel = next());  // one with faults is refused at once
            else if (option == "--help")
                return fmt::print("{}", help.substr(1)), 0;
            else if (option == "--list-services")
                return fmt::print("{}", app::ListServices()), 0;
            else if (option == "--gallery")
                return gallery = next(), app::WriteGallery(gallery, last());
            else if (option == "--gallery-of-this-screen")
                gallery = next(), galleryName = last();
            else if (option == "--ask")
                return Ask(next());
            else if (option.contains("://"))
                link = option;
            else if (option == "--script")
                script.emplace(app::Script::Load(next()));
            else
                return fmt::print(stderr, "garden: unknown option '{}'; --help shows all\n", option), 2;
        }
        if (!window.visible) {
            Clock::MakeVirtual();
            GlobalRandom::Seed(1);
        }
        const char* chosen = getenv("GARDEN_DATA");
        if (!app::Boot_DI::TestedLevel.empty() || (!window.visible && (!chosen || !*chosen))) temporary.emplace();
        const std::string data = Files::DataFolder();
        std::error_code error;
        std::filesystem::create_directories(data, error);
        if (access((data + "/").c_str(), W_OK) != 0) {  // with "/" a file is refused, too
            fmt::print(stderr, "garden: can't write to {} ({}); GARDEN_DATA names another folder\n", data,
                       error ? error.message() : strerror(errno));
            return 1;
        }
        // Two games would overwrite each other's progress.
        if (!Console::Listen(ConsolePath())) {
            if (!link.empty()) return Ask("link " + Console::Quote(link), 50);
            return fmt::print(stderr,
                              "garden: the game is running already; a second one needs a GARDEN_DATA of its own\n"),
                   1;
        }
        if (!link.empty()) OpenLink(link);
        if (window.visible) {
            log.emplace();
            window.icon = Resources::ReadFile("Icon", ".texture").value_or("");
        }
        Window::Open(window);
        if (Window::FindVibrator()) Phone::Get().Vibrate = Window::Vibrate;
        foundation::Log::AddTransport(std::make_shared<foundation::EngineDebugTransport>());
        if (!gallery.empty()) return app::WriteGalleryOfThisScreen(gallery, galleryName), 0;
        Create(scene);
        Clock::MarkSceneLoaded();
        while (!Application::IsQuitting()) {
            Window::PumpEvents();
            if (script && !script->BeforeFrame()) Application::Quit();
            Device::IsScreenSeen = window.visible ? Window::IsPictureDue() : !script || script->WantsPicture();
            Application::Frame();
            if (script) script->AfterFrame();
            Window::Show();
        }
        Application::Finish();
        foundation::TerminateAllFibers();
        Scene::Clear();
        Window::Close();
        if (script && script->HasFailed())
            fmt::print(stderr, "garden: {}\n", script->Complaint());  // below all the rest
        return app::Boot_DI::HasFailed() || (script && script->HasFailed()) ? 1 : 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "garden: {}\n", error.what());
        return 1;
    }
}
