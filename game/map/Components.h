#pragma once

// What the objects of the map are made of. Read Map.h first.
//
// An area is a template whose objects carry map components. When it has loaded, all of them are told which map they are
// on, in passes, so that a component finds its neighbours ready:
//
//     class COMPONENT() Weathercock : public MapComponent {
//     protected:
//         void Initialized() override { wind = OwnerMap->Wind(); }
//     };
//
// Whatever others look for carries a MapObjectID: tasks, saved looks and the camera know things by their ids.

#include "engine/scene/Object.h"
#include "game/foundation/Names.h"

namespace map {

using engine::Component;
using engine::Object;

class Map;
using IMap = Map;

enum class MapComponentInitializationOrder { Default = 0, Second = 1, Last = 1000 };

class MapComponent : public Component {
public:
    IMap* OwnerMap = nullptr;  // from Initialize on

    void Initialize(IMap* map) {
        OwnerMap = map;
        Initialized();
    }
    virtual MapComponentInitializationOrder IntializationOrder() const {
        return MapComponentInitializationOrder::Default;
    }

protected:
    virtual void Initialized() {}
};

// All components in and below the area, pass by pass, those of inactive objects too.
void InitializeMapComponents(Object& area, IMap* map);

class COMPONENT() MapObjectID : public MapComponent {
public:
    FIELD() std::string id;  // empty: its object's name
    const std::string& Id() const { return id.empty() ? GetObject().name : id; }
};

// The id of the object that a component is on; empty if it has none.
std::string IdOf(const Component& component);

// Tasks switch it on and off. Switching off waits for the next frame, unless it is forced.
class COMPONENT() MapDisablable : public MapComponent {
public:
    FIELD() bool disableByDefault = false;
    FIELD() bool enableOnPlace = true;  // when a task puts it somewhere

    void Enable() {
        shouldDisable = false;
        GetObject().SetActive(true);
    }
    void Disable(bool forceNow) {
        shouldDisable = true;
        if (forceNow) GetObject().SetActive(false);
    }
    void Switch(bool isOn) { isOn ? Enable() : Disable(false); }

protected:
    void Initialized() override { shouldDisable |= disableByDefault; }
    void Update() override {
        if (shouldDisable) GetObject().SetActive(false);
    }

private:
    bool shouldDisable = false;
};

class COMPONENT() MapIgnoreClick : public MapComponent {};  // taps go through its pictures

// On the root of an area: the layer for all below it, in place of the map's.
class COMPONENT() MapObjectCustomLayer : public Component {
public:
    FIELD() int customLayer = 0;
};

// Where the speech bubble of who speaks is held.
class IMapSpeakerPositionable : public MapComponent {
public:
    virtual Vec3 GetWorldPosition() const = 0;
    virtual void CalculateBonePosition() {}
};

}  // namespace map
