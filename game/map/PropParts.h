#pragma once

// A thing may stand in several places of the map, with some of its looks in each. The first place that comes has them all, and shows
// each with the pictures of the place that brought it.

#include "game/map/Props.h"

namespace map {

class MapArea;

// On what a thing has taken over from its part in another place.
class COMPONENT() MapPropPart : public Component {
public:
    Handle<MapProp> owner;
};

MapArea* AreaWithPicturesOf(const Object& object);

// Its place goes, and its looks with it. Who has the rest now; none if nothing is left.
MapProp* TakeOut(MapProp& gone, MapProp& holder);

}  // namespace map
