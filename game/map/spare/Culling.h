#pragma once

// What takes work while nobody sees it may rest: it tells where it is seen, and hears at each move of the camera whether
// it is. In places that are out of sight nobody is told anything. The first thing on the map that wants it gives the map
// one of these:
//
//     MapAreaObjectCulling culling{map};

#include "game/map/Map.h"

namespace map {

class IMapCullable {
public:
    virtual ~IMapCullable() = default;
    virtual bool CanBeCulled() const = 0;
    virtual void SetCulled(bool isOutOfSight) = 0;
    virtual bool IsCulled() const = 0;
    virtual Rect Bounds() const = 0;  // on the map's pictures
};

// What is below it is not there while nobody sees it.
class COMPONENT() RestsUnseen : public engine::Component, public IMapCullable {
public:
    FIELD() Rect seenAt;
    bool CanBeCulled() const override { return true; }
    void SetCulled(bool isOutOfSight) override;
    bool IsCulled() const override { return isCulled; }
    Rect Bounds() const override { return seenAt; }

private:
    bool isCulled = false;
};

class MapAreaObjectCulling {
public:
    explicit MapAreaObjectCulling(Map& map);

private:
    void Update() const;
    Map& map;
    On moved;
};

}  // namespace map
