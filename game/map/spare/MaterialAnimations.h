#pragma once

// A thing is drawn with another material for a moment, and one of that material's values moves: it glints, or burns in.
//
//     object Stone +MapPropVariation … +PropMaterialProgressAnimation sourceMaterial=Effects/Glint progressParameterName=_Progress

#include "engine/render/Renderer.h"
#include "game/map/PropAnimators.h"

namespace map {

class PropMaterialAnimation : public PropAnimation {
public:
    FIELD() Handle<engine::Material> sourceMaterial;
    Routine<> Animate(Handle<Object> target) final;

protected:
    virtual Routine<> Animate(engine::Material& material) = 0;  // with the picture of the one before
};

class COMPONENT() PropMaterialProgressAnimation : public PropMaterialAnimation {
public:
    FIELD() std::string progressParameterName;
    FIELD() engine::Curve progressAnimationCurve;

protected:
    Routine<> Animate(engine::Material& material) override;
};

}  // namespace map
