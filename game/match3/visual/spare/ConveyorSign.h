#pragma once

// A part of a cell's object that only whoever makes a level sees: which way the cell's pieces go.

#include "game/match3/Gravity.h"
#include "game/match3/visual/VisualWorld.h"

namespace match3 {

class COMPONENT() VisualGravitation : public VisualComponent<Gravitation> {
public:
    FIELD() Handle<Object> editorOnlyRoot;

protected:
    void OnCreated(Gravitation&) override {
        if (!runner->Instant && editorOnlyRoot) editorOnlyRoot->Destroy();
    }
};

}  // namespace match3
