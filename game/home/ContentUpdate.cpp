#include "game/home/ContentUpdate.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "game/content/ListedBundles.h"
#include "game/views/Presentation.h"

namespace home {

bool ContentUpdate::LeadsToMap(const ChangeInfo& change) { return dynamic_cast<MainMapState*>(change.NextOwner.get()); }

void ContentUpdate::ApplyChapterRules() const {
    if (!needs.storylines.DoesStorylineExist(story::StorylineDatabase::Main)) return;
    const int chapter = needs.storylines.GetMainStorylineProgression().CurrentChapter();
    if (!map::SproutworkSetup::Get().streamingSettings.IsChapterLocal(chapter))
        needs.manifest.EnableDownloadedManifests();
    needs.downloads.Resolve();  // what the day shows
}

Routine<> ContentUpdate::LeaveMap() {
    shownMap = needs.locations.GetCurrentMapId();
    needs.days.Close();
    co_await needs.loader.UnloadMap();
}

Routine<> ContentUpdate::EnterMap() {
    needs.storylines.BuildStorylines();
    for (auto* story : needs.storylines.GetAllStorylines()) story->TakeNewContent();
    needs.downloads.Resolve();
    co_await needs.locations.Load(shownMap);
}

bool ContentUpdate::ShouldPromptToUpdateManifest() const {
    constexpr auto main = story::StorylineDatabase::Main;
    return needs.manifest.IsChangePending() && needs.storylines.DoesStorylineExist(main) &&
           needs.storylines.GetMainStorylineProgression().GetActiveTasks().empty() &&
           needs.chapters.GetMaxAvailableChapter(main) < needs.chapters.GetMaxReleasedChapter(main);
}

Routine<bool> ContentUpdate::TellIfNews() {
    if (!telling.IsTerminated()) co_return true;
    if (!ShouldPromptToUpdateManifest()) co_return false;
    telling.Start(Tell());
    co_return true;
}

Routine<> ContentUpdate::Tell() const {
    co_await needs.views.ShowViewAndWait(
        engine::Create<ContentManifestUpdateView>("ContentManifestUpdate/ContentManifestUpdateView"));
    co_await needs.screens.WaitForChange();
    if (std::dynamic_pointer_cast<MainMapState>(needs.screens.Top())) co_await needs.screens.ChangeToSameScreen();
}

Routine<> ContentUpdate::CheckForDownloads(ChangeInfo change) {
    constexpr int64_t pause = 60'000;
    const int64_t now = engine::Clock::UtcMilliseconds();            // it also goes on while the phone sleeps
    const bool isOnline = engine::Phone::Get().Reachability() != 0;  // else it could only fail again
    if (!LeadsToMap(change) || !isOnline || std::abs(now - lastChecked) < pause) co_return;
    lastChecked = now;
    needs.bundles.CheckForDownloads();
}

}  // namespace home
