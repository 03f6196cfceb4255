/*
 * Keeps the ground's pictures loaded around the camera's view, as a grid of squares. Load takes a
 * bundle and calls Render, which also runs whenever the camera has moved: it notes in low and high
 * which squares are in view, and requests those that are missing there and a little beyond. Finish
 * runs at the beginning of each frame, turns requests that are done into objects, and lets at most
 * one distant square go. When memory is low, whatever lies outside low and high goes at once.
 */
#include "game/map/Tiles.h"

#include "engine/assets/Resources.h"
#include "engine/graphics/PictureFile.h"
#include "engine/scene/Application.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/Pictures.h"

namespace map {

Rect MapTileDatabase::PlaceOf(int x, int y) const {
    // The last column and row are cut to what is left of the map: if squares had sides of 512, a
    // map 1100 wide would end with one of 1100 - 1024 = 76.
    const Vec2 from = Vec2(x, y) * TileSize, sides = glm::min(size - from, Vec2(TileSize));
    return {lowerLeft.x + from.x, lowerLeft.y + from.y, sides.x, sides.y};
}

MapTileRenderer::MapTileRenderer(MapCamera& camera)
    : camera(camera),
      parent(Object::Create("Ground")),
      moved(camera.Moved, [this] { Render(); }),
      frame(engine::Application::FrameBegan, [this] { Finish(); }),
      lowMemory(engine::Application::LowMemory, [this] {
          for (auto place = tiles.begin(); place != tiles.end();) {
              // Remove erases the entry, so the iterator has to step on before it.
              const Place at = (place++)->first;
              if (!IsSeen(at)) Remove(at);
          }
      }) {}

void MapTileRenderer::Load(std::shared_ptr<engine::Bundle> ground) {
    Unload();
    bundle = std::move(ground);
    // Without a bundle there is no database either, and Render then does nothing: loading null
    // only unloads.
    database = bundle ? bundle->Load<MapTileDatabase>("Ground") : nullptr;
    Render();
}

void MapTileRenderer::Unload() {
    while (!tiles.empty()) Remove(tiles.begin()->first);
    // Places are never negative, so with high at -1 no square counts as seen.
    high = {-1, -1};
    database = nullptr;
    // The squares have to be gone by now, since their textures came from this bundle.
    if (auto unloaded = std::exchange(bundle, nullptr)) unloaded->Unload(true);
}

void MapTileRenderer::SetVisible(bool visible) {
    if (parent) parent->SetActive(visible);
}

// What is just outside comes too: the player drags the map there faster than a square is read.
void MapTileRenderer::Render() {
    constexpr float ahead = 300;
    if (!database) return;
    const auto squares = [this](const Rect& part) {
        const Vec2 from = (Vec2(part.x, part.y) - database->lowerLeft) / MapTileDatabase::TileSize,
                   to = (Vec2(part.Right(), part.Top()) - database->lowerLeft) / MapTileDatabase::TileSize;
        // Clamped to the grid. For a part wholly beside it the last place comes before the first,
        // and the loops below do nothing; that is why the upper end needs floor, as a plain cast
        // would make 0 of -0.5.
        return std::pair(Place(std::max(int(std::floor(from.x)), 0), std::max(int(std::floor(from.y)), 0)),
                         Place(std::min(int(std::floor(to.x)), database->across - 1),
                               std::min(int(std::floor(to.y)), database->down - 1)));
    };
    const Rect view = camera.View();
    // Only the view itself is kept in low and high; the wider part just decides what is requested.
    std::tie(low, high) = squares(view);
    const auto [first, last] =
        squares({view.x - ahead, view.y - ahead, view.width + 2 * ahead, view.height + 2 * ahead});
    for (int y = first.second; y <= last.second; ++y)
        for (int x = first.first; x <= last.first; ++x)
            if (!tiles.contains({x, y})) Add({x, y});
}

void MapTileRenderer::Add(Place place) {
    // The entry exists from the request on, so Render does not ask for the same square twice.
    tiles[place].request = bundle->LoadAsync<engine::Texture>(fmt::format("Ground/{}_{}", place.first, place.second));
}

// What has come is shown, and one square that has been out of sight goes: the furthest, once there are too many.
void MapTileRenderer::Finish() {
    constexpr int kept = 2;  // squares around the view
    Place furthest{0, 0};
    int most = kept;
    for (auto& [place, tile] : tiles) {
        if (tile.request && tile.request->IsDone()) Show(place, tile);
        // Counted in squares along the worse axis, and not above 0 within the view: if that spans
        // columns 2 to 4, column 7 is 3 away and may go, while column 6 stays.
        const int distance = std::max(std::max(low.first - place.first, place.first - high.first),
                                      std::max(low.second - place.second, place.second - high.second));
        // Those around stay there: a scene shows a small part of the garden, and at its end all of it again.
        if (tile.material && distance <= 1 && parent && parent->IsActive()) ExpectPicture(*tile.material->texture);
        if (distance > most) most = distance, furthest = place;
    }
    // Only after the loop, because Remove erases from the map that it walks through.
    if (most > kept) Remove(furthest);
}

void MapTileRenderer::Show(Place place, Tile& tile) {
    // The request is cleared in any case. A square whose texture did not come stays as an empty
    // entry, and is requested again only after it has been removed.
    const auto texture = std::exchange(tile.request, nullptr)->Get<engine::Texture>();
    if (!texture || !parent) return;
    texture->KeepOnlyOpacity();
    tile.material = std::make_unique<engine::Material>();
    tile.material->texture = texture;
    tile.material->blend = engine::Blend::None;
    Object& object = Object::Create(fmt::format("{} {}", place.first, place.second), parent.Get());
    object.layer = Map::Layer;
    object.transform.SetRotation(ClientGameSetup::Get().Rotation());
    const Rect seen = database->PlaceOf(place.first, place.second);
    // The object lies at the square's lower left corner, which is why its quad begins at 0, 0.
    object.transform.SetPosition(ClientGameSetup::Get().OnGround({seen.x, seen.y}));
    auto& quad = object.Add<engine::MeshRenderer>();
    quad.mesh.AddQuad({0, 0, seen.width, seen.height}, {0, 0, 1, 1}, engine::Pixel());
    // A bare pointer: the tile owns the material and must keep it for as long as the object lives.
    quad.material = tile.material.get();
    quad.sortingLayer = GetSortingLayer(MapZLayer::Flat, true);
    quad.sortingOrder = -1;  // below a floor that the player has laid
    tile.object = object;
}

void MapTileRenderer::Remove(Place place) {
    // The tile is taken out of the map but lives until this method ends, and its material with it.
    // So the object, whose renderer points to that material, is destroyed first, and the texture
    // is unloaded after both its users are done. A square that is still requested has no object,
    // and just drops its request.
    Tile tile = std::move(tiles[place]);
    tiles.erase(place);
    if (!tile.object) return;
    const auto texture = tile.material->texture;
    tile.object->DestroyNow();
    if (texture) engine::Resources::Unload(*texture);
}

bool MapTileRenderer::IsSeen(Place place) const {
    return place.first >= low.first && place.first <= high.first && place.second >= low.second &&
           place.second <= high.second;
}

// Squares beyond the view may still be on their way, and one whose texture failed to come holds
// nothing up. Without any squares it is true as well.
bool MapTileRenderer::IsComplete() const {
    const auto isComing = [](const engine::Texture& one) { return IsPictureAway(one) || one.isArriving; };
    return std::ranges::none_of(tiles, [&](auto& one) {
        auto& [place, tile] = one;
        return IsSeen(place) && (tile.request || (tile.material && isComing(*tile.material->texture)));
    });
}

}  // namespace map
