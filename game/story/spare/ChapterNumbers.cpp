#include "game/story/spare/ChapterNumbers.h"

#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace story {

void ChapterNumberPivot::SetChapterNumberAndTitle(const std::string&, int number) {
    label->SetText(std::to_string(number));
}
void ChapterNumberPivotWithTitle::SetChapterNumberAndTitle(const std::string& title, int) { label->SetText(title); }

void ChapterNumberSwitcher::SetChapterNumberAndTitle(const std::string& title, int number) {
    const auto language = L::CurrentLanguageCode();
    const bool isLater = laterSeasonsPivot && laterSeasonsStartChapter > 0 && number >= laterSeasonsStartChapter;
    const bool isAsian = asianChapterPivot && (language == LanguageCode::JA || language == LanguageCode::KO);
    const auto& chosen = isLater ? laterSeasonsPivot : isAsian ? asianChapterPivot : defaultChapterPivot;
    for (auto& pivot : {defaultChapterPivot, asianChapterPivot, laterSeasonsPivot})
        if (pivot) pivot->GetObject().SetActive(pivot == chosen);
    if (chosen) chosen->SetChapterNumberAndTitle(title, number);
}

}  // namespace story
