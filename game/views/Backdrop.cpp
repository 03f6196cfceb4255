#include "game/views/Backdrop.h"

namespace views {

static std::vector<Handle<UIView>> covering;

bool Backdrop::CoversScreen() {
    std::erase_if(covering,
                  [](auto& view) { return !view || view->IsClosing() || !view->GetObject().IsActiveInHierarchy(); });
    return !covering.empty();
}

void Backdrop::ViewDidAppear() {
    for (auto* object = &GetObject(); object; object = object->Parent())
        if (auto* view = object->Get<UIView>()) return covering.emplace_back(view), void();
}

}  // namespace views
