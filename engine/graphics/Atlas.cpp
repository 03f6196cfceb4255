/*
 * Turns an atlas's JSON into sprites by name, which share the first texture it lists, or the one
 * at the atlas's own path if it lists none; a missing file or texture, or a place without four
 * numbers, throws.
 */
#include "engine/graphics/Atlas.h"

#include "engine/assets/Resources.h"
#include "engine/base/Json.h"

namespace engine {

Atlas ReadAtlas(const std::string& path) {
    auto text = Resources::ReadFile(path, ".json");
    if (!text) throw std::runtime_error(fmt::format("there is no atlas '{}'", path));
    const Json json = Json::Parse(*text, path);
    const std::string page = json["textures"].Items().empty() ? path : json["textures"].Items()[0].Text();
    const auto texture = Resources::Load<Texture>(page);
    if (!texture) throw std::runtime_error(fmt::format("there is no texture '{}'", page));
    Atlas sprites;
    for (auto& item : json["sprites"].Items()) {
        auto& place = item["outer"].Items();
        if (place.size() != 4) throw std::runtime_error(fmt::format("'{}' is no atlas", path));
        const auto x = static_cast<float>(place[0].Number()), y = static_cast<float>(place[1].Number()),
                   width = static_cast<float>(place[2].Number()), height = static_cast<float>(place[3].Number());
        const Vec2 pixels(texture->width, texture->height);
        const bool isTurned = item["rotated"].Bool();
        // On a texture of 8 by 4, the place 4, 0, 4, 4 becomes the area 0.5, 0, 0.5, 1. A turned
        // sprite keeps its area as it lies, but its size is swapped to that of the upright
        // picture.
        sprites[item["name"].Text()] = {texture,
                                        {x / pixels.x, y / pixels.y, width / pixels.x, height / pixels.y},
                                        isTurned ? Vec2(height, width) : Vec2(width, height),
                                        isTurned};
    }
    return sprites;
}

}  // namespace engine
