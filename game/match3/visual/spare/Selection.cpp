/*
 * Keeps one cursor over the selected piece, and lines up elements that share a cell. The cursor is
 * looked after in each visual step; an element is placed when it enters a cell, and again when a
 * certain newcomer joins it there.
 */
#include "game/match3/visual/spare/Selection.h"

#include "engine/scene/Template.h"

namespace match3 {

void SelectionVisualSystem::VisualStep(float) {
    const auto& pieces = LogicEntities();
    const auto chosen =
        std::ranges::find_if(pieces, [](Entity* piece) { return piece->GetComponent<Swappable>()->IsSelected(); });
    if (cursor) cursor->SetActive(chosen != pieces.end());
    if (chosen == pieces.end()) return;
    Object& board = *GetObject().Parent();
    // Made at the first selection and kept from then on: while nothing is selected it is only
    // hidden.
    if (!cursor) {
        cursor = &cursorTemplate->Create(&board);
        cursor->SetLayerBelow(board.layer);
        cursor->transform.SetLocalScale(1.2f);
    }
    const Vec2 place = LogicToVisual((*chosen)->GetComponent<BoardPosition>()->Position());
    cursor->transform.SetLocalPosition({place, cursor->transform.LocalPosition().z});
}

void VisualCellElementAligner::OnCreated(CellElement& element) {
    const auto enter = [this, &element] {
        // Without a new cell the function returns below, and the element must not go on hearing of
        // its former one.
        joined.End();
        if (!element.Cell()) return;
        // Those that are there stay in their places, unless the newcomer is the one that needs the room.
        joined = On(element.Cell()->ElementAdded, [this, &element](CellElement& added) {
            if (added.entity->Id() == "MegaMultiColorPiece") Align(element);
        });
        Align(element);
    };
    cellChanged = On(element.CellChanged, enter);
    // An element that already has a cell is placed at once, without waiting for a change.
    enter();
}

void VisualCellElementAligner::Align(const CellElement& element) {
    std::vector<const CellElement*> row;
    const auto layerOf = [](const CellElement& one) {
        const auto* layer = one.entity->GetComponent<CellLayer>();
        return layer ? layer->Layer : 0;
    };
    for (const CellElement* other : element.Cell()->Elements())
        if (layerOf(*other) == layerOf(element)) row.push_back(other);
    const auto place = static_cast<float>(std::ranges::find(row, &element) - row.begin());
    const float width = area->Size().x / static_cast<float>(row.size());
    // With an area 3 wide and three in the row, places 0, 1 and 2 lie at -1, 0 and 1 from its
    // middle.
    alignArea->transform.SetPosition(
        area->GetTransform().PointToWorld({(place + 0.5f) * width - area->Size().x / 2, 0, 0}));
    GetRenderable()->SortingOrder = static_cast<int>(place);
}

}  // namespace match3
