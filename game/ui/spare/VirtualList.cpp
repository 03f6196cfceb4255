#include "game/ui/spare/VirtualList.h"

#include "game/ui/Element.h"

namespace ui {

void UIVirtualListPanel::InitializeList(const engine::Template& cellTemplate, int total, FillCellWithData with) {
    BeginAdding();
    disableCellVisibility = true;
    totalCells = std::max(total, 0);
    fill = std::move(with);
    cellHeight = std::max(GetElementSize(cellTemplate.Root()).y, 1.f);
    cells.clear();
    for (int i = 0; i < std::min(numberOfCellsInPool, totalCells); ++i) {
        Object& cell = cellTemplate.Create();
        AddToContent(*GetElement(cell));
        cell.SetActive(false);
        cells.push_back({-1, &cell});
    }
    SetTotalContentSize(Size().x, cellHeight * static_cast<float>(totalCells));
    SetScroll({0, -TotalContentSize.y});
    Recycle();
}

void UIVirtualListPanel::RefreshCells() {
    for (auto& cell : cells)
        if (cell.index >= 0 && cell.object) fill(cell.index, *cell.object);
}

void UIVirtualListPanel::Update() {
    UIListPanel::Update();
    Recycle();
}

void UIVirtualListPanel::Arrange() {
    TotalContentSize.x = Size().x;
    for (auto* cell : Cells()) {
        cell->SetSizeAndDoLayout({Size().x, cellHeight});
        cell->SetLocalPosition({Size().x / 2, cell->LocalPosition().y});
    }
}

void UIVirtualListPanel::Recycle() {
    if (!ScrollRoot || cells.empty()) return;
    // Rows are numbered from the top, the content counts from below.
    const float middle = -ScrollRoot->transform.LocalPosition().y, half = Size().y / 2;
    const auto rowAt = [&](float y) { return totalCells - 1 - static_cast<int>(std::floor(y / cellHeight)); };
    const int first = std::max(rowAt(middle + half) - numberOfPreparedCells, 0);
    const int last = std::min(rowAt(middle - half) + numberOfPreparedCells, totalCells - 1);
    std::set<int> shown;
    for (auto& cell : cells) {
        if (cell.index < first || cell.index > last) cell.index = -1;
        if (cell.index >= 0) shown.insert(cell.index);
    }
    int row = first;
    for (auto& cell : cells) {
        if (cell.index >= 0 || !cell.object) continue;
        while (row <= last && shown.contains(row)) ++row;
        cell.object->SetActive(row <= last);
        if (row > last) continue;
        cell.index = row++;
        const Vec3 place = cell.object->transform.LocalPosition();
        cell.object->transform.SetLocalPosition(
            {place.x, cellHeight * (static_cast<float>(totalCells - cell.index) - 0.5f), place.z});
        fill(cell.index, *cell.object);
    }
}

}  // namespace ui
