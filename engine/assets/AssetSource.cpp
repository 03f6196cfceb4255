/*
 * Turns a path without extension into an asset: an index built from Files() gives the files with
 * that path, and the registered readers whose type and extension fit are tried on them in turn.
 * What comes out is kept in `loaded`, so the next request for the same path and reader type gets
 * the same object. A stack of the assets being made is shared by all sources; it lets readers load
 * further assets, refer back to unfinished ones and notice circles. AssetRequest does the reading
 * of files on another thread, but leaves the readers to whoever asks IsDone.
 */
#include "engine/assets/AssetSource.h"

#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"

namespace engine {

namespace {

// The first dot after the last slash, so "Texts/a.b.txt" has the extension ".b.txt". Without a dot
// the result is the length of the path, which makes the extension empty.
size_t ExtensionStart(std::string_view file) {
    const size_t slash = file.rfind('/');
    return std::min(file.size(), file.find('.', slash == file.npos ? 0 : slash));
}
std::string_view ExtensionOf(std::string_view file) { return file.substr(ExtensionStart(file)); }
std::string_view NameOf(std::string_view path) { return path.substr(path.rfind('/') + 1); }

}  // namespace

std::vector<AssetSource::Way>& AssetSource::Ways() {
    // Made on first use, since readers may be registered while other statics are still being set
    // up, and never destroyed.
    static std::vector<Way>& ways = *new std::vector<Way>();
    return ways;
}

std::vector<AssetSource::Making>& AssetSource::BeingMade() {
    static std::vector<Making> making;
    return making;
}

bool AssetSource::AddReader(const Type& produces, std::vector<std::string> extensions, Reader reader, size_t enough) {
    // The order of registration is the order in which Load tries the readers.
    Ways().push_back({&produces, std::move(extensions), std::move(reader), enough});
    return true;
}

void AssetSource::Announce(Asset& asset) {
    // Counts for the innermost reader that runs now; outside of readers it does nothing.
    if (!BeingMade().empty()) BeingMade().back().asset = &asset;
}

AssetSource* AssetSource::Reading() { return BeingMade().empty() ? nullptr : BeingMade().back().source; }

bool AssetSource::PassesOver(const std::string& unknown) {
    if (!Reading() || !Reading()->MayBeNewer()) return false;
    static std::set<std::string> told;  // it may stand in each line of a file
    if (told.insert(unknown).second)
        LogWarning("'{}' may be newer than the game, which passes over this: {}", BeingMade().back().key.first,
                   unknown);
    return true;
}

void AssetSource::Forget() {
    // These go together: `places` holds indexes into `entries`, and the cleared flag makes the
    // next Find ask Files() again.
    loaded.clear();
    entries.clear();
    places.clear();
    isIndexed = false;
}

const AssetSource::Entry* AssetSource::Find(std::string_view path) {
    if (!std::exchange(isIndexed, true)) {
        for (auto& file : Files()) {
            const std::string_view whole = std::string_view(file).substr(0, ExtensionStart(file));
            // Files that differ only in extension or letter case share one entry, spelled as the
            // first of them.
            const auto [place, isNew] = places.emplace(ToLower(whole), entries.size());
            if (isNew) entries.push_back({std::string(whole), {}});
            entries[place->second].files.push_back(file);
        }
        // Bare names come after all whole paths, and emplace replaces nothing: "Note" stays the
        // file in the top folder even if there is a "Texts/Note" too. Among equal bare names the
        // first wins.
        for (size_t i = 0; i < entries.size(); ++i) places.emplace(ToLower(NameOf(entries[i].path)), i);
    }
    auto found = places.find(ToLower(path));
    return found == places.end() ? nullptr : &entries[found->second];
}

bool AssetSource::Contains(std::string_view path) { return Find(path); }

std::optional<std::string> AssetSource::ReadFile(std::string_view path, std::string_view extension) {
    if (auto* entry = Find(path))
        for (auto& file : entry->files)
            if (ExtensionOf(file) == extension) return Read(file);
    return std::nullopt;
}

Asset* AssetSource::Load(const Type& type, std::string_view path) { return Load(type, path, nullptr); }

Asset* AssetSource::Load(const Type& type, std::string_view path, Prefetched* prefetched) {
    const Entry* entry = Find(path);
    if (!entry) return nullptr;
    for (auto& way : Ways()) {
        // Fits both ways: who asks for a base type gets what a derived reader makes, and a reader
        // of the base type may make the derived one.
        if (!type.Is(*way.produces) && !way.produces->Is(type)) continue;
        const Key key{ToLower(entry->path), way.produces};
        if (auto place = loaded.find(key); place != loaded.end()) return place->second.get();
        // The asset is needed by something that its own reader is loading. If it was announced,
        // the unfinished object is handed out; otherwise the circle can't be closed.
        for (auto& making : BeingMade())
            if (making.source == this && making.key == key) {
                if (!making.asset) LogError("'{}' is needed to make itself", entry->path);
                return making.asset;
            }
        for (auto& file : entry->files) {
            if (!engine::Contains(way.extensions, ExtensionOf(file))) continue;
            std::optional<std::string> bytes;
            if (prefetched && prefetched->contains(file)) {
                bytes = std::move((*prefetched)[file]);
            } else {
                bytes = way.enough == all ? Read(file) : ReadStart(file, way.enough);
            }
            if (!bytes) continue;
            // Stands on the stack just while the reader runs, also when that throws; otherwise
            // Reading() would go on naming this source.
            BeingMade().push_back({this, key, nullptr});
            std::unique_ptr<Asset> asset;
            try {
                asset = way.reader(*bytes, file);
            } catch (const std::exception& error) {
                BeingMade().pop_back();
                LogError("Can't read '{}': {}", file, error.what());
                // A reader that throws ends the search, while one that gives none leaves it to the
                // next file or reader.
                return nullptr;
            }
            BeingMade().pop_back();
            if (!asset) continue;
            asset->name = NameOf(entry->path);
            return (loaded[key] = std::move(asset)).get();
        }
    }
    return nullptr;
}

std::vector<std::string> AssetSource::List(std::string_view folder) {
    // Only to build the index.
    Find("");
    std::vector<std::string> paths;
    // With the slash, "Scenes" does not match "Scenes2/Hall".
    const std::string prefix = folder.empty() ? "" : ToLower(folder) + "/";
    for (auto& entry : entries)
        if (ToLower(entry.path).starts_with(prefix)) paths.push_back(entry.path);
    return paths;
}

void AssetSource::Unload(Asset& asset) {
    std::erase_if(loaded, [&](auto& entry) { return entry.second.get() == &asset; });
}

void AssetSource::UnloadAll() { loaded.clear(); }

int AssetSource::UnloadUnused() {
    int count = 0;
    for (size_t gone = 1; gone > 0; count += static_cast<int>(gone))  // what an asset refers to is free only after it
        gone = std::erase_if(loaded, [](auto& entry) { return entry.second->HandleCount() == 0; });
    return count;
}

AssetRequest::AssetRequest(std::shared_ptr<AssetSource> from, const Type& type, std::string path)
    : source(std::move(from)), type(type), path(std::move(path)) {
    std::vector<std::string> files;
    if (auto* entry = source->Find(this->path))
        for (auto& way : AssetSource::Ways()) {
            if (!type.Is(*way.produces) && !way.produces->Is(type)) continue;
            // Already made by one of the readers: there is nothing to read, and Load below finds
            // it at once.
            if (source->loaded.contains({ToLower(entry->path), way.produces})) {
                files.clear();
                break;
            }
            for (auto& file : entry->files)
                if (engine::Contains(way.extensions, ExtensionOf(file)) && !engine::Contains(files, file))
                    files.push_back(file);
        }
    if (files.empty()) {
        result = source->Load(type, this->path);
    } else {
        // The thread gets its own shares of the source and of the bytes, so it needs nothing of
        // the request.
        reading = Background::Run([source = source, files, bytes = bytes] {
            for (auto& file : files)
                if (auto read = source->Read(file)) (*bytes)[file] = std::move(*read);
        });
    }
}

bool AssetRequest::IsDone() const {
    if (reading && reading->IsDone()) {
        // Cleared before Load, so that a reader which asks this request again does not start a
        // second Load.
        reading = nullptr;
        result = source->Load(type, path, bytes.get());
    }
    return !reading;
}

}  // namespace engine
