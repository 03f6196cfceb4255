#pragma once

// Small marks on things of the map: what holds a bubble, what belongs to people, and a part of a place that stays pale for good.

#include "game/map/Pictures.h"

namespace map {

class COMPONENT() MapPropMarkerWidget : public engine::Component {
public:
    FIELD() Handle<Object> bubble;
};

class COMPONENT() MapCharactersArea : public MapComponent {};

class COMPONENT() AreaSectionLockComponent : public engine::Component {
public:
    FIELD() Color pale{0.62f, 0.66f, 0.76f, 1};

protected:
    void Started() override;
};

}  // namespace map
