#pragma once

// A further scene beside the first one, out of a bundle: an area of the map that comes into view.
//
//     auto area = AddedScene::Load(bundle, "Lighthouse");        // none if the bundle has no such scene
//     co_await area;
//     if (area->IsLoaded()) for (auto* root : area->Roots()) …
//     area->Unload();

#include "engine/assets/Bundle.h"
#include "engine/scene/Template.h"

namespace engine {

class AddedScene {
public:
    static std::shared_ptr<AddedScene> Load(const std::shared_ptr<Bundle>& bundle, std::string_view name);
    static std::shared_ptr<AddedScene> Find(std::string_view name);  // among the loaded ones

    bool IsDone();  // its objects have been created, or it can't be read
    float Progress() const { return isDone ? 1 : request->Progress() * 0.9f; }
    bool IsLoaded() const { return container && !container->IsGone(); }
    const std::string& Name() const { return name; }
    Object* Root() const { return container.Get(); }  // holds all of it
    std::vector<Object*> Roots() const;
    void Unload();  // at the end of the frame

private:
    std::string name;
    std::shared_ptr<AssetRequest> request;
    Handle<Object> container;
    bool isDone = false;
};

}  // namespace engine
