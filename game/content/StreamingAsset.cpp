#include "game/content/StreamingAsset.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/scene/Fields.h"

namespace content {

namespace {

const bool authoredAsText = engine::FieldReader::AddSpecial<StreamingAsset>(
    [](engine::FieldReader& reader, StreamingAsset& asset, const engine::Json& json) {
        if (!json.IsText()) reader.Fail(json, "expected the id of a streaming asset");
        asset.source.guid = json.Text();
    });

}  // namespace

// ---- StreamingAsset ----

Handle<engine::Asset> StreamingAsset::Asset() const {
    auto* controller = DownloadController::Instance();
    return controller && source.IsValid() ? controller->GetAsset(source.guid) : nullptr;
}

void StreamingAsset::Load() {
    auto changed = [this] {
        if (AssetChanged) AssetChanged();
    };
    auto* controller = DownloadController::Instance();
    if (!controller || !source.IsValid()) return changed();
    auto& asset = controller->Get(source.guid, isLocal);
    use = asset.Use(changed);
    if (asset.Asset()) changed();
    asset.Begin();
}

void StreamingAsset::StartDownload() {
    if (auto* controller = DownloadController::Instance(); controller && source.IsValid())
        On brief = controller->Get(source.guid, isLocal).Load({});
}

bool StreamingAsset::IsDownloaded() const {
    auto* controller = DownloadController::Instance();
    return controller && controller->IsAssetCached(source.guid);
}

// ---- DownloadingAsset ----

// A subscription that also counts as a use.
struct DownloadingAsset::User : engine::detail::Subscription {
    User(DownloadingAsset& owner, std::function<void()> assetChanged) : owner(owner.weak_from_this()) {
        if (assetChanged) heard = On(owner.changed, std::move(assetChanged));
        ++owner.users;
    }
    void Drop() override {
        heard.End();
        if (auto used = std::exchange(owner, {}).lock()) {
            --used->users;
            used->UnloadIfUnused();
        }
    }
    std::weak_ptr<DownloadingAsset> owner;
    On heard;
};

DownloadingAsset::DownloadingAsset(DownloadController& controller, const std::string& guid, bool isLocal)
    : controller(controller), identifier{guid, {}}, isLocal(isLocal) {}

On DownloadingAsset::Use(std::function<void()> assetChanged) {
    return On{std::make_shared<User>(*this, std::move(assetChanged))};
}

void DownloadingAsset::Begin() {
    if (bundle) return;
    if (!asset)
        if (auto* placeholder = engine::Resources::Load(TypeOf<engine::Asset>, identifier.id)) SetAsset(placeholder);
    StartDownload();
}

On DownloadingAsset::Load(std::function<void()> assetChanged) {
    On use = Use(std::move(assetChanged));
    Begin();
    return use;
}

void DownloadingAsset::SetAsset(Handle<engine::Asset> to) {
    asset = std::move(to);
    changed.Raise();
}

void DownloadingAsset::StartDownload() {
    if (!bundle && runner.IsTerminated()) runner.Start(DownloadAsset());
}

Routine<> DownloadingAsset::DownloadAsset() {
    lastError.clear();
    progress = 0;
    if (!controller.existence.DoesAssetBundleExist(identifier)) co_return;
    bool isCounted = false;
    OnExit release{[&] { controller.downloadsInProgress -= isCounted; }};
    if (!isLocal && !controller.existence.IsAssetBundleCached(identifier)) {
        while (controller.downloadsInProgress >= DownloadController::MaxDownloads) co_await Frame{};
        ++controller.downloadsInProgress;
        isCounted = true;
    }
    const DownloadRequest request = controller.requests.CreateRequest(identifier);
    const DownloadResult result = co_await request.Download([this](float part) { progress = part; });
    lastError = result.error;
    if (!result.Success()) co_return;
    bundle = result.assetBundle;
    if (users > 0) {
        for (auto& path : bundle->List())
            if (auto loaded = bundle->Load<engine::Asset>(path)) {
                SetAsset(loaded);
                break;
            }
    }
    UnloadIfUnused();
}

void DownloadingAsset::UnloadIfUnused() {
    if (users == 0) UnloadAsset();
}

void DownloadingAsset::UnloadAsset() {
    if (asset) SetAsset(nullptr);
    if (auto unloaded = std::exchange(bundle, nullptr)) unloaded->Unload(false);  // what is still shown or heard stays
}

// What is on its way may be the former version.
void DownloadingAsset::Reload() {
    UnloadAsset();
    if (users > 0 || !runner.IsTerminated()) runner.Start(DownloadAsset());
}

Routine<std::string> DownloadingAsset::Download(std::function<void(float)> onProgress) {
    bool isOwn = false;  // who has joined one that fails tries himself
    do {
        isOwn = runner.IsTerminated();
        StartDownload();
        while (!runner.IsTerminated()) {
            if (onProgress) onProgress(progress);
            co_await Frame{};
        }
    } while (!isOwn && !lastError.empty());
    if (onProgress) onProgress(1);
    co_return lastError;
}

// ---- DownloadController ----

DownloadingAsset& DownloadController::Get(const std::string& guid, bool isLocal) {
    auto& asset = assets[guid];
    if (!asset) asset = std::make_shared<DownloadingAsset>(*this, guid, isLocal);
    return *asset;
}

Handle<engine::Asset> DownloadController::GetAsset(const std::string& guid) const {
    auto found = assets.find(guid);
    return found == assets.end() ? nullptr : found->second->Asset();
}

bool DownloadController::IsAssetCached(const std::string& guid) const {
    const AssetIdentifier asset{guid, {}};
    return existence.DoesAssetBundleExist(asset) && existence.IsAssetBundleCached(asset);
}

void DownloadController::ReloadAllAssets() {
    for (auto& [guid, asset] : assets) asset->Reload();
}

std::string DownloadController::DescribeLoadedAssets() const {
    std::string text = fmt::format("StreamingAssets:{}", assets.size());
    for (auto& [guid, asset] : assets)
        if (asset->Asset()) text += fmt::format("\n{}:{}", guid, asset->Asset()->name);
    return text;
}

std::string ListStreamingAssets() {
    auto* controller = DownloadController::Instance();
    return controller ? controller->DescribeLoadedAssets() : "";
}

}  // namespace content
