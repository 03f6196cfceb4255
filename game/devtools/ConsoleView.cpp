#include "game/devtools/ConsoleView.h"

#include "engine/assets/Resources.h"
#include "engine/device/Console.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/ui/Label.h"

namespace devtools {

using engine::TextEntry;

constexpr size_t shownLines = 22;
constexpr char openingKey = '`';

void ConsoleView::Started() {
    entry = TextEntry::Open("", {});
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
        Run(text);
        text.clear();
    }
    if (!entry->IsActive()) entry = TextEntry::Open(text, {});
    if (input) input->SetText("> " + text + "_");
}

void ConsoleView::Run(const std::string& line) {
    Say("> " + line);
    try {
        Say(engine::Console::Run(line));
    } catch (const std::exception& error) {
        Say(error.what());
    }
}

void ConsoleView::Say(const std::string& text) {
    for (auto part : text | std::views::split('\n'))
        if (!part.empty()) lines.emplace_back(std::string_view(part));
    if (lines.size() > shownLines) lines.erase(lines.begin(), lines.end() - shownLines);
    std::string all;
    for (auto& line : lines) all += line + "\n";
    if (output) output->SetText(all);
}

void DeveloperConsoleSystem::OpenOnKey() const {
    if (!engine::Input::TypedText().contains(openingKey) || needs.views.FindView<ConsoleView>()) return;
    if (auto view = engine::Resources::Load<engine::Template>("Devtools/ConsoleView"))
        needs.views.ShowViewInstance(view->Create<ConsoleView>());
}

std::string ReloadViews() { return fmt::format("{} templates are read anew.", engine::Template::ReadAllAnew()); }

}  // namespace devtools
