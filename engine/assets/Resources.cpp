/*
 * Finds assets by path in the resources folder, or in the source that is being read at the moment
 * if that contains the path. The folder is a single AssetSource; Load and ReadFile choose between
 * the two through For, while LoadAsync, List, Loaded and Reset turn to the folder alone. Both ways
 * of unloading go on to the bundles as well.
 */
#include "engine/assets/Resources.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Bundle.h"
#include "engine/base/FileView.h"
#include "engine/base/Files.h"

namespace engine {

namespace {

class ResourceFolder : public AssetSource {
public:
    using AssetSource::Forget;

    static ResourceFolder& Get() {
        // Never destroyed, so that static objects which go at exit can still reach it.
        static ResourceFolder& folder = *new ResourceFolder();
        return folder;
    }
    std::vector<Asset*> Loaded(const Type& type) const {
        std::vector<Asset*> found;
        // Types are compared by address, so an asset that was loaded as a derived type is not
        // found by asking for its base.
        for (auto& [key, asset] : loaded)
            if (key.second == &type) found.push_back(asset.get());
        return found;
    }

    // The source that is being read from comes first, so that what lies in a bundle finds its neighbours.
    static AssetSource& For(std::string_view path) {
        auto* reading = Reading();
        return reading && reading->Contains(path) ? *reading : Get();
    }

protected:
    std::vector<std::string> Files() override { return engine::Files::List(Path(""), "*", true); }
    std::optional<std::string> Read(const std::string& file) const override { return engine::Files::Read(Path(file)); }
    std::optional<std::string> ReadStart(const std::string& file, size_t enough) const override {
        // A file shorter than enough is given whole, as substr stops at its end.
        const auto view = FileView::Open(Path(file));
        return view ? std::optional(std::string(view->Bytes().substr(0, enough))) : std::nullopt;
    }

private:
    static std::string Path(const std::string& file) { return engine::Files::AssetFolder() + "/resources/" + file; }
};

const bool textReader =
    AssetSource::AddReader(TypeOf<TextAsset>, {".txt", ".json", ".xml", ".csv"}, [](auto& bytes, auto&) {
        auto asset = std::make_unique<TextAsset>();
        asset->text = bytes;
        return asset;
    });

}  // namespace

Asset* Resources::Load(const Type& type, std::string_view path) { return ResourceFolder::For(path).Load(type, path); }

std::shared_ptr<AssetRequest> Resources::LoadAsync(const Type& type, std::string path) {
    // The deleter does nothing, since the folder is not the request's to delete.
    const std::shared_ptr<AssetSource> folder(&ResourceFolder::Get(), [](auto*) {});
    return std::make_shared<AssetRequest>(folder, type, std::move(path));
}

std::optional<std::string> Resources::ReadFile(std::string_view path, std::string_view extension) {
    return ResourceFolder::For(path).ReadFile(path, extension);
}

std::vector<std::string> Resources::List(std::string_view folder) { return ResourceFolder::Get().List(folder); }
std::vector<Asset*> Resources::Loaded(const Type& type) { return ResourceFolder::Get().Loaded(type); }
void Resources::Unload(Asset& asset) {
    ResourceFolder::Get().Unload(asset);
    Bundle::UnloadFromAny(asset);
}
int Resources::UnloadUnused() {
    int count = 0;
    // If the folder frees 2 and the bundles 1, gone is 3 and another pass follows; the first pass
    // that frees 0 ends it.
    for (int gone = 1; gone > 0; count += gone)  // the assets of one source may have been used by those of another
        gone = ResourceFolder::Get().UnloadUnused() + Bundle::UnloadUnusedOfAll();
    return count;
}
void Resources::Reset() { ResourceFolder::Get().Forget(); }

}  // namespace engine
