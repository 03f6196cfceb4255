#include "game/map/PropsModel.h"

#include "engine/base/DateTime.h"
#include "game/foundation/Collections.h"
#include "game/foundation/Logging.h"
#include "game/map/PropParts.h"

namespace map {

// ---- The record ----

void PropsPersistableState::MergeFromOther(const PropsPersistableState& newest, const PropsPersistableState*) {
    for (auto& [id, skin] : newest.PropSkins) {
        const auto theirs = newest.PropChangeTimestamps.find(id);
        const auto ours = PropChangeTimestamps.find(id);
        const bool areTheirs = theirs != newest.PropChangeTimestamps.end(),
                   areOurs = ours != PropChangeTimestamps.end();
        const bool isLater = areTheirs && (!areOurs || theirs->second >= ours->second);
        if ((areTheirs || areOurs) && !isLater && PropSkins.contains(id)) continue;
        PropSkins[id] = skin;
        PropChangeTimestamps[id] = areTheirs ? theirs->second : engine::DateTime::UtcNow();
    }
    for (auto& [id, state] : newest.PropStates) {
        auto& unlocked = PropStates[id].UnlockedVariations;
        for (int variation : state.UnlockedVariations)
            if (!Contains(unlocked, variation)) unlocked.push_back(variation);
    }
}

// ---- The model ----

int PropsModel::GetPropSkin(const std::string& mapObjectId) const {
    auto& skins = State().PropSkins;
    auto found = skins.find(mapObjectId);
    return found == skins.end() ? -1 : found->second;
}

void PropsModel::SetPropSkin(const std::string& mapObjectId, int skin) {
    SetPropSkinNoSave(mapObjectId, skin);
    Save();
}

bool PropsModel::SetPropSkinNoSave(const std::string& mapObjectId, int skin) {
    if (mapObjectId.empty()) {
        Log::Error("PropsPersistableState", "mapObjectId not allowed to be empty or null");
        return false;
    }
    const int previous = GetPropSkin(mapObjectId);
    if (skin == previous) return false;
    State().PropSkins[mapObjectId] = skin;
    auto& changed = State().PropChangeTimestamps[mapObjectId];  // the next choice is later, whatever the clock says
    changed = std::max(engine::DateTime::UtcNow(), changed.AddSeconds(1));
    PropSkinChosen.Raise({mapObjectId, previous, skin});
    return true;
}

bool PropsModel::ForgetPropSkin(const std::string& mapObjectId) {
    State().PropChangeTimestamps.erase(mapObjectId);
    return State().PropSkins.erase(mapObjectId) > 0;
}

bool PropsModel::IsVariationUnlocked(const std::string& mapObjectId, int variationId) const {
    auto& states = State().PropStates;
    auto found = states.find(mapObjectId);
    return found != states.end() && Contains(found->second.UnlockedVariations, variationId);
}

void PropsModel::UnlockVariation(const std::string& mapObjectId, int variationId) {
    auto& unlocked = State().PropStates[mapObjectId].UnlockedVariations;
    if (!Contains(unlocked, variationId)) unlocked.push_back(variationId);
    VariationUnlocked.Raise();
}

void PropsModel::ClearAll() {
    ClearSetVariations();
    ClearUnlocks();
}
void PropsModel::ClearUnlocks() { State().PropStates.clear(); }
void PropsModel::ClearSetVariations() {
    State().PropSkins.clear();
    State().PropChangeTimestamps.clear();
}
bool PropsModel::TryRemoveEmptyKeys() {
    const size_t skins = State().PropSkins.erase(""), times = State().PropChangeTimestamps.erase("");
    return skins || times;
}

// ---- The database ----

const PropVariationInfo* PropInfo::GetVariation(int id) const {
    const auto found = std::ranges::find(variations, id, &PropVariationInfo::id);
    return found == variations.end() ? nullptr : &*found;
}

const PropVariationInfo* PropInfo::GetFirstPickableVariation(std::string_view theme) const {
    auto found = std::ranges::find_if(variations, [&](auto& one) { return one.isPickable && one.theme == theme; });
    return found == variations.end() ? nullptr : &*found;
}

const PropInfo* PropsDatabase::GetProp(std::string_view propId) const {
    for (auto& prop : std::views::reverse(props))
        if (prop.id == propId) return &prop;
    return nullptr;
}

// ---- On the map ----

void MapPropController::AddArea(Object& area) {
    const auto added = area.FindAllBelow<MapProp>(engine::Inactive::Include);
    for (auto* prop : added) {
        const std::string id = IdOf(*prop);
        if (id.empty()) continue;
        auto& known = props[id];
        // One prop may be spread over several areas: the first takes over what the others have of it.
        if (known && known != prop) {
            known->Merge(*prop);
            ApplyPropState(*known);
        } else {
            known = prop;
        }
    }
    for (auto* prop : added) ApplyPropState(*prop);
}

void MapPropController::RemoveArea(Object& area) {
    for (auto* prop : area.FindAllBelow<MapProp>(engine::Inactive::Include)) {
        const auto found = props.find(IdOf(*prop));
        if (found == props.end() || !found->second) continue;
        if (auto* left = TakeOut(*prop, *found->second)) {
            found->second = left;
            ApplyPropState(*left);
        } else {
            props.erase(found);
        }
    }
}

bool MapPropController::Show(MapProp& prop, const std::string& id) {
    const int chosen = Model.GetPropSkin(id);
    if (chosen == -1) return prop.UpdateToDefault();
    const auto known = props.find(id);  // it may have taken over all looks of this one
    MapProp& holder = prop.Variations().empty() && known != props.end() && known->second ? *known->second : prop;
    return holder.SetCurrentVariation(chosen) ||
           (prop.FirstPickableVariation() && prop.SetCurrentVariation(prop.FirstPickableVariation()->id));
}

// Without a look to show it is hidden.
void MapPropController::ApplyPropState(MapProp& prop) {
    const std::string id = IdOf(prop);
    if (!id.empty()) prop.ShowObject(Show(prop, id));
}

void MapPropController::ApplyAllPropStates() {
    for (auto& [id, prop] : props)
        if (prop) Show(*prop, id);
}

}  // namespace map
