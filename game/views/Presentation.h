#pragma once

// How features show their screens.

#include "game/foundation/FullScreenManager.h"
#include "game/views/ViewManager.h"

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

class ViewPresentation final : public IViewPresentation {
public:
    explicit ViewPresentation(UIViewManager& manager) : manager(manager) {}
    bool IsAnimatingViews() const override { return manager.AnyViewsAnimating(); }
    std::shared_ptr<UIViewState> ShowView(UIView& view) override { return manager.ShowViewInstance(view); }
    Routine<std::any> ShowViewAndWait(UIView& view) override;
    void CloseAndDestroyView(UIView& view) override;
    Routine<> Hide(Handle<UIView> view) override;
    UIView* TopView() const { return manager.GetTopLayerView(); }

private:
    UIViewManager& manager;
};

// The same for the game's own screens, and what else they ask of the view manager. Every change of the full screen
// closes all views.
class UIController {
public:
    UIController(UIViewManager& manager, FullScreenManager& screens);

    Event<UIView&> ViewCreated, ViewDestroyed, ViewWillDisappear;

    template <class T = UIView> T& ShowView(const engine::Template& viewTemplate) {
        T& view = viewTemplate.Create<T>();
        manager.ShowViewInstance(view);
        return view;
    }
    void ShowViewInstance(UIView& view) { manager.ShowViewInstance(view); }
    Routine<std::any> ShowAndWaitForView(Handle<engine::Template> viewTemplate,
                                         std::function<void(UIView&)> viewShown = {});
    Routine<> FadeCameraFrontFill(float target, float duration) {
        return manager.FadeCameraFrontFill(target, duration);
    }
    float FrontFill() const { return manager.FrontFill(); }
    void SetFrontFill(float alpha) { manager.SetFrontFill(alpha); }
    UICamera* GetCameraFromView(UIView& view) const {
        return manager.FindCameraFromObjectLayer(view.GetObject().layer);
    }
    UIView* TopView() const { return manager.GetTopLayerView(); }
    bool AnyViewsAnimating() const { return manager.AnyViewsAnimating(); }

private:
    Routine<> CloseAllViews();

    UIViewManager& manager;
    On created, destroyed, disappearing, closeAll;
};

// Through black; every view closes unseen.
class DipToBlackFullScreenTransition : public IFullScreenTransition {
public:
    explicit DipToBlackFullScreenTransition(UIViewManager& views) : views(views) {}
    Routine<> TransitionOut() override {
        views.SetFrontFill(0);
        return views.FadeCameraFrontFill(1);
    }
    Routine<> TransitionIn() override { return views.FadeCameraFrontFill(0); }
    void FullyOut() override { views.CloseAll(); }

private:
    UIViewManager& views;
};

// The device's back button, Escape on a desktop. Every press is told; who listens asks whether it is meant for him.
class ViewBackButtonListener {
public:
    explicit ViewBackButtonListener(UIController& views);
    Event<> OnBackButtonDown;
    bool IsViewOnTop(const UIView& view) const { return views.TopView() == &view; }

private:
    UIController& views;
    On frame;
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
