#pragma once

// Things that share a material, and yet show a picture of their own each:
//
//     object Shelf +RendererPropertyBlockSetter renderersProperties=[{"renderer":"./jar","texture":"VistelMap/Jar"}]

#include "engine/render/Renderer.h"
#include "game/foundation/Names.h"

namespace map {

class COMPONENT() RendererPropertyBlockSetter : public engine::Component {
public:
    struct RendererProperties {
        FIELD() Handle<engine::Renderer> renderer;
        FIELD() Handle<engine::Texture> texture;
    };
    FIELD() std::vector<RendererProperties> renderersProperties;  // the later one holds

protected:
    void Enabled() override;
};

}  // namespace map
