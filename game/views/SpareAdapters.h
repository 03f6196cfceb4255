#pragma once

// Components by which a template adapts to its place: the screen, the language, its parent.

#include "game/foundation/Localization.h"
#include "game/ui/Instantiator.h"
#include "game/ui/Layouts.h"
#include "game/ui/SpriteVariants.h"

namespace views {

using namespace ui;

// Every child as high as the element, with its own shape, in the middle.
class COMPONENT() UIKeepAspectLayout : public UILayout {
public:
    void Layout() override;
};

// Lines an element that is higher than its parent up with the parent's lower edge, or the upper one.
class COMPONENT() SafeAreaPositionHandler : public Component {
public:
    FIELD() Handle<UIAspectLayout> aspectLayout;  // is applied once, before
    FIELD() bool moveDownards = false;

protected:
    void Started() override;
};

// Fits what was designed for one size into the parent, whole.
class COMPONENT() ScaleTransformByParentUISize : public Component {
public:
    FIELD() Vec2 referenceSize{100, 100};

protected:
    void Update() override;

private:
    Vec2 lastParentSize{0, 0};
};

// One of two objects, by the player's language.
class COMPONENT() LocalizationPivotChanger : public Component {
public:
    FIELD() LanguageCode languageCode = LanguageCode::EN;
    FIELD() Handle<Object> offPivot;
    FIELD() Handle<Object> onPivot;

protected:
    void Started() override;
};

// A picture whose alpha lies in another one.
class COMPONENT() UIBytesQuadAlphaSplit : public UIBytesQuad {
public:
    FIELD() Handle<Texture> alphaTexture;

protected:
    void Initialize() override;
};

// An inner template that is loaded only when it is needed.
class COMPONENT() UIResourceInstantiator : public UIInstantiator {
public:
    FIELD() std::string resourcePath;
    void CreateInstance() override;

private:
    std::string lastLoadedResourcePath;
};

}  // namespace views
