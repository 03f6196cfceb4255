/*
 * Loads a scene's template from a bundle and creates its objects under one container. Load merely
 * starts the request; the first IsDone call that finds it finished creates the objects, so
 * somebody has to keep asking. The list behind Find holds weak pointers, so a scene can be found
 * only while someone else owns it.
 */
#include "engine/scene/AddedScene.h"

namespace engine {

namespace {
std::vector<std::weak_ptr<AddedScene>> scenes;
}

std::shared_ptr<AddedScene> AddedScene::Load(const std::shared_ptr<Bundle>& bundle, std::string_view name) {
    const std::string path = "Scenes/" + std::string(name);
    if (!bundle || !bundle->Contains(path)) return nullptr;
    auto scene = std::make_shared<AddedScene>();
    scene->name = name;
    scene->request = bundle->LoadAsync<Template>(path);
    std::erase_if(scenes, [](auto& one) { return one.expired(); });
    scenes.push_back(scene);
    return scene;
}

std::shared_ptr<AddedScene> AddedScene::Find(std::string_view name) {
    for (auto& one : scenes)
        if (auto scene = one.lock(); scene && scene->IsLoaded() && scene->name == name) return scene;
    return nullptr;
}

bool AddedScene::IsDone() {
    // The request is null once the scene is done, so isDone has to be tested first.
    if (isDone || !request->IsDone()) return isDone;
    // Set before Create, so that an exception in there doesn't lead to a second attempt at the
    // next call.
    isDone = true;
    // One object holds them all, so that they may refer to each other.
    if (auto asset = request->Get<Template>()) {
        container = asset->Create();
        container->name = name;
    }
    request = nullptr;
    return true;
}

std::vector<Object*> AddedScene::Roots() const {
    std::vector<Object*> roots;
    if (IsLoaded())
        for (auto& child : container->Children()) roots.push_back(child.get());
    return roots;
}

void AddedScene::Unload() {
    if (IsLoaded()) container->Destroy();
}

}  // namespace engine
