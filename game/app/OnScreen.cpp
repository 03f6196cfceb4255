#include "game/app/OnScreen.h"

#include "engine/scene/Scene.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/View.h"

namespace app {

Object* FindActive(const std::string& name) {
    const std::string clone = name + "(Clone)", last = name.substr(name.rfind('/') + 1);
    auto search = [&](this auto& self, Object& object) -> Object* {
        if (!object.IsActiveInHierarchy()) return nullptr;
        const bool isNamed = object.name == name || object.name == clone;
        if (isNamed || (object.name.ends_with(last) && name.contains('/') && object.Path().ends_with(name)))
            return &object;
        for (auto& child : object.Children())
            if (auto* found = self(*child)) return found;
        return nullptr;
    };
    for (auto& root : Scene::Roots())
        if (auto* found = search(*root)) return found;
    return nullptr;
}

std::string WhatIsOnScreen() {
    std::string all;
    for (auto* view : Scene::FindAll<views::UIView>()) {
        all += fmt::format("{}{} (", all.empty() ? "" : ", ", view->GetObject().name);
        std::string texts;
        for (auto* label : view->GetObject().FindAllBelow<ui::UILabel>())
            if (!label->text.empty()) texts += fmt::format("{}\"{}\"", texts.empty() ? "" : " ", label->text);
        all += texts + ")";
    }
    return all.empty() ? "no view" : all;
}

std::optional<Vec2> PlaceOf(Object& object) {
    auto* camera = ui::UICamera::FindCameraForLayer(object.layer);
    if (!camera) return std::nullopt;
    return Vec2(camera->GetCamera().WorldToScreen(object.transform.Position()));
}

Object* WhatTheStoryAwaits() {
    struct Offer {
        const char *sign, *button;
    };
    static constexpr std::array offers{
        Offer{"BasicRewardView(Clone)/tap", "BasicRewardView(Clone)/touch"},
        Offer{"DialogView(Clone)/safe/bubble/more", "DialogView(Clone)/dismiss"},
        Offer{"ChoosePropView", "ChoosePropView(Clone)/build"},
        Offer{"ChoosePropView", "ChoosePropView(Clone)/cards/2"},
        Offer{"SetNameView", "SetNameView(Clone)/dialog/confirm"},
        Offer{"StoryChoiceSelectionView", "box"},
        Offer{"ImageRevealView(Clone)/safe/prompt", "ImageRevealView(Clone)/tap"},
        Offer{"TreasureMapView(Clone)/safe/tap", "TreasureMapView(Clone)/screen"},
        Offer{"TaskPanelView", "buy"},
        Offer{"TaskPanelView", "take"},
        Offer{"ChapterRatingView", "ChapterRatingView(Clone)/dialog/close"},
    };
    for (auto& [sign, button] : offers)
        if (auto* found = FindActive(sign) ? FindActive(button) : nullptr) return found;
    auto* search = FindActive("MultiTapView");
    auto* spot = search ? search->FindBelow<ui::UIButton>() : nullptr;
    return spot ? &spot->GetObject() : nullptr;
}

}  // namespace app
