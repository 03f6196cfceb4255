#include "game/map/PropParts.h"

#include "game/map/Pictures.h"

namespace map {

namespace {

std::vector<Handle<MapPropPart>> PartsOf(const MapProp& prop) {
    std::vector<Handle<MapPropPart>> parts;
    for (auto& child : prop.GetObject().Children())
        if (auto* part = child->Get<MapPropPart>()) parts.emplace_back(part);
    return parts;
}

}  // namespace

MapArea* AreaWithPicturesOf(const Object& object) {
    for (const Object* one = &object; one; one = one->Parent()) {
        if (auto* area = one->Get<MapArea>()) return area;
        if (auto* part = one->Get<MapPropPart>(); part && part->owner)
            return AreaWithPicturesOf(part->owner->GetObject());
    }
    return nullptr;
}

MapProp* TakeOut(MapProp& gone, MapProp& holder) {
    MapProp* left = &holder == &gone ? nullptr : &holder;
    if (!left)
        for (auto& part : PartsOf(gone))
            if (part->owner && part->owner != &gone) left = part->owner.Get();
    if (!left) return nullptr;
    if (left != &holder) left->Merge(gone);
    for (auto& part : PartsOf(*left))
        if (part->owner == &gone) part->GetObject().DestroyNow();
    return left;
}

}  // namespace map
