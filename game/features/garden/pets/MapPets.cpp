#include "game/features/garden/pets/MapPets.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Random.h"
#include "game/map/MapCamera.h"
#include "game/map/Opening.h"
#include "game/story/Places.h"
#include "game/ui/UICamera.h"
#include "game/views/ViewManager.h"

namespace features::pets {

static const Category category = "MapPets";

std::vector<size_t> GetPetAreaSpawnOrder(const std::vector<int>& remainingCapacities, size_t numberToSpawn) {
    std::vector<size_t> order;
    for (int level = 1; order.size() < numberToSpawn; ++level) {
        const size_t before = order.size();
        for (size_t i = 0; i < remainingCapacities.size(); ++i)
            if (remainingCapacities[i] >= level) order.push_back(i);
        if (order.size() == before) break;
    }
    return order;
}

// ---- Where they may be ----

std::vector<map::MapPetArea*> MapPetController::GetPrioritisedPetAreas() const {
    auto areas = map.AreasService.IterateComponents<map::MapPetArea>();
    std::erase_if(areas, [](auto* area) { return !area->IsOffered(); });
    const Vec2 middle = map.Camera.View().Center();
    std::ranges::stable_sort(areas, {}, [&](auto* area) {
        const Rect seen = area->SeenAt();
        return std::pair(!map.Camera.Sees(seen), glm::distance(seen.Center(), middle));
    });
    return areas;
}

bool MapPetController::PlaceOnMesh(Pet& pet, map::MapPetArea& area) {
    const auto geometry = area.Geometry();
    const auto place = map.Navigation.FindClosestPosition(geometry.GetRandomPosition());
    if (!place) return false;
    --area.RemainingCapacity;
    pet.pet->AssignedAreaGeometry = geometry;
    pet.pet->AssignedAreaBlocker = area.Blocker();
    pet.pet->WarpTo(*place);
    pet.pet->GetObject().SetActive(runningTasks == 0);
    const bool wasOut = std::exchange(pet.isOut, true);
    if (wasOut)
        Log::Info(category, "Moved {} to mesh in area {}", pet.type, area.OwnerArea());
    else
        Log::Info(category, "Placed {} on mesh in area {}", pet.type, area.OwnerArea());
    return true;
}

bool MapPetController::PlaceSomewhere(Pet& pet) {
    return std::ranges::any_of(GetPrioritisedPetAreas(), [&](auto* area) { return PlaceOnMesh(pet, *area); });
}

bool MapPetController::PlaceIn(map::MapPetArea& area, const std::string& petType) {
    const auto found = std::ranges::find(pets, petType, &Pet::type);
    return found != pets.end() && found->pet && PlaceOnMesh(*found, area);
}

bool MapPetController::SendToPointer(const std::string& petType, bool onFoot) {
    constexpr float reach = 100, rest = 20;  // units; seconds
    const auto& view = map::ClientGameSetup::Get();
    const Vec3 pointer = map.Camera.CachedCamera()->ScreenToWorld({engine::Input::MousePosition(), 0}),
               wanted = view.OnGround(Vec2(view.FromWorld(pointer)));
    auto* pet = GetPetByType(petType);
    const auto place = map.Navigation.FindClosestPosition(wanted);
    if (!pet || !place || glm::distance(*place, wanted) > reach) return false;
    if (!onFoot) pet->WarpTo(*place);
    auto way = map.Navigation.GetPath(pet->Position(), *place);
    if (way) pet->SetPath(std::move(*way), rest);
    return way.has_value();
}

// ---- Who is there ----

MapPet* MapPetController::GetPetByType(const std::string& petType) const {
    auto found = std::ranges::find(pets, petType, &Pet::type);
    return found == pets.end() ? nullptr : found->pet.Get();
}

void MapPetController::Add(const PetDefinition& pet, bool isNew) {
    if (!pet.petTemplate || GetPetByType(pet.petType)) return;
    Object& made = pet.petTemplate->Create();
    map.AddArea(made);
    auto* one = made.FindBelow<MapPet>(engine::Inactive::Include);
    if (!one) throw std::logic_error(fmt::format("'{}' is no animal", pet.petType));
    one->GetObject().SetActive(false);
    pets.push_back({.type = pet.petType, .pet = one});
    if (isNew) PlaceSomewhere(pets.back());
    if (cast.contains(map::IdOf(*one))) Call(pets.back());
}

void MapPetController::Clear() {
    for (auto& pet : std::exchange(pets, {})) {
        if (!pet.pet) continue;
        Object* root = &pet.pet->GetObject();
        while (root->Parent()) root = root->Parent();
        map.RemoveArea(*root);
        root->Destroy();
    }
}

void MapPetController::Step() {
    if (!map.Visible() || !map.InteractionEnabled() || runningTasks > 0) return;
    TrySpawnPets();
    for (auto& pet : pets)
        if (pet.isOut && pet.pet && pet.pet->IsReadyForInstructions()) SetRandomDestination(pet);
}

void MapPetController::TrySpawnPets() {
    std::vector<Pet*> waiting;
    for (auto& pet : pets)
        if (!pet.isOut && pet.pet) waiting.push_back(&pet);
    if (waiting.empty() || map.Navigation.IsBuildingMesh() || engine::Clock::Time() < nextTry) return;
    nextTry = engine::Clock::Time() + 1;  // all may be full
    const auto areas = GetPrioritisedPetAreas();
    std::vector<int> capacities;
    for (auto* area : areas) capacities.push_back(area->RemainingCapacity);
    const auto order = GetPetAreaSpawnOrder(capacities, waiting.size());
    foundation::Shuffle(waiting);
    for (size_t i = 0; i < std::min(waiting.size(), order.size()); ++i) PlaceOnMesh(*waiting[i], *areas[order[i]]);
}

// No two of them head for the same spot; who finds none tries again in the next frame, and says so once.
void MapPetController::SetRandomDestination(Pet& pet) {
    const auto seek = [&](const char* why) {
        if (!std::exchange(pet.isSeeking, true)) Log::Warning(category, "{}", why);
    };
    MapPet& one = *pet.pet;
    const auto place = map.Navigation.FindClosestPosition(one.AssignedAreaGeometry.GetRandomPosition());
    if (!place) return seek("Could not find destination");
    for (auto& other : pets)
        if (other.destination && glm::distance(*other.destination, *place) < MapPet::spacing)
            return seek("Rejected destination due to other character");
    pet.isSeeking = false;
    if (auto way = map.Navigation.GetPath(one.Position(), *place)) {
        pet.destination = place;
        one.SetPath(std::move(*way), engine::GlobalRandom::Float(1.5f, 6));
    } else {
        Log::Warning(category, "Pathing failed for {}", pet.type);
        one.Wait(3);
    }
}

// ---- The story ----

void MapPetController::TaskStarted() {
    ++runningTasks;
    for (auto& pet : pets)
        if (pet.pet) pet.pet->GetObject().SetActive(false);
}

void MapPetController::TaskEnded() {
    runningTasks = std::max(0, runningTasks - 1);  // some are passed over, and never began
    if (runningTasks > 0) return;
    for (auto& pet : pets) {
        if (!pet.pet) continue;
        const Vec3 place = pet.pet->Position();
        const bool hasPlayed = cast.contains(map::IdOf(*pet.pet));
        if (hasPlayed && !pet.isOut && PlaceSomewhere(pet)) pet.pet->WarpTo(place);  // there was no room for it before
        auto& blocker = pet.pet->AssignedAreaBlocker;
        pet.pet->GetObject().SetActive(pet.isOut && !(blocker && blocker->IsAreaLocked()));
    }
    cast.clear();
}

void MapPetController::CallWhoPlays(const story::MapTask& task) {
    for (auto* action : task.GetActions()) cast.insert(action->MoveableId());
    for (auto& pet : pets) {
        if (!pet.pet || !cast.contains(map::IdOf(*pet.pet))) continue;
        Log::Warning(category, "Pet not available. Present in task: {}", pet.type);
        Call(pet);
    }
}

// From now on the story says where it is.
void MapPetController::Call(Pet& pet) {
    if (!pet.isOut) PlaceSomewhere(pet);
    pet.pet->GetObject().SetActive(true);
}

// ---- Joined to the game ----

static size_t CountAreas(const Object& place) {
    return place.FindAllBelow<map::MapPetArea>(engine::Inactive::Include).size();
}

void MapPetSystem::PlaceCame(const Object& place) const {
    const std::string name = map::NameOfArea(place);
    if (CountAreas(place) == 0)
        Log::Info(category, "PetAreas not found in {}", name);
    else if (!needs.places.IsOpen(name))
        Log::Info(category, "Failed to add PetArea due to coverage in {}", name);  // until the story opens it
    else
        Log::Info(category, "Added PetAreas from {}", name);
}

void MapPetSystem::PlaceLeaves(const Object& place) {
    for (size_t i = CountAreas(place); i > 0; --i)
        Log::Info(category, "Pet PetArea was unloaded in {}", map::NameOfArea(place));
}

void MapPetSystem::LoadPets() {
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    if (!database) return;
    for (auto& pet : database->petDefinitions)
        if (needs.inventory.IsPetUnlocked(pet.petType)) mapPets.Add(pet, false);
}

void MapPetSystem::LoadPet(const PetAddedParameters& added) {
    const std::string& petType = added.PetType;
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    auto* pet = database ? database->GetPet(petType) : nullptr;
    if (!pet)
        return Log::Warning(category, "Pet added to inventory not available in current database. Pet: {}", petType);
    if (mapPets.GetPetByType(petType))
        return Log::Warning(category, "Pet added to inventory that is already present in map. Pet: {}", petType);
    if (needs.map.CurrentMap.empty()) return;
    mapPets.Add(*pet, true);
    if (added.ShopItemProduct != PetInventory::FromOtherDevice) newcomers.push_back(petType);
}

void MapPetSystem::IntroduceNew(home::MainMapState& state) {
    if (newcomers.empty() || !introduction.IsTerminated() || needs.map.IsStoryPlaying || !state.IsMapIdle() ||
        needs.quiet.IsBusy() || needs.views.GetTopLayerView() != state.UI.ButtonsView())
        return;
    introduction.Start(IntroduceAll(state.weak_from_this()));
    state.StartCustomFlow([this](this auto) -> Routine<> {
        while (!introduction.IsTerminated()) co_await Frame{};
    }());
}

// Without the buttons, which would cover the words.
Routine<> MapPetSystem::IntroduceAll(std::weak_ptr<home::MainMapState> state) {
    OnExit touchable{[this] { needs.map.SetInteractionEnabled(true); }};
    needs.map.SetInteractionEnabled(false);
    if (const auto shown = state.lock()) co_await shown->GetUI().HideUI();
    {
        const ui::InputLock lock;  // a button that is being pressed would open its window over all this
        co_await foundation::Wait{0.4f};
    }
    while (!newcomers.empty()) {
        const std::string petType = newcomers.front();
        newcomers.erase(newcomers.begin());
        co_await Introduce(petType);
    }
    if (const auto shown = state.lock()) co_await shown->GetUI().ShowUI();
}

Routine<> MapPetSystem::Introduce(std::string petType) {
    auto* pet = mapPets.GetPetByType(petType);
    if (!pet || !pet->GetObject().IsActiveInHierarchy()) co_return;
    pet->StepIntoSight();
    const Vec2 place(map::ClientGameSetup::Get().FromWorld(pet->Position()));
    auto& camera = needs.map.Camera;
    constexpr float edge = 0.33f;  // of the view: there the board would be cut off
    const Rect view = camera.View();
    const Vec2 part = (place - Vec2(view.x, view.y)) / Vec2(view.width, view.height);
    const auto smooth = engine::Curve::EaseInOut();
    if (glm::any(glm::lessThan(part, Vec2(edge))) || glm::any(glm::greaterThan(part, Vec2(1 - edge))))
        co_await camera.AnimateFromBounds(camera.Position(), pet->Position(), camera.OrthographicSize(),
                                          camera.OrthographicSize(), 0.7f, smooth, smooth);
    if (!(pet = mapPets.GetPetByType(petType))) co_return;
    pet->OnClicked();
    if (welcomed.contains(petType)) co_return co_await foundation::Wait{1.5f};
    constexpr float above = 130;
    auto* item = needs.items.GetItemMetaData(petType);
    co_await map::ShowOnBoard(L::Format("{0} will now stay in your garden!", item ? L::Get(item->Title) : petType),
                              Vec2(map::ClientGameSetup::Get().FromWorld(pet->Position())) + Vec2(0, above),
                              camera.View());
}

// ---- For developers ----

std::vector<std::string> PetsOnMap() {
    std::vector<std::string> types;
    for (auto* pet : engine::Scene::FindAll<MapPet>()) types.push_back(map::IdOf(*pet));
    return types;
}

std::string SendPet(MapPetController& pets, const std::string& pet, bool atOnce) {
    return pets.SendToPointer(pet, !atOnce) ? "" : "It is not here, or nobody gets there";
}

}  // namespace features::pets
