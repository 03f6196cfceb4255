#include "game/economy/spare/LifeRequests.h"

#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"

namespace economy {

using engine::DateTime;

constexpr const char* format = "yyyy-MM-dd HH:mm:ss";

SendRequestTimeHandler::SendRequestTimeHandler(ConfigurationService& configuration,
                                               std::unique_ptr<ILocalStorageString> timestampStorage)
    : config(configuration.GetConfiguration<LivesConfig>()),
      timestampStorage(std::move(timestampStorage)),
      lastTimeSent(DateTime::Parse(this->timestampStorage->Load(), format).value_or(DateTime())) {}

bool SendRequestTimeHandler::CanMakeRequest() const {
    return config->MinSecondsBetweenShowSendLivesAtStart >= 1 && GetTimeSpan() < 0;
}

void SendRequestTimeHandler::RequestSucceeded() {
    lastTimeSent = DateTime::UtcNow();
    timestampStorage->Save(lastTimeSent.Format(format));
}

double SendRequestTimeHandler::GetTimeSpan() const {
    return lastTimeSent.AddSeconds(config->MinSecondsBetweenShowSendLivesAtStart) - DateTime::UtcNow();
}

Routine<> ShowCooldown(const SendRequestTimeHandler& requests, views::IViewPresentation& views) {
    auto& view = Create<LifeRequestCooldownView>("Lives/LifeRequestCooldownView");
    auto state = views.ShowView(view);
    views::ScopedView closed(&view);
    while (!state->ClosingResult.has_value()) {
        const auto left = static_cast<int64_t>(requests.GetTimeSpan());
        if (requests.GetTimeSpan() < 0) co_return;
        view.timer->SetText(fmt::format("{:02}:{:02}:{:02}", left / 3600, left / 60 % 60, left % 60));
        co_await Wait{0.5f};
    }
}

}  // namespace economy
