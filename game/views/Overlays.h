#pragma once

// One view that several others share: it lies on the latest of those that ask for it, as large as on the first.
//
//     auto* counters = overlays.Obtain<CountersView>(shopView);      // moves up from the dialog below
//     overlays.Release<CountersView>();                              // back down; it also does so when the shop closes

#include "game/views/ViewManager.h"

namespace views {

class ViewOverlays {
public:
    explicit ViewOverlays(UIViewManager& manager);
    ~ViewOverlays();

    template <class T> T* Obtain(UIView& host) { return static_cast<T*>(Obtain(TypeOf<T>, host)); }
    template <class T> T* Find() const {
        auto found = overlays.find(&TypeOf<T>);
        return found == overlays.end() ? nullptr : static_cast<T*>(found->second.view.Get());
    }
    template <class T> void Release() { Release(TypeOf<T>, nullptr); }

private:
    struct Overlay {
        Handle<UIView> view;
        std::vector<Handle<UIView>> hosts;
    };
    UIView* Obtain(const engine::Type& type, UIView& host);
    void Release(const engine::Type& type, UIView* host);  // none: the latest
    void Place(Overlay& overlay);

    UIViewManager& manager;
    std::map<const engine::Type*, Overlay> overlays;
    On popped, screenChanged;
};

}  // namespace views
