#include "engine/assets/Resources.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

struct Way {
    const Type* produces;
    std::vector<std::string> extensions;
    Resources::Reader reader;
};

struct State {
    std::vector<Way> ways;
    bool isIndexed = false;
    std::map<std::string, std::vector<std::string>> files;  // lower case path without extension -> real paths
    std::map<std::pair<std::string, const Type*>, std::unique_ptr<Asset>> loaded;

    static std::string Folder() { return Files::AssetFolder() + "/resources/"; }
    void Index() {
        if (std::exchange(isIndexed, true)) return;
        for (auto& file : Files::List(Folder(), "*", true)) {
            const size_t slash = file.rfind('/'), dot = file.find('.', slash == file.npos ? 0 : slash);
            files[ToLower(file.substr(0, dot))].push_back(file);
        }
    }
};
State& Get() {
    static State& state = *new State();
    return state;
}

std::string_view ExtensionOf(std::string_view file) {
    const size_t slash = file.rfind('/'), dot = file.find('.', slash == file.npos ? 0 : slash);
    return dot == file.npos ? std::string_view() : file.substr(dot);
}

const bool textReader =
    Resources::AddReader(TypeOf<TextAsset>, {".txt", ".json", ".xml", ".csv"}, [](auto& bytes, auto&) {
        auto asset = std::make_unique<TextAsset>();
        asset->text = bytes;
        return asset;
    });

}  // namespace

bool Resources::AddReader(const Type& produces, std::vector<std::string> extensions, Reader reader) {
    Get().ways.push_back({&produces, std::move(extensions), std::move(reader)});
    return true;
}

std::optional<std::string> Resources::ReadFile(std::string_view path, std::string_view extension) {
    auto& state = Get();
    state.Index();
    auto found = state.files.find(ToLower(path));
    if (found == state.files.end()) return std::nullopt;
    for (auto& file : found->second)
        if (ExtensionOf(file) == extension) return Files::Read(State::Folder() + file);
    return std::nullopt;
}

Asset* Resources::Load(const Type& type, std::string_view path) {
    auto& state = Get();
    state.Index();
    const std::string key = ToLower(path);
    auto found = state.files.find(key);
    if (found == state.files.end()) return nullptr;
    for (auto& way : state.ways) {
        if (!type.Is(*way.produces) && !way.produces->Is(type)) continue;
        for (auto& file : found->second) {
            if (std::ranges::find(way.extensions, ExtensionOf(file)) == way.extensions.end()) continue;
            auto& place = state.loaded[{key, way.produces}];
            if (place) return place.get();
            auto bytes = Files::Read(State::Folder() + file);
            if (!bytes) continue;
            try {
                auto asset = way.reader(*bytes, file);
                if (!asset) continue;
                const size_t slash = file.rfind('/'), start = slash == file.npos ? 0 : slash + 1;
                asset->name = file.substr(start, file.find('.', start) - start);
                // The reader may have loaded other assets meanwhile, and this place may have moved.
                auto& now = state.loaded[{key, way.produces}];
                now = std::move(asset);
                return now.get();
            } catch (const std::exception& error) {
                LogError("Can't read '{}': {}", file, error.what());
                return nullptr;
            }
        }
    }
    return nullptr;
}

std::vector<std::string> Resources::List(std::string_view folder) {
    auto& state = Get();
    state.Index();
    std::vector<std::string> paths;
    const std::string prefix = folder.empty() ? "" : ToLower(folder) + "/";
    for (auto place = state.files.lower_bound(prefix); place != state.files.end() && place->first.starts_with(prefix);
         ++place) {
        const std::string& file = place->second.front();
        paths.push_back(file.substr(0, file.size() - ExtensionOf(file).size()));
    }
    return paths;
}

void Resources::Unload(Asset& asset) {
    std::erase_if(Get().loaded, [&](auto& entry) { return entry.second.get() == &asset; });
}

int Resources::UnloadUnused() {
    int count = 0;
    for (bool again = true; again;) {  // what an asset refers to is free only after it
        const auto gone =
            std::erase_if(Get().loaded, [](auto& entry) { return !entry.second || entry.second->HandleCount() == 0; });
        count += static_cast<int>(gone);
        again = gone > 0;
    }
    return count;
}

void Resources::Reset() {
    Get().loaded.clear();
    Get().files.clear();
    Get().isIndexed = false;
}

}  // namespace engine
