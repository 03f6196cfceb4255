#pragma once

// All animals of the player on the present map. Each waits until there is room for it in a part of the garden, first where the
// player looks, and goes about there. While a story plays they are away, unless it calls one of them; afterwards that one walks
// home from where the story has left it.

#include "game/feature/Prizes.h"
#include "game/features/garden/pets/MapPet.h"
#include "game/features/garden/pets/Pets.h"
#include "game/home/HomeScreen.h"
#include "game/home/MapIdle.h"
#include "game/map/Map.h"
#include "game/story/StoryController.h"
#include "game/views/ViewManager.h"

namespace story {
struct AreaUnlockSystem;
}

namespace features::pets {

// Which area each of so many animals gets, by its place in the list: first one each, then more where there is room.
std::vector<size_t> GetPetAreaSpawnOrder(const std::vector<int>& remainingCapacities, size_t numberToSpawn);

class MapPetController {
public:
    explicit MapPetController(map::Map& map) : map(map) {}
    ~MapPetController() { Clear(); }
    MapPetController(const MapPetController&) = delete;

    void Add(const PetDefinition& pet, bool isNew);  // a new one comes at once, however full it is
    void Clear();
    void Step();
    void TaskStarted();
    void TaskEnded();
    void CallWhoPlays(const story::MapTask& task);
    MapPet* GetPetByType(const std::string& petType) const;
    // Also if that area is full, or it is out already: it goes on there. False: it is not on this map, or nobody gets there.
    bool PlaceIn(map::MapPetArea& area, const std::string& petType);
    // To the spot of the map that is seen under the pointer, where it rests for a while. False: likewise.
    bool SendToPointer(const std::string& petType, bool onFoot);

private:
    struct Pet {
        std::string type;
        Handle<MapPet> pet;
        bool isOut = false;               // it has found a place, also while it is hidden
        std::optional<Vec3> destination;  // the last one; others keep away from it
        bool isSeeking = false;           // the next one, for some frames
    };
    std::vector<map::MapPetArea*> GetPrioritisedPetAreas() const;
    bool PlaceOnMesh(Pet& pet, map::MapPetArea& area);
    bool PlaceSomewhere(Pet& pet);  // however full it is there
    void Call(Pet& pet);
    void TrySpawnPets();
    void SetRandomDestination(Pet& pet);

    map::Map& map;
    std::vector<Pet> pets;
    int runningTasks = 0;
    std::set<std::string> cast;  // ids of all that these tasks move
    double nextTry = 0;
};

struct MapPetSystem : composition::SystemComposer {
    struct Needs {
        map::Map& map;
        map::IMapLoader& loader;
        home::MainMapStateFactory& maps;
        home::MapIdleHandler& quiet;
        PetInventory& inventory;
        InventoryService& items;
        content::IVistelAssetLoader& assets;
        story::StoryEvents& story;
        story::TaskRunEvents& runs;
        Prizes& prizes;
        story::AreaUnlockSystem& places;
        views::UIViewManager& views;
    } needs;
    PROVIDES MapPetController mapPets{needs.map};
    On loaded{needs.loader.MapLoaded, [this] { LoadPets(); }};
    On unloaded{needs.loader.MapUnloaded, [this] { mapPets.Clear(); }};
    On placeCame{needs.map.AreaSceneController.SceneDidLoad, [this](Object& place) { PlaceCame(place); }},
        placeLeaves{needs.map.AreaSceneController.SceneWillUnload, [](Object& place) { PlaceLeaves(place); }};
    On cast{needs.runs.TaskRunStarted, [this](story::TaskRunContext& run) { mapPets.CallWhoPlays(run.Task); }};
    On added{needs.inventory.PetAdded, [this](const PetAddedParameters& pet) { LoadPet(pet); }};
    On stepped{};
    On created{needs.maps.StateCreated, [this](home::MainMapState& state) {
                   stepped = On(state.Stepped, [this, &state](float) {
                       mapPets.Step();
                       IntroduceNew(state);
                   });
               }};
    On started{needs.story.TaskStarted, [this] { mapPets.TaskStarted(); }};
    On ended{needs.story.TaskEnded, [this] { mapPets.TaskEnded(); }};  // also if it was cut off

    // Once the player looks at the map, and what a win has given is his, he sees who has moved in. Those of his other devices he
    // knows.
    std::vector<std::string> newcomers{};
    std::set<std::string> welcomed{};  // in a view of their own: they are shown without words
    On celebrated{needs.prizes.Celebrated, [this](auto& petType) { welcomed.insert(petType); }};
    Fiber introduction{FiberBucket::Update};
    void IntroduceNew(home::MainMapState& state);
    Routine<> IntroduceAll(std::weak_ptr<home::MainMapState> state);
    Routine<> Introduce(std::string petType);

    void PlaceCame(const Object& place) const;
    static void PlaceLeaves(const Object& place);
    void LoadPets();
    void LoadPet(const PetAddedParameters& added);
};

ENUMVALUES("PetsOnMap") std::vector<std::string> PetsOnMap();
COMMAND("pet", "An animal walks to where the pointer is, or is there at once: pet Rabbit [true]") std::string SendPet(
    MapPetController& pets, SCHEMAENUM("PetsOnMap") const std::string& pet, bool atOnce = false);

}  // namespace features::pets
