#pragma once

// Who is drawn above whom: each frame all twins get a depth between startZ and endZ, from the back to the front.

#include "game/match3/visual/VisualWorld.h"

namespace match3 {

class DepthSorter : public VisualSystem {
public:
    FIELD() float startZ = 0;
    FIELD() float endZ = -10;
    float InFrontZ() const { return endZ - 1; }  // nearer than all of them

protected:
    DepthSorter() : VisualSystem({}, MaskOf<Transform2d, Renderable>()) {}
    void VisualEntityAdded(Entity& entity) override { order.push_back(&entity); }
    void VisualEntityRemoved(Entity& entity) override { std::erase(order, &entity); }
    void VisualStep(float) override;
    virtual bool IsBehind(const Entity& a, const Entity& b) const = 0;

private:
    // Kept from frame to frame: little changes in one. The rules compare distances, so they are no strict order, which
    // insertion bears.
    std::vector<Entity*> order;
};

// Row by row, the lower ones in the back; within a row by layer.
class COMPONENT() ZSorterSystem : public DepthSorter {
protected:
    bool IsBehind(const Entity& a, const Entity& b) const override;
};

// Layer by layer over the whole board; the higher rows in the back.
class COMPONENT() ZSorterLayerOnTopSystem : public DepthSorter {
protected:
    bool IsBehind(const Entity& a, const Entity& b) const override;
};

// Gives its piece a place among those of its row.
class COMPONENT() VisualHorizontalOrder : public VisualComponentBase {
public:
    FIELD() int order = 0;

protected:
    void Create(Entity&) override { GetRenderable()->HorizontalOrder = order; }
};

class COMPONENT() VisualInfront : public VisualComponent<CellElement> {
protected:
    void OnCreated(CellElement&) override { GetRenderable()->InFront = true; }
};

}  // namespace match3
