#include "game/views/Overlays.h"

#include "engine/base/Collections.h"
#include "engine/base/Log.h"
#include "engine/render/Camera.h"
#include "game/ui/Element.h"

namespace views {

ViewOverlays::ViewOverlays(UIViewManager& manager)
    : manager(manager),
      popped(manager.OnViewStackPop,
             [this](UIView& view) {
                 std::vector<const engine::Type*> left;
                 for (auto& [type, overlay] : overlays)
                     if (Contains(overlay.hosts, Handle<UIView>(view))) left.push_back(type);
                 for (auto* type : left) Release(*type, &view);
             }),
      screenChanged(manager.OnScreenChanged, [this] {
          for (auto& [_, overlay] : overlays) {
              Place(overlay);
              if (overlay.view) overlay.view->GetObject().Send("ScreenSizeChanged");
          }
      }) {}

ViewOverlays::~ViewOverlays() {
    for (auto& [_, overlay] : overlays)
        if (overlay.view) overlay.view->GetObject().Destroy();
}

UIView* ViewOverlays::Obtain(const engine::Type& type, UIView& host) {
    if (!manager.GetViewLayerWithView(host)) {
        engine::LogError("Obtain overlay can only be called on active views");
        return nullptr;
    }
    Overlay& overlay = overlays[&type];
    const bool isNew = !overlay.view;
    if (isNew) {
        overlay.view = &manager.TakeFromPool(type);
        overlay.hosts.clear();
        manager.OnViewWillAppear.Raise(*overlay.view);
    }
    overlay.hosts.emplace_back(&host);
    Place(overlay);
    if (isNew) overlay.view->GetObject().Broadcast("ViewWillAppear");
    if (isNew && overlay.view) overlay.view->GetObject().Broadcast("ViewDidAppear");
    return overlay.view.Get();
}

void ViewOverlays::Release(const engine::Type& type, UIView* host) {
    auto found = overlays.find(&type);
    if (found == overlays.end()) return engine::LogError("Overlay does not exist for type '{0}'", type.Name());
    auto& hosts = found->second.hosts;
    if (host)
        std::erase(hosts, Handle<UIView>(host));  // it may have asked more than once
    else if (!hosts.empty())
        hosts.pop_back();
    if (!hosts.empty()) return Place(found->second);
    const Handle<UIView> view = found->second.view;
    overlays.erase(found);
    if (view) view->GetObject().Broadcast("ViewDidDisappear");
    if (view) manager.ReleaseView(*view);
}

// On the latest host's layer, at the scale of the first one's.
void ViewOverlays::Place(Overlay& overlay) {
    std::erase_if(overlay.hosts, [](auto& host) { return !host; });
    if (overlay.hosts.empty()) return;
    auto *top = manager.GetViewLayerWithView(*overlay.hosts.back()),
         *bottom = manager.GetViewLayerWithView(*overlay.hosts.front());
    if (!overlay.view || !top || !bottom) return;
    Object& object = overlay.view->GetObject();
    object.SetParent(overlay.hosts.back()->GetObject().Parent(), engine::Keep::Local);
    object.SetLayerBelow(top->CameraLayer);
    const float scale = top->ViewCamera->orthographicSize / bottom->ViewCamera->orthographicSize;
    object.transform.SetLocalPosition({0, 0, 0});
    object.transform.SetLocalScale({scale, scale, object.transform.LocalScale().z});
    object.SetActive(true);
    GetElement(object)->SetSizeAndDoLayout(GetElementSize(overlay.hosts.back()->GetObject()) / scale);
}

}  // namespace views
