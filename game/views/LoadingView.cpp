#include "game/views/LoadingView.h"

#include "game/ui/Label.h"

namespace views {

void LoadingView::SetProgress(float progress) {
    if (progressBar) progressBar->SetFillAmount(progress);
}

void LoadingView::SetLoadingText(const std::string& text) {
    if (barLabel) barLabel->SetText(text);
}

Routine<> LoadingView::Load(Routine<> loadFunction, int maxSteps) {
    Handle<LoadingView> self = this;
    SetProgress(0);
    Fiber work(std::move(loadFunction), FiberBucket::Manual);
    for (int steps = 1; work.Step(); ++steps) {
        co_await Frame{};
        if (self) self->SetProgress(static_cast<float>(steps) / static_cast<float>(maxSteps));
    }
}

}  // namespace views
