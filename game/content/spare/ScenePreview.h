#pragma once

// For who draws what comes in a bundle: shows its scene in the running game, and all of its pictures on a press of Tab.

#include "engine/scene/AddedScene.h"
#include "engine/scene/Component.h"
#include "game/foundation/Names.h"

namespace content {

class COMPONENT() AssetBundleLoader : public engine::Component {
public:
    FIELD() std::string assetBundleName;                      // of one that comes with the game
    FIELD() Handle<engine::Template> texturePreviewTemplate;  // a UITextureQuad, and a label for name and size

protected:
    void Started() override { bundle = assetBundleName.empty() ? nullptr : Open(); }
    void Update() override;

private:
    std::shared_ptr<engine::Bundle> Open();
    void ShowPictures() const;
    std::shared_ptr<engine::Bundle> bundle;
    std::shared_ptr<engine::AddedScene> scene;
};

}  // namespace content
