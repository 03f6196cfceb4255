#pragma once

// The areas that are loaded now, and the way to the objects in them.
//
//     if (auto* fountain = map.AreasService.GetMapComponent<MapProp>("Fountain")) …
//     for (auto* moveable : map.AreasService.IterateComponents<MapMoveable>()) …
//     Handle<MapMoveable> pemmet = co_await areas.WaitForComponentToBeLoaded<MapMoveable>("Pemmet");
//
// An area is the root object of its template. Of two objects with one id the one that was there first counts.

#include "game/content/VistelAssetLoader.h"
#include "game/foundation/Routine.h"
#include "game/map/Components.h"

namespace map {

class MapAreasService {
public:
    explicit MapAreasService(content::IVistelAssetLoader& assets) : assets(assets) {}

    Event<Object&> MapAreaAdded, MapAreaRemoved;

    void AddArea(Object& area);
    void RemoveArea(Object& area);
    Object* GetArea(std::string_view name) const;  // the first of that name
    bool IsAreaVisible(std::string_view name) const;
    bool Visible() const;  // true without an area
    void SetVisible(bool visible);

    template <class T> T* GetMapComponent(std::string_view id) const {
        auto* object = Find(id);
        return object ? object->Get<T>() : nullptr;
    }
    template <class T> T* FindObjectWithComponent() const {  // only among objects with an id
        for (auto& [id, found] : ids)
            if (auto* component = found ? found->GetObject().template Get<T>() : nullptr) return component;
        return nullptr;
    }
    template <class T> std::vector<T*> IterateComponents() const {  // those of inactive objects too
        std::vector<T*> all;
        for (auto& area : areas)
            if (area)
                for (auto* one : area->template FindAllBelow<T>(engine::Inactive::Include)) all.push_back(one);
        return all;
    }
    // Of the object, once there is one with this id; none if that has no T. Never gives up.
    template <class T> Routine<Handle<T>> WaitForComponentToBeLoaded(std::string id) const {
        while (!Find(id)) co_await Frame{};
        co_return GetMapComponent<T>(id);
    }

    std::string GetMapIDForArea(const std::string& areaName) const;

private:
    Object* Find(std::string_view id) const;
    void IndexObjects();

    content::IVistelAssetLoader& assets;
    std::vector<Handle<Object>> areas;
    std::map<std::string, Handle<MapObjectID>, std::less<>> ids;
};

// The name of an area's root, without what copying has added.
std::string NameOfArea(const Object& area);

}  // namespace map
