#pragma once

// What tools make of the path under which an asset was authored.

#include "game/foundation/Names.h"

namespace foundation {

struct AssetPathUtility {
    // "Art/Resources/Effects/Spark.asset" is loaded as "Effects/Spark".
    static std::string AssetPathToResourcePath(std::string_view path) {
        constexpr std::string_view folder = "Resources/";
        if (const size_t at = path.find(folder); at != path.npos) path.remove_prefix(at + folder.size());
        return std::string(path.substr(0, path.rfind('.')));
    }
    // "Art/Effects/Spark.asset" is known as "Art_Effects_Spark".
    static std::string AssetPathToUniqueIdentifier(std::string_view path) {
        if (!path.contains('.')) throw std::out_of_range(fmt::format("'{}' is no asset's path", path));
        std::string name(path.substr(0, path.rfind('.')));
        for (char separator : {'/', '\\', ':'}) std::ranges::replace(name, separator, '_');
        return name;
    }
};

}  // namespace foundation
