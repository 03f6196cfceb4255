#pragma once

// Brings a part of a piece to the front when the rules ask for it, as they do for pieces that an attack has made.

#include "game/match3/Clicks.h"
#include "game/match3/visual/VisualWorld.h"

namespace match3 {

class COMPONENT() VisualZModifier : public VisualComponent<ZModifier> {
public:
    FIELD() Handle<Object> ZPivot;
    FIELD() float ForegroundOffset = 0;

protected:
    void OnCreated(ZModifier& modifier) override {
        React(modifier.OnForeground,
              [this] { ZPivot->transform.SetPosition({Vec2(ZPivot->transform.Position()), -ForegroundOffset}); });
    }
};

}  // namespace match3
