#include "game/features/games/survey/Survey.h"

#include "engine/base/Random.h"
#include "game/foundation/Localization.h"

namespace features::survey {

std::vector<std::string> Languages() {
    std::vector<std::string> names;
    for (auto& language : TypeOf<foundation::LanguageCode>.Enumerators()) names.emplace_back(language.name);
    return names;
}

const std::string& LocalizedString::In(std::string_view language) const {
    const auto found = std::ranges::find(LocalizedValues, language, &LocalizedStringItem::Language);
    return found == LocalizedValues.end() ? Original : found->Text;
}

const std::string& LocalizedString::Get() const {
    return In(TypeOf<foundation::LanguageCode>.NameOf(static_cast<int>(foundation::L::CurrentLanguageCode())));
}

template <class Item> static void Shuffle(std::vector<Item>& items) {
    const int count = static_cast<int>(items.size());
    for (int i = 0; i + 1 < count; ++i)
        std::swap(items[static_cast<size_t>(i)], items[static_cast<size_t>(engine::GlobalRandom::Int(i, count))]);
}

void SurveyQuestionResult::Toggle(int answer) {
    if (std::erase(chosen, answer)) return;
    chosen.push_back(answer);
    const auto most = static_cast<size_t>(std::max(1, source.MaxSimultaneousAnswers));
    if (chosen.size() > most) chosen.erase(chosen.begin());
}

// A question without answers can't hold anybody up.
bool SurveyPageResult::IsAnswered() const {
    return std::ranges::all_of(questions, [](auto& question) {
        return !question.chosen.empty() || (question.source.Answers.empty() && !question.TakesText());
    });
}

SurveyRun::SurveyRun(const Survey& survey) : introduction(survey.Introduction.Original) {
    for (auto& page : survey.Pages) {
        SurveyPageResult result{page.PageTitle, page.Layout, {}};
        for (auto& question : page.Questions) {
            result.questions.push_back({.source = question, .layout = page.Layout});
            if (question.ShuffleAnswers) Shuffle(result.questions.back().source.Answers);
        }
        if (page.ShuffleQuestions) Shuffle(result.questions);
        pages.push_back(std::move(result));
    }
    if (survey.ShufflePages) Shuffle(pages);
}

std::string SurveyRun::AnswersText() const {
    Json::Array told{Json::Object{{"question", introduction}, {"answers", Json::Array{hasAccepted ? "Yes" : "No"}}}};
    for (auto& page : pages)
        for (auto& question : page.questions) {
            Json::Array answers;
            for (const int answer : question.chosen)
                answers.emplace_back(answer == SurveyQuestionResult::ownWords
                                         ? question.written
                                         : question.source.Answers[static_cast<size_t>(answer)].Answer.Original);
            told.push_back(Json::Object{{"question", question.source.Question.Original}, {"answers", answers}});
        }
    return Json(told).Write();
}

}  // namespace features::survey
