#pragma once

// A controller that shows views itself, also from their templates. The game's screens are shown by IViewPresentation.
//
//     const std::any answer = co_await controller.ShowAndWaitForView(question, [](UIView& view) { … });
//     const ScopedView closes{controller.ShowView(title)};    // with this scope

#include "game/views/UIController.h"

namespace views {

class ShowingController : public UIController {
public:
    using UIController::UIController;

    template <class T = UIView> T& ShowView(const engine::Template& viewTemplate) {
        T& view = viewTemplate.Create<T>();
        ShowViewInstance(view);
        return view;
    }
    void ShowViewInstance(UIView& view) { manager.ShowViewInstance(view); }

    // Until it has been closed; gives what it was closed with, or 0.
    Routine<std::any> ShowAndWaitForView(Handle<engine::Template> viewTemplate,
                                         std::function<void(UIView&)> viewShown = {}) {
        co_return co_await ShowAndWaitForViewInstance(viewTemplate->Create<UIView>(), std::move(viewShown));
    }
    Routine<std::any> ShowAndWaitForViewInstance(UIView& view, std::function<void(UIView&)> viewShown = {}) {
        auto state = manager.ShowViewInstance(view);
        if (viewShown && state->View) viewShown(*state->View);
        co_await state->WaitForClose();
        co_return state->ClosingResult;
    }
    UICamera* GetCameraFromView(const UIView& view) const {
        return manager.FindCameraFromObjectLayer(view.GetObject().layer);
    }
};

}  // namespace views
