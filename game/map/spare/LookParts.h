#pragma once

// What belongs to the looks of a thing, also to those that are not shown:
//
//     for (auto* picture : FindInAllLooks<MapProjectedImage>(fountain)) …            // each of them once

#include "game/map/Props.h"

namespace map {

template <class T> std::set<T*> FindInLook(const MapProp& prop, const MapPropVariation& look) {
    std::set<T*> found;
    for (auto* object : prop.GetActiveSceneObjectsInVariation(look))
        for (auto* one : object->FindAllBelow<T>(engine::Inactive::Include)) found.insert(one);
    return found;
}

template <class T> std::set<T*> FindInAllLooks(const MapProp& prop) {
    std::set<T*> found;
    for (auto& look : prop.Variations())
        if (look) found.merge(FindInLook<T>(prop, *look));
    return found;
}

}  // namespace map
