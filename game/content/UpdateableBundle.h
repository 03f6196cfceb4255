#pragma once

// A bundle that comes with the game, and that the service may replace later by a newer one of the same kind:
//
//     UpdateableBundle pets{listed, downloader, "PetDatabase", "PetDatabase.assetbundle"};   // as it is listed; the game's file
//     auto bundle = pets.Open();
//
//     if (pets.IsChangePending()) {                              // at a moment that suits
//         DropWhatCameFrom(bundle);
//         pets.ApplyChange();
//         bundle = pets.Open();
//     }
//
// Nothing changes by itself. Whoever opens a bundle unloads it.

#include "engine/base/Event.h"
#include "game/foundation/Names.h"

namespace engine {
class Bundle;
}

namespace content {

class AssetBundleDownloader;
class ManualAssetBundlesHandler;

struct BundleSource {
    bool IsDownloaded = false;
    std::string Filename, Url;  // no address: it came with the game
    bool operator==(const BundleSource& other) const {
        return IsDownloaded == other.IsDownloaded && Filename == other.Filename;
    }
};

class UpdateableBundle {
public:
    UpdateableBundle(ManualAssetBundlesHandler& listed, AssetBundleDownloader& downloader, std::string id,
                     std::string embedded, bool takesDownloaded = true);
    virtual ~UpdateableBundle() = default;

    Event<> Updated;  // another one may have come
    const BundleSource& GetSource() const { return source; }
    bool IsChangePending() const { return !(Select() == source); }
    bool ApplyChange();  // true if it is another one from now on
    // The game's own if the downloaded one can't be read or used: nobody shall be without.
    std::shared_ptr<engine::Bundle> Open() const;

protected:
    virtual void Check(engine::Bundle&) const {}  // throws if a downloaded one can't be used
    bool takesDownloaded;

private:
    BundleSource Select() const;
    ManualAssetBundlesHandler& listed;
    AssetBundleDownloader& downloader;
    const std::string id, embedded;
    BundleSource source;
};

}  // namespace content
