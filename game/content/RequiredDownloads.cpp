#include "game/content/RequiredDownloads.h"

#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/content/DiskRoom.h"
#include "game/content/StreamingAsset.h"
#include "game/content/StreamingAssetsSystem.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/platform/DeviceUtils.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/Presentation.h"
#include "game/views/Progress.h"

namespace content {

// ---- Bundles ----

AutomaticAssetBundlePrerequisite::AutomaticAssetBundlePrerequisite(const std::string& id) : Prerequisite(id) {
    if (id.empty())
        throw std::invalid_argument("AutomaticAssetBundlePrerequisite: assetIdentifier has a null or empty Id field.");
}

std::shared_ptr<composition::Prerequisite> BundlePrerequisite(const std::string& id) {
    return std::make_shared<AutomaticAssetBundlePrerequisite>(id);
}

Routine<> BundlePrerequisiteResolver::Resolve(std::shared_ptr<composition::Prerequisite> bundle,
                                              std::function<void(float)> onProgress) {
    if (!Exists(*bundle)) {
        Log::Error("Content", "No list names the bundle '{}'", bundle->identifier);
        co_return;
    }
    co_await requests.CreateRequest({bundle->identifier, {}}).DownloadIntoCache(std::move(onProgress));
}

// ---- Views ----

void DownloadAreasView::SetStart(bool isStarted) {
    notStartedPivot->SetActive(!isStarted);
    startedPivot->SetActive(isStarted);
}

void DownloadAreasView::UpdateUI(float progress, const std::string& text) {
    progressBar->SetFillAmount(progress);
    progressText->SetText(text);
}

void MissingAreasView::UpdateUI(const std::vector<std::string>& missingAreas) {
    std::string lines;
    for (auto& area : missingAreas) lines += area + "\n";
    missingLabel->SetText(lines);
}

// ---- The flow ----

static bool IsClosed(const views::UIViewState& shown) { return !shown.View || shown.View->IsClosing(); }

Routine<bool> RequiredDownloads::AskToRetry(RetryView& view) {
    return views::Ask<bool>(services.views, view, {{view.Retried, true}});
}

// What no list of bundles names will not come however long he waits.
Routine<PrerequisiteList> RequiredDownloads::LeaveOutUnknown(PrerequisiteList wanted) {
    std::vector<std::string> missingAreas;
    std::erase_if(wanted, [&](auto& one) {
        if (services.prerequisites.Exists(*one)) return false;
        services.analytics.LogEvent(
            analytics::ClientErrorEvent{.errorName = "RequiredContentIsNotListed", .data0 = one->identifier});
        if (!dynamic_cast<StreamingAssetPrerequisite*>(one.get())) missingAreas.push_back(one->identifier);
        return true;
    });
    if (missingAreas.empty()) co_return wanted;
    auto& view = engine::Create<MissingAreasView>("Areas/MissingAreasView");
    view.UpdateUI(missingAreas);
    co_await AskToRetry(view);
    co_return wanted;
}

Routine<bool> RequiredDownloads::Fetch(PrerequisiteList wanted, Observer observer) {
    auto& prerequisites = services.prerequisites;
    if (prerequisites.ArePrerequisitesResolved(wanted)) co_return true;
    ++waiting;
    OnExit over{[this] { --waiting; }};
    wanted = co_await LeaveOutUnknown(wanted);

    Shown shown;  // stays below what he is asked
    OnExit closed{[&] {
        if (shown && !IsClosed(*shown)) shown->View->Close();
    }};
    for (;;) {
        const PrerequisiteList missing = prerequisites.GetUnresolvedPrerequisites(wanted);
        if (missing.empty()) co_return true;
        if (!services.connection.IsConnected()) {
            if (!co_await AskToRetry(engine::Create<RetryView>("Areas/DownloadAreasNoInternetView"))) co_return false;
            continue;
        }
        if (observer.started) observer.started(missing);
        shown = co_await Load(missing, shown);
        const size_t left = prerequisites.GetUnresolvedPrerequisites(wanted).size();
        if (observer.completed) observer.completed(wanted, static_cast<int>(wanted.size() - left));
        if (shown && IsClosed(*shown)) co_return false;
        const char* why = HasRoomForDownloads() ? "Areas/DownloadErrorView" : "Areas/DiskFullView";
        if (left > 0 && !co_await AskToRetry(engine::Create<RetryView>(why))) co_return false;
    }
}

// Until all of it has been tried, or the player has closed the view. One that is needed for a moment only would flicker.
Routine<RequiredDownloads::Shown> RequiredDownloads::Load(PrerequisiteList missing, Shown shown) {
    constexpr double moment = 0.3;  // seconds
    auto& prerequisites = services.prerequisites;
    std::optional<ui::InputLock> lock(std::in_place);  // until he sees why nothing happens
    Fiber work(prerequisites.ResolvePrerequisites(missing));
    const double start = engine::Clock::Time();
    for (; !work.IsTerminated() || prerequisites.IsAnyBeingResolved(missing); co_await Frame{}) {
        if (!shown && engine::Clock::Time() - start < moment) continue;
        lock.reset();
        if (!shown) shown = services.views.ShowView(engine::Create<DownloadAreasView>("Areas/DownloadAreasView"));
        if (IsClosed(*shown)) break;
        auto* view = static_cast<DownloadAreasView*>(shown->View.Get());
        const float progress = prerequisites.GetProgressForPrerequisites(missing);
        view->SetStart(progress > 0);
        view->UpdateUI(progress, L::Get("Downloading"));
    }
    co_return shown;
}

}  // namespace content
