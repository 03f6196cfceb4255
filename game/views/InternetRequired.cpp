#include "game/views/InternetRequired.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/platform/DeviceUtils.h"
#include "game/views/Buttons.h"

namespace views {

void CancelableSpinnerView::ViewWillAppear() {
    closeButtonPivot->SetActive(false);
    closeButton.Start([](this auto, Handle<engine::Object> button, float delay) -> Routine<> {
        co_await FiberHelper::WaitForRealtime(delay);
        if (!button) co_return;
        button->SetActive(true);
        if (auto* animated = button->FindBelow<AnimatedButton>()) animated->PlayAppearAnim(0);
    }(closeButtonPivot, closeButtonDisplayDelay));
}

Routine<> InternetRequiredCommandFlow::Tell(std::string header, std::string message) {
    dialog.ShowView(header, message, "OK");
    co_await dialog.WaitForResultAndClose();
}

static SimpleView<CancelableSpinnerViewData>& InstantiateSpinner() {
    return engine::Resources::Load<engine::Template>("InternetRequired/CancelableSpinnerView")
        ->Create<CancelableSpinnerView>();
}

Routine<> InternetRequiredCommandFlow::RunToItsEnd(Routine<> command) {
    if (!status.IsConnected()) {
        co_await Tell(L::Get("No internet connection"), L::Get("Please check your internet connection and try again."));
        co_return;
    }
    {
        ViewDisplayer<CancelableSpinnerViewData> displayer{
            presentation, InstantiateSpinner, [] { return CancelableSpinnerViewData(); }, {}};
        const Fiber spinner(displayer.Display());  // ends when he gives up
        Fiber work(std::move(command));
        for (float left = CommandTimeout; left > 0 && !work.IsTerminated() && !spinner.IsTerminated();
             left -= engine::Clock::UnscaledFrameTime())
            co_await Frame{};
        if (work.IsTerminated()) co_return;
    }
    co_await Tell(L::Get("Lost connection"), L::Get("Something went wrong! Please try again later."));
}

}  // namespace views
