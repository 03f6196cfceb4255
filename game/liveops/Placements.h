#pragma once

// Moments at which pop-ups may come up, one after the other: the map is quiet, a level is about to start, one was lost.
// A feature registers its pop-up under an id and decides when its turn has come whether it has something to show:
//
//     NoBreakPopUp popUp{needs.placements, "ReengagementReward", Turn::Gift, [this](auto&) { return Claim(); }};
//     CanBreakPopUp intro{needs.placements, "LevelRushPlacement",
//                         [this](auto& views, bool& breakFlow) { return Intro(views, breakFlow); }};
//
// That is all: no list names them. They come in the order of their turns, those of one turn in the order of their ids. A
// player who wants to play is held up by two at most, from opening the game to "Play", and then by two each time he comes
// back from a level; the others wait (Configuration/configuration.list/Placements.json). Only one of them wants something of
// him, such as money, a rating or his address, and at the first return after a scene of the story nothing is for sale. The
// service may send lists that say which pop-ups run where, and in which order; what they don't name never shows then.
//
// `views` shows views as the game's own presentation does, and counts them. A pop-up that uses another one counts once.
// One that leads on to a second window asks before the first; if there is no room for both, it is the first to come after
// the next level, and until then nothing is offered for sale:
//
//     if (!needs.placements.HasRoomFor(2)) co_return;

#include "game/analytics/Events.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/views/Presentation.h"

namespace foundation {
class FeatureGuard;
}
namespace views {
class UIController;
}

namespace liveops {

enum class PlacementIdentifier { MapIdle, LevelStartShown, LevelFailed };
enum class PlacementBehavior { Skippable = 0, Unskippable = 1 };
enum class PlacementCategory { Monetization = 0, Default = 1 };  // the first: whatever wants something of the player

// When a pop-up comes up on the map. Those up to Lesson always do; the others are skipped once the player has seen enough.
enum class Turn {
    Account,   // something is wrong with his account or his progress
    Consent,   // what the law wants him to be asked
    Bought,    // what he has paid for is there
    Link,      // he has come by a message that leads somewhere
    Lesson,    // somebody explains the map
    Welcome,   // he was away for some days
    Question,  // may we write to you? do you like it? At this level, or not for long
    Gift,
    End,  // what an event that is over leaves him; these don't wait for each other
    News,
    Contest,  // what he has won in one, and how he stands
    Event,
    Offer,
    Someday  // what is as good tomorrow
};

struct PlacementConfigData {
    struct PlacementRunnableData {
        KEY("ID") std::string ID;             // the pop-up's
        KEY("Enabled") bool Enabled = false;  // else it does not run here
        DESCRIPTION("Whose limit counts for it, from the next start on")
        KEY("PlacementCategory") MARK("Proposed", 1) PlacementCategory Category = PlacementCategory::Monetization;
    };
    struct PlacementCategoryViewLimitData {
        KEY("Category") PlacementCategory Category = PlacementCategory::Monetization;
        KEY("ViewLimit") int ViewLimit = 0;  // below 1: none
    };
    KEY("ViewLimit") int ViewLimit = 0;  // below 1: none; on the map until the player has played
    KEY("Unskippable") std::vector<PlacementRunnableData> UnskippableRunnables;  // first, whatever the limit
    KEY("Skippable") std::vector<PlacementRunnableData> SkippableRunnables;      // then, until a limit is reached
    DESCRIPTION("How many windows of one category may come up in one run")
    KEY("CategoryViewLimit") std::vector<PlacementCategoryViewLimitData> CategoryViewLimits;
};
struct CONFIG("Placements") PlacementsConfig {
    DESCRIPTION("Invoked on entering the map")
    KEY("MapIdle") PlacementConfigData MapIdle;
    DESCRIPTION("Invoked when the level start view appears")
    KEY("LevelStartShown") PlacementConfigData LevelStartShown;
    DESCRIPTION("Invoked when a level is failed and the player chose to not use a 'Continue'")
    KEY("LevelFailed") PlacementConfigData LevelFailed;
};

// The game's presentation, with a count of what was shown in this run of a placement.
class PlacementViewMediator final : public views::IViewPresentation {
public:
    explicit PlacementViewMediator(views::IViewPresentation& views) : views(views) {}
    Event<views::UIView&> ViewWillBeShown;

    int GetViewShownCount() const { return viewShownCount; }
    void ResetViewShownCount() { viewShownCount = 0; }
    void IncrementViewShownCount() { ++viewShownCount; }

    bool IsAnimatingViews() const override { return views.IsAnimatingViews(); }
    std::shared_ptr<views::UIViewState> ShowView(views::UIView& view) override {
        Count(view);
        return views.ShowView(view);
    }
    Routine<std::any> ShowViewAndWait(views::UIView& view) override {
        Count(view);
        return views.ShowViewAndWait(view);
    }
    void CloseAndDestroyView(views::UIView& view) override { views.CloseAndDestroyView(view); }
    Routine<> Hide(Handle<views::UIView> view) override { return views.Hide(view); }

private:
    void Count(views::UIView& view) {
        IncrementViewShownCount();
        ViewWillBeShown.Raise(view);
    }
    views::IViewPresentation& views;
    int viewShownCount = 0;
};

class Placements {
public:
    struct Runnable {
        std::string ID;
        std::function<Routine<>(PlacementViewMediator& views, bool& breakFlow)> Run;
        bool canBreak = false;  // true in breakFlow ends the placement: the player is busy with what he saw
        Turn turn = Turn::Event;
        bool asks = false;  // him for something; questions, offers and what comes after them always do
    };

    Placements(ConfigurationService& configuration, views::IViewPresentation& presentation, views::UIController& views,
               analytics::IAnalytics& analytics);

    void RegisterRunnable(Runnable runnable);  // a second one with the same id throws
    std::vector<const Runnable*> GetRunnables(PlacementIdentifier placement, PlacementBehavior behavior) const;
    // While one of them answers true no placement runs.
    void RegisterPlacementsBlocker(std::function<bool()> shouldBlock) { blockers.push_back(std::move(shouldBlock)); }

    std::string only;  // this one comes up, if any; for who looks at a feature
    Event<> Started, Ended;
    Routine<bool> Run(PlacementIdentifier placement);                  // true: a pop-up has ended it
    const std::string& RunningPlacementId() const { return running; }  // of the pop-up whose turn it is
    std::optional<PlacementIdentifier> RunningPlacement() const {      // where it comes up; none in between
        return running.empty() ? std::nullopt : std::optional(current);
    }
    void PlayerHasPlayed() {
        shownOnMap = shownOfEnds = 0;
        ++timesPlayed;
    }

    // Whether so many windows may still come up before the player plays. The first thing always may, whatever it takes.
    bool HasRoomFor(int windows);
    bool IsFull(int windows) const;  // the same for what can as well be left out: it does not wait

    // In place of the configured limit, in all placements.
    void SetOverrideCategoryViewLimit(PlacementCategory category, int viewLimit) { overrides[category] = viewLimit; }
    void RemoveOverrideCategoryViewLimit(PlacementCategory category) { overrides.erase(category); }

    // What the placement runs, one line each, and what of it nobody has registered.
    std::string Describe(PlacementIdentifier placement) const;

private:
    struct Registered {
        Runnable runnable;
        PlacementCategory category;  // as configured when it registered
        const FeatureGuard* guard;   // none if it is no feature's
        bool isListed;               // some configuration named it then
    };
    using Entries = std::vector<PlacementConfigData::PlacementRunnableData>;
    const PlacementConfigData& ConfigOf(PlacementIdentifier placement) const;
    bool HasLists() const;
    Entries EntriesOf(PlacementIdentifier placement, PlacementBehavior behavior) const;
    std::optional<PlacementCategory> TryGetCategory(const Runnable& runnable) const;
    PlacementCategory CategoryOf(const Runnable& runnable) const { return registered.at(runnable.ID).category; }
    int ShownNow() const;  // in this run of a placement
    bool IsFull(int windows, Turn turn) const;
    bool DoesABetterOneWait() const;
    bool ShouldSkip(const Runnable& runnable) const;
    Routine<bool> RunPlacement(Runnable runnable);
    void ReportError(const char* name, std::string data0, std::string data1 = {}) const;

    const ConfigGetter<PlacementsConfig> config;
    views::UIController& views;
    analytics::IAnalytics& analytics;
    std::map<PlacementCategory, PlacementViewMediator> mediators;
    std::map<std::string, Registered> registered;
    std::map<PlacementCategory, int> overrides;
    std::vector<std::function<bool()>> blockers;
    std::string running;
    std::set<std::string> waiting;                               // for room
    PlacementIdentifier current = PlacementIdentifier::MapIdle;  // whose pop-up it is
    int shownOnMap = 0;                                          // since the player has played, or opened the game
    int shownOfEnds = 0;                                         // of these
    int timesPlayed = 0;
};

COMMAND("popups", "Lets one pop-up alone come up by itself, or none, or all: popups SeasonPassEnded") void ChoosePopUps(
    Placements& placements, const std::string& which);

// Pop-ups that register themselves.
struct NoBreakPopUp {
    using Run = std::function<Routine<>(PlacementViewMediator& views)>;
    NoBreakPopUp(Placements& placements, std::string id, Turn turn, Run run) {
        placements.RegisterRunnable(
            {std::move(id), [run = std::move(run)](auto& views, bool&) { return run(views); }, false, turn});
    }
    NoBreakPopUp(Placements& placements, std::string id, Run run)
        : NoBreakPopUp(placements, std::move(id), Turn::Event, std::move(run)) {}
};
struct CanBreakPopUp {
    using Run = std::function<Routine<>(PlacementViewMediator& views, bool& breakFlow)>;
    CanBreakPopUp(Placements& placements, std::string id, Turn turn, Run run, bool asks = false) {
        placements.RegisterRunnable({std::move(id), std::move(run), true, turn, asks});
    }
    CanBreakPopUp(Placements& placements, std::string id, Run run)
        : CanBreakPopUp(placements, std::move(id), Turn::Event, std::move(run)) {}
};

}  // namespace liveops
