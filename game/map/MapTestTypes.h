#pragma once

// A map without pictures, for tests:
//
//     TestMap world;
//     world.AddArea("Garden", R"(object area
//         object Fountain id=Fountain +MapObjectID +MapProp)");
//     world.map.AreasService.GetMapComponent<MapProp>("Fountain")

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/content/AuthoredAssets.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/map/Map.h"
#include "game/persistence/UserSettings.h"

namespace map {

// Areas of a map, as bundles that a test has written.
class TestAreas : public IMapAreaDownloader {
public:
    std::map<std::string, std::string> files;  // by the bundle's id
    std::map<std::string, std::string> own;    // the game's, if that one can't be used
    int downloads = 0;
    int frames = 1;  // that each takes
    bool IsAreaDownloaded(const content::AssetIdentifier& area) const override { return files.contains(area.id); }
    Routine<Bundle> DownloadArea(content::AssetIdentifier area, std::function<void(float)> onProgress) override {
        ++downloads;
        if (onProgress) onProgress(1);
        for (int i = 0; i < frames; ++i) co_await Frame{};
        co_return files.contains(area.id) ? engine::Bundle::Open(files[area.id]) : nullptr;
    }
    Routine<bool> Refuse(content::AssetIdentifier area) override {
        if (!own.contains(area.id)) co_return false;
        files[area.id] = std::exchange(own[area.id], {});
        co_return true;
    }
};

struct TestMap {
    TestMap() {
        engine::Clock::MakeVirtual();
        map.SetVisible(true);
    }
    ~TestMap() { engine::Scene::Clear(); }

    Object& AddArea(const std::string& name, std::string_view outline) {
        auto& area = *templates.emplace_back(engine::Template::Read(engine::ReadOutline(outline, name), name));
        Object& object = area.Create();
        object.name = name;
        map.AddArea(object);
        return object;
    }
    template <class T> T& Get(std::string_view id) {
        if (auto* found = map.AreasService.GetMapComponent<T>(id)) return *found;
        throw std::out_of_range(fmt::format("no {} '{}' is on the map", TypeOf<T>.Name(), id));
    }
    static void Pass(float seconds, float frame = 1 / 60.f) {
        for (float passed = 0; passed < seconds - frame / 2; passed += frame) engine::Application::Step(frame);
    }

    MemoryStorage storage;
    persistence::UserSettings settings{storage};
    content::AuthoredAssets assets;
    PropsModel props{settings};
    MapPropController propController{props};
    MapAreasService areas{assets};
    MemoryString stored, version;
    ConfigurationService configuration{stored, version, 1, true};
    PerformanceConfigGetter performance{configuration, TierType::High};
    TestAreas bundles;
    Map map{{areas, propController, storage, bundles, performance}};

private:
    std::vector<std::unique_ptr<engine::Template>> templates;
};

}  // namespace map
