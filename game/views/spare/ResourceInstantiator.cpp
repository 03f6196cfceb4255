#include "game/views/spare/ResourceInstantiator.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"

namespace views {

void UIResourceInstantiator::CreateInstance() {
    if (!Template || lastLoadedResourcePath != resourcePath) {
        Template = engine::Resources::Load<engine::Template>(resourcePath);
        lastLoadedResourcePath = resourcePath;
    }
    UIInstantiator::CreateInstance();
}

}  // namespace views
