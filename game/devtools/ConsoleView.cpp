#include "game/devtools/ConsoleView.h"

#include "engine/assets/Resources.h"
#include "engine/device/Console.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/foundation/Logging.h"
#include "game/ui/Label.h"

namespace devtools {

using engine::Key;
using engine::TextEntry;

constexpr int shownLines = 22, keptLines = 1000;
constexpr char openingKey = '`';
constexpr TextEntry::Options options{.leavesArrows = true};

void ConsoleView::Started() {
    entry = TextEntry::Open("", options);
    closed = On(CloseButtonClicked, [this] {
        entry->Close();
        Close();
    });
    Say("");
}

void ConsoleView::Update() {
    if (!entry || IsClosing()) return;
    std::string text = entry->Text();
    if (text.contains(openingKey) || entry->GetStatus() == TextEntry::Status::Cancelled) {
        entry->Close();
        return Close();
    }
    if (entry->GetStatus() == TextEntry::Status::Done) {
        if (!Run(text)) return CloseButtonClicked.Raise();
        text.clear();
    }
    if (engine::Input::KeyWentDown(Key::Tab)) {
        entry->Close();
        text = Complete(text);
    }
    Scroll(static_cast<int>(engine::Input::Wheel()) * 3 +
           (engine::Input::KeyWentDown(Key::Up) - engine::Input::KeyWentDown(Key::Down)) * (shownLines / 2));
    if (!entry->IsActive()) entry = TextEntry::Open(text, options);
    if (input) input->SetText("> " + text + "_");
}

static bool ClosesConsole(const std::string& line) {
    const engine::Mark* command = engine::Console::Find(line.substr(0, line.find(' ')));
    return command && command->Text(2) == "closes the console";
}

bool ConsoleView::Run(const std::string& line) {
    Say("> " + line);
    try {
        Log::Info("DevConsole", "{}", line);  // without the answer, which may hold secrets
        Say(engine::Console::Run(line));
        return !ClosesConsole(line);
    } catch (const std::exception& error) {
        Say(error.what());
        return true;
    }
}

std::string ConsoleView::Complete(const std::string& line) {
    const auto [completed, choices] = engine::Console::Complete(line);
    if (completed == line && !choices.empty()) Say(fmt::format("{}", fmt::join(choices, "  ")));
    return completed;
}

// The letters are not all as wide: columns would not stand below each other anyway.
void ConsoleView::Say(const std::string& text) {
    constexpr size_t longest = 52;
    for (auto part : text | std::views::split('\n')) {
        std::string left(std::string_view{part});
        for (size_t gap; (gap = left.find("   ", 1)) != left.npos;) left.erase(gap, 1);
        while (left.size() > longest) {
            const size_t blank = left.rfind(' ', longest), end = blank == left.npos || blank < 5 ? longest : blank;
            lines.push_back(left.substr(0, end));
            left = "    " + left.substr(end + (end == blank));
        }
        if (!left.empty()) lines.push_back(left);
    }
    if (lines.size() > keptLines) lines.erase(lines.begin(), lines.end() - keptLines);
    scrolled = 0;
    Show();
}

void ConsoleView::Scroll(int by) {
    if (by == 0) return;
    scrolled = std::clamp(scrolled + by, 0, std::max(0, static_cast<int>(lines.size()) - shownLines));
    Show();
}

void ConsoleView::Show() {
    const auto end = lines.end() - scrolled;
    const auto begin = end - std::min<ptrdiff_t>(shownLines, end - lines.begin());
    if (output) output->SetText(fmt::format("{}", fmt::join(begin, end, "\n")));
}

void DeveloperConsoleSystem::OpenOnKey() const {
    if (!engine::Input::TypedText().contains(openingKey) || needs.views.FindView<ConsoleView>()) return;
    if (auto view = engine::Resources::Load<engine::Template>("Devtools/ConsoleView"))
        needs.views.ShowViewInstance(view->Create<ConsoleView>());
}

std::string ReloadViews() { return fmt::format("{} templates are read anew.", engine::Template::ReadAllAnew()); }

}  // namespace devtools
