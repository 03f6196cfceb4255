#pragma once

// How features show their screens. A view that only tells something is shown until the player closes it:
//
//     co_await views.ShowViewAndWait(Create<UIView>("WebShop/NotHereView"));
//
// One that wants an answer is asked:
//
//     if (co_await Ask<bool>(views, view, {{view.YesClicked, true}, {view.NoClicked, false}})) Leave();
//
// And one where he does several things stays open meanwhile. It may go at any wait, since others can close it, too:
//
//     Handle<ShopView> shop = &Create<ShopView>("Shop/ShopView");
//     On buys{shop->BuyClicked, [&](int place) { wanted = place; }};
//     auto shown = views.ShowView(*shop);
//     ScopedView closes{shop};                          // also when this routine is cut short
//     while (shop && !shop->IsClosing()) { … co_await Frame{}; }
//     co_await shown->Close();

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

// Shows a view, waits for one of its buttons and closes it, at once unless it is said otherwise. ByCaller leaves it open for
// what is still to be seen there: hold a ScopedView. A view that others close gives `ifClosed`.
enum class Closes { InHandler, NextFrame, ByCaller };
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
    if (closes != Closes::ByCaller || !answer) co_await state->Close();
    co_return answer.value_or(ifClosed);
}
template <class Answer>
Routine<Answer> Ask(IViewPresentation& presentation, UIView& view, std::vector<Choice<Answer>> choices,
                    Answer ifClosed = {}) {
    return Ask<Answer>(presentation, view, Closes::InHandler, std::move(choices), std::move(ifClosed));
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
