#pragma once

// The console inside the game: the ` key opens and closes it, Return runs what is typed, Tab completes it, and the arrows or the
// wheel show what was said before. "help" lists the commands, "help WORD" those that are about it. One whose mark says
// "closes the console" behind its description does so.

#include "engine/input/TextEntry.h"
#include "engine/scene/Application.h"
#include "game/composition/SystemComposer.h"
#include "game/views/ViewManager.h"

namespace devtools {

class COMPONENT() ConsoleView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> output;
    FIELD() Handle<ui::UILabel> input;
    BUTTON(CloseClicked) Event<> CloseButtonClicked;

protected:
    void Started() override;
    void Update() override;

private:
    void Say(const std::string& text);
    void Scroll(int by);
    void Show();
    bool Run(const std::string& line);  // false: it closes the console
    std::string Complete(const std::string& line);

    static inline std::vector<std::string> lines;  // stay for the next opening
    int scrolled = 0;                              // lines below those that are shown
    std::shared_ptr<engine::TextEntry> entry;
    On closed;
};

struct DeveloperConsoleSystem : composition::SystemComposer {
    struct Needs {
        views::UIViewManager& views;
    } needs;
    On key{engine::Application::FrameBegan, [this] { OpenOnKey(); }};
    void OpenOnKey() const;
};

COMMAND("reload",
        "Views opened from now on are as their files are now; after cmake --build … --target assets") std::string
ReloadViews();

}  // namespace devtools
