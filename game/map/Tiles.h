#pragma once

// The ground of a whole map: one large picture in squares. Those that the camera sees are there, and a few around them;
// they lie in the bundle MAP_Ground, as the packer has cut them.

#include "engine/base/Event.h"
#include "engine/graphics/Graphics.h"
#include "game/foundation/Names.h"

namespace engine {
class AssetRequest;
class Bundle;
class Object;
}  // namespace engine

namespace map {

class MapCamera;

inline std::string GroundOf(const std::string& mapId) { return mapId + "_Ground"; }  // its bundle

// How a picture was cut.
class ASSET() MapTileDatabase : public engine::DataAsset {
public:
    FIELD() int across = 0;
    FIELD() int down = 0;
    FIELD() Vec2 lowerLeft{0, 0};  // of the first square, on the map's pictures
    FIELD() Vec2 size{0, 0};       // of the whole; the last squares are as large as what is left
    FIELD() int64_t drawing = 0;   // by which the packer knows it again

    static constexpr float TileSize = 512;
    Rect PlaceOf(int x, int y) const;  // of a square, on the map's pictures
};

class MapTileRenderer {
public:
    explicit MapTileRenderer(MapCamera& camera);
    ~MapTileRenderer() { Unload(); }

    void Load(std::shared_ptr<engine::Bundle> ground);  // none: a map without
    void Unload();
    void SetVisible(bool visible);
    bool IsLoaded() const { return bundle != nullptr; }
    bool IsComplete() const;  // all that the camera sees is there

private:
    struct Tile {
        std::shared_ptr<engine::AssetRequest> request;
        Handle<Object> object;
        std::unique_ptr<engine::Material> material;
    };
    using Place = std::pair<int, int>;
    void Render();
    void Finish();
    void Add(Place place);
    void Show(Place place, Tile& tile);
    void Remove(Place place);
    bool IsSeen(Place place) const;

    MapCamera& camera;
    Handle<Object> parent;
    std::shared_ptr<engine::Bundle> bundle;
    Handle<MapTileDatabase> database;
    std::map<Place, Tile> tiles;
    Place low{0, 0}, high{-1, -1};  // what the camera sees
    On moved, frame, lowMemory;
};

}  // namespace map
