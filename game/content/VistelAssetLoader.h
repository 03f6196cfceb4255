#pragma once

// The databases of the story and the map, wherever they come from: in the game, from the content manifest.
//
//     auto tasks = assets.LoadAsset<TaskInfoDatabase>();                          // "TaskInfoDatabase.asset"
//     auto tiles = co_await assets.LoadAssetAsync<MapTileDatabase>(NameOf<MapTileDatabase>(mapId));

#include "engine/base/Asset.h"
#include "engine/types/Type.h"
#include "game/foundation/Routine.h"

namespace content {

// The asset of a class, or that of the class for one map or character.
template <class T> std::string NameOf(std::string_view of = {}) {
    return of.empty() ? fmt::format("{}.asset", TypeOf<T>.Name()) : fmt::format("{}_{}.asset", TypeOf<T>.Name(), of);
}

class IVistelAssetLoader {
public:
    virtual ~IVistelAssetLoader() = default;

    template <class T> Handle<T> LoadAsset(const std::string& name = NameOf<T>()) {
        return dynamic_cast<T*>(Load(TypeOf<T>, name).Get());
    }
    // The same without stopping the game meanwhile.
    template <class T> Routine<Handle<T>> LoadAssetAsync(std::string name = NameOf<T>()) {
        const Handle<engine::Asset> asset = co_await LoadAsync(&TypeOf<T>, std::move(name));
        co_return dynamic_cast<T*>(asset.Get());
    }

protected:
    virtual Handle<engine::Asset> Load(const Type& type, const std::string& name) = 0;
    virtual Routine<Handle<engine::Asset>> LoadAsync(const Type* type, std::string name) {
        co_return Load(*type, name);
    }
};

}  // namespace content
