#include "game/features/games/survey/SurveySystem.h"

#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::survey {

// Whoever is interrupted on the way is asked again; whoever has answered or declined is not.
Routine<> SurveySystem::Run(PlacementViewMediator& views) {
    const auto meta = event.Meta();
    if (!event.IsOn() || !meta) co_return;
    const Survey survey = meta->SurveyData;
    const std::string id = event.Id();
    const auto run = std::make_shared<SurveyRun>(survey);
    const auto answer = co_await Introduce(views, survey.Name.Get(), survey.Introduction.Get());
    if (!answer) co_return;
    run->hasAccepted = *answer;
    if (run->hasAccepted && !co_await ShowPages(run)) co_return;

    needs.analytics.LogEvent(SurveyResultEvent{.SurveyId = id,
                                               .SurveyName = survey.Name.Original,
                                               .SurveyAnswers = run->AnswersText(),
                                               .IsComplete = run->isComplete});
    RewardGiver::Granted thanks;
    if (run->isComplete && event.Id() == id && !survey.Reward.Items.empty())
        thanks = needs.rewards.Grant(survey.Reward.Items, "Survey reward");
    event.End(id);
    if (!thanks) co_return;
    DefaultGiftRewardData gift;
    gift.RewardText = L::Get(survey.RewardText);
    co_await needs.rewards.Show(thanks, std::move(gift));
}

Routine<std::optional<bool>> SurveySystem::Introduce(PlacementViewMediator& views, std::string title,
                                                     std::string words) {
    auto& view = engine::Create<SurveyIntroductionView>("Surveys/SurveyIntroductionView");
    view.title->SetText(std::move(title));
    view.label->SetText(std::move(words));
    co_return co_await views::Ask<std::optional<bool>>(views, view, {{view.OkClicked, true}, {view.NoClicked, false}});
}

Routine<bool> SurveySystem::ShowPages(std::shared_ptr<SurveyRun> run) {
    using Step = SurveyPageView::Step;
    for (size_t index = 0; index < run->pages.size();) {
        auto& made = engine::Create<SurveyPageView>("Surveys/SurveyPageView");
        Handle<SurveyPageView> view = &made;
        view->Show(run, index);
        auto shown = needs.views.ShowView(*view);
        Step step = Step::None;
        while (step == Step::None) {
            co_await Frame{};
            if (!view || view->IsClosing()) co_return false;
            step = std::exchange(view->step, Step::None);
            if (step != Step::Info) continue;
            co_await needs.views.ShowViewAndWait(engine::Create<views::UIView>("Surveys/SurveyInfoView"));
            step = Step::None;
        }
        co_await shown->Close();
        if (step == Step::Close) co_return true;
        index += step == Step::Back ? -1 : 1;
    }
    run->isComplete = true;
    co_return true;
}

}  // namespace features::survey
