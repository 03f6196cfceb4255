#include "game/liveops/Placements.h"

#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"
#include "game/views/UIController.h"

namespace liveops {

static const Category category = "Placements";
constexpr std::array allPlacements{PlacementIdentifier::MapIdle, PlacementIdentifier::LevelStartShown,
                                   PlacementIdentifier::LevelFailed};

Placements::Placements(ConfigurationService& configuration, views::IViewPresentation& presentation,
                       views::UIController& views, analytics::IAnalytics& analytics)
    : config(configuration.GetConfiguration<PlacementsConfig>()), views(views), analytics(analytics) {
    for (auto one : {PlacementCategory::Monetization, PlacementCategory::Default}) mediators.emplace(one, presentation);
}

void Placements::ReportError(const char* name, std::string data0, std::string data1) const {
    Log::Error(category, "{}: {} {}", name, data0, data1);
    analytics.LogEvent(analytics::ClientErrorEvent{.errorName = name, .data0 = data0, .data1 = data1});
}

// ---- Who runs where ----

const PlacementConfigData& Placements::ConfigOf(PlacementIdentifier placement) const {
    switch (placement) {
        case PlacementIdentifier::MapIdle:
            return config->MapIdle;
        case PlacementIdentifier::LevelStartShown:
            return config->LevelStartShown;
        default:
            return config->LevelFailed;
    }
}

bool Placements::HasLists() const {
    return std::ranges::any_of(allPlacements, [this](auto placement) {
        return !ConfigOf(placement).UnskippableRunnables.empty() || !ConfigOf(placement).SkippableRunnables.empty();
    });
}

Placements::Entries Placements::EntriesOf(PlacementIdentifier placement, PlacementBehavior behavior) const {
    const bool canSkip = behavior == PlacementBehavior::Skippable;
    if (HasLists()) return canSkip ? ConfigOf(placement).SkippableRunnables : ConfigOf(placement).UnskippableRunnables;
    Entries entries;
    if (placement != PlacementIdentifier::MapIdle) return entries;
    for (auto& [id, one] : registered)
        if (canSkip == (one.runnable.turn > Turn::Lesson)) entries.push_back({id, true, one.category});
    std::ranges::stable_sort(entries, {}, [this](auto& entry) { return registered.at(entry.ID).runnable.turn; });
    return entries;
}

std::optional<PlacementCategory> Placements::TryGetCategory(const Runnable& runnable) const {
    if (!HasLists()) {
        const bool asks = runnable.asks || runnable.turn == Turn::Question || runnable.turn >= Turn::Offer;
        return asks ? PlacementCategory::Monetization : PlacementCategory::Default;
    }
    for (auto placement : allPlacements)
        for (auto* entries : {&ConfigOf(placement).UnskippableRunnables, &ConfigOf(placement).SkippableRunnables})
            for (auto& entry : *entries)
                if (entry.ID == runnable.ID) return entry.Category;
    return std::nullopt;
}

void Placements::RegisterRunnable(Runnable runnable) {
    const std::string id = runnable.ID;
    runnable.Run = Guarded(std::move(runnable.Run));
    if (registered.contains(id))
        throw std::logic_error(fmt::format("An IPlacementRunnable with ID {} is already registered", id));
    const auto found = TryGetCategory(runnable);
    if (!found) ReportError("PlacementIdNotFound", id);
    registered.emplace(id, Registered{std::move(runnable), found.value_or(PlacementCategory::Default),
                                      FeatureGuard::Current(), found.has_value()});
}

static std::string NameOf(PlacementIdentifier placement) {
    return std::string(TypeOf<PlacementIdentifier>.NameOf(static_cast<int>(placement)));
}

// Whoever lists pop-ups for one placement has to do so for all, or nothing comes up at the others.
static bool IsLeftOut(const PlacementConfigData& placement) {
    return placement.ViewLimit == 0 && placement.UnskippableRunnables.empty() && placement.SkippableRunnables.empty() &&
           placement.CategoryViewLimits.empty();
}

std::vector<const Placements::Runnable*> Placements::GetRunnables(PlacementIdentifier placement,
                                                                  PlacementBehavior behavior) const {
    if (HasLists() && IsLeftOut(ConfigOf(placement)))
        ReportError("PlacementsError", "Could not locate config for placement " + NameOf(placement));
    std::vector<const Runnable*> runnables;
    for (auto& entry : EntriesOf(placement, behavior)) {
        auto found = registered.find(entry.ID);
        if (entry.Enabled && found != registered.end()) runnables.push_back(&found->second.runnable);
    }
    const bool isOrdered = HasLists();  // by the service
    const bool anEndWaits =
        std::ranges::any_of(waiting, [this](auto& id) { return registered.at(id).runnable.turn == Turn::End; });
    std::ranges::stable_partition(runnables, [&](auto* one) {
        if (waiting.contains(one->ID)) return true;
        // Who was away is welcomed before anything that has waited, and each event's end comes with its own gifts.
        return !isOrdered && (one->turn <= Turn::Welcome || (one->turn == Turn::End && anEndWaits));
    });
    return runnables;
}

// ---- One after the other ----

int Placements::ShownNow() const {
    int total = 0;
    for (auto& [_, mediator] : mediators) total += mediator.GetViewShownCount();
    return total;
}

static int LimitOf(int configured) { return configured < 1 ? std::numeric_limits<int>::max() : configured; }

bool Placements::IsFull(int windows) const {
    return IsFull(windows, running.empty() ? Turn::Event : registered.at(running).runnable.turn);
}

bool Placements::IsFull(int windows, Turn turn) const {
    int shown = ShownNow() + (current == PlacementIdentifier::MapIdle ? shownOnMap : 0);
    if (turn == Turn::End && !HasLists()) shown -= shownOfEnds;
    return shown > 0 && shown > LimitOf(ConfigOf(current).ViewLimit) - windows;
}

bool Placements::HasRoomFor(int windows) {
    if (!IsFull(windows)) return true;
    waiting.insert(running);
    return false;
}

bool Placements::DoesABetterOneWait() const {
    return std::ranges::any_of(waiting, [this](auto& id) { return registered.at(id).runnable.turn < Turn::Offer; });
}

bool Placements::ShouldSkip(const Runnable& runnable) const {
    if (IsFull(1, runnable.turn) || (runnable.turn >= Turn::Offer && DoesABetterOneWait())) return true;
    const auto isPrize = [this](auto& id) { return registered.at(id).runnable.turn < Turn::Event; };
    if (runnable.turn == Turn::Event && std::ranges::any_of(waiting, isPrize)) return true;

    if (runnable.turn == Turn::Question && !HasLists()) return false;  // it would not come again for many levels
    if (!registered.at(runnable.ID).isListed) ReportError("CategoryNotFoundForPlacementId", runnable.ID);
    const PlacementCategory own = CategoryOf(runnable);
    const int shown = mediators.at(own).GetViewShownCount();
    if (auto found = overrides.find(own); found != overrides.end()) return shown >= found->second;
    for (auto& entry : ConfigOf(current).CategoryViewLimits)
        if (entry.Category == own) return shown >= LimitOf(entry.ViewLimit);
    return false;
}

void ChoosePopUps(Placements& placements, const std::string& which) { placements.only = which == "all" ? "" : which; }

Routine<bool> Placements::Run(PlacementIdentifier placement) {
    if (std::ranges::any_of(blockers, [](auto& shouldBlock) { return shouldBlock(); })) co_return false;
    Started.Raise();
    OnExit ended{[this] { Ended.Raise(); }};
    for (auto& [_, mediator] : mediators) mediator.ResetViewShownCount();
    // A pop-up that has begun a level goes on where it came up.
    OnExit back{[this, before = running.empty() ? placement : current] { current = before; }};
    const bool isBreakable = placement == PlacementIdentifier::MapIdle;
    // Who has begun a level from a pop-up has left all of them behind, and this goes on when he is back.
    OnExit counted{[this, isBreakable, before = timesPlayed] {
        if (isBreakable && timesPlayed == before) shownOnMap += ShownNow();
    }};
    for (auto behavior : {PlacementBehavior::Unskippable, PlacementBehavior::Skippable}) {
        for (auto* runnable : GetRunnables(placement, behavior)) {
            current = placement;  // also when he is back from a level that the last pop-up has begun
            if (!only.empty() && runnable->ID != only) continue;
            if (behavior == PlacementBehavior::Skippable && ShouldSkip(*runnable)) continue;
            if (runnable->canBreak && !isBreakable) {
                ReportError("PlacementRunnableTypeMismatch", runnable->ID, NameOf(placement));
                continue;
            }
            if (co_await RunPlacement(*runnable)) co_return true;
        }
    }
    co_return false;
}

// Its views must have gone before the next pop-up comes.
Routine<bool> Placements::RunPlacement(Runnable runnable) {
    // One of them may have begun a level, at which this one comes up.
    OnExit over{[this, outer = std::exchange(running, runnable.ID)] { running = outer; }};
    if (!registered.at(runnable.ID).isListed) ReportError("CategoryNotFoundForPlacementId", runnable.ID);
    waiting.erase(runnable.ID);
    auto& mediator = mediators.at(CategoryOf(runnable));
    const int before = mediator.GetViewShownCount();
    std::vector<Handle<views::UIView>> shown;
    On created{views.ViewCreated, [&](views::UIView& view) {
                   if (view.BlockOtherViews) shown.emplace_back(&view);
               }};
    bool breakFlow = false;
    co_await runnable.Run(mediator, breakFlow);
    if (auto* guard = registered.at(runnable.ID).guard; guard && guard->IsOff())
        for (auto& view : shown)
            if (view) view->Close();
    if (!shown.empty() && mediator.GetViewShownCount() == before) mediator.IncrementViewShownCount();
    if (runnable.turn == Turn::End) shownOfEnds += mediator.GetViewShownCount() - before;
    if (breakFlow) co_return true;
    const auto isSeen = [](auto& view) { return view && view->GetObject().IsActiveInHierarchy(); };
    while (std::ranges::any_of(shown, isSeen)) co_await Frame{};
    co_return false;
}

std::string Placements::Describe(PlacementIdentifier placement) const {
    std::string text;
    for (auto behavior : {PlacementBehavior::Unskippable, PlacementBehavior::Skippable})
        for (auto& entry : EntriesOf(placement, behavior))
            text += fmt::format("{}{}\n", entry.ID,
                                !entry.Enabled                  ? " (disabled)"
                                : registered.contains(entry.ID) ? ""
                                                                : " (not there yet)");
    return text;
}

}  // namespace liveops
