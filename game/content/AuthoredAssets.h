#pragma once

// What a test gives in place of the game's databases.
//
//     AuthoredAssets assets;
//     assets.Add<TaskInfoDatabase>().tasks = {…};

#include "game/content/VistelAssetLoader.h"

namespace content {

class AuthoredAssets : public IVistelAssetLoader {
public:
    template <class T> T& Add(const std::string& name = NameOf<T>()) {
        auto made = std::make_unique<T>();
        T& asset = *made;
        asset.name = name.substr(0, name.find('.'));
        assets[name] = std::move(made);
        return asset;
    }

protected:
    Handle<engine::Asset> Load(const Type&, const std::string& name) override {
        auto found = assets.find(name);
        return found == assets.end() ? nullptr : found->second.get();
    }

private:
    std::map<std::string, std::unique_ptr<engine::Asset>> assets;
};

}  // namespace content
