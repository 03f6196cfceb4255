#pragma once

// Files of a folder, named as tools want them.
//
//     for (auto& path : EnumerateFiles(Files::AssetFolder(), "*.view", PathMode::EnginePath)) …     // "Assets/Shop.view"

#include <filesystem>

#include "engine/base/Files.h"
#include "game/foundation/Names.h"

namespace foundation {

enum class PathMode { NameOnly, FullPath, EnginePath };  // the last: from the game's assets on, which are "Assets"

inline std::vector<std::string> EnumerateFiles(const std::string& folder, std::string_view pattern,
                                               PathMode mode = PathMode::FullPath, bool below = false) {
    const auto whole = [](const std::string& path) {
        return std::filesystem::absolute(path).lexically_normal().string();
    };
    const std::string assets = whole(engine::Files::AssetFolder());
    auto files = engine::Files::List(folder, pattern, below);
    for (std::string& file : files) {
        if (mode == PathMode::NameOnly) {
            file.erase(0, file.rfind('/') + 1);
            continue;
        }
        file = whole(folder + "/" + file);
        if (mode == PathMode::EnginePath && file.starts_with(assets + "/")) file.replace(0, assets.size(), "Assets");
    }
    return files;
}

}  // namespace foundation
