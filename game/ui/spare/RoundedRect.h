#pragma once

// A plain area with round or bevelled corners.

#include "game/ui/Widget.h"

namespace ui {

// Grows beyond its element by the corner size; bevelled with one segment, round with more.
class COMPONENT() UIRoundedRect : public UIWidget {
public:
    FIELD() Handle<Material> material;
    FIELD() float cornerSize = 0;
    FIELD() int cornerSegments = 1;
    Handle<Material> GetMaterial() override;

protected:
    void OnFill(MeshData& mesh) override;
};

}  // namespace ui
