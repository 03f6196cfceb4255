#pragma once

// Questions from those who make the game, asked in the game and paid. The service sends the whole survey, in all languages;
// this has its form and what the player has answered, and knows no screen:
//
//     SurveyRun run(meta->SurveyData);                       // shuffled, if it wants that
//     run.pages[0].questions[0].Toggle(2);                   // a tap on the third answer
//     if (run.pages[0].IsAnswered()) …                       // he may go on
//     run.AnswersText()                                      // for statistics, in the words of its authors

#include "engine/base/Collections.h"
#include "game/economy/Items.h"
#include "game/foundation/Schema.h"
#include "game/liveops/Features.h"

namespace features::survey {

using namespace economy;

ENUMVALUES("Languages") std::vector<std::string> Languages();  // "DE", "PT_BR"

struct LocalizedStringItem {
    KEY("Language") SCHEMAENUM("Languages") std::string Language;
    KEY("Text") std::string Text;
};
struct LocalizedString {
    KEY("Text") REQUIRED std::string Original;
    KEY("LocalizedTexts") std::vector<LocalizedStringItem> LocalizedValues;
    const std::string& In(std::string_view language) const;  // if it is there
    const std::string& Get() const;                          // in the player's
};

namespace SurveyLayouts {
inline constexpr auto HORIZONTAL = "Horizontal",       // questions side by side, the answers of each in a column
    VERTICAL = "Vertical",                             // one below the other, answers in a row
    GRID = "Grid", GRID_WITH_TEXT = "Grid With Text";  // answers in two columns; the latter also takes his own words
}

struct REQUIREALL SurveyAnswer {
    KEY("Answer") LocalizedString Answer;
    KEY("AnswerType") std::string Type;
};
struct SurveyQuestion {
    KEY("Question") LocalizedString Question;
    KEY("QuestionType") std::string Type;
    KEY("Answers") std::vector<SurveyAnswer> Answers;
    KEY("MaxSimultaneousAnswers") int MaxSimultaneousAnswers = 0;  // 0 and 1: one
    KEY("ShuffleAnswers") bool ShuffleAnswers = false;
};
struct SurveyPage {
    KEY("PageTitle") REQUIRED LocalizedString PageTitle;
    KEY("Layout") REQUIRED STRINGENUM("Horizontal", "Vertical", "Grid", "Grid With Text") std::string Layout;
    KEY("Questions") REQUIRED std::vector<SurveyQuestion> Questions;
    KEY("ShuffleQuestions") bool ShuffleQuestions = false;
};
struct REQUIREALL SurveyReward {
    KEY("Items") std::vector<ItemAmount> Items;
};
struct Survey {
    KEY("Name") REQUIRED LocalizedString Name;
    KEY("Introduction") REQUIRED LocalizedString Introduction;
    KEY("Pages") REQUIRED std::vector<SurveyPage> Pages;
    KEY("Reward") REQUIRED SurveyReward Reward;
    KEY("RewardText") REQUIRED std::string RewardText;
    KEY("ShufflePages") bool ShufflePages = false;
};
struct SCHEDULED("survey") TITLE("📊 Survey") REQUIREALL SurveyMetaData : liveops::FeatureMetaData {
    KEY("SurveyData") Survey SurveyData;
};

// ---- What he has answered ----

struct SurveyQuestionResult {
    static constexpr int ownWords = -1;
    SurveyQuestion source;  // its answers in the order in which they are shown
    std::string layout;
    std::vector<int> chosen;  // of its answers, the oldest first
    std::string written;      // his own words

    bool TakesText() const { return layout == SurveyLayouts::GRID_WITH_TEXT; }
    bool IsChosen(int answer) const { return Contains(chosen, answer); }
    void Toggle(int answer);  // one too many takes the place of the oldest
};
struct SurveyPageResult {
    LocalizedString title;
    std::string layout;
    std::vector<SurveyQuestionResult> questions;
    bool IsAnswered() const;  // each of its questions is
};
struct SurveyRun {
    explicit SurveyRun(const Survey& survey);
    std::string introduction;
    bool hasAccepted = false, isComplete = false;
    std::vector<SurveyPageResult> pages;
    std::string AnswersText() const;
};

}  // namespace features::survey
