#pragma once

// Assets that come in one file: shipped with the game, or downloaded later.
//
//     std::shared_ptr<Bundle> levels = Bundle::Open(Bundle::Packaged("Levels.assetbundle"));   // none if it is broken
//     for (auto& level : levels->LoadAll<TextAsset>()) …
//     levels->Unload(true);                                          // everything loaded from it reads as none
//
//     auto request = std::make_shared<BundleRequest>("https://content.example/Chapter2.assetbundle");
//     request->Send();
//     co_await request;                                              // or ask IsDone() in a loop: it needs no frames
//     if (request->Error().empty()) chapter = request->TakeBundle();

#include "engine/assets/AssetSource.h"

struct zip;

namespace engine {

class Bundle : public AssetSource, public std::enable_shared_from_this<Bundle> {
public:
    ~Bundle() override;  // what is loaded from it stays for as long as somebody uses it

    // Two openings of one file are independent, each with its own objects.
    static std::shared_ptr<Bundle> Open(const std::string& file);
    static std::string Packaged(std::string_view name);  // the file of a bundle that comes with the game

    // Assets by name without folder and extension, or by their whole path.
    template <class T> Handle<T> Load(std::string_view name) {
        return dynamic_cast<T*>(AssetSource::Load(TypeOf<T>, name));
    }
    template <class T> std::vector<Handle<T>> LoadAll() {
        std::vector<Handle<T>> all;
        for (auto& path : List())
            if (auto asset = Load<T>(path)) all.push_back(asset);
        return all;
    }
    template <class T> std::shared_ptr<AssetRequest> LoadAsync(std::string name) {
        return std::make_shared<AssetRequest>(shared_from_this(), TypeOf<T>, std::move(name));
    }
    std::vector<std::string> Scenes() { return List("Scenes"); }
    bool MayBeNewer() const override;
    std::vector<std::pair<std::string, std::string>> ReadAll();  // its files, as PackBundle takes them
    // Reads one of its files whenever and on whatever thread it is called, also once the bundle is closed; empty if it fails.
    std::function<std::string()> ReaderOf(std::string name) const;

    // Closes it. With its objects, all handles to them read none; copies made from its templates stay.
    void Unload(bool withObjects);

    static void UnloadFromAny(Asset& asset);
    static int UnloadUnusedOfAll();

protected:
    std::vector<std::string> Files() override;
    std::optional<std::string> Read(const std::string& file) const override;
    std::optional<std::string> ReadStart(const std::string& file, size_t enough) const override;

private:
    Bundle(zip* archive, std::string file) : archive(archive), file(std::move(file)) {}
    static void LetGo(Bundle* bundle);
    void Close();
    mutable std::mutex lock;  // requests read on other threads
    zip* archive;
    const std::string file;
};

// Writes one, from texts and other files by their paths. The same ones always give the same file.
void PackBundle(const std::string& file, const std::vector<std::pair<std::string, std::string>>& entries);

// Downloaded bundles, kept across runs by the last part of their address.
class BundleCache {
public:
    static bool IsReady() { return true; }
    static bool Contains(std::string_view address);
    static std::string FileOf(std::string_view address);  // where it lies or would lie; empty for an improper name
    static int64_t Size();
    static void Clear();
    // What was not used for that long, unless it is still wanted; by addresses.
    static void DropUnused(int64_t seconds, const std::vector<std::string>& wanted);
    // Something in this file could not be read: whoever knows how it should be deletes it if it has changed, so that the
    // next request fetches it anew. Called on any thread.
    static inline void (*Doubted)(const std::string& file) = nullptr;
};

// Gets a bundle by its address: https, a file, or one that comes with the game.
class BundleRequest {
public:
    explicit BundleRequest(std::string address, bool opensAtOnce = true);
    ~BundleRequest();  // cancels it

    void Send();
    bool IsDone() const;
    float Progress() const;  // 0 to 1
    const std::string& Error() const { return error; }
    int64_t ReceivedBytes() const { return received; }
    std::shared_ptr<Bundle> TakeBundle();  // none after an error

    struct Download {
        float progress = 0;
        int64_t received = 0;
    };
    // How the web is reached, set by the module that does it: begins to write what lies at an address to a file. What it
    // gives back is asked again and again, says whether that is done, and throws if it has failed. What an earlier try
    // has left in the file may be used.
    using Fetching = std::function<bool(Download& download)>;
    using Fetch = Fetching (*)(const std::string& address, const std::string& file);
    static void SetFetch(Fetch fetch);

private:
    void Finish() const;
    const std::string address;
    const bool opensAtOnce;
    struct Way;
    mutable std::shared_ptr<Way> way;  // to the file; one for all who want it at the same time
    mutable int64_t received = 0;
    mutable std::string error;
    mutable std::shared_ptr<Bundle> bundle;
    std::string file;
    bool isSent = false;
};

}  // namespace engine
