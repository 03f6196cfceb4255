/*
 * Gathers from the packed bundles what each map holds and turns it into Json files and lookup
 * tables. BakeMaps drives it: it hands the bundles one by one to a single Baker, which collects
 * ground, places, props and looks by map id. Only when the last bundle is in does it write the
 * files, because ground and places of one map may come from different bundles. Mistakes in the
 * scenes are logged with file and line, and the baking goes on, so that one run tells of many.
 */
#include "game/map/Baking.h"

#include "engine/base/Files.h"
#include "engine/scene/Clip.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "game/foundation/Logging.h"
#include "game/map/Animatables.h"
#include "game/map/AreaScenes.h"
#include "game/map/Definitions.h"
#include "game/map/Navigation.h"
#include "game/map/Pictures.h"
#include "game/map/Props.h"
#include "game/map/Tiles.h"

namespace map {

using engine::Json;
using engine::Template;

namespace {

Json ToJson(const Rect& rect) { return Json::Array{rect.x, rect.y, rect.width, rect.height}; }

// Of all its pictures, whether they are shown now or not.
Rect SeenAtMost(const Object& object) {
    // Without any picture below the object this stays the default Rect.
    Rect all;
    for (auto* picture : object.FindAllBelow<MapProjectedImage>(engine::Inactive::Include))
        all = Around(all, picture->SeenAt());
    return all;
}

// Takes whatever can be walked through as Vec2. A Rect still goes to the overload above, since a
// plain function wins over a template that fits equally well.
template <class Points> Json ToJson(const Points& points) {
    Json::Array all;
    for (Vec2 one : points) all.push_back(Json::Array{one.x, one.y});
    return all;
}

// The corners of what is seen there, on the ground.
std::vector<Vec2> OnGround(const Rect& seen) {
    std::vector<Vec2> corners;
    // They go round the rectangle, so that the four make an outline that does not cross itself: up
    // the left side, along the top, down the right.
    for (Vec2 corner :
         {Vec2(seen.x, seen.y), {seen.x, seen.Top()}, {seen.Right(), seen.Top()}, {seen.Right(), seen.y}}) {
        const Vec3 point = ClientGameSetup::Get().OnGround(corner);
        // On the ground x and z count; the height is dropped.
        corners.emplace_back(point.x, point.z);
    }
    return corners;
}

// Fills up over several calls of Add. What is keyed by map or by thing is shared between the
// bundles, so a look in one can be compared with those of bundles added before.
struct Baker {
    std::map<std::string, Json> databases;
    std::map<std::string, Stage> stages;
    std::map<std::string, std::string> areas;  // by what stands there
    std::map<std::string, std::set<std::string>> maps;
    std::map<std::string, Clips> clips;
    // On which map each look is, and where that is written; by its thing's name and its id.
    std::map<std::pair<std::string, int>, std::pair<std::string, std::string>> looks;
    Json::Array props;

    void Add(const std::string& mapId, const std::string& bundleId, const std::shared_ptr<engine::Bundle>& bundle) {
        // A second bundle of the same map finds the entry of the first and adds to it.
        Json& database = databases.try_emplace(mapId, Json::Object{}).first->second;
        database["class"] = "MapAreaSceneDatabase";
        database["mapID"] = mapId;
        // A bundle may hold places without a ground; then neither the bounds nor the stage's
        // ground are touched.
        if (auto ground = bundle->Load<MapTileDatabase>("Ground")) {
            const Rect bounds{ground->lowerLeft.x, ground->lowerLeft.y, ground->size.x, ground->size.y};
            database["bounds"] = ToJson(bounds);
            stages[mapId].SetGround(OnGround(bounds));
        }
        for (auto& path : bundle->Scenes())
            if (auto scene = bundle->Load<Template>(path))
                if (auto* area = scene->Root().FindBelow<MapArea>(engine::Inactive::Include)) {
                    // "Scenes/Pond" gives "Pond". Without a slash rfind gives npos, and npos + 1
                    // is 0, so the whole path is the name.
                    const std::string name = path.substr(path.rfind('/') + 1);
                    if (area->GetObject().name != name)  // by which its rules know it
                        foundation::Log::Error("Map", "{}/{}.view:1: call the place '{}', as its file", bundleId, path,
                                               name);
                    // Even if the object is called otherwise, it is the file's name that is
                    // written down from here on.
                    AddArea(database, name, bundleId, *area);
                    // Finding the line means reading the file, so it is done in a callback that
                    // runs only for a picture that is missing.
                    CheckPictures(*area, [&](auto& name) { return PlaceOf(*bundle, bundleId, path + ".view", name); });
                    CheckLooks(*area, *bundle, mapId, bundleId, path);
                    stages[mapId].AddArea(bundle, area->GetObject());
                }
    }

    // What has none would be invisible.
    static void CheckPictures(const MapArea& area, const std::function<std::string(const std::string&)>& placeOf) {
        for (auto* picture : area.GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include))
            if (const auto& name = picture->SpriteName(); picture->PicturePlace().width <= 0)
                foundation::Log::Error("Map", "{}: there is no picture '{}' among its cutouts, nor in assets/garden",
                                       placeOf(name), name);
    }

    // A look is saved by its id, and the first that has it counts.
    void CheckLooks(const MapArea& area, engine::Bundle& bundle, const std::string& mapId, const std::string& id,
                    const std::string& view) {
        const auto text = bundle.ReadFile(view, ".view");
        const Json written = text ? engine::ReadOutline(*text, view) : Json();
        // Finds an object's line through its place in the tree rather than by its name, because
        // several objects may share a name.
        const auto placeOf = [&](const Object& object) {
            return fmt::format("{}/{}.view:{}", id, view, WrittenAs(written, object).Line());
        };
        for (auto* prop : area.GetObject().FindAllBelow<MapProp>(engine::Inactive::Include)) {
            const std::string place = placeOf(prop->GetObject());
            if (!prop->Variations().empty() && !prop->DefaultVariation())
                foundation::Log::Error("Map", "{}: '{}' has no look with id={}, which is shown until one is chosen",
                                       place, IdOf(*prop), prop->defaultVariationID);
            for (auto& look : prop->Variations()) {
                // GetVariation gives the first look with this id. Of two looks with id=3 the first
                // finds itself and passes; the second finds the first and is reported. A negative
                // id is reported even if no other look has it.
                const auto* first = prop->GetVariation(look->id);
                if (look->id >= 0 && first == look.Get()) continue;
                foundation::Log::Error(
                    "Map", "{}: '{}' of '{}' needs an id of its own{}", placeOf(look->GetObject()), look->Name(),
                    IdOf(*prop), look->id < 0 ? "" : fmt::format(": {} is that of '{}'", look->id, first->Name()));
            }
            for (auto& look : prop->Variations())
                for (auto& name : look->objects)
                    if (!prop->GetObject().FindAnywhereBelow(name))
                        foundation::Log::Error("Map", "{}: nothing in '{}' is called '{}'", placeOf(look->GetObject()),
                                               IdOf(*prop), name);
            CheckName(*prop, mapId, place);
        }
        for (auto* around : area.GetObject().FindAllBelow<PropSurroundings>(engine::Inactive::Include))
            for (const int look : around->looks)
                if (around->sourceMapProp && !around->sourceMapProp->ContainsVariationId(look))
                    foundation::Log::Error("Map", "{}: '{}' has no look {}", placeOf(around->GetObject()),
                                           IdOf(*around->sourceMapProp), look);
    }

    // What the player chooses for one of two things would change the other. A thing may stand in several places, but with other
    // looks in each (PropParts.h).
    void CheckName(const MapProp& prop, const std::string& mapId, const std::string& place) {
        for (auto& look : prop.Variations()) {
            // try_emplace leaves an older entry as it is, so a clash is reported at the later
            // place and points to the first.
            const auto [known, isNew] = looks.try_emplace({IdOf(prop), look->id}, mapId, place);
            const auto& [otherMap, other] = known->second;
            // The same place means the same prop: two of its own looks share an id, which
            // CheckLooks has told already.
            if (isNew || other == place) continue;
            const std::string fault = fmt::format("{}: '{}' has a look id={}, as that in {} has: give one another name",
                                                  place, IdOf(prop), look->id, other);
            // Returning here means one message for each prop, even if more of its looks clash. On
            // the same map it is an error, on different maps a warning.
            return otherMap == mapId ? foundation::Log::Error("Map", "{}", fault)
                                     : foundation::Log::Warning("Map", "{}", fault);
        }
    }

    // Its part of the scene; none for what its kind has made.
    static const Json& WrittenAs(const Json& scene, const Object& object) {
        if (!object.Parent()) return scene;
        // Static, because a reference to it is returned.
        static const Json none;
        // Counts the siblings before it that have the same name. For the second "Tree" that is 1:
        // the first "Tree" in the file brings it down to 0, and the next one is the match.
        // Children of other names don't change the count, since the name is compared first.
        auto before = std::ranges::count(std::views::take(object.Parent()->Children(), object.SiblingIndex()),
                                         object.name, [](auto& sibling) { return sibling->name; });
        for (auto& child : WrittenAs(scene, *object.Parent())["children"].Items())
            if (child["name"].Text() == object.name && before-- == 0) return child;
        return none;
    }

    void AddArea(Json& database, const std::string& name, const std::string& bundleId, const MapArea& area) {
        for (auto* one : area.GetObject().FindAllBelow<MapObjectID>(engine::Inactive::Include)) {
            // If an id stands in several places, emplace keeps the first one, whereas the set
            // below collects all its maps.
            areas.emplace(one->Id(), name);
            maps[one->Id()].insert(database["mapID"].Text());
            // merge leaves a clip that is already known by that name with its earlier value.
            clips[one->Id()].merge(ClipsOf(one->GetObject()));
        }
        // A set, because many pictures may share one texture, which takes up memory only once.
        std::set<engine::Texture*> textures;
        for (auto* picture : area.GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include))
            if (picture->Picture()) textures.insert(picture->Picture().Get());
        double megabytes = 0;
        // Four bytes for each pixel: a texture of 1024 by 1024 counts as 4 megabytes.
        for (auto* texture : textures) megabytes += texture->width * texture->height * 4. / (1 << 20);
        Json::Array own;
        for (auto* prop : area.GetObject().FindAllBelow<MapProp>(engine::Inactive::Include)) {
            Json::Array variations;
            for (auto& one : prop->Variations())
                variations.push_back(Json::Object{
                    {"id", one->id}, {"name", one->Name()}, {"theme", one->theme}, {"isPickable", one->IsPickable()}});
            const Vec3 foot = prop->GetTransform().Position();
            props.push_back(Json::Object{{"id", IdOf(*prop)},
                                         {"area", name},
                                         {"position", Json::Array{foot.x, foot.y, foot.z}},
                                         {"seenAt", ToJson(SeenAtMost(prop->GetObject()))},
                                         {"isFree", prop->isFree},
                                         {"variations", variations}});
            // The place lists just the ids; the details are in the common list of props, which
            // covers all maps.
            own.push_back(IdOf(*prop));
        }
        database["areaScenes"].Append(Json::Object{{"areaName", name},
                                                   {"assetBundleId", Json::Object{{"id", bundleId}}},
                                                   {"seenAt", ToJson(SeenAtMost(area.GetObject()))},
                                                   {"videoRamUsage", megabytes},
                                                   {"props", own}});
    }
};

}  // namespace

static Json CollisionsOf(const Stage& stage) {
    const auto collisions = stage.Collisions();
    // Starts as a list, so that a map without obstacles gets an empty one.
    Json obstacles{Json::Array{}};
    for (auto& one : collisions->AllData) {
        Json written = Json::Object{{"outline", ToJson(one.outline)}};
        // An obstacle on layer 0 is written with its outline alone; whoever reads it has to take
        // the absent layerIndex as 0.
        if (one.layerIndex != 0) {
            written["layerIndex"] = one.layerIndex;
            written["traversalCost"] = one.traversalCost;
        }
        obstacles.Append(std::move(written));
    }
    return Json::Object{{"class", "MapCollisionsAsset"},
                        {"ground", ToJson(collisions->ground)},
                        {"AllData", obstacles},
                        {"mesh", MapNavigationMesh::Pack(*collisions)}};
}

BakedMaps BakeMaps() {
    Baker baker;
    const std::string folder = engine::Bundle::Packaged("");
    for (auto& file : engine::Files::List(folder, "*.assetbundle")) {
        // "Main_Pond.assetbundle" gives the id "Main_Pond", and what stands before the first
        // underscore, "Main", is the map.
        const std::string id = file.substr(0, file.find('.'));
        const size_t line = id.find('_');
        // A name without an underscore belongs to no map, so such a bundle isn't even opened.
        auto bundle = line == id.npos ? nullptr : engine::Bundle::Open(folder + file);
        // Others may have an underscore too. Without this test they would leave an empty map among
        // the files.
        if (bundle && (bundle->Contains("Ground") || !bundle->Scenes().empty()))
            baker.Add(id.substr(0, line), id, bundle);
    }
    std::map<std::string, Json> files;
    for (auto& [id, database] : baker.databases) {
        files["MapAreaSceneDatabase_" + id + ".json"] = database;
        // Has to come before the stages are moved into the result below.
        files["MapCollisionsAsset_" + id + ".json"] = CollisionsOf(baker.stages[id]);
    }
    files["PropsDatabase.json"] = Json::Object{{"class", "PropsDatabase"}, {"props", baker.props}};
    return {std::move(files), std::move(baker.stages), std::move(baker.areas), std::move(baker.maps),
            std::move(baker.clips)};
}

int LineOf(std::string_view text, std::string_view word) {
    // For a word at the very start, at - 1 wraps round to the largest size_t. That is past the
    // end, so it counts as no letter.
    const auto isLetter = [&](size_t at) {
        return at < text.size() && std::isalnum(static_cast<unsigned char>(text[at]));
    };
    size_t at = text.find(word);
    while (at != text.npos && (isLetter(at - 1) || isLetter(at + word.size()))) at = text.find(word, at + 1);
    return at == text.npos ? 1 : 1 + static_cast<int>(std::ranges::count(text.substr(0, at), '\n'));
}

std::string PlaceOf(engine::Bundle& bundle, const std::string& id, const std::string& file, std::string_view word) {
    // The name needs a dot, as ReadFile takes name and ending apart; without one, substr would
    // throw.
    const size_t end = file.rfind('.');
    const auto text = bundle.ReadFile(file.substr(0, end), file.substr(end));
    return fmt::format("{}/{}:{}", id, file, LineOf(text.value_or(""), word));
}

Clips ClipsOf(const Object& object) {
    Clips clips;
    const bool isWaitedFor = object.Get<MapAnimationPlayer>();
    if (auto* player = object.Get<engine::ClipPlayer>())
        for (auto& [name, clip] : player->clips)
            clips.emplace(name.empty() && clip ? clip->name : name,
                          isWaitedFor && clip && clip->wrap != engine::Wrap::Once);
    return clips;
}

}  // namespace map
