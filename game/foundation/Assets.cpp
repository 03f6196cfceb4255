#include "game/foundation/Assets.h"

#include "engine/assets/Resources.h"
#include "game/foundation/Logging.h"

namespace foundation {

engine::Asset* detail::LoadAsset(const engine::Type& type, std::string_view path) {
    if (path.empty()) throw std::runtime_error(fmt::format("{} class needs [ASSET(path)] attribute!", type.Name()));
    return Resources::Load(type, path);
}

std::vector<engine::Asset*> detail::LoadAssets(const engine::Type& type, std::string_view folder) {
    std::vector<engine::Asset*> all;
    for (auto& path : Resources::List(folder)) all.push_back(Resources::Load(type, path));
    return all;
}

void TellMissingMetaData(std::string_view identifier, std::string_view folder) {
    Log::Error("RuntimeTools", "No meta data asset found for '{}' in folder '{}'", identifier, folder);
}

}  // namespace foundation
