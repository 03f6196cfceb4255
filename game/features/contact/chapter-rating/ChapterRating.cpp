#include "game/features/contact/chapter-rating/ChapterRating.h"

#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/ui/Button.h"

namespace features::chapter_rating {

bool ChapterRatingMetaData::CanChapterBeRated(int chapter) const {
    if (StartChapterNo == 0 || EndChapterNo == 0) return true;
    return StartChapterNo <= chapter && chapter <= EndChapterNo;
}

void ChapterRatingView::SetRating(int rating) {
    CurrentRating = rating;
    for (size_t i = 0; i < stars.size(); ++i)
        stars[i]->SetSprite(static_cast<int>(i) < rating ? "StarBig" : "StarEmpty");
    confirm->SetDisabled(rating == 0);
}

std::optional<std::string> ChapterRatingView::Message() const {
    const std::string typed = form->fields.at(0)->Typed();
    return typed.empty() ? std::nullopt : std::optional(typed);
}

Routine<bool> ChapterRating::AskIfDue() {
    const auto chapter = std::exchange(due, std::nullopt);
    if (!chapter) co_return false;
    co_return co_await Ask(*chapter);
}

Routine<bool> ChapterRating::Ask(story::StorylineChapter chapter) {
    survey.EndOrBegin();
    const auto meta = survey.Meta();
    if (!survey.IsOn() || !meta->CanChapterBeRated(chapter.Chapter)) co_return false;
    ChapterRatingEvent answer;
    answer.Id = survey.Id();
    answer.StoryLineId = chapter.StorylineId;
    answer.ChapterNo = chapter.Chapter;
    Handle<ChapterRatingView> view = &Create<ChapterRatingView>("ChapterRating/ChapterRatingView");
    On closed{view->OnClosed, [&] {  // by whomever
                  answer.Rating = view->CurrentRating;
                  answer.Message = view->Message();
              }};
    answer.IsComplete =
        co_await views::Ask<bool>(needs.views, *view, {{view->CloseClicked, false}, {view->ConfirmClicked, true}});
    needs.analytics.LogEvent(answer);
    co_return true;
}

}  // namespace features::chapter_rating
