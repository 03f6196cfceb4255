/*
 * At its start, multiplies the tint of the pictures below it, inactive ones included, by the pale
 * colour.
 */
#include "game/map/spare/PropMarkers.h"

namespace map {

void AreaSectionLockComponent::Started() {
    for (auto* picture : GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include)) {
        picture->tint = picture->tint * pale;
        picture->FieldsChanged();
    }
}

}  // namespace map
