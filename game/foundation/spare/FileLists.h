#pragma once

// Files and folders of a folder, named as tools want them, and when a file was made.
//
//     for (auto& path : EnumerateFiles(Files::AssetFolder(), "*.view", PathMode::EnginePath)) …     // "Assets/Shop.view"

#include <fcntl.h>
#include <sys/stat.h>

#include <filesystem>

#include "engine/base/Files.h"
#include "game/foundation/Names.h"

namespace foundation {

enum class PathMode { NameOnly, FullPath, EnginePath };  // the last: from the game's assets on, which are "Assets"

inline std::string PathAs(PathMode mode, const std::string& path) {
    if (mode == PathMode::NameOnly) return path.substr(path.rfind('/') + 1);
    const auto whole = [](const std::string& path) {
        return std::filesystem::absolute(path).lexically_normal().string();
    };
    std::string named = whole(path);
    const std::string assets = whole(engine::Files::AssetFolder());
    if (mode == PathMode::EnginePath && named.starts_with(assets + "/")) named.replace(0, assets.size(), "Assets");
    return named;
}

inline std::vector<std::string> EnumerateFiles(const std::string& folder, std::string_view pattern,
                                               PathMode mode = PathMode::FullPath, bool below = false) {
    auto files = engine::Files::List(folder, pattern, below);
    for (std::string& file : files) file = PathAs(mode, folder + "/" + file);
    return files;
}

inline std::vector<std::string> EnumerateDirectories(const std::string& folder, std::string_view pattern,
                                                     PathMode mode = PathMode::FullPath) {
    std::vector<std::string> folders;
    std::error_code error;
    for (auto& entry : std::filesystem::directory_iterator(folder, error))
        if (entry.is_directory(error) && engine::MatchesPattern(entry.path().filename().string(), pattern))
            folders.push_back(PathAs(mode, entry.path().string()));
    std::ranges::sort(folders);
    return folders;
}

inline int64_t CreatedAt(const std::string& path) {  // UTC seconds, 0 if missing or unknown
    struct statx facts{};
    return statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME, &facts) == 0 ? facts.stx_btime.tv_sec : 0;
}

}  // namespace foundation
