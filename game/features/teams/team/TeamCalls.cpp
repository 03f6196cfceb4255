#include "game/features/teams/team/TeamCalls.h"

#include "engine/scene/Scene.h"
#include "game/accounts/Portraits.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"

namespace features::teams {

using backend::ReturnCode;

std::string Failure::TextFor(const backend::ReplyStatus& status) const {
    const std::string_view told = foundation::Trim(status.errorInfo);
    const auto fits = [&](const Reason& reason) {
        if (auto* code = std::get_if<ReturnCode>(&reason.told)) return status.code == *code;
        return told == std::get<const char*>(reason.told);
    };
    const auto found = std::ranges::find_if(reasons, fits);
    return L::Get(found != reasons.end() ? found->text : text);
}

void LogIfFailed(const backend::ReplyStatus& status, const std::string& endpoint) {
    if (status.WasSuccessful() || !endpoint.starts_with("/team/")) return;
    Log::Info("Teams", "Request failed with error: ({}) {}", TypeOf<ReturnCode>.NameOf(static_cast<int>(status.code)),
              status.errorInfo);
}

void TeamCalls::Begin() {
    ending.Terminate();
    spinner.ShowView(L::Get("Please wait"));
}

// Not at once: calls that follow each other are one wait to the player.
void TeamCalls::End() {
    ending.Start([](this auto, views::SpinnerViewController& spinner) -> Routine<> {
        co_await Frame{};
        spinner.CloseView();
    }(spinner));
}

Routine<> TeamCalls::UntilWaitHasGone() {
    constexpr int mostFrames = 30;  // somebody else may wait for something, too
    for (int frame = 0; frame < mostFrames && engine::Scene::FindFirst<views::SpinnerView>(); ++frame) co_await Frame{};
}

Routine<bool> TeamCalls::TryAgain(backend::ReplyStatus status, Failure failure) {
    if (status.code != ReturnCode::ClientConnectionError) {
        if (failure.text) co_await Tell(L::Get("Error"), failure.TextFor(status));
        co_return false;
    }
    const bool again = co_await Confirm(L::Get("Error"),
                                        L::Get("You need to be connected to the internet to use this feature. Please "
                                               "check your connection and try again."),
                                        L::Get("Retry"), L::Get("Cancel"));
    if (!again) ConnectionLost.Raise();
    co_return again;
}

Routine<> TeamCalls::Tell(std::string header, std::string message) {
    ending.StepUntilTerminated();
    return views::Tell(views, std::move(header), std::move(message), L::Get("OK"));
}

Routine<> TeamCalls::TellSentAway(const std::string& team) {
    return Tell(accounts::NameToShow(team), L::Get("You're no longer part of this team."));
}

Routine<bool> TeamCalls::Confirm(std::string header, std::string message, std::string yes, std::string no) {
    ending.StepUntilTerminated();
    views::BasicDialogViewController dialog(views);
    dialog.ShowView(header, message, yes, no);
    co_return co_await dialog.WaitForResultAndClose() == views::BasicDialogResult::FirstButtonClicked;
}

}  // namespace features::teams
