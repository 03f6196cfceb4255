#pragma once

// What pieces show that this board doesn't have: one that is chosen, to change places with another, and several that share a
// cell.

#include "game/match3/Clicks.h"
#include "game/match3/visual/VisualWorld.h"
#include "game/ui/Element.h"

namespace engine {
class Template;
}

namespace match3 {

// A cursor over the piece that is chosen.
class COMPONENT() SelectionVisualSystem : public VisualSystem {
public:
    FIELD() Handle<engine::Template> cursorTemplate;

    SelectionVisualSystem() : VisualSystem(MaskOf<Swappable, BoardPosition>(), {}) {}
    Handle<Object> Cursor() const { return cursor; }

protected:
    void VisualStep(float) override;

private:
    Handle<Object> cursor;
};

// Elements of one layer in one cell stand side by side, and share the width of the area.
class COMPONENT() VisualCellElementAligner : public VisualComponent<CellElement> {
public:
    FIELD() Handle<ui::UIElement> area;
    FIELD() Handle<Object> alignArea;  // the part that is moved

protected:
    void OnCreated(CellElement& element) override;

private:
    void Align(const CellElement& element);
    On cellChanged, joined;
};

}  // namespace match3
