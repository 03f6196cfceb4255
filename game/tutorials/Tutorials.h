#pragma once

// Tutorials over screens: all is dark but what matters, somebody says a sentence, and only what is lit can be tapped.
// Read this first.
//
// A tutorial is a file in resources/TutorialsDatabase.list; of those that may run, the first by name does, as soon as the
// view of its first step is on top:
//
//     {"name": "RocketBooster", "stepsFolderGuid": "rocket-1",
//      "tutorialConditionId": "BoosterTutorials/RocketBoosterUnlocked", "persistId": "RocketBooster",
//      "steps": [{"stepName": "Rocket", "viewName": "LevelStartView", "message": "Take a rocket along!",
//                 "target": "boosters/chosen"}]}
//
//     tutorials.AddCondition("BoosterTutorials/RocketBoosterUnlocked", [this] { return IsRocketNew(); });
//
// The phone's back key presses nothing for the player: it puts the tutorial away until the game is started again. Who then
// does by himself what it asked for last has learned it.
//
// They are looked for when a view opens or closes, also between two windows of a feature, and when a task of the story
// ends. A feature that begins to need one while the map is open calls TryToRunTutorial itself, as ads/places/FilmPlaces.h does.
//
// Lists scroll to what is lit, and then stand still. A step that needs more names a template of its own, made of the
// components in Elements.h.

#include "engine/base/Collections.h"
#include "game/analytics/Events.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/persistence/Saved.h"
#include "game/story/Story.h"
#include "game/tutorials/Elements.h"

namespace levelplay {
class BoosterModel;
class BoosterUnlockModel;
}  // namespace levelplay

namespace tutorials {

enum class TutorialPersistBehaviour { Never = 0, OnStart = 1, OnFinish = 2 };  // when it counts as done

struct TutorialStep {
    FIELD() std::string stepName;
    FIELD() std::string viewName;  // of the template
    FIELD() std::string tutorialStepContentName = "ViewTutorials/Message";
    FIELD() bool hasDarkOverlay = true;
    FIELD() float after = 0;  // seconds, for what is to be seen in the light before

    // For the usual content: what is said, and what is lit. If there is a button it is to be pressed, else any tap will do.
    FIELD() std::string message;
    FIELD() std::string target;  // "a/b", from the view's root or from anywhere in it
    FIELD() bool oval = false;
    FIELD() bool onlyIfThere = false;  // else it waits for what is lit
};

struct TutorialDefinition {
    FIELD() std::string name;
    FIELD() std::string stepsFolderGuid;  // for statistics: no other lesson has it
    FIELD() std::vector<TutorialStep> steps;
    FIELD() std::string persistId;
    FIELD() TutorialPersistBehaviour persistBehaviour = TutorialPersistBehaviour::OnFinish;
    FIELD() std::string tutorialConditionId;  // empty: always
    FIELD() std::string tutorialModelId;
    FIELD() float alpha = 0.66f;  // how dark it is around what is lit
};
class ASSET() TutorialsDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<TutorialDefinition> tutorialDefinitions;
};

struct CONFIG("ViewTutorialsConfiguration") ViewTutorialsConfiguration {
    DESCRIPTION("Name of the tutorials that will be prevented from showing.")
    KEY("BlacklistedTutorials") std::vector<std::string> BlacklistedTutorials;
};

struct RECORD("menuTutorial") TutorialPersistableState {
    KEY("completedTutorials") std::vector<std::string> CompletedTutorials;
    void MergeFromOther(const TutorialPersistableState& newest, const TutorialPersistableState*) {
        persistence::MergeLists(CompletedTutorials, newest.CompletedTutorials);
    }
    bool Has(const std::string& id) const { return Contains(CompletedTutorials, id); }
    void Add(const std::string& id) {
        if (!id.empty() && !Has(id)) CompletedTutorials.push_back(id);
    }
};

// For a feature that keeps by itself whether its tutorials are done. Without the first two they are kept as all others.
struct TutorialModel {
    std::function<bool(const std::string& persistId)> HasCompleted = {};
    std::function<void(const std::string& persistId, bool completed)> SetCompleted = {};
    std::function<std::string()> Name = {};  // stands where a sentence has {0}
};

class Tutorials {
public:
    Tutorials(views::UIViewManager& views, persistence::UserSettings& settings, ILocalStorage& storage,
              ConfigurationService& configuration, analytics::IAnalytics& analytics);
    ~Tutorials();

    Event<const TutorialDefinition&, views::UIView*> Started, Ended;  // with the view of the first step, if it is there
    Event<const TutorialStep&> StepStarted, StepEnded;

    // A second one under the same id throws.
    void AddCondition(const std::string& id, std::function<bool()> canRun);
    bool HasCondition(const std::string& id) const { return conditions.contains(id); }
    void AddModel(const std::string& id, TutorialModel model);
    void AddDataProvider(const std::string& id, DataProvider provider);
    void AddBlocker(std::function<bool()> shouldBlock) { blockers.push_back(std::move(shouldBlock)); }
    void Allow(bool allowed);  // on this phone, also after the next start
    bool AreAllowed() const { return !developers.AreTutorialsBlocked; }

    const TutorialDefinition* RunningTutorial() const { return running ? &*running : nullptr; }
    bool IsOnScreen() const { return running && !isWaitingForView; }
    bool IsComing() const;                // its view is still on the way; false if that takes too long
    void PutAway() { isPutAway = true; }  // what runs, as the back key does

    void TryToRunAllTutorials();
    bool TryToRunTutorialDefinition(const TutorialDefinition& definition);  // it need not be in the database
    bool CanRunTutorialDefinition(const TutorialDefinition& definition) const;

    // For tutorials that a feature starts itself; by the id of their condition.
    const TutorialDefinition* GetTutorialDefinition(const std::string& conditionId) const;
    bool TryToRunTutorial(const std::string& conditionId);

    bool HasCompletedTutorial(const std::string& persistId) const;
    void SetCompletedTutorial(const std::string& persistId, bool completed);

private:
    struct DevelopersChoice {
        KEY("atb") bool AreTutorialsBlocked = false;
    };
    bool IsEnabled() const;
    const TutorialModel* ModelOf(const std::string& persistId) const;
    Routine<> Run(TutorialDefinition definition);
    bool IsLeftOut(const TutorialStep& step) const;
    void CountOnceDone(const TutorialDefinition& definition);  // he has put it away at its last step
    Routine<bool> RunStep(TutorialStep step);  // false: its view has gone, or the player has put it away
    Routine<> WaitUntilViewReady(TutorialStep step);
    void Fill(const Object& content, const TutorialStep& step) const;
    void FillByProviders(const Object& content) const;
    Routine<bool> WaitUntilDone(const Object* content, Handle<views::UIView> view, Handle<views::UIView> above);
    views::UIView* FindView(const std::string& name) const;  // if it is the topmost that counts

    views::UIViewManager& views;
    analytics::IAnalytics& analytics;
    const persistence::Saved<TutorialPersistableState> state;
    const persistence::DeviceRecord<DevelopersChoice> storedChoice;
    DevelopersChoice developers;
    const ConfigGetter<ViewTutorialsConfiguration> config;
    const Handle<TutorialsDatabase> database;
    std::map<std::string, std::function<bool()>> conditions;
    std::map<std::string, TutorialModel> models;
    std::map<std::string, DataProvider> providers;
    std::vector<std::function<bool()>> blockers;
    std::set<std::string> putAway;  // by name
    std::vector<On> doneByHimself;

    std::optional<TutorialDefinition> running;
    bool isWaitingForView = false, isPutAway = false;
    double waitingSince = 0;
    std::unique_ptr<views::MaskOverlay> darkness;
    Fiber fiber;
    On pushed, popped, ready;
};

// The event is sent after a new tutorial has been scheduled to start
struct EVENT("tutorialStarted") TutorialStartedAnalyticsEvent {
    REQUIRED std::string TutorialName;  // Name of the tutorial that has started
    DESCRIPTION("The uuid of the folder where the tutorial exists, this is unique per tutorial")
    REQUIRED std::string FolderId;
    DESCRIPTION("Name of the condition the tutorial is using. This is used to further identify the tutorial")
    std::optional<std::string> ConditionId;
};
// The event is sent after a tutorial has finished showing all the steps
struct EVENT("tutorialEnded") TutorialEndedAnalyticsEvent {
    REQUIRED std::string TutorialName;  // Name of the tutorial that has ended
    DESCRIPTION("The uuid of the folder where the tutorial exists, this is unique per tutorial")
    REQUIRED std::string FolderId;
    DESCRIPTION("Name of the condition the tutorial is using. This is used to further identify the tutorial")
    std::optional<std::string> ConditionId;
};
// Event sent on every action of the tutorial step when is being shown on to the player
struct EVENT("tutorialStep") TutorialStepAnalyticsEvent {
    REQUIRED std::string TutorialStepName;  // Name of the tutorial step that is being shown
    REQUIRED std::string ViewName;          // Name of the view where the step is being shown
    REQUIRED std::string StepAction;        // Sends the action the tutorial step is doing
};

COMMAND("tutorials", "Lets tutorials over screens start, or no more: tutorials false") void AllowTutorials(
    bool allowed);
bool AreTutorialsAllowed();  // also for lessons that a feature gives by itself

// The way into the game: play, buy the first task with the star, play on. Pop-ups wait while a tutorial is on screen, and
// then leave the player alone.
struct ViewTutorialsClientSystem : composition::SystemComposer {
    struct Needs {
        Tutorials& tutorials;
        liveops::Placements& placements;
        levelplay::MainLevelsManager& levels;
        story::StorylineProgressionCollection& storylines;
        story::StartChapter& start;
        story::StoryEvents& story;
        levelplay::BoosterModel& boosters;
        levelplay::BoosterUnlockModel& unlocks;
        analytics::IAnalytics& analytics;
    } needs;
    composition::Step conditions{[this] {
        auto add = [this](const char* id, std::optional<bool> canPay, size_t activeTask) {
            needs.tutorials.AddCondition(id, [=, this] { return IsAt(canPay, activeTask); });
        };
        add("IntroTutorials/CompleteIntro", false, 1);
        add("IntroTutorials/CompleteFirstLevel", true, 1);
        add("IntroTutorials/CompleteFirstTask", std::nullopt, 2);
        needs.tutorials.AddCondition("BoosterTutorials/RocketBoosterUnlocked", [this] { return IsRocketNew(); });
    }};
    On taskEnded{needs.story.TaskEnded, [this](auto&) { needs.tutorials.TryToRunAllTutorials(); }};
    On paid{needs.story.TaskCompletedByCurrency, [this](auto& task, auto) { ReportIfStuck(task); }};
    static constexpr auto lockId = "ViewTutorialsLock";
    liveops::CanBreakPopUp lock{needs.placements, lockId, liveops::Turn::Lesson,
                                [this](auto&, bool& breakFlow) { return WaitForTutorial(breakFlow); }};
    // In his first chapter. He has won no level yet, or just as many as the task costs; none: however many.
    bool IsAt(std::optional<bool> canPay, size_t activeTask) const;
    bool IsRocketNew() const;  // it has been presented, as all that are unlocked, and this level is its first
    void ReportIfStuck(const story::ITaskInfo& task) const;  // he has paid for his first task, and it can't begin
    Routine<> WaitForTutorial(bool& breakFlow);
};

}  // namespace tutorials
