#pragma once

// Moments at which pop-ups may come up, one after the other: the map is quiet, a level is about to start, one was lost.
// A feature registers its pop-up under an id and decides when its turn has come whether it has something to show:
//
//     NoBreakPopUp popUp{needs.placements, "ReengagementReward", [this](auto&) { return Claim(); }};
//     CanBreakPopUp intro{needs.placements, "LevelRushPlacement",
//                         [this](auto& views, bool& breakFlow) { return Intro(views, breakFlow); }};
//
// Configuration/configuration.list/Placements.json says which pop-ups run where, and in which order; an id that it does
// not name never shows. A player who wants to play is held up by no more pop-ups than its "ViewLimit".
//
// `views` shows views as the game's own presentation does, and counts them. A pop-up that uses another one counts once.

#include "game/analytics/Analytics.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/views/Presentation.h"

namespace liveops {

enum class PlacementIdentifier { MapIdle, LevelStartShown, LevelFailed };
enum class PlacementBehavior { Skippable = 0, Unskippable = 1 };
enum class PlacementCategory { Monetization = 0, Default = 1 };

struct PlacementConfigData {
    struct PlacementRunnableData {
        KEY("ID") std::string ID;
        KEY("Enabled") bool Enabled = false;
        KEY("PlacementCategory") PlacementCategory Category = PlacementCategory::Monetization;
    };
    struct PlacementCategoryViewLimitData {
        KEY("Category") PlacementCategory Category = PlacementCategory::Monetization;
        KEY("ViewLimit") int ViewLimit = 0;
    };
    KEY("ViewLimit") int ViewLimit = 0;                                          // below 1: none
    KEY("Unskippable") std::vector<PlacementRunnableData> UnskippableRunnables;  // first, whatever the limit
    KEY("Skippable") std::vector<PlacementRunnableData> SkippableRunnables;
    KEY("CategoryViewLimit") std::vector<PlacementCategoryViewLimitData> CategoryViewLimits;
};
struct CONFIG("Placements") PlacementsConfig {
    KEY("MapIdle") PlacementConfigData MapIdle;                  // the player comes to the map
    KEY("LevelStartShown") PlacementConfigData LevelStartShown;  // the level start view appears
    KEY("LevelFailed") PlacementConfigData LevelFailed;          // and the player did not go on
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
    };

    Placements(ConfigurationService& configuration, views::IViewPresentation& presentation, views::UIController& views,
               analytics::IAnalytics& analytics);

    void RegisterRunnable(Runnable runnable);  // a second one with the same id throws
    std::vector<const Runnable*> GetRunnables(PlacementIdentifier placement, PlacementBehavior behavior) const;
    // While one of them answers true no placement runs.
    void RegisterPlacementsBlocker(std::function<bool()> shouldBlock) { blockers.push_back(std::move(shouldBlock)); }

    Event<> Started, Ended;
    Routine<bool> Run(PlacementIdentifier placement);                  // true: a pop-up has ended it
    const std::string& RunningPlacementId() const { return running; }  // of the pop-up whose turn it is

    // In place of the configured limit, in all placements.
    void SetOverrideCategoryViewLimit(PlacementCategory category, int viewLimit) { overrides[category] = viewLimit; }
    void RemoveOverrideCategoryViewLimit(PlacementCategory category) { overrides.erase(category); }

    // What the placement runs, one line each, and what of it nobody has registered.
    std::string Describe(PlacementIdentifier placement) const;

private:
    struct Registered {
        Runnable runnable;
        PlacementCategory category;  // as configured when it registered
    };
    const PlacementConfigData& ConfigOf(PlacementIdentifier placement) const;
    std::optional<PlacementCategory> TryGetCategory(const std::string& id) const;
    PlacementCategory CategoryOf(const Runnable& runnable) const { return registered.at(runnable.ID).category; }
    bool ShouldSkip(PlacementIdentifier placement, const Runnable& runnable) const;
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
};

// Pop-ups that register themselves.
struct NoBreakPopUp {
    NoBreakPopUp(Placements& placements, std::string id, std::function<Routine<>(PlacementViewMediator& views)> run) {
        placements.RegisterRunnable({std::move(id), [run = std::move(run)](auto& views, bool&) { return run(views); }});
    }
};
struct CanBreakPopUp {
    CanBreakPopUp(Placements& placements, std::string id,
                  std::function<Routine<>(PlacementViewMediator& views, bool& breakFlow)> run) {
        placements.RegisterRunnable({std::move(id), std::move(run), true});
    }
};

}  // namespace liveops
