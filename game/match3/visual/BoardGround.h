#pragma once

// What the pieces stand on: a tile for each cell, a frame around them, and a shade over cells outside the open region.
// And what joins pieces of one kind to each other.

#include "engine/graphics/MeshBuilder.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "game/match3/Regions.h"
#include "game/match3/visual/VisualWorld.h"

namespace match3 {

// One mesh over the cells of the board, built anew when they change.
class CellMeshSystem : public VisualSystem {
public:
    FIELD() Handle<engine::Texture> texture;
    FIELD() float zPos = 10;

protected:
    explicit CellMeshSystem(ComponentMask covering = MaskOf<BoardPosition, Cell>(), ComponentMask visualTypes = {})
        : VisualSystem(covering, visualTypes) {}
    void LogicEntityAdded(Entity& cell) override;
    void LogicEntityRemoved(Entity& cell) override;
    void VisualStep(float) override;
    void MarkDirty() { isDirty = true; }

    virtual void Build(engine::MeshBuilder& builder) = 0;  // in cells; the place (x, y) is a cell's centre
    bool IsTileAtPosition(Point point) const { return cells.contains(point); }

    struct TopDown {
        bool operator()(Point a, Point b) const { return a.y != b.y ? a.y > b.y : a.x < b.x; }
    };
    std::set<Point, TopDown> cells;

private:
    bool isDirty = false;
    Handle<engine::MeshRenderer> renderer;
    std::unique_ptr<engine::Material> material;
};

class COMPONENT() CellBackgroundSystem : public CellMeshSystem {
public:
    FIELD() int numberOfVariations = 1;  // tiles side by side on the texture
    int Variation(Point cell) const;

protected:
    void Build(engine::MeshBuilder& builder) override;
    void AddTile(engine::MeshBuilder& builder, Point cell, const Color& color) const;
};

// The same tiles once more, in a colour that one sees through.
class COMPONENT() CellRegionOverlaySystem : public CellBackgroundSystem {
public:
    FIELD() Color tint{1, 1, 1, 0.7f};

protected:
    void LogicInitialize() override;
    void VisualStep(float dt) override;
    void Build(engine::MeshBuilder& builder) override;

private:
    bool isHidden = false;  // while the board moves to another place
    RegionSystem* regions = nullptr;
    On regionChanged;
};

// Side strips and corners, cut out of one picture of a frame.
class COMPONENT() BoardEdgeSystem : public CellMeshSystem {
protected:
    void Build(engine::MeshBuilder& builder) override;
};

// Over the cells of all pieces of one kind. It changes when playback has come to where they appear or go.
class JoinedPieceSystem : public CellMeshSystem {
public:
    FIELD() std::string piece;

protected:
    explicit JoinedPieceSystem(ComponentMask visualTypes = {})
        : CellMeshSystem(MaskOf<BoardPosition, Identifiable>(), visualTypes) {}
    void LogicEntityAdded(Entity& entity) override;
    void LogicEntityRemoved(Entity& entity) override;
    void LogicWorldCleared() override;

private:
    void Cover(Entity& entity, bool isThere);
};

// What spreads covers the ground as one carpet, with an edge where it ends. A wind goes over it.
class COMPONENT() SpreadableVisualSystem : public JoinedPieceSystem {
public:
    FIELD() bool onlyDoCorners = false;  // of a shine that lies over it: cells in the middle have none
    FIELD() float scrollSpeed = 2;
    FIELD() float waveHeight = 0.02f;  // in cells
    FIELD() float waveShade = 0.12f;

protected:
    void VisualStep(float dt) override;
    void Build(engine::MeshBuilder& builder) override;

private:
    float waveTime = 0;
};

// Bubbles side by side, or one above the other, stick together, also while something pushes them.
class COMPONENT() VisualBubbleSystem : public JoinedPieceSystem {
public:
    FIELD() Vec2 jointSize{0.4f, 0.8f};  // in cells, between two side by side
    FIELD() float growsFor = 0.15f;      // seconds; only then a new one touches others

    VisualBubbleSystem() : JoinedPieceSystem(MaskOf<Transform2d, Renderable>()) {}

protected:
    void VisualStep(float dt) override;
    void Build(engine::MeshBuilder& builder) override;

private:
    void Grow(float dt);
    Vec2 PlaceOf(Point bubble) const;
    bool TouchesOthers(Point bubble) const { return ages.contains(bubble) && ages.at(bubble) >= growsFor; }
    std::unordered_map<Point, float> ages;
    std::unordered_map<Point, Vec2> pushed;  // out of their places, by so many cells
};

}  // namespace match3
