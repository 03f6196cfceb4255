#include "game/views/spare/SizeModifier.h"

#include "engine/graphics/Device.h"

namespace views {

void UISizeModifier::Modify(MeshData& mesh) {
    if (TargetToScale) TargetToScale->SetSizeAndDoLayout(BoundsOfMesh(mesh).Size() + SizeModifier);
}

}  // namespace views
