#pragma once

// The pages of a survey. A question and its answers are templates in resources/Surveys; their places follow from the page's
// layout. A survey may name others by "QuestionType" and "AnswerType".

#include "engine/scene/Template.h"
#include "game/features/games/survey/Survey.h"
#include "game/ui/InputFields.h"
#include "game/views/Buttons.h"
#include "game/views/View.h"

namespace features::survey {

using engine::Object;

class COMPONENT() SurveyIntroductionView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> label;
    BUTTON(Ok) Event<> OkClicked;
    BUTTON(No) Event<> NoClicked;
};

class COMPONENT() AnswerTickBox : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> label;
    FIELD() Handle<Object> selectedPivot;
    FIELD() Handle<Object> deselectedPivot;
    FIELD(0) Handle<ui::InputFieldsForm> form;  // of one that takes the player's own words
    Event<> Clicked;
    HANDLER void OnClicked() { Clicked.Raise(); }
    void Refresh(bool selected) {
        selectedPivot->SetActive(selected);
        deselectedPivot->SetActive(!selected);
    }
};

class COMPONENT() SurveyPageView : public views::UIView {
public:
    enum class Step { None, Back, Next, Close, Info };
    FIELD() Handle<ui::UILabel> titleLabel;
    FIELD() Handle<ui::UILabel> progress;
    FIELD() Handle<ui::UIElement> questions;
    FIELD() Handle<views::AnimatedButton> nextButton;
    FIELD() Handle<Object> backButton;

    Step step = Step::None;  // that he wants to take
    void Show(std::shared_ptr<SurveyRun> run, size_t index);

    HANDLER void BackClicked() { step = Step::Back; }
    HANDLER void NextClicked() {
        if (page->IsAnswered()) step = Step::Next;
    }
    HANDLER void CloseButtonClicked() { step = Step::Close; }
    HANDLER void InfoClicked() { step = Step::Info; }

private:
    struct Place {
        Vec2 middle, size;
    };
    void AddQuestion(SurveyQuestionResult& question, Place place);
    AnswerTickBox& AddAnswer(SurveyQuestionResult& question, int answer, Place place);
    void Refresh();

    std::shared_ptr<SurveyRun> run;
    SurveyPageResult* page = nullptr;  // of it
    struct Shown {
        SurveyQuestionResult& question;
        int answer;
        Handle<AnswerTickBox> box;
    };
    std::vector<Shown> shown;
    std::vector<On> taps;
};

}  // namespace features::survey
