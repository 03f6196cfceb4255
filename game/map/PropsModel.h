#pragma once

// Which look the player has chosen for each prop, and which looks he has unlocked. Props are known by their
// MapObjectID, also while their area is not loaded; -1 means that nothing has been chosen.

#include "engine/base/DateTime.h"
#include "game/composition/SystemComposer.h"
#include "game/content/VistelAssetLoader.h"
#include "game/map/Props.h"
#include "game/persistence/Saved.h"

namespace map {

struct PropState {
    KEY("uv") std::vector<int> UnlockedVariations;
};

struct RECORD("props") PropsPersistableState {
    KEY("sk") std::map<std::string, int> PropSkins;
    KEY("ti") std::map<std::string, engine::DateTime> PropChangeTimestamps;  // UTC
    KEY("ps") std::map<std::string, PropState> PropStates;

    // The later choice wins, and what either side has unlocked stays so.
    void MergeFromOther(const PropsPersistableState& newest, const PropsPersistableState* last);
};

struct PropChangeInfo {
    std::string PropId;
    int PreviousVariationId = -1, NewVariationId = -1;
};

class PropsModel {
public:
    explicit PropsModel(persistence::UserSettings& settings) : saved(settings) {}

    Event<> PropStateChanged;  // everything may have changed
    Event<> VariationUnlocked;
    Event<const PropChangeInfo&> PropSkinChosen;

    int GetPropSkin(const std::string& mapObjectId) const;
    void SetPropSkin(const std::string& mapObjectId, int skin);
    bool SetPropSkinNoSave(const std::string& mapObjectId, int skin);  // true if it is another one
    bool ForgetPropSkin(const std::string& mapObjectId);               // as if he had never chosen; the same
    bool IsVariationUnlocked(const std::string& mapObjectId, int variationId) const;
    void UnlockVariation(const std::string& mapObjectId, int variationId);
    void Save() { saved.Save(); }

    void NotifyPropStateChanged() { PropStateChanged.Raise(); }  // after a change past this model
    void ClearAll();
    void ClearUnlocks();
    void ClearSetVariations();
    bool TryRemoveEmptyKeys();
    // Everything works on this record in place of the player's, until it is none again.
    void SetTemporaryState(PropsPersistableState* state) { temporary = state; }

private:
    PropsPersistableState& State() const { return temporary ? *temporary : *saved; }
    persistence::Saved<PropsPersistableState> saved;
    PropsPersistableState* temporary = nullptr;
};

// All props of all maps, for those who can't wait for an area. Made by the build from the areas.
struct PropVariationInfo {
    FIELD() int id = -1;
    FIELD() std::string name;
    FIELD() std::string theme;
    FIELD() bool isPickable = false;
};
struct PropInfo {
    FIELD() std::string id;
    FIELD() std::string area;
    FIELD() Vec3 position{0, 0, 0};  // where it stands, and what is seen of it: known also while its place is not there
    FIELD() Rect seenAt;
    FIELD() bool isFree = false;  // the player builds it whenever he likes; see MapProp
    FIELD() std::vector<PropVariationInfo> variations;
    const PropVariationInfo* GetVariation(int id) const;
    const PropVariationInfo* GetFirstPickableVariation(std::string_view theme = {}) const;
};
class ASSET() PropsDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<PropInfo> props;
    const PropInfo* GetProp(std::string_view propId) const;  // the last of that id
};

// Puts the chosen looks on the props of the areas that are loaded.
class MapPropController {
public:
    explicit MapPropController(PropsModel& model) : Model(model) {}

    PropsModel& Model;
    void AddArea(Object& area);
    void RemoveArea(Object& area);
    void ApplyAllPropStates();

private:
    void ApplyPropState(MapProp& prop);
    bool Show(MapProp& prop, const std::string& id);
    std::map<std::string, Handle<MapProp>> props;
    On changed{Model.PropStateChanged, [this] { ApplyAllPropStates(); }};
};

struct PropsSystemComposer : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
    } needs;
    PROVIDES PropsModel propsModel{needs.settings};
    PROVIDES MapPropController mapPropController{propsModel};
};

}  // namespace map
