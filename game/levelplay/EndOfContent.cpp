#include "game/levelplay/EndOfContent.h"

#include "engine/base/Collections.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Random.h"
#include "game/levelplay/LeaveViews.h"
#include "game/platform/SystemInfo.h"

namespace levelplay {

// ---- The choice ----

// With few levels, all of them.
EndOfContentLevelsLevelSelector::Window EndOfContentLevelsLevelSelector::LevelsToChooseFrom() const {
    const int all = levels.NumberOfAvailableLevels();
    const int fromTheEnd = std::clamp(config->NumberOfLevelsFromTheEnd, 0, all);
    const int count = std::clamp(config->NumberOfLevelsToChooseFrom, 0, all - fromTheEnd);
    return count > 0 ? Window{all - fromTheEnd - count, count} : Window{0, std::max(all, 1)};
}

// The first one that suits, at most once around; where none does, the given one.
static int FindFrom(int index, int count, const std::function<int(int)>& wrapped,
                    const std::function<bool(const LevelProxy&)>& suits) {
    for (int step = 0; step < count; ++step)
        if (suits({"Main", wrapped(index + step)})) return wrapped(index + step);
    return wrapped(index);
}

// The same player gets the same sequences on every device.
int EndOfContentLevelsLevelSelector::FindStart(const Window& window) const {
    const auto wrapped = [&](int index) { return window.Wrapped(index); };
    int start = window.first;
    for (int attempt = 0; attempt < window.count; ++attempt) {
        SeededRandom random(std::abs(attempt + levels.NumberOfAvailableLevels() + state->NumberOfSequencesPlayed));
        const int drawn = window.first + random.Range(0, std::max(window.count - 1, 1));
        const int hard = FindFrom(drawn, window.count, wrapped, DifficultLevelFilter());
        start = FindFrom(hard + 1, window.count, wrapped, LevelIsNotTutorialFilter());
        const auto& recent = state->LastSequenceStartLevels;
        if (!Contains(recent, start)) break;
    }
    return start;
}

LevelProxy EndOfContentLevelsLevelSelector::GetLevelProxy() {
    const Window window = LevelsToChooseFrom();
    auto& now = *state;
    if (now.NeedsNewLevelSequence || now.LevelSequenceStartIndex < window.first) {
        const int start = FindStart(window);
        now.NeedsNewLevelSequence = false;
        now.ProgressionInSequence = 0;
        now.LevelSequenceStartIndex = start;
        ++now.NumberOfSequencesPlayed;
        now.LastSequenceStartLevels.insert(now.LastSequenceStartLevels.begin(), start);
        if (now.LastSequenceStartLevels.size() > 2) now.LastSequenceStartLevels.resize(2);
        state.Save();
    }
    const int next = FindFrom(
        now.LevelSequenceStartIndex + now.ProgressionInSequence, window.count,
        [&](int index) { return window.Wrapped(index); }, LevelIsNotTutorialFilter());
    // What is passed over is behind the player for good.
    const int progression = window.Distance(now.LevelSequenceStartIndex, next);
    if (std::exchange(now.ProgressionInSequence, progression) != progression) state.Save();
    return {"Main", next};
}

void EndOfContentLevelsLevelSelector::LevelWon(const LevelProxy& level) {
    auto& now = *state;
    if (DifficultLevelFilter()(level)) {
        now.NeedsNewLevelSequence = true;
        now.ProgressionInSequence = 0;
    } else {
        now.ProgressionInSequence = LevelsToChooseFrom().Distance(now.LevelSequenceStartIndex, level.Index() + 1);
    }
    state.Save();
}

// ---- The play ----

std::string EndOfContentLevelsPlayFlowContext::GetLevelDescriptionForEndUser() const {
    return L::Format("Again: {0}", MainLevelPlayFlowContext::GetLevelDescriptionForEndUser());
}

namespace {

class MainLevelOutOfContentFlow : public IMainLevelFlow {
public:
    explicit MainLevelOutOfContentFlow(views::IViewPresentation& views) : views(views) {}
    Routine<> Run() override {
        auto& view = Create<views::UIView>("MainLevels/EndOfContentLevelsView");
        co_await views.ShowViewAndWait(view);
    }

private:
    views::IViewPresentation& views;
};

}  // namespace

void EndOfContentLevelsSystem::LevelDecided(const LevelResult& level) {
    if (!level.IsWon() || !level.ComesAgain()) return;
    const LevelProxy won("Main", level.LevelHumanNumber - 1);
    selector.LevelWon(won);
    ++played->LevelsPlayedSinceReachedEOC;
    played.Save();
    Report("completed", won.Index());
}

void EndOfContentLevelsSystem::CheckForNewLevels() {
    if (needs.levels.AllLevelsCompleted() || played->LevelsPlayedSinceReachedEOC == 0) return;
    played->LevelsPlayedSinceReachedEOC = 0;
    played.Save();
}

std::shared_ptr<ILevelFlow> EndOfContentLevelsSystem::MakeNextFlow() {
    const int version = platform::SystemInfo::GetVersionCode();
    if (played->LevelsPlayedSinceReachedEOC == 0 && seen.Load().LastRevisionSeen != version &&
        std::ranges::all_of(Conditions, [](auto& holds) { return holds(); })) {
        seen.Save({version});
        return std::make_shared<MainLevelOutOfContentFlow>(needs.views);
    }
    const LevelProxy level = selector.GetLevelProxy();
    Report("started", level.Index());
    return needs.mainFlows.MakeFlow(
        level, std::make_shared<EndOfContentLevelsPlayFlowContext>(level, needs.levels, needs.sequences));
}

void EndOfContentLevelsSystem::Report(std::string context, int index) {
    needs.analytics.LogEvent(EndOfContentLevelEvent{.ProgressionInSequence = selector.State().ProgressionInSequence,
                                                    .LevelSequenceStartIndex = selector.State().LevelSequenceStartIndex,
                                                    .LevelContext = std::move(context),
                                                    .LevelPlayedIndex = index});
}

}  // namespace levelplay
