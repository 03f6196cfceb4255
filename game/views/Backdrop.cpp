#include "game/views/Backdrop.h"

namespace views {

static std::vector<Handle<UIView>> covering;

bool Backdrop::CoversScreen() {
    std::erase_if(covering,
                  [](auto& view) { return !view || view->IsClosing() || !view->GetObject().IsActiveInHierarchy(); });
    return !covering.empty();
}

void Backdrop::ViewDidAppear() { covering.push_back(view); }

void Backdrop::Started() { view = GetObject().FindAbove<UIView>(); }

// A view shrinks a little as it goes. Its picture does not: at the edges the map would show.
void Backdrop::LateUpdate() {
    constexpr float smallest = 0.9f;
    const float size = view ? std::clamp(view->GetTransform().LocalScale().x, smallest, 1.f) : 1;
    GetTransform().SetLocalScale({1 / size, 1 / size, 1});
}

}  // namespace views
