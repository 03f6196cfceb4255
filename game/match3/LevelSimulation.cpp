#include "game/match3/LevelSimulation.h"

#include "engine/base/Log.h"
#include "game/match3/Blockers.h"
#include "game/match3/Collectables.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/Explosives.h"
#include "game/match3/GoldNuggets.h"
#include "game/match3/Health.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/LevelAnalytics.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/Score.h"
#include "game/match3/Shuffle.h"
#include "game/match3/Spreadables.h"
#include "game/match3/SwitchCollectables.h"
#include "game/match3/TargetEvaluation.h"

namespace match3 {

LevelSimulation::LevelSimulation(const EntityTemplateDatabase& database, LevelSimulationEvents* events, Mode mode)
    : database(database), events(events), mode(mode) {
    CreateGameSystems();
    for (auto& system : world.Systems())
        if (auto* found = dynamic_cast<IPostUpdateSystem*>(system.get())) postUpdateSystems.push_back(found);
    if (events) events->SimulationInitialized.Raise(*this);
}

LevelSimulation::~LevelSimulation() {
    world.Destroy();
    if (events) events->SimulationDestroyed.Raise(*this);
}

// The order in which the systems act, which decides what happens on the board.
void LevelSimulation::CreateGameSystems() {
    const bool play = mode == Mode::Play;
    world.AddSystem<CellNeighborSystem>();
    world.AddSystem<ClickSystem>();
    world.AddSystem<CellLookupSystem>();
    if (play) world.AddSystem<TopCellSpawnerSystem>();
    world.AddSystem<GravitySystem>(play);
    if (play) world.AddSystem<RandomPieceColorerSystem>(Random);
    world.AddSystem<ColorableMatchSystem>();
    world.AddSystem<RocketDirectionInClustersSystem>(Random);
    world.AddSystem<PowerMatchSystem>();
    world.AddSystem<ContainerHealthSystem>();
    world.AddSystem<SpawnerSystem>(*this);
    world.AddSystem<ExplosiveSystem>();
    if (play) world.AddSystem<ShuffleSystem>(Random);
    world.AddSystem<CellElementAlignerSystem>();
    world.AddSystem<LayerBlockerSystem>();
    world.AddSystem<HealableSystem>();
    world.AddSystem<AutoAttackSystem>();
    world.AddSystem<ClickPieceMergerSystem>(*this);
    world.AddSystem<ClickableMatchAttackSystem>();
    world.AddSystem<GathererAttackSystem>();
    world.AddSystem<HittableColorChangerSystem>(Random);
    world.AddSystem<HittableColorChangerRepeatableSystem>();
    world.AddSystem<AttackSystem>(database.Rays());
    world.AddSystem<SpreadableSystem>(*this);
    world.AddSystem<TargetAttackedPieceCreatorSystem>(*this);
    world.AddSystem<HittableColorerSystem>(*this);
    world.AddSystem<DamageHitSystem>();
    world.AddSystem<ContainerDamageSystem>();
    world.AddSystem<GathererSystem>();
    world.AddSystem<SpawnerWasKilledSystem>();
    world.AddSystem<SwitchCollectablePrioritySystem>(Random);
    if (play) world.AddSystem<CollectableSystem>();
    world.AddSystem<CellElementResetCellSystem>();
    world.AddSystem<CollectSlotAssignSystem>();
    world.AddSystem<CollectSlotCollectSystem>();
    world.AddSystem<HittableSpawnerSystem>(*this);
    world.AddSystem<ScoreSystem>();
    world.AddSystem<KillSystem>();
    world.AddSystem<RegionSystem>();
    world.AddSystem<TeleportLocationSystem>();
    world.AddSystem<ContiguousBlockerSystem>();
    world.AddSystem<GoalSystem>();
    world.AddSystem<OutOfHealthSystem>();
    world.AddSystem<LockAndKeySystem>(*this, play);
    world.AddSystem<GoldNuggetSystem>(Random);
    world.AddSystem<MultiColorBlockerSystem>(*this);
    world.AddSystem<EvaluatedTargetsSystem>(*this);
    if (play) world.AddSystem<LevelAnalyticsDataGatherSystem>(*this);

    collected = On(System<CollectSlotCollectSystem>().CollectGoalCollected, [this] { CollectGoalCollected.Raise(); });
    merged = On(System<ClickPieceMergerSystem>().EntityCreatedFromMerge,
                [this](Entity& created) { stats.OnPieceMerged(created); });
    attackActivated = On(System<ClickableMatchAttackSystem>().AttackActivated, [this] { OnAttackActivated(); });
}

void LevelSimulation::OnAttackActivated() {
    System<SpawnerSystem>().ResetTypeCounters();
    ++turnCounter;
    if (clickResultedInAnAttack) clickResultedInAnAttack();
}

void LevelSimulation::LoadLevel(const match3::Level& loaded, int seed, int maxMatchGroupSize) {
    world.InitializeSystems();
    level = &loaded;
    System<RegionSystem>().Reset();
    world.Clear();
    world.FreeRemoved();
    Random.Reset(seed);  // the old board may still draw as it goes
    BlockerRandom.Reset(seed);

    for (const Level::Element& element : loaded.elements) CreateElement(element.id, element.json);
    LinkElementsToCells();

    System<ColorableMatchSystem>().MaxGroupSize = maxMatchGroupSize;
    if (auto* spawners = world.GetSystem<TopCellSpawnerSystem>()) {
        spawners->DefaultSpawnTypes = loaded.SpawnTypes();
        CreateCollectGoals();
    }
    if (events) events->OnPostLevelSerialization.Raise(loaded);
    world.Update(0);
}

void LevelSimulation::CreateElement(const std::string& id, std::string_view json) {
    if (Entity* piece = CreatePieceAt(id, {0, 0})) DeserializeComponentsFromJson(*piece, json, true);
}

void LevelSimulation::LinkElementsToCells() {
    std::unordered_map<Point, Cell*> cells;
    for (Entity* entity : world.Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        if (cell && entity->HasComponent<BoardPosition>()) cells.try_emplace(cell->Position(), cell);
    }
    for (Entity* entity : world.Entities()) {
        auto* element = entity->GetComponent<CellElement>();
        auto* position = entity->GetComponent<BoardPosition>();
        if (!element || !position) continue;
        auto anchor = cells.find(position->Position());
        if (anchor == cells.end()) continue;
        element->SetCell(anchor->second);
        // The cells don't know their neighbours yet, so a large element has reached only its anchor.
        const Point size = element->Size.Min(Point(match3::Level::MaxSide));
        for (int x = 0; x < size.x; ++x) {
            for (int y = 0; y < size.y; ++y) {
                auto covered = cells.find(position->Position() + Point(x, y));
                if (covered != cells.end() && covered != anchor) covered->second->AddElement(*element);
            }
        }
    }
}

void LevelSimulation::CreateCollectGoals() {
    for (size_t i = 0; i < level->collectGoals.size(); ++i) world.CreateEntity().AddComponent<CollectSlot>();
    for (size_t i = 0; i < level->collectGoals.size(); ++i) {
        const auto& [type, count] = level->collectGoals[i];
        const EntityTemplate* found = database.FindTemplate(type.id);
        if (!found) continue;
        Entity& goal = world.CreateEntity();
        // Without a colour of its own it counts all of them.
        if (found->HasComponent<Colorable>()) goal.AddComponent<Colorable>()->SetColor(ColorType::Random);
        if (auto* composite = found->GetLogicComponent<CompositeGoal>()) {
            goal.AddComponent<CompositeGoal>()->wantedTypes = composite->wantedTypes;
        }
        goal.AddComponent<Identifiable>()->Id = type.id;
        DeserializeComponentsFromJson(goal, type.data, false);
        auto& collect = *goal.AddComponent<CollectGoal>();
        collect.SetGoal(count);
        collect.Order = static_cast<int>(i);
        collect.GoalType = type;
    }
}

LevelSimulation::SimulationResult LevelSimulation::Simulate(std::optional<Point> hitLocation,
                                                            std::function<void()> onAttack) {
    const int turnBefore = turnCounter;
    clickResultedInAnAttack = std::move(onAttack);
    SimulationStarted.Raise();
    if (hitLocation) {
        world.RunActions();  // what has been removed is not tapped any more
        System<ClickSystem>().Click(*hitLocation);
    }
    ComeToRest();
    for (IPostUpdateSystem* system : postUpdateSystems) system->Execute(turnCounter > turnBefore);
    return GetResult();
}

void LevelSimulation::ComeToRest() {
    world.Update(0);
    // A board that never comes to rest must not hang the game.
    int updates = 0;
    for (; updates < 1000 && AreGameSystemsRunning(); ++updates) world.Update(0);
    if (updates == 1000) engine::LogError("The board of level '{}' never comes to rest", level ? level->title : "");
}

bool LevelSimulation::AreGameSystemsRunning() const {
    return System<GravitySystem>().AnyFalling() || System<SpawnerSystem>().AnySpawning() || world.HasActions() ||
           System<GathererAttackSystem>().AnyActivated() || !System<AutoAttackSystem>().Entities().empty() ||
           System<ExplosiveSystem>().IsRunning();
}

DefaultRandomColorProvider LevelSimulation::RandomColors() const {
    auto* spawners = world.GetSystem<TopCellSpawnerSystem>();
    return DefaultRandomColorProvider(spawners ? std::span<const SpawnType>(spawners->DefaultSpawnTypes)
                                               : std::span<const SpawnType>());
}

DirectionType LevelSimulation::RandomDirection() {
    static constexpr std::array drawn{DirectionType::Up, DirectionType::Left, DirectionType::Down,
                                      DirectionType::Right};
    return drawn[Random.Range(0, 4)];
}

LevelSimulation::SimulationResult LevelSimulation::GetResult() const {
    if (System<CollectSlotAssignSystem>().IsGoalComplete()) return SimulationResult::GoalComplete;
    return System<ShuffleSystem>().NoPossibleMatches() ? SimulationResult::NoPossibleMatches
                                                       : SimulationResult::Running;
}

Entity* LevelSimulation::CreatePieceAt(const std::string& pieceId, Point location) {
    lastPieceCreatedBySpawner = false;
    return CreatePiece(pieceId, location);
}

Entity* LevelSimulation::SpawnerSystemCreatePiece(const std::string& pieceId, Point location) {
    lastPieceCreatedBySpawner = true;
    return CreatePiece(pieceId, location);
}

Entity* LevelSimulation::CreatePiece(const std::string& pieceId, Point location) {
    const std::string& id = GetSpawnOverride(pieceId);
    const EntityTemplate* found = database.FindTemplate(id);
    if (!found) return nullptr;
    Entity& piece = world.CreateEntity();
    found->AddToEntity(piece);
    piece.AddComponent<Identifiable>()->Id = id;
    if (auto* position = piece.GetComponent<BoardPosition>()) position->SetPosition(location);
    PieceCreated.Raise(piece);
    return &piece;
}

void LevelSimulation::SetSpawnOverride(const std::string& id, const std::string& replacementId) {
    if (!spawnOverrides.emplace(id, replacementId).second) throw std::logic_error(id + " is replaced already");
}

const std::string& LevelSimulation::GetSpawnOverride(const std::string& id) const {
    auto found = spawnOverrides.find(id);
    return found == spawnOverrides.end() ? id : found->second;
}

Cell* LevelSimulation::FindCellFromPosition(Point position) const {
    for (Entity* entity : world.Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        if (cell && entity->HasComponent<BoardPosition>() && cell->Position() == position) return cell;
    }
    return nullptr;
}

namespace {
bool BelongsToGoals(const Entity& entity) {
    return entity.HasComponent<CollectGoal>() || entity.HasComponent<CollectSlot>();
}
bool IsOfState(const Entity* entity) { return entity->HasComponent<Identifiable>() && !BelongsToGoals(*entity); }
}  // namespace

std::vector<EntityType> LevelSimulation::GetState() const {
    std::vector<EntityType> state;
    for (Entity* entity : world.Entities())
        if (IsOfState(entity)) state.push_back({entity->Id(), ToJson(*entity)});
    return state;
}

void LevelSimulation::SetState(std::span<const EntityType> pieces) {
    world.InitializeSystems();
    for (Entity* entity : std::vector(world.Entities()))
        if (!BelongsToGoals(*entity)) entity->Remove();
    world.RunActions();
    for (const EntityType& piece : pieces) CreateElement(piece.id, piece.data);
    LinkElementsToCells();
    world.Update(0);
}

template <class... Components> static void SwitchAsIn(const Entity& other, Entity& piece) {
    (piece.SetComponentEnabled<Components>(other.IsComponentEnabled<Components>()), ...);
}

void LevelSimulation::CopyFrom(const LevelSimulation& played) {
    LoadLevel(*played.Level(), 0);
    SetState(played.GetState());
    // A bubble no longer holds what lies under it if it has come in the place of another one.
    const auto piecesOf = [](const LevelSimulation& simulation) {
        std::vector<Entity*> pieces;
        std::ranges::copy_if(simulation.world.Entities(), std::back_inserter(pieces), IsOfState);
        return pieces;
    };
    const auto pieces = piecesOf(played), copies = piecesOf(*this);
    for (size_t i = 0; i < std::min(pieces.size(), copies.size()); ++i)
        SwitchAsIn<Matchable, Gravity, Hittable>(*pieces[i], *copies[i]);
    // What is still wanted decides where some pieces strike, and what comes down.
    const auto goals = played.System<CollectSlotAssignSystem>().Goals();
    for (size_t i = 0; CollectGoal * goal : System<CollectSlotAssignSystem>().Goals()) {
        goal->SetGoal(goals[i]->Goal());
        goal->SetAmount(goals[i++]->Amount());
    }
    Step(0);  // before its chance is set: this may use some of it
    Random = played.Random;
    BlockerRandom = played.BlockerRandom;
}

}  // namespace match3
