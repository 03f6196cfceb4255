#pragma once

// What the player is about to enter has to be on the device. Whoever leads him there asks first:
//
//     if (!co_await downloads.Fetch({BundlePrerequisite("House_Ground")})) co_return;    // he would rather not wait
//
// What is there takes no time and shows nothing. Else he sees how much has come, is told in plain words if there is no
// line or a download fails, and may try again or give up.

#include "game/analytics/Events.h"
#include "game/composition/Prerequisites.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/views/View.h"

namespace platform {
class InternetConnectionStatus;
}
namespace views {
class AnimatedProgressBar;
class IViewPresentation;
}  // namespace views

namespace content {

using composition::PrerequisiteList;

// A bundle in the cache, or in the game's package.
struct AutomaticAssetBundlePrerequisite : composition::Prerequisite {
    explicit AutomaticAssetBundlePrerequisite(const std::string& id);  // throws if it is empty
};
std::shared_ptr<composition::Prerequisite> BundlePrerequisite(const std::string& id);

class BundlePrerequisiteResolver : public composition::IPrerequisiteResolver {
public:
    BundlePrerequisiteResolver(const DownloadRequestFactory& requests, const ExistenceQuerier& existence)
        : requests(requests), existence(existence) {}
    bool Exists(const composition::Prerequisite& bundle) const override {
        return existence.DoesAssetBundleExist({bundle.identifier, {}});
    }
    bool IsResolved(const composition::Prerequisite& bundle) const override {
        return Exists(bundle) && existence.IsAssetBundleCached({bundle.identifier, {}});
    }
    Routine<> Resolve(std::shared_ptr<composition::Prerequisite> bundle,
                      std::function<void(float)> onProgress) override;

private:
    const DownloadRequestFactory& requests;
    const ExistenceQuerier& existence;
};

// ---- What the player sees ----

class COMPONENT() DownloadAreasView : public views::UIView {
public:
    FIELD() Handle<views::AnimatedProgressBar> progressBar;
    FIELD() Handle<ui::UILabel> progressText;
    FIELD() Handle<engine::Object> notStartedPivot;
    FIELD() Handle<engine::Object> startedPivot;

    void SetStart(bool isStarted);
    void UpdateUI(float progress, const std::string& text);
};

// Something is in the way, and the player may try again.
class RetryView : public views::UIView {
public:
    BUTTON(RetryClicked) Event<> Retried;
};
class COMPONENT() DownloadAreasNoInternetView : public RetryView {};
class COMPONENT() DownloadErrorView : public RetryView {};
class COMPONENT() MissingAreasView : public RetryView {
public:
    FIELD() Handle<ui::UILabel> missingLabel;
    void UpdateUI(const std::vector<std::string>& missingAreas);
};

class RequiredDownloads {
public:
    struct Services {
        composition::Prerequisites& prerequisites;
        views::IViewPresentation& views;
        const platform::InternetConnectionStatus& connection;
        analytics::IAnalytics& analytics;
    };
    explicit RequiredDownloads(Services services) : services(services) {}

    // For who wants to tell of it: what is missing before each attempt; and after it, how much of all is there.
    struct Observer {
        std::function<void(const PrerequisiteList& missing)> started;
        std::function<void(const PrerequisiteList& all, int there)> completed;
    };
    Routine<bool> Fetch(PrerequisiteList wanted, Observer observer = {});
    bool IsPlayerWaiting() const { return waiting > 0; }

private:
    using Shown = std::shared_ptr<views::UIViewState>;
    Routine<PrerequisiteList> LeaveOutUnknown(PrerequisiteList wanted);
    Routine<Shown> Load(PrerequisiteList missing, Shown shown);
    Routine<bool> AskToRetry(RetryView& view);

    const Services services;
    int waiting = 0;
};

struct RequiredDownloadsSystem : composition::SystemComposer {
    struct Needs {
        DownloadRequestFactory& requests;
        ExistenceQuerier& existence;
        composition::Prerequisites& prerequisites;
        views::IViewPresentation& views;
        platform::InternetConnectionStatus& connection;
        analytics::IAnalytics& analytics;
    } needs;
    BundlePrerequisiteResolver resolver{needs.requests, needs.existence};
    composition::Step registration{
        [this] { needs.prerequisites.RegisterResolver<AutomaticAssetBundlePrerequisite>(resolver); }};
    PROVIDES RequiredDownloads requiredDownloads{{needs.prerequisites, needs.views, needs.connection, needs.analytics}};
};

}  // namespace content
