/*
 * Opens the shared dialog and spinner and turns a pressed button into a result that can be
 * awaited. ShowView makes a view, fills it and presents it; a press is stored in answer, and
 * WaitForResultAndClose looks at it in each frame until there is one or the view has been closed.
 * Tell and InternetHelper run both steps in one go. The spinner has no result and stays until it
 * is closed.
 */
#include "game/views/SharedViews.h"

#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/platform/DeviceUtils.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"

namespace views {

void BasicDialogView::Setup(const OptionalText& header, const OptionalText& message, const OptionalText& first,
                            const OptionalText& second) {
    if (header) title->SetText(*header);
    if (message) description->SetText(*message);
    if (first) button0->SetTitle(*first);
    if (second) button1->SetTitle(*second);
    button0->GetObject().SetActive(first.has_value());
    button1->GetObject().SetActive(second.has_value());
    button0->GetObject().Get<UIButton>()->mustBeRead = second.has_value();  // "Yes" to a question
    // A single button moves to the middle and keeps its height and depth in the layout.
    if (!second) {
        constexpr Vec2 leadsOn{370, 104};  // as large as such buttons are everywhere
        const Vec3 place = button0->GetTransform().LocalPosition();
        button0->GetTransform().SetLocalPosition({0, place.y, place.z});
        ui::GetElement(button0->GetObject())->SetSize(leadsOn);
        button0->GetObject().Get<UIButton>()->clickOnEscapeKey = true;
    }
}

void BasicDialogViewController::ShowView(const OptionalText& header, const OptionalText& message,
                                         const OptionalText& first, const OptionalText& second) {
    if (view && !view->IsClosing() && state && !state->ClosingResult.has_value()) return;
    // Cleared before the new view can report, so a press left over from an earlier dialog is not
    // taken for its answer.
    answer = BasicDialogResult::Undefined;
    view = &Create<BasicDialogView>("SharedViewControllers/BasicDialogView");
    view->Setup(header, message, first, second);
    // The callback holds this controller, so it has to be removed before the controller goes; the
    // destructor and the waiting routine both do that.
    view->OnResultChanged = [this](BasicDialogResult result) { answer = result; };
    state = presentation.ShowView(*view);
}

void BasicDialogViewController::ShowView(const OptionalText& header, const OptionalText& message,
                                         const std::string& button0) {
    // Only the button is translated here; header and message are shown as they come.
    ShowView(header, message, L::Get(button0), std::nullopt);
}

Routine<BasicDialogResult> BasicDialogViewController::WaitForResultAndClose() {
    // This copy says which dialog is being waited for, and keeps its state alive when a later
    // ShowView replaces the member.
    auto shown = state;
    if (!shown) co_return BasicDialogResult::Undefined;
    OnTerminate cut{[shown] {  // else it would stay, with buttons that nobody hears
        if (shown->View && !shown->View->IsClosing()) shown->View->Close();
    }};
    // Others may have closed it, and the next one be open already: what is answered there is for somebody else.
    const auto isAnswered = [&] { return state == shown && answer != BasicDialogResult::Undefined; };
    while (!isAnswered() && !shown->ClosingResult.has_value()) co_await Frame{};
    // A later dialog has taken over, so view, state and answer belong to it and stay untouched.
    if (state != shown) co_return BasicDialogResult::Undefined;
    if (view) view->OnResultChanged = nullptr;
    if (view && !view->IsClosing()) view->Close();
    view = nullptr;
    state = nullptr;
    co_return std::exchange(answer, BasicDialogResult::Undefined);
}

// The texts are taken by value because the routine may outlive the caller's strings. The
// controller lives inside the routine, apart from any other dialog.
Routine<> Tell(IViewPresentation& presentation, std::string header, std::string message, std::string button) {
    BasicDialogViewController dialog(presentation);
    dialog.ShowView(header, message, button);
    co_await dialog.WaitForResultAndClose();
}

void SpinnerView::UpdateMessage(const std::string& message) { title->SetText(message); }

void SpinnerViewController::ShowView(const std::string& message) {
    // While a spinner is open the new message is ignored; UpdateMessage is what changes it.
    if (view && !view->IsClosing()) return;
    view = &Create<SpinnerView>("SharedViewControllers/SpinnerView");
    view->UpdateMessage(message);
    presentation.ShowView(*view);
}

// Can be called repeatedly, or after others have closed the view; the destructor relies on that.
void SpinnerViewController::CloseView() {
    if (view && !view->IsClosing()) view->Close();
    view = nullptr;
}

Routine<> InternetHelper::ShowNoInternetDialog(std::string header, std::string message, std::string buttonText) {
    // Passes all four texts, since the shorter ShowView would translate the button a second time.
    dialog.ShowView(L::Get(header), L::Get(message), L::Get(buttonText), std::nullopt);
    co_await dialog.WaitForResultAndClose();
}

bool InternetHelper::HasInternet() const { return status.IsConnected(); }

}  // namespace views
