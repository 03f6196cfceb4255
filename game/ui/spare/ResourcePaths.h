#pragma once

// Fields that name a resource and read it only when it is asked for, and what an imported asset was made from.

#include "engine/assets/Resources.h"
#include "engine/graphics/Graphics.h"
#include "engine/scene/Component.h"
#include "game/foundation/Names.h"

namespace ui {

struct TextAssetResource {
    FIELD() std::string path;
    std::optional<std::string> TextAsset() const { return engine::Resources::ReadFile(path, ".txt"); }
};
struct TextureResource {
    FIELD() std::string path;
    Handle<engine::Texture> Texture() const { return engine::Resources::Load<engine::Texture>(path); }
};

class COMPONENT() AssetVersion : public engine::Component {
public:
    FIELD() int version = 0;
    FIELD() std::string exampleAssetGuid;
};

}  // namespace ui
