#pragma once

// The frame of a board in another way than BoardEdgeSystem: an object on each empty place beside it, which shows the parts
// that its neighbours ask for. A board has one of the two.

#include "game/match3/visual/VisualWorld.h"

namespace engine {
class Template;
}

namespace match3 {

// On the object's template.
class COMPONENT() VisualEdge : public engine::Component {
public:
    // Clockwise from the right: a strip towards each cell beside it, and a corner towards one that it only touches there.
    FIELD() std::vector<Handle<Object>> parts;
    FIELD() std::vector<Handle<Object>> joints;  // over two strips that meet, from the lower right one on
    void Show(std::bitset<8> cells) {
        for (size_t i = 0; i < joints.size(); ++i) joints[i]->SetActive(cells[2 * i] && cells[(2 * i + 2) % 8]);
        for (size_t i = 0; i < parts.size(); ++i) {
            const bool isCorner = i % 2 == 1, hasStrip = isCorner && (cells[i - 1] || cells[(i + 1) % 8]);
            parts[i]->SetActive(cells[i] && !hasStrip);
            // A strip with several pictures below it has them by turns, all round the board.
            const auto& pictures = parts[i]->Children();
            if (!parts[i]->IsActive() || pictures.size() < 2) continue;
            const size_t chosen = ++stripsShown % pictures.size();
            for (size_t k = 0; k < pictures.size(); ++k) pictures[k]->SetActive(k == chosen);
        }
    }

private:
    static inline size_t stripsShown = 0;
};

class COMPONENT() BoardEdgeCellSystem : public VisualSystem {
public:
    FIELD() Handle<engine::Template> edge;

    BoardEdgeCellSystem() : VisualSystem(MaskOf<BoardPosition, Cell>(), {}) {}

protected:
    void LogicEntityAdded(Entity&) override { isDirty = true; }
    void LogicEntityRemoved(Entity&) override { isDirty = true; }
    void VisualStep(float) override;

private:
    bool isDirty = false;
    std::vector<Handle<Object>> edges;
};

}  // namespace match3
