#pragma once

// How features show their screens.

#include "game/views/View.h"

namespace views {

class IViewPresentation {
public:
    virtual ~IViewPresentation() = default;
    virtual bool IsAnimatingViews() const = 0;
    virtual std::shared_ptr<UIViewState> ShowView(UIView& view) = 0;
    virtual Routine<std::any> ShowViewAndWait(UIView& view) = 0;  // until it has been closed; gives its result
    virtual void CloseAndDestroyView(UIView& view) = 0;
    virtual Routine<> Hide(Handle<UIView> view) = 0;  // until it has disappeared, a second at most
};

// Closes its view when the scope is left, also when the routine is cut short.
class ScopedView {
public:
    explicit ScopedView(Handle<UIView> view) : view(view) {}
    ScopedView(const ScopedView&) = delete;
    ~ScopedView() {
        if (view && !view->IsClosing()) view->Close();
    }

private:
    Handle<UIView> view;
};

// Shows a view, waits for one of its buttons and closes it. A view that others close gives the first answer's default.
enum class Closes { InHandler, NextFrame };
template <class Answer> struct Choice {
    Event<>& clicked;
    Answer answer;
};
template <class Answer>
Routine<Answer> Ask(IViewPresentation& presentation, UIView& view, Closes closes, std::vector<Choice<Answer>> choices,
                    Answer ifClosed = {}) {
    std::optional<Answer> answer;
    Handle<UIView> shown = &view;
    std::vector<On> clicks;
    for (auto& choice : choices)
        clicks.emplace_back(choice.clicked, [&answer, shown, closes, given = choice.answer] {
            if (answer) return;  // a second press in the same frame
            answer = given;
            if (closes == Closes::InHandler && shown && !shown->IsClosing()) shown->Close();
        });
    auto state = presentation.ShowView(view);
    OnTerminate cut{[&] {
        if (shown && !shown->IsClosing()) shown->Close();
    }};
    while (!answer && !state->ClosingResult.has_value()) co_await Frame{};
    if (shown && !shown->IsClosing()) shown->Close();
    co_await state->WaitForClose();
    co_return answer.value_or(ifClosed);
}

// Writes what is left of a time on a label until it is up.
struct Countdown {
    Handle<UILabel> label;
    std::function<int()> secondsLeft;
    std::string timeUp;
    std::function<std::string(int)> format;
    float every = 1;
};
Routine<> ShowCountdown(Countdown countdown);

}  // namespace views
