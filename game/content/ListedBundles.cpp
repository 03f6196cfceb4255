#include "game/content/ListedBundles.h"

#include "engine/assets/Bundle.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace content {

static const Category category = "ManualAssetBundles";

int ManualAssetBundlesSystem::GameVersion() { return platform::SystemInfo::GetVersionCode(); }

ManualAssetBundlesHandler::ManualAssetBundlesHandler(AssetBundleDownloader& downloader, ILocalStorage& storage,
                                                     int gameVersion)
    : downloader(downloader),
      storedList(storage, "AssetBundleManager", "PersistedState"),
      storedRemembered(storage.Unsigned("ManagedAssetBundles", "CachedAssetBundlesState")),
      list(storedList.Load()) {
    if (list.LastSeenBundleVersion != gameVersion) {
        list = {.LastSeenBundleVersion = gameVersion};
        storedList.Save(list);
    }
    if (list.AvailableAssetBundles.empty()) storedRemembered->Delete();  // also for the next start, which has a list
    RememberedAssetBundlesState known;
    if (persistence::ReadRecord(*storedRemembered, TypeOf<RememberedAssetBundlesState>, &known, "Remembered bundles"))
        remembered = std::move(known.RememberedAssetBundles);
}

// ---- The list ----

std::vector<std::string> ManualAssetBundlesHandler::Addresses() const {
    std::vector<std::string> all;
    for (auto* some : {&list.AvailableAssetBundles, &remembered})
        for (auto& [_, info] : *some) all.push_back(info.Url);
    return all;
}

// People name bundles, and may use characters that no address can have.
static std::string Escaped(std::string_view address) {
    return foundation::UrlEncode(address, "!#$%&'()*+,/:;=?@[]");  // it is a whole one
}

void ManualAssetBundlesHandler::TakeOver(const backend::AssetBundlesGetResult& newest) {
    Log::Info(category,
              "[AvailableAssetBundleHandler.OnNewData] PersistedAvailableAssetBundlesVersion={}, latestVersion={}, "
              "latestAvailableAssetBundles.count={}",
              list.AvailableAssetBundlesVersion, newest.Version, newest.AssetBundles ? newest.AssetBundles->size() : 0);
    if (!newest.AssetBundles) return;
    list.AvailableAssetBundlesVersion = newest.Version;
    list.AvailableAssetBundles.clear();
    for (auto& [id, one] : *newest.AssetBundles)
        list.AvailableAssetBundles[id] = {Escaped(one.URL), one.Filename, one.UpdatedAt, one.ExternalId};
    storedList.Save(list);
    AvailableAssetBundlesUpdated.Raise();
    CheckForDownloads();
}

void ManualAssetBundlesHandler::CheckForDownloads() {
    std::vector<std::string> gone;
    for (auto& [id, info] : remembered)
        if (!list.AvailableAssetBundles.contains(id)) gone.push_back(id);
    for (auto& id : gone) {
        Remember(id, nullptr);
        Tell(id);
    }
    for (auto& [id, info] : std::map(list.AvailableAssetBundles))
        if (listeners.contains(id)) FiberCtrl::Pool.Run(Fetch(id, info), false);
}

// ---- Single bundles ----

void ManualAssetBundlesHandler::RegisterForAutomaticDownload(const std::string& id, std::function<void()> onChange) {
    listeners[id] = std::move(onChange);
}

void ManualAssetBundlesHandler::Tell(const std::string& id) const {
    if (auto found = listeners.find(id); found != listeners.end() && found->second) found->second();
}

void ManualAssetBundlesHandler::Remember(const std::string& id, const AssetBundleInfo* info) {
    if (info) {
        remembered[id] = *info;
    } else {
        remembered.erase(id);
    }
    const RememberedAssetBundlesState state{remembered};
    persistence::WriteRecord(*storedRemembered, TypeOf<RememberedAssetBundlesState>, &state);
}

// A failure is tried again with the next list, or when the player comes back to the map.
Routine<> ManualAssetBundlesHandler::Fetch(std::string id, AssetBundleInfo info) {
    const bool isCached = downloader.IsAssetBundleCached(info.Url);
    if (auto known = remembered.find(id); isCached && known != remembered.end() && known->second.Url == info.Url)
        co_return;
    if (!onTheirWay.insert(info.Url).second) co_return;
    OnExit ended{[&] { onTheirWay.erase(info.Url); }};
    if (!isCached && !co_await downloader.DownloadAssetBundleIntoCache(info.Url, id)) co_return;
    if (const auto found = preparations.find(id); found != preparations.end())
        if (!co_await found->second(info)) co_return;
    const auto now = list.AvailableAssetBundles.find(id);  // a newer one may be listed meanwhile, and be here already
    if (now == list.AvailableAssetBundles.end() || now->second.Url != info.Url) co_return;
    Remember(id, &info);
    Tell(id);
}

std::optional<AssetBundleInfo> ManualAssetBundlesHandler::GetCachedAssetBundleInfo(const std::string& id) const {
    // What is fetched here serves once it is complete; all else as soon as somebody has fetched it.
    const auto& from = listeners.contains(id) ? remembered : list.AvailableAssetBundles;
    const auto found = from.find(id);
    const bool isThere = found != from.end() && list.AvailableAssetBundles.contains(id) &&
                         downloader.IsAssetBundleCached(found->second.Url);
    return isThere ? std::optional(found->second) : std::nullopt;
}

std::optional<ManualAssetBundle> ManualAssetBundlesHandler::GetAssetBundle(const std::string& id) {
    const auto info = GetCachedAssetBundleInfo(id);
    if (!info) return {};
    const DownloadResult result = downloader.LoadAssetBundle(info->Url, id);
    if (result.Success()) return ManualAssetBundle{result.assetBundle, *info};
    Log::Error(category, "'{}' can't be read: {}", id, result.error);
    return {};
}

// ---- Texts ----

LocalizationRuntime::TextReader TextsOf(engine::Bundle& bundle) {
    return [&bundle](const std::string& name) { return bundle.ReadFile(name.substr(0, name.rfind('.')), ".json"); };
}

void LocalizationClientSystem::TakeOver() const {
    const auto cached = needs.bundles.GetCachedAssetBundleInfo(Bundle);  // a broken one is gone after the look into it
    const auto bundle = needs.bundles.GetAssetBundle(Bundle);
    if (!bundle) {
        if (cached) Complain(*cached);
        return;
    }
    const auto texts = TextsOf(*bundle->EngineBundle);
    const auto language = TypeOf<LanguageCode>.NameOf(static_cast<long long>(needs.texts.CurrentLanguageCode()));
    // One without the player's language is no error.
    if (!needs.texts.UpdateTranslations(texts) && texts(fmt::format("{}.json", language))) Complain(bundle->Info);
    bundle->EngineBundle->Unload(true);
}

// By these one finds the upload.
void LocalizationClientSystem::Complain(const AssetBundleInfo& bundle) const {
    needs.analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "LocalizationMissingAssetBundle",
                                                         .data0 = bundle.Url,
                                                         .data1 = bundle.Filename,
                                                         .data2 = bundle.UpdatedAt,
                                                         .data3 = bundle.ExternalId});
}

}  // namespace content
