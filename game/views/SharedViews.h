#pragma once

// Two plain screens that every feature needs: a dialog that asks, and a spinner that asks to wait.
//
//     co_await views::Tell(presentation, L::Get("Oh no!"), L::Get("The picture is too large."));
//
//     dialogs.ShowView(header, message, L::Get("Delete"), L::Get("Keep"));
//     if (co_await dialogs.WaitForResultAndClose() == BasicDialogResult::FirstButtonClicked) …
//
//     spinner.ShowView(L::Get("One moment…"));
//     OnExit done{[&] { spinner.CloseView(); }};
//
// A controller has one view at a time: another ShowView while it is open does nothing. A view that others close, as
// every change of the full screen does, counts as closed: who waits for it gets Undefined. It goes with who waits for it.

#include "game/composition/SystemComposer.h"
#include "game/views/Presentation.h"

namespace platform {
class InternetConnectionStatus;
}

namespace views {

class AnimatedButton;

enum class BasicDialogResult { Undefined = -1, FirstButtonClicked = 0, SecondButtonClicked = 1 };

using OptionalText = std::optional<std::string>;

class COMPONENT() BasicDialogView : public UIView {
public:
    FIELD() Handle<UILabel> title;
    FIELD() Handle<UILabel> description;
    FIELD() Handle<AnimatedButton> button0;
    FIELD() Handle<AnimatedButton> button1;

    std::function<void(BasicDialogResult)> OnResultChanged;

    // Header and message that are not given stay as the template has them; buttons without a text are not there.
    void Setup(const OptionalText& header, const OptionalText& message, const OptionalText& firstButtonOption,
               const OptionalText& secondButtonOption);

    HANDLER void Button0Clicked() { Answer(BasicDialogResult::FirstButtonClicked); }
    HANDLER void Button1Clicked() { Answer(BasicDialogResult::SecondButtonClicked); }

private:
    void Answer(BasicDialogResult result) {
        if (OnResultChanged) OnResultChanged(result);
    }
};

class COMPONENT() SpinnerView : public UIView {
public:
    FIELD() Handle<UILabel> title;
    void UpdateMessage(const std::string& message);
};

class BasicDialogViewController {
public:
    explicit BasicDialogViewController(IViewPresentation& presentation) : presentation(presentation) {}
    ~BasicDialogViewController() {
        if (view) view->OnResultChanged = nullptr;
    }
    BasicDialogViewController(const BasicDialogViewController&) = delete;

    void ShowView(const OptionalText& header, const OptionalText& message, const OptionalText& firstButtonOption,
                  const OptionalText& secondButtonOption);
    void ShowView(const OptionalText& header, const OptionalText& message, const std::string& button0 = "Okay");
    Routine<BasicDialogResult> WaitForResultAndClose();  // at once if nothing is open

private:
    IViewPresentation& presentation;
    Handle<BasicDialogView> view;
    std::shared_ptr<UIViewState> state;
    BasicDialogResult answer = BasicDialogResult::Undefined;  // also given before anybody waited for it
};

// Ends when the player has pressed the only button, or others have closed the dialog.
Routine<> Tell(IViewPresentation& presentation, std::string header, std::string message, std::string button = "Okay");

class SpinnerViewController {
public:
    explicit SpinnerViewController(IViewPresentation& presentation) : presentation(presentation) {}
    ~SpinnerViewController() { CloseView(); }

    void ShowView(const std::string& message);
    void UpdateMessage(const std::string& message) {
        if (view) view->UpdateMessage(message);
    }
    void CloseView();

private:
    IViewPresentation& presentation;
    Handle<SpinnerView> view;
};

class InternetHelper {
public:
    InternetHelper(const platform::InternetConnectionStatus& status, IViewPresentation& presentation)
        : status(status), dialog(presentation) {}
    bool HasInternet() const;
    // Texts are translated. Ends when the player has pressed the button.
    Routine<> ShowNoInternetDialog(std::string header, std::string message, std::string buttonText);

private:
    const platform::InternetConnectionStatus& status;
    BasicDialogViewController dialog;  // not the shared one: both may be open
};

struct SharedViewControllersSystem : composition::SystemComposer {
    struct Needs {
        IViewPresentation& presentation;
        platform::InternetConnectionStatus& connection;
    } needs;
    PROVIDES BasicDialogViewController dialog{needs.presentation};
    PROVIDES SpinnerViewController spinner{needs.presentation};
    PROVIDES InternetHelper internetHelper{needs.connection, needs.presentation};
};

}  // namespace views
