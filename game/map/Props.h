#pragma once

// Things that the player has a say in: a fountain that is of stone, a golden can or a well.
//
//     prop Fountain 120,0,-340 id=Fountain
//         variation Stone id=1 sprite=FountainStone icon=FountainStone
//         variation Can id=2 sprite=FountainCan icon=FountainCan objects=[Lilies]
//         piece Lilies 20,0,-30 sprite=Lilies
//
// A prop shows one of its variations: the variation's own object and those that it names. What no variation names is
// always there. Which one the player has chosen is in the PropsModel; the PropController puts it on the map.

#include "game/foundation/Routine.h"
#include "game/map/Components.h"

namespace engine {
class Texture;
}

namespace map {

class PropsModel;

// On an object below the prop, whose name is that of the variation.
class COMPONENT() MapPropVariation : public Component {
public:
    FIELD() int id = -1;                       // one of its own within the prop; this is what is saved
    FIELD() std::string theme;                 // empty: the main one, which needs no unlocking
    FIELD() std::string icon;                  // sprite on its button; without one the player is never offered it
    FIELD() std::vector<std::string> objects;  // below the prop, shown with it

    const std::string& Name() const { return GetObject().name; }
    bool IsPickable() const { return !icon.empty(); }
    bool IsMainTheme() const { return theme.empty(); }
    Handle<engine::Texture> LoadIcon() const;  // none while its place is not there
};

// Components on a prop or on what a variation shows, for the moments of a change.
class IMapPropBuildAnimatable {
public:
    virtual ~IMapPropBuildAnimatable() = default;
    virtual void BuildInitialize(bool isTeardown) = 0;  // all of them, before any begins to move
    virtual Routine<> Build(bool isTeardown) = 0;
};
class IMapPropSelectionAnimatable {
public:
    virtual ~IMapPropSelectionAnimatable() = default;
    virtual Routine<> PlaySelectionAnimation() = 0;
};
class IMapPropTeardownAnimatable {
public:
    virtual ~IMapPropTeardownAnimatable() = default;
    virtual Routine<> Teardown() = 0;
};

class COMPONENT() MapProp : public MapComponent {
public:
    FIELD() int defaultVariationID = 0;  // while nothing has been chosen
    FIELD() std::string question;        // for the player who chooses: "Which fountain?"
    FIELD() bool isFree = false;         // he builds it himself, with a tap; no task does

    Event<MapProp&> VariationChanged;  // also when it has been built
    Event<MapProp&> ChooseFlowStarted;

    using Predicate = std::function<bool(const MapPropVariation&)>;

    const std::vector<Handle<MapPropVariation>>& Variations() const;  // in the order in which they were authored
    MapPropVariation* GetVariation(int id) const;                     // the first of that id
    bool ContainsVariationId(int id) const { return GetVariation(id); }
    MapPropVariation* FirstPickableVariation() const;
    MapPropVariation* DefaultVariation() const { return GetVariation(defaultVariationID); }
    // What the player may choose: of the main theme, unlocked, or accepted by the predicate.
    std::vector<MapPropVariation*> GetAllSelectableVariations(const PropsModel& model,
                                                              const Predicate& predicate = {}) const;
    std::vector<Object*> GetActiveSceneObjectsInVariation(const MapPropVariation& variation) const;

    MapPropVariation* CurrentVariation() const;
    int CurrentVariationId() const;                     // -1: none
    bool IsBuilt() const;                               // it has a look that the player may choose
    void SetCurrentVariation(MapPropVariation* shown);  // with none all stays as it looks
    bool SetCurrentVariation(int id);                   // false if there is none of that id
    bool UpdateToDefault();
    void ShowObject(bool hasLook);  // hidden for want of a look, it comes back with the next one

    Routine<> PlaySelectionAnimation();
    Routine<> PlayTeardownAnimation();
    Routine<> WaitForBuildAnimation();  // plays it
    bool IsPlayingBuildAnimation() const { return isPlayingBuildAnimation; }

    void Merge(MapProp& other);  // takes over its objects and variations

protected:
    void Initialized() override { CurrentVariation(); }

private:
    Routine<> LockZSortingAndAnimate(std::vector<Routine<>> animations);

    mutable std::optional<std::vector<Handle<MapPropVariation>>> variations;
    mutable Handle<MapPropVariation> current;
    std::vector<Handle<Object>> animated;  // whose components join in a change
    bool isPlayingBuildAnimation = false, isWithoutLook = false;
};

// Does something to its object whenever a prop has changed its look.
class MapPropModifier : public Component {
public:
    FIELD() Handle<MapProp> sourceMapProp;  // none: the prop beside it

protected:
    virtual void Run(const MapPropVariation& currentVariation) = 0;
    void Created() override;

private:
    On changed;
};

// What grows round a thing, and belongs only to some of its looks:
//
//     object Wild +PropSurroundings sourceMapProp=/Fountain looks=[0]
//         piece Thistles 1216,0,-978
class COMPONENT() PropSurroundings : public MapPropModifier {
public:
    FIELD() std::vector<int> looks;

protected:
    void Run(const MapPropVariation& currentVariation) override;
};

}  // namespace map
