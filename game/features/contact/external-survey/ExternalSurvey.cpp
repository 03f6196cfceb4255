#include "game/features/contact/external-survey/ExternalSurvey.h"

#include "engine/base/Clock.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Texts.h"

namespace features::external_survey {

// Since it has begun it may have been switched off or taken back, and he may have refused it.
bool ExternalSurvey::MayInvite() const {
    return survey.IsOn() && survey.Meta() && !survey.Always().DoNotShowAgain &&
           survey.Data()->Invitation != InvitationResult::No;
}

Routine<> ExternalSurvey::Run(PlacementViewMediator& views) {
    const std::string id = survey.Id();
    if (id.empty()) co_return;
    if (!survey.Data()->ViewedSurvey) {
        if (!MayInvite()) co_return;
        const auto meta = survey.Meta();
        const auto answer = co_await Invite(views);
        if (!answer || survey.Id() != id) co_return;
        survey.Data()->Invitation = *answer;
        survey.Data()->ViewedSurvey = answer == InvitationResult::Yes;  // before the browser opens: also a game that
        survey.Always().DoNotShowAgain |= answer == InvitationResult::DoNotAskAgain;  // is closed meanwhile pays
        survey.Save();
        if (answer != InvitationResult::Yes) co_return;
        co_await Visit(meta->SurveyData.URL);
    }
    if (survey.Id() == id) co_await HandleSurveyEnded();  // the next one may have begun meanwhile
}

Routine<std::optional<InvitationResult>> ExternalSurvey::Invite(PlacementViewMediator& views) {
    using enum InvitationResult;
    auto& view = Create<SurveyInvitationView>("InvitationView");
    co_return co_await views::Ask<std::optional<InvitationResult>>(
        views, view, views::Closes::NextFrame,
        {{view.CloseClicked, No}, {view.YesClicked, Yes}, {view.NoClicked, No}, {view.DoNotAskClicked, DoNotAskAgain}});
}

// Until the player is back from the browser. Where none comes up, nobody waits for it.
Routine<> ExternalSurvey::Visit(std::string url) {
    constexpr double longestOpening = 10;  // seconds
    bool isBack = false, hasLeft = false;
    On focus{engine::Application::FocusChanged, [&](bool hasFocus) {
                 isBack = hasFocus;
                 hasLeft = true;
             }};
    std::string page = url.substr(0, url.find('#'));
    const std::string placeInIt = url.substr(page.size());  // the browser keeps that to itself
    page += fmt::format("{}userID={}", page.contains('?') ? '&' : '?', foundation::UrlEncode(needs.installId.Get()));
    for (auto& [name, value] : parameters)
        page += fmt::format("&{}={}", foundation::UrlEncode(name), foundation::UrlEncode(value));
    engine::OpenAddress(page + placeInIt);
    const double opened = engine::Clock::RealTime();
    while (!isBack && (hasLeft || engine::Clock::RealTime() < opened + longestOpening)) co_await Frame{};
}

// Its time has run out before he was back from the browser: his reward waits for him on the map.
void ExternalSurvey::HasEnded(const SurveyEvent::Ended& over) {
    if (over.reason != EndReason::Time || !over.data.ViewedSurvey || std::exchange(over.data.IsThanked, true)) return;
    needs.gifts.Give(over.meta.SurveyData.Reward, "ExternalSurveyReward", "Thank you!");
    needs.analytics.LogEvent(ExternalSurveyResultEvent{.SurveyId = over.id, .IsComplete = true});
}

Routine<> ExternalSurvey::HandleSurveyEnded() {
    const auto meta = survey.Meta();
    const std::string id = survey.Id();
    if (id.empty()) co_return;
    const auto reward = meta ? meta->SurveyData.Reward : std::vector<ItemAmount>{};
    auto granted = needs.rewards.Grant(reward, "ExternalSurveyReward");
    survey.Data()->IsThanked = true;
    survey.End();  // with the reward, so that nobody gets it twice
    needs.analytics.LogEvent(ExternalSurveyResultEvent{.SurveyId = id, .IsComplete = true});
    DefaultRewardData show;
    show.BlockOtherViews = true;
    co_await needs.rewards.Show(granted, show);
}

}  // namespace features::external_survey
