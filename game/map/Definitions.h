#pragma once

// Which maps there are, how they are looked at, and small records that all of the map share.

#include "engine/base/Asset.h"
#include "engine/scene/Template.h"
#include "game/foundation/Assets.h"
#include "game/foundation/Collections.h"

namespace map {

struct MapDefinition {
    FIELD() std::string ID;
    FIELD() std::string Type;
    FIELD() Vec2 start{0, 0};  // where the camera looks at first, on the map's pictures
};

struct MapAreaIDAssignment {
    FIELD() std::string areaName;
    FIELD() std::string mapId;
};

// Comes with the content: it may name maps that this version was not shipped with.
class ASSET() MapsSetup : public engine::DataAsset {
public:
    static constexpr auto DefaultMapID = "Main";

    FIELD() std::vector<std::string> mapIDs;  // where there are no definitions
    FIELD() std::vector<MapDefinition> mapDefinitions;
    FIELD() std::vector<MapAreaIDAssignment> mapAreaAssignments;  // all other areas are the default map's

    std::vector<std::string> MapIDs() const;
    const MapDefinition* GetMapDefinition(std::string_view mapID) const;
    bool MapIDExists(std::string_view mapID) const { return GetMapDefinition(mapID); }
    const std::string& GetMapType(std::string_view mapID) const;  // throws if there is none
    std::string GetMapIDForArea(std::string_view areaName) const;
};

// What is on a map whatever areas are loaded, such as the people.
struct RootObject {
    FIELD() std::string mapID;  // empty: on every one
    FIELD() Handle<engine::Template> object;
};

class ASSET() RootObjectsDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<RootObject> rootObjects;
};

// Which chapters and areas come with the game; all others are downloaded.
struct StreamingSettings {
    FIELD() int NumChaptersToIncludeInBuilds = 1;
    FIELD() std::vector<int> AdditionalChaptersToIncludeInBuilds;
    FIELD() std::vector<std::string> LocalAreas;
    FIELD("AllAreasAreLocal") bool AllChaptersAreLocal = false;

    bool IsChapterLocal(int chapter) const {
        return AllChaptersAreLocal || chapter <= NumChaptersToIncludeInBuilds ||
               Contains(AdditionalChaptersToIncludeInBuilds, chapter);
    }
    bool IsAreaLocal(const std::string& areaName) const { return Contains(LocalAreas, areaName); }
};

class ASSET("SproutworkSetup") SproutworkSetup : public engine::DataAsset {
public:
    static SproutworkSetup& Get() { return SingletonAsset<SproutworkSetup>::Instance(); }
    FIELD() bool choosePropHidesBars = false;
    FIELD() bool animateAllPropChanges = true;
    FIELD() Handle<engine::Template> defaultObjectsTemplate;  // what every map has: the camera
    FIELD() StreamingSettings streamingSettings;
};

// The map is seen from one direction. All its pictures lie in planes across that direction: their x and y are those of
// the screen, a unit is a pixel at the middle zoom. A point of the ground is seen where this takes it:
//
//     Vec3 onPicture = ClientGameSetup::Get().FromWorld(bench.Position());        // z: how far away
class ASSET("ClientGameSetup") ClientGameSetup : public engine::DataAsset {
public:
    static ClientGameSetup& Get() { return SingletonAsset<ClientGameSetup>::Instance(); }
    FIELD() Vec3 viewAngles{36.87f, -45, 0};
    FIELD() float camTopHeight = 400;  // nothing on the map is higher
    FIELD() float camBottomHeight = -50;

    const Quaternion& Rotation() const { return rotation; }
    Vec3 ToWorld(const Vec3& point) const { return rotation * point; }
    Vec3 FromWorld(const Vec3& point) const { return glm::inverse(rotation) * point; }
    Vec3 Forward() const { return rotation * Vec3(0, 0, 1); }
    Vec3 OnGround(Vec2 onPicture) const;  // the point of the ground that is seen there
    void AfterLoad() override { rotation = engine::FromAngles(viewAngles); }

private:
    Quaternion rotation = engine::FromAngles(viewAngles);
};

// Where a task puts somebody, and which way he looks.
struct Location {
    FIELD() Vec3 Position{0, 0, 0};
    FIELD() float Rotation = 0;  // degrees about the vertical axis

    Vec3 Direction() const { return engine::FromAngles({0, Rotation, 0}) * Vec3(1, 0, 0); }
    Vec3 GetArrowEnd(float distance) const { return Position + Direction() * distance; }
};

}  // namespace map
