#include "game/match3/visual/DepthOrder.h"

namespace match3 {

namespace {

struct Keys {
    explicit Keys(const Entity& entity)
        : place(entity.GetComponent<Transform2d>()->Position), look(*entity.GetComponent<Renderable>()) {}
    Vec2 place;
    const Renderable& look;
};

constexpr float sameRow = 30;

// Containers' contents lie on top of everything.
int LayerRank(int layer) { return layer == -1 ? std::numeric_limits<int>::max() : layer; }

std::optional<bool> ByBackAndFront(const Renderable& a, const Renderable& b) {
    if (a.InBack != b.InBack) return a.InBack;
    if (a.InFront != b.InFront) return b.InFront;
    return std::nullopt;
}

bool ByColumn(const Keys& a, const Keys& b) {
    if (std::abs(a.place.x - b.place.x) <= 0.001f) return a.look.SortingOrder < b.look.SortingOrder;
    if (a.look.HorizontalOrder != b.look.HorizontalOrder) return a.look.HorizontalOrder < b.look.HorizontalOrder;
    return a.place.x > b.place.x;
}

}  // namespace

bool ZSorterSystem::IsBehind(const Entity& first, const Entity& second) const {
    const Keys a(first), b(second);
    if (a.look.OnlyUseSortingOrder && b.look.OnlyUseSortingOrder) return a.look.SortingOrder < b.look.SortingOrder;
    if (auto decided = ByBackAndFront(a.look, b.look)) return *decided;
    const float rows = std::abs(a.place.y - b.place.y);
    if (rows < cellSize / 2 && a.look.Layer != b.look.Layer) return LayerRank(a.look.Layer) < LayerRank(b.look.Layer);
    if (rows > sameRow) return a.place.y < b.place.y;
    return ByColumn(a, b);
}

bool ZSorterLayerOnTopSystem::IsBehind(const Entity& first, const Entity& second) const {
    const Keys a(first), b(second);
    if (a.look.Layer != b.look.Layer) return LayerRank(a.look.Layer) < LayerRank(b.look.Layer);
    if (auto decided = ByBackAndFront(a.look, b.look)) return *decided;
    if (std::abs(a.place.y - b.place.y) > sameRow) return a.place.y > b.place.y;
    return ByColumn(a, b);
}

void DepthSorter::VisualStep(float) {
    for (size_t i = 1; i < order.size(); ++i) {
        Entity* entity = order[i];
        size_t place = i;
        for (; place > 0 && IsBehind(*entity, *order[place - 1]); --place) order[place] = order[place - 1];
        order[place] = entity;
    }
    const float step = (endZ - startZ) / static_cast<float>(std::max<size_t>(order.size(), 1));
    for (size_t i = 0; i < order.size(); ++i)
        order[i]->GetComponent<Transform2d>()->Depth = startZ + step * static_cast<float>(i);
}

}  // namespace match3
