#pragma once

// Files that are read as assets, each at most once. The resources folder is one such source, every open bundle another.
//
// Modules tell how their assets are read (AddReader). While a reader runs, what it loads by path comes from the same
// source if that has it, else from the resources: so the assets of a bundle find each other.

#include "engine/base/Asset.h"
#include "engine/types/Type.h"

namespace engine {

class Background;

class AssetSource {
public:
    virtual ~AssetSource() = default;

    // Paths have no extension, and letter case does not count. A bare name does for assets in folders of a bundle.
    Asset* Load(const Type& type, std::string_view path);
    bool Contains(std::string_view path);
    std::vector<std::string> List(std::string_view folder = {});  // paths without extension; folders below too
    std::optional<std::string> ReadFile(std::string_view path, std::string_view extension);

    // The reader gets the file's bytes, which it may take, and its path. Whoever looks at large files where they lie says how
    // many of their first bytes are enough for him; he may get all of them nevertheless.
    using Reader = std::function<std::unique_ptr<Asset>(std::string& bytes, const std::string& path)>;
    static constexpr size_t all = std::string::npos;
    static bool AddReader(const Type& produces, std::vector<std::string> extensions, Reader reader,
                          size_t enough = all);
    // A reader may tell its asset before it has read all of it, so that others may refer back to it.
    static void Announce(Asset& asset);
    // Where assets are being read from now; none outside of readers.
    static AssetSource* Reading();
    // For a reader that finds a word which he doesn't know. A newer build may have written what is read just now: then he
    // passes over the word, and the log has a warning. What was made with the game has a slip there: the answer is no.
    static bool PassesOver(const std::string& unknown);
    virtual bool MayBeNewer() const { return false; }  // than the game

    void Unload(Asset& asset);
    void UnloadAll();
    int UnloadUnused();

protected:
    AssetSource() = default;
    AssetSource(const AssetSource&) = delete;
    virtual std::vector<std::string> Files() = 0;  // in the order in which List gives them
    // Called from other threads as well.
    virtual std::optional<std::string> Read(const std::string& file) const = 0;
    virtual std::optional<std::string> ReadStart(const std::string& file, size_t) const { return Read(file); }
    void Forget();  // what is loaded, and which files there are

    using Key = std::pair<std::string, const Type*>;  // the path in lower case, and what the reader produces
    std::map<Key, std::unique_ptr<Asset>> loaded;

private:
    friend class AssetRequest;
    using Prefetched = std::map<std::string, std::string>;
    struct Entry {
        std::string path;  // without extension
        std::vector<std::string> files;
    };
    struct Way {
        const Type* produces;
        std::vector<std::string> extensions;
        Reader reader;
        size_t enough;
    };
    struct Making {
        AssetSource* source;
        Key key;
        Asset* asset;
    };

    const Entry* Find(std::string_view path);
    Asset* Load(const Type& type, std::string_view path, Prefetched* prefetched);
    static std::vector<Way>& Ways();
    static std::vector<Making>& BeingMade();

    bool isIndexed = false;
    std::vector<Entry> entries;
    std::unordered_map<std::string, size_t> places;  // of entries, by path and by bare name, in lower case
};

// An asset that is read on another thread and finished when somebody asks for it; it needs no frames to get done.
//
//     auto request = Resources::LoadAsync<Texture>("Backgrounds/Garden");
//     co_await request;
//     background.texture = request->Get<Texture>();
class AssetRequest {
public:
    AssetRequest(std::shared_ptr<AssetSource> source, const Type& type, std::string path);

    bool IsDone() const;
    float Progress() const { return IsDone() ? 1 : 0; }
    template <class T> Handle<T> Get() const { return IsDone() ? dynamic_cast<T*>(result.Get()) : nullptr; }

private:
    const std::shared_ptr<AssetSource> source;
    const Type& type;
    const std::string path;
    std::shared_ptr<AssetSource::Prefetched> bytes = std::make_shared<AssetSource::Prefetched>();
    mutable std::shared_ptr<Background> reading;
    mutable Handle<Asset> result;
};

}  // namespace engine
