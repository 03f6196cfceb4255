#pragma once

// Asks how the player liked a day of the story, once its last task is over, and before the next day begins. The service says of
// which days; his answer goes to analytics, and nothing is kept here.

#include "game/analytics/Events.h"
#include "game/foundation/Configuration.h"
#include "game/home/HomeScreen.h"
#include "game/liveops/LiveFeature.h"
#include "game/story/StoryController.h"
#include "game/ui/InputFields.h"
#include "game/ui/Sprite.h"
#include "game/views/Buttons.h"
#include "game/views/Presentation.h"

namespace features::chapter_rating {

using namespace liveops;

struct CONFIG("ChapterRating") ChapterRatingConfig {
    KEY("Enabled") REQUIRED bool Enabled = false;  // whether chapter rating is enabled
};

struct SCHEDULED("chapter-rating") TITLE("⭐ Chapter Rating") ChapterRatingMetaData : FeatureMetaData {
    KEY("StartChapterNo") int StartChapterNo = 0;  // the first one that is rated
    KEY("EndChapterNo") int EndChapterNo = 0;      // the last one; if either is 0, all
    bool CanChapterBeRated(int chapter) const;
};

// Sent when user completes or cancels rating a chapter
struct EVENT("chapterRating") ChapterRatingEvent : analytics::BasicEvent {
    std::string Id;                      // Id of the feature, same as feature Instance Id
    std::string StoryLineId;             // storyline being rated
    int ChapterNo = 0;                   // chapter number being rated
    int Rating = 0;                      // stars; 0: he has closed it without a tap
    std::optional<std::string> Message;  // what he has written
    bool IsComplete = false;             // true if the user completed the rating, false if closed
};

class COMPONENT() ChapterRatingView : public views::UIView {
public:
    FIELD() std::vector<Handle<ui::UISprite>> stars;
    FIELD() Handle<views::AnimatedButton> confirm;  // gray until he has tapped a star
    FIELD() Handle<ui::InputFieldsForm> form;
    BUTTON(Close) Event<> CloseClicked;
    BUTTON(Confirm) Event<> ConfirmClicked;
    HANDLER void Rate(ui::UIEvent star) { SetRating(star.id); }

    void SetRating(int rating);
    int CurrentRating = 0;
    std::optional<std::string> Message() const;

protected:
    void Started() override { SetRating(0); }
};

struct ChapterRating : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        story::StoryEvents& story;
        story::TaskRunner& tasks;
        home::MainMapStateFactory& maps;
    } needs;
    const ConfigGetter<ChapterRatingConfig> config = needs.configuration.GetConfiguration<ChapterRatingConfig>();
    LiveFeature<ChapterRatingMetaData> survey{
        needs.features,
        {.type = "chapter-rating", .moment = Moment::Own, .enabled = [this] { return config->Enabled; }}};
    std::optional<story::StorylineChapter> due;
    On over{needs.story.ChapterCompleted, [this](auto id, int chapter) { due = {std::move(id), chapter}; }};
    On next{needs.tasks.PreTaskStarted.Register([this](this auto, auto*, auto*) -> Routine<> { co_await AskIfDue(); })};
    On idle, created{needs.maps.StateCreated,
                     [this](auto& map) { idle = map.MapIdleHook.Register([this](auto&) { return AskIfDue(); }); }};

private:
    Routine<bool> AskIfDue();
    Routine<bool> Ask(story::StorylineChapter chapter);  // false: not about this one
};

}  // namespace features::chapter_rating
