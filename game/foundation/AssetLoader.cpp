#include "game/foundation/AssetLoader.h"

namespace foundation::AssetLoader::detail {

std::string NameOf(std::string_view subPathWithExtension) {
    const std::string_view file = subPathWithExtension.substr(subPathWithExtension.rfind('/') + 1);
    return std::string(file.substr(0, file.rfind('.')));
}

Asset& Given(Asset* asset, const std::string& name) {
    if (!asset) throw std::runtime_error("Null object loaded from asset bundle : " + name);
    return *asset;
}

void ThrowNoImplementation(const Type& wanted, bool byTemplate) {
    const char* const problem =
        byTemplate ? "No component of the template implements the interface" : "Asset does not implement interface";
    throw std::runtime_error(fmt::format("{} {}", problem, wanted.FullName()));
}

}  // namespace foundation::AssetLoader::detail
