#include "game/content/spare/ScenePreview.h"

#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace content {

std::shared_ptr<engine::Bundle> AssetBundleLoader::Open() {
    auto opened = engine::Bundle::Open(engine::Bundle::Packaged(assetBundleName));
    const auto scenes = opened ? opened->Scenes() : std::vector<std::string>();
    if (!scenes.empty()) scene = engine::AddedScene::Load(opened, scenes[0].substr(scenes[0].rfind('/') + 1));
    return opened;
}

void AssetBundleLoader::Update() {
    if (scene) scene->IsDone();  // goes on with it
    if (bundle && texturePreviewTemplate && engine::Input::KeyWentUp(engine::Key::Tab)) ShowPictures();
}

void AssetBundleLoader::ShowPictures() const {
    constexpr float step = -105;
    float x = 0;
    for (auto& picture : bundle->LoadAll<engine::Texture>()) {
        auto& preview = texturePreviewTemplate->Create<ui::UITextureQuad>();
        preview.SetTexture(picture);
        preview.GetTransform().SetPosition({x, 0, 0});
        if (auto* label = preview.GetObject().FindBelow<ui::UILabel>(engine::Inactive::Include))
            label->SetText(fmt::format("{}\n{}x{}", picture->name, picture->width, picture->height));
        x += step;
    }
}

}  // namespace content
