#pragma once

// Copies of this label pop up over a piece that can't do what it should, then rise and fade.

#include "engine/scene/Curve.h"
#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace mergeboard {

class COMPONENT() FloatingMessage : public engine::Component {
public:
    FIELD() Vec3 animationPosOffset{0, 40, 0};  // from the piece
    FIELD() float popInAnimationDuration = 0.1f;
    FIELD() engine::Curve popInAnimationCurve = engine::Curve::Smooth({{0, 0}, {0.6f, 1.15f}, {1, 1}});
    FIELD() Vec3 popInInitialLocalScale{0.01f, 0.01f, 0.01f};
    FIELD() Vec3 fadeOutOffset{0, 60, 0};
    FIELD() float fadeOutDuration = 0.9f;
    FIELD() engine::Curve fadeOutAnimationCurve = engine::Curve::Smooth({{0, 0}, {0.6f, 0.15f}, {1, 1}});

    Routine<> Rise(std::string text, Vec3 from, Handle<engine::Object> board) const;  // and stays as wide as that
};

}  // namespace mergeboard
