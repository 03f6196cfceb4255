#pragma once

// A long list of equal rows, of which only those near the window exist: a few cells are filled again and again.
//
//     list.InitializeList(*rowTemplate, 2000, [&](int index, Object& row) { … });

#include "engine/scene/Template.h"
#include "game/ui/ListPanels.h"

namespace ui {

class COMPONENT() UIVirtualListPanel : public UIListPanel {
public:
    FIELD() int numberOfCellsInPool = 30;
    FIELD() int numberOfPreparedCells = 5;  // beyond each edge

    using FillCellWithData = std::function<void(int index, Object& cell)>;
    void InitializeList(const engine::Template& cellTemplate, int totalNumberOfCells, FillCellWithData fill);
    void RefreshCells();  // the data has changed

protected:
    void Update() override;
    void Arrange() override;

private:
    struct Cell {
        int index;  // below 0: free
        Handle<Object> object;
    };
    void Recycle();
    std::vector<Cell> cells;
    int totalCells = 0;
    float cellHeight = 1;
    FillCellWithData fill;
};

}  // namespace ui
