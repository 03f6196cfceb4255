#include "game/views/SpareAdapters.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/ui/UIMath.h"

namespace views {

void UIKeepAspectLayout::Layout() {
    const float height = Element().Size().y;
    for (auto* child : GetChildElements(All)) {
        child->SetSize({height * Aspect(child->Size()), height});
        child->SetLocalPosition({0, 0});
    }
}

void SafeAreaPositionHandler::Started() {
    if (aspectLayout) {
        aspectLayout->Layout();
        aspectLayout->SetEnabled(false);
    }
    Object* parent = GetObject().Parent();
    auto *outer = parent ? GetElement(*parent) : nullptr, *own = GetElement(GetObject());
    if (!outer || !own) return;
    const float excess = own->Size().y - outer->Size().y;
    if (excess > 0) own->SetLocalPosition(own->LocalPosition() + Vec2(0, moveDownards ? -excess / 2 : excess / 2));
}

void ScaleTransformByParentUISize::Update() {
    Object* parent = GetObject().Parent();
    auto* element = parent ? GetElement(*parent) : nullptr;
    if (!element || NearlyEqual(element->Size(), lastParentSize)) return;
    lastParentSize = element->Size();
    const Vec2 fit = lastParentSize / glm::max(referenceSize, Vec2(1));
    GetTransform().SetLocalScale({Vec2(std::min(fit.x, fit.y)), 1});
}

void LocalizationPivotChanger::Started() {
    const bool isIt = L::CurrentLanguageCode() == languageCode;
    if (offPivot) offPivot->SetActive(!isIt);
    if (onPivot) onPivot->SetActive(isIt);
}

void UIBytesQuadAlphaSplit::Initialize() {
    UIBytesQuad::Initialize();
    if (!alphaTexture) return;
    own.shader = "Unlit/Split Alpha";
    own.textures["_AlphaTex"] = alphaTexture;
}

void UIResourceInstantiator::CreateInstance() {
    if (!Template || lastLoadedResourcePath != resourcePath) {
        Template = engine::Resources::Load<engine::Template>(resourcePath);
        lastLoadedResourcePath = resourcePath;
    }
    if (Template) UIInstantiator::CreateInstance();
}

}  // namespace views
