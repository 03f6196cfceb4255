#include "game/feature/FeatureBundle.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/types/Tables.h"
#include "game/composition/LifeCycle.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/RequiredDownloads.h"
#include "game/foundation/Logging.h"
#include "game/liveops/FeatureManager.h"

namespace features {

static const Category category = "ViewAssetBundles";

FeatureBundle::FeatureBundle(const content::DownloadRequestFactory& requests,
                             composition::ApplicationLifeCycleEvents& life, Choice chosen,
                             std::function<bool()> isNeeded)
    : requests(requests),
      chosen(std::move(chosen)),
      isNeeded(std::move(isNeeded)),
      boot(life.BootCompleted, [this] { following.Start(Follow()); }),
      foreground(life.ApplicationWillEnterForeground, [this] {
          const bool isOnline = engine::Phone::Get().Reachability() != 0;  // else it waits for that already
          if (isOnline || following.IsTerminated()) following.Start(Follow());
      }) {}

void FeatureBundle::Close() {
    if (bundle) std::exchange(bundle, nullptr)->Unload(false);  // what was made of it may still be on screen
}

void FeatureBundle::StartDownload() {
    if (download.IsTerminated() && !chosen().empty()) download.Start(Download());
}

bool FeatureBundle::IsMissing() const {
    const std::string id = chosen();
    return !id.empty() && id != refused && !AreAssetsReady() && (isNeeded() || requests.IsDue({id, {}}));
}

// An event may begin or look otherwise, and a day may come, at any time.
Routine<> FeatureBundle::Follow() {
    constexpr float pause = 30;  // seconds, after a failure
    refused.clear();
    for (std::string doubted;; co_await Frame{}) {
        if (!IsMissing()) continue;
        StartDownload();
        while (!download.IsTerminated()) co_await Frame{};
        // What was damaged on the disk has gone by now, and comes anew: only who is refused twice is left alone.
        if (std::exchange(doubted, refused) != refused) refused.clear();
        if (!IsMissing()) continue;
        const std::string failed = chosen();
        do {  // without a network it could only fail again, and each failure is told
            co_await Wait{pause};
        } while (chosen() == failed && engine::Phone::Get().Reachability() == 0);
    }
}

Routine<bool> FeatureBundle::FetchNow(content::RequiredDownloads& downloads) {
    const std::string id = chosen();
    if (!AreAssetsReady() && !id.empty() && co_await downloads.Fetch({content::BundlePrerequisite(id)})) {
        StartDownload();
        while (!download.IsTerminated()) co_await Frame{};
    }
    co_return AreAssetsReady();
}

// ---- Is it for this version? ----

namespace {

// A class that this game doesn't have, or a reference that a feature's component relies on; empty if nothing is missing.
std::string MissingBelow(const Object& object) {
    if (auto* missing = object.Get<engine::MissingComponent>())
        return fmt::format("the class {} on {}", missing->className, object.Path());
    for (auto& component : object.Components()) {
        const Type& type = Type::Of(*component);
        for (auto* member : type.Members()) {
            const auto* field = member->Find("Field");
            if (!field || member->type->GetKind() != Type::Kind::Pointer) continue;
            if (!member->owner->Module().starts_with("game/features/")) continue;  // common classes do without
            if (!field->arguments.empty() && field->arguments[0].kind == engine::Argument::Kind::Number) continue;
            if (!member->type->Operations().held(type.MemberAddress(Type::Whole(*component), *member)))
                return fmt::format("{} of {} on {}", member->name, type.Name(), object.Path());
        }
    }
    for (auto& child : object.Children())
        if (auto missing = MissingBelow(*child); !missing.empty()) return missing;
    return {};
}

// What was made with the game fits it.
Routine<std::string> WhyBroken(content::DownloadRequest request) {
    co_return co_await request.IsStillWhole() ? "" : "it was damaged on the disk";
}

// Many come at once with the start, and reading a view may take as long as a frame has: so each has a frame of its own.
Routine<> ItsTurn() {
    static int latest = -1;  // frame
    while (latest == engine::Clock::FrameCount()) co_await Frame{};
    latest = engine::Clock::FrameCount();
}

}  // namespace

Routine<std::string> WhyUnusable(std::shared_ptr<engine::Bundle> bundle, std::vector<std::string> required) {
    const OnExit done{[&] { bundle->UnloadUnused(); }};  // until it is shown
    for (auto& look : required) {
        co_await ItsTurn();
        if (!bundle->Load<engine::Template>(look)) co_return "there is no " + look;
    }
    for (auto& path : bundle->List()) {
        if (!bundle->ReadFile(path, ".view")) continue;
        co_await ItsTurn();
        const auto view = bundle->Load<engine::Template>(path);
        if (!view) co_return path + " can't be read";
        if (auto missing = MissingBelow(view->Root()); !missing.empty()) co_return path + " lacks " + missing;
    }
    co_return "";
}

Routine<> FeatureBundle::Download() {
    while (!AreAssetsReady()) {  // another one may have been chosen meanwhile
        const std::string id = chosen();
        if (id.empty()) co_return;  // its event has ended
        content::DownloadResult result;
        try {
            const auto request = requests.CreateRequest({id, {}});
            result = co_await request.Download([this](float part) { progress = part; });
            if (result.Success()) {
                co_await ItsTurn();
                const bool isMadeWithGame = requests.IsMadeWithGame({id, {}});
                result.error =
                    isMadeWithGame ? co_await WhyBroken(request) : co_await WhyUnusable(result.assetBundle, required);
                if (!result.Success() && !isMadeWithGame && co_await requests.Refuse({id, {}})) {
                    Log::Info(category, "'{}' is too new: {}", id, result.error);
                    continue;
                }
                if (!result.Success()) refused = id;
            }
        } catch (const std::exception& error) {  // no database knows it yet: one may come while he plays
            result.error = error.what();
        }
        progress = 0;
        if (!result.Success()) {
            Log::Info(category, "Failed downloading Assets Downloader for '{}'! Error: {}", id, result.error);
            co_return;
        }
        Close();
        openId = id;
        bundle = result.assetBundle;
        AssetsDownloaded.Raise();
        Log::Info(category, "Completed downloading Assets Downloader for '{}'", id);
        if (auto* features = liveops::FeatureManager::Instance(); features && isNeeded()) features->NewsCame.Raise();
    }
}

Handle<engine::Template> FeatureBundle::GetTemplate(const std::string& path) const {
    if (!AreAssetsReady())
        throw std::logic_error(fmt::format(
            "Tried to get an asset before the asset bundle was downloaded for '{}'. Wanted: {}", chosen(), path));
    auto found = bundle->Load<engine::Template>(path);
    if (!found) throw std::logic_error(fmt::format("Null object loaded from asset bundle : {} of '{}'", path, openId));
    return found;
}

engine::Asset* FeatureBundle::Find(const Type& type, const std::string& path) const {
    return bundle ? bundle->AssetSource::Load(type, path) : nullptr;
}

}  // namespace features
