#include "game/map/Baking.h"

#include "engine/base/Files.h"
#include "game/map/AreaScenes.h"
#include "game/map/Pictures.h"
#include "game/map/Props.h"
#include "game/map/Tiles.h"

namespace map {

using engine::Json;
using engine::Template;

namespace {

Json ToJson(const Rect& rect) { return Json::Array{rect.x, rect.y, rect.width, rect.height}; }

Rect Around(const Rect& a, const Rect& b) {
    if (a.width <= 0) return b;
    const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.Right(), b.Right()) - x, std::max(a.Top(), b.Top()) - y};
}

struct Baker {
    std::map<std::string, Json> maps;  // their databases
    Json::Array props;

    void Add(const std::string& mapId, const std::string& bundleId, engine::Bundle& bundle) {
        Json& database =
            maps.try_emplace(mapId, Json::Object{{"class", "MapAreaSceneDatabase"}, {"mapID", mapId}}).first->second;
        if (auto ground = bundle.Load<MapTileDatabase>("Ground"))
            database["bounds"] = ToJson({ground->lowerLeft.x, ground->lowerLeft.y, ground->size.x, ground->size.y});
        for (auto& path : bundle.Scenes())
            if (auto scene = bundle.Load<Template>(path))
                if (auto* area = scene->Root().FindBelow<MapArea>(engine::Inactive::Include))
                    AddArea(database, path.substr(path.rfind('/') + 1), bundleId, *area);
    }

    void AddArea(Json& database, const std::string& name, const std::string& bundleId, const MapArea& area) {
        Rect seen;
        std::set<engine::Texture*> textures;
        for (auto* picture : area.GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include)) {
            seen = Around(seen, picture->SeenAt());
            if (picture->Picture()) textures.insert(picture->Picture().Get());
        }
        double megabytes = 0;
        for (auto* texture : textures) megabytes += texture->width * texture->height * 4. / (1 << 20);
        Json::Array own;
        for (auto* prop : area.GetObject().FindAllBelow<MapProp>(engine::Inactive::Include)) {
            Json::Array variations;
            for (auto& one : prop->Variations())
                variations.push_back(Json::Object{
                    {"id", one->id}, {"name", one->Name()}, {"theme", one->theme}, {"isPickable", one->IsPickable()}});
            props.push_back(Json::Object{{"id", IdOf(*prop)}, {"area", name}, {"variations", variations}});
            own.push_back(IdOf(*prop));
        }
        database["areaScenes"].Append(Json::Object{{"areaName", name},
                                                   {"assetBundleId", Json::Object{{"id", bundleId}}},
                                                   {"seenAt", ToJson(seen)},
                                                   {"videoRamUsage", megabytes},
                                                   {"props", own}});
    }
};

}  // namespace

std::map<std::string, Json> BakeMaps() {
    Baker baker;
    const std::string folder = engine::Bundle::Packaged("");
    for (auto& file : engine::Files::List(folder, "*.assetbundle")) {
        const std::string id = file.substr(0, file.find('.'));
        const size_t line = id.find('_');
        auto bundle = line == id.npos ? nullptr : engine::Bundle::Open(folder + file);
        if (bundle && (bundle->Contains("Ground") || !bundle->Scenes().empty()))
            baker.Add(id.substr(0, line), id, *bundle);
    }
    std::map<std::string, Json> files;
    for (auto& [id, database] : baker.maps) files["MapAreaSceneDatabase_" + id + ".json"] = database;
    files["PropsDatabase.json"] = Json::Object{{"class", "PropsDatabase"}, {"props", baker.props}};
    return files;
}

}  // namespace map
