#pragma once

// Moves the picture on a material, such as water that flows. All that share the material move along.

#include "engine/render/Renderer.h"
#include "engine/scene/Component.h"
#include "game/foundation/Names.h"

namespace views {

class COMPONENT() MaterialUVModifier : public engine::Component {
public:
    FIELD() std::string texturePropertyName = "_MainTex";  // another one of the shader's: it reads NAME_Offset
    FIELD() Vec2 textureOffset{0, 0};                      // by a clip, or by code
    FIELD() Handle<engine::MeshRenderer> targetRenderer;

protected:
    void LateUpdate() override {
        if (!targetRenderer || !targetRenderer->material || textureOffset == applied) return;
        applied = textureOffset;
        auto& material = *targetRenderer->material;
        if (texturePropertyName == "_MainTex")
            material.textureOffset = applied;
        else
            material.vectors[texturePropertyName + "_Offset"] = {applied, 0, 0};
    }

private:
    Vec2 applied{0, 0};
};

}  // namespace views
