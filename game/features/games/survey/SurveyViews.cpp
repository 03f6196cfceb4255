#include "game/features/games/survey/SurveyViews.h"

#include "engine/assets/Resources.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::survey {

namespace {

constexpr float questionHeight = 88, answerHeight = 124, gap = 12;

template <class T> T& Make(const std::string& type, const char* usual, ui::UIElement& parent, Vec2 middle, Vec2 size) {
    auto made = engine::Resources::Load<engine::Template>("Surveys/" + (type.empty() ? usual : type));
    if (!made)
        Log::Error("Surveys", "No {} widget type {} found", std::is_same_v<T, AnswerTickBox> ? "answer" : "question",
                   type);
    if (!made) made = engine::Resources::Load<engine::Template>(std::string("Surveys/") + usual);
    auto& part = made->Create<T>(&parent.GetObject());
    part.GetObject().SetLayerBelow(parent.GetObject().layer);
    auto& element = *part.GetObject().template Get<ui::UIElement>();
    element.SetLocalPosition(middle);
    element.SetSizeAndDoLayout(size);
    return part;
}

}  // namespace

void SurveyPageView::Show(std::shared_ptr<SurveyRun> shownRun, size_t index) {
    run = std::move(shownRun);
    page = &run->pages[index];
    titleLabel->SetText(page->title.Get());
    progress->SetText(fmt::format("{}/{}", index + 1, run->pages.size()));
    nextButton->SetTitle(index + 1 == run->pages.size() ? L::Get("Done") : L::Get("Next"));
    backButton->SetActive(index > 0);

    const Vec2 all = questions->Size();
    const auto count = static_cast<float>(page->questions.size());
    constexpr std::array stacked{SurveyLayouts::VERTICAL, SurveyLayouts::GRID, SurveyLayouts::GRID_WITH_TEXT};
    const bool isRow = !Contains(stacked, page->layout);
    const Vec2 size = isRow ? Vec2(all.x / count, all.y) : Vec2(all.x, all.y / count);
    for (size_t i = 0; i < page->questions.size(); ++i) {
        const float along = static_cast<float>(i) + 0.5f;
        const Vec2 middle = isRow ? Vec2(along * size.x - all.x / 2, 0) : Vec2(0, all.y / 2 - along * size.y);
        AddQuestion(page->questions[i], {middle, size});
        if (i == 0) continue;
        const Vec2 between = middle + (isRow ? Vec2(-size.x, 0) : Vec2(0, size.y)) / 2.f;
        Make<ui::UISprite>("Line", "Line", *questions, between, isRow ? Vec2(4, size.y) : Vec2(size.x, 4));
    }
    Refresh();
}

// The question above its answers, all of it in the middle of its place.
void SurveyPageView::AddQuestion(SurveyQuestionResult& question, Place place) {
    const int count = static_cast<int>(question.source.Answers.size());
    const bool isGrid = question.layout == SurveyLayouts::GRID || question.TakesText();
    const int columns = isGrid ? 2 : question.layout == SurveyLayouts::HORIZONTAL ? 1 : std::max(1, count);
    const int rows = (count + columns - 1) / columns + question.TakesText();
    const Vec2 cell(place.size.x / static_cast<float>(columns),
                    std::min(answerHeight, (place.size.y - questionHeight) / static_cast<float>(std::max(1, rows))));
    const float top = place.middle.y + (questionHeight + static_cast<float>(rows) * cell.y) / 2;
    const auto placeOf = [&](int row, float column) {
        return Vec2(place.middle.x - place.size.x / 2 + (column + 0.5f) * cell.x,
                    top - questionHeight - (static_cast<float>(row) + 0.5f) * cell.y);
    };

    Make<ui::UILabel>(question.source.Type, "Question", *questions, {place.middle.x, top - questionHeight / 2},
                      {place.size.x - gap, questionHeight - gap})
        .SetText(question.source.Question.Get());
    for (int i = 0; i < count; ++i)
        AddAnswer(question, i, {placeOf(i / columns, static_cast<float>(i % columns)), cell - Vec2(gap)})
            .label->SetText(question.source.Answers[static_cast<size_t>(i)].Answer.Get());
    if (!question.TakesText()) return;
    auto& own = AddAnswer(question, SurveyQuestionResult::ownWords,
                          {placeOf(rows - 1, 0.5f), {place.size.x - gap, cell.y - gap}});
    if (!question.written.empty()) own.form->SetFieldValues({{"words", question.written}});
    taps.emplace_back(own.form->InputChanged, [this, &question](auto& text) {
        question.written = text;
        if (text.empty() == question.IsChosen(SurveyQuestionResult::ownWords))
            question.Toggle(SurveyQuestionResult::ownWords);
        Refresh();
    });
}

AnswerTickBox& SurveyPageView::AddAnswer(SurveyQuestionResult& question, int answer, Place place) {
    const bool isText = answer == SurveyQuestionResult::ownWords;
    const std::string type = isText ? "" : question.source.Answers[static_cast<size_t>(answer)].Type;
    auto& box = Make<AnswerTickBox>(type, isText ? "TextAnswer" : "Answer", *questions, place.middle, place.size);
    shown.push_back({question, answer, &box});
    box.GetObject().name = fmt::format("Answer{}", shown.size());
    taps.emplace_back(box.Clicked, [this, &question, answer] {
        question.Toggle(answer);
        Refresh();
    });
    return box;
}

void SurveyPageView::Refresh() {
    for (auto& [question, answer, box] : shown) box->Refresh(question.IsChosen(answer));
    nextButton->SetGrayed(!page->IsAnswered());
}

}  // namespace features::survey
