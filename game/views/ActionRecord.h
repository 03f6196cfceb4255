#pragma once

// The last things that were done to views and buttons, each with the views that were open then: `actions` in the console says
// how somebody got to where he is.

#include "game/composition/SystemComposer.h"
#include "game/ui/Button.h"
#include "game/views/ViewManager.h"

namespace views {

struct UIAction {
    std::string action;
    int frame = 0;
    std::vector<std::string> viewStack;  // names, the lowest first
    std::string ToString() const;
};

struct ActionRecord : composition::SystemComposer {
    static constexpr size_t mostActions = 10;
    struct Needs {
        UIViewManager& views;
    } needs;
    std::deque<UIAction> actions;
    Event<const UIAction&> ActionLogged;
    On clicked{ui::UIButton::AnyClicked, [this](ui::UIButton& button) { LogButton(button); }};

    static inline Event<const std::string&> Changing;  // before views come, go or change their order: how
    On changing{Changing, [this](const std::string& how) { LogAction(how); }};

    void LogAction(std::string action);
    void LogButton(const ui::UIButton& button);
};

COMMAND("actions", "The last ten things that were done to views and buttons") std::string RecentActions(
    ActionRecord& record);

}  // namespace views
