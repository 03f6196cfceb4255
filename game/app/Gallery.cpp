#include "game/app/Gallery.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "engine/window/Window.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/views/ViewManager.h"

namespace app {

namespace {

// As long as a translation becomes: short texts grow most.
void Lengthen(ui::UILabel& label) {
    const std::string own = label.text;
    const auto isSign = [](char c) { return std::isdigit(static_cast<unsigned char>(c)) || c == '+'; };
    if (label.dontLocalize || std::ranges::all_of(own, isSign)) return;
    label.SetText(own.size() < 12 ? own + " " + own : own + " " + own.substr(0, own.size() / 2));
}

struct Texts {
    const char* name;
    foundation::LanguageCode language;
    bool areLong = false;
};
constexpr std::array allTexts{
    Texts{"own", foundation::LanguageCode::EN}, Texts{"long", foundation::LanguageCode::EN, true},
    Texts{"german", foundation::LanguageCode::DE}, Texts{"japanese", foundation::LanguageCode::JA}};

}  // namespace

std::vector<std::string> SmallTexts(const views::UIView& view) {
    constexpr float smallest = 22;
    std::vector<std::string> found;
    for (auto* label : view.GetObject().FindAllBelow<ui::UILabel>()) {
        const float size = label->ShownSize() * label->GetTransform().Scale().y;
        if (label->text.empty() || label->Alpha() == 0 || size <= 0 || size > smallest - 0.5f) continue;
        found.push_back(fmt::format("{}: \"{}\" is {:.0f} units high", label->GetObject().Path(), label->text, size));
    }
    return found;
}

int WriteGallery(const std::string& folder, const std::string& name) {
    std::vector<pid_t> children;
    unsetenv("GARDEN_DATA");  // only one game may have it, and pictures need none
    for (const char* size : {"720x1280", "720x1600", "1200x1600"}) {
        std::string program = "/proc/self/exe";
        std::array<std::string, 7> words{program, "--headless", "--size", size, "--gallery-of-this-screen",
                                         folder,  name};
        std::array<char*, 8> values{};
        std::ranges::transform(words, values.begin(), [](std::string& word) { return word.data(); });
        pid_t child;
        if (posix_spawn(&child, program.c_str(), nullptr, nullptr, values.data(), environ) == 0)
            children.push_back(child);
    }
    bool allDone = children.size() == 3;
    for (pid_t child : children) {
        int status = 1;
        allDone &= waitpid(child, &status, 0) == child && status == 0;
    }
    if (!allDone) return 1;
    fmt::print("The pictures are in {}\n", folder);
    return 0;
}

void WriteGalleryOfThisScreen(const std::string& folder, const std::string& name) {
    foundation::LocalizationRuntime localization;
    views::UIViewManager manager;
    const Vec2 screen = Device::ScreenSize();
    ui::SetNotch(screen.y > 2 * screen.x);
    auto& backdrop = Object::Create("Backdrop").Add<Camera>();
    backdrop.depth = -100;
    backdrop.cullingMask = 0;
    backdrop.background = {0.45f, 0.6f, 0.45f, 1};
    for (auto& path : Resources::List("")) {
        const auto source = path.contains(name) ? Template::Source(path) : std::nullopt;
        if (!source || (*source)["components"].IsNull()) continue;  // some other data
        if (!Resources::Load<Template>(path)->Root().Get<views::UIView>()) continue;
        for (auto& texts : allTexts) {
            localization.Choose(texts.language);
            auto& shown = Create<views::UIView>(path);
            if (texts.areLong)
                for (auto* label : shown.GetObject().FindAllBelow<ui::UILabel>(Inactive::Include)) Lengthen(*label);
            manager.ShowViewInstance(shown);
            for (int frame = 0; frame < 60; ++frame) {
                Device::IsScreenSeen = frame >= 57;  // to draw takes far longer than all else
                Application::Frame();
            }
            for (auto& text : SmallTexts(shown)) fmt::print("{}, {} texts: {}\n", path, texts.name, text);
            const std::string file =
                fmt::format("{}/{} {}x{} {}.png", folder, shown.GetObject().name, screen.x, screen.y, texts.name);
            if (auto picture = Device::Current()->ReadScreen()) Files::Write(file, picture->EncodePng());
            shown.CloseImmediately();
            for (int frame = 0; frame < 3; ++frame) Application::Frame();
        }
    }
}

}  // namespace app
