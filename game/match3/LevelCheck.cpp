#include "engine/types/Tables.h"
#include "game/match3/Collectables.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/Explosives.h"
#include "game/match3/Goals.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/LevelSimulation.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/Spreadables.h"

namespace match3 {

namespace {

// Without a colour: in any.
struct Kind {
    std::string id;
    std::optional<ColorType> color;
    bool operator==(const Kind&) const = default;
};

Kind KindOf(const Entity& piece) {
    auto* colorable = piece.GetComponent<Colorable>();
    const bool hasColor = colorable && colorable->Color() != ColorType::Random;
    return {piece.Id(), hasColor ? std::optional(colorable->Color()) : std::nullopt};
}

// Which pieces a level has, and which can still come: from above, out of others, or made of groups.
class Supply {
public:
    Supply(const Level& level, const EntityTemplateDatabase& database)
        : database(database), spawnTypes(level.SpawnTypes()) {
        std::erase_if(spawnTypes, [](const SpawnType& type) { return type.Weight <= 0; });
        for (const SpawnType& type : spawnTypes) AddComing(type.Type);
        for (const ClusterPower& power : LevelSimulation(database).ClusterPowers) AddComing(power.typeToSpawn);
        for (const Level::Element& element : level.elements)
            if (const auto piece = Make({element.id, element.json})) {
                there.push_back(KindOf(*piece));
                AddWhatComesOf(*piece);
            }
    }

    std::ptrdiff_t CountThere(const Kind& wanted) const {
        return std::ranges::count_if(there, [&](const Kind& kind) { return Fits(kind, wanted); });
    }
    bool Has(const Kind& wanted, int amount) const {
        return CountThere(wanted) >= amount ||
               std::ranges::any_of(coming, [&](const Kind& kind) { return Fits(kind, wanted); });
    }
    std::unique_ptr<Entity> Make(const EntityType& type) const {
        const EntityTemplate* found = database.FindTemplate(type.id);
        if (!found) return nullptr;
        auto piece = std::make_unique<Entity>();
        found->AddToEntity(*piece);
        DeserializeComponentsFromJson(*piece, type.data, true);
        piece->AddComponent<Identifiable>()->Id = type.id;
        return piece;
    }

private:
    bool Fits(const Kind& kind, const Kind& wanted) const {
        if (kind.id != wanted.id) return false;
        if (!wanted.color || kind.color == wanted.color) return true;
        return !kind.color && Contains(DefaultRandomColorProvider(spawnTypes).GetPossibleColors(), *wanted.color);
    }
    void AddComing(const EntityType& type) {
        const auto piece = Make(type);
        if (!piece || Contains(coming, KindOf(*piece))) return;
        coming.push_back(KindOf(*piece));
        AddWhatComesOf(*piece);
    }
    void AddWhatComesOf(const Entity& piece) {
        if (auto* spawner = piece.GetComponent<HittableSpawner>()) AddComing(spawner->PieceToSpawn);
        if (auto* creator = piece.GetComponent<AttackHitPieceCreator>()) AddComing(creator->TypeToCreate);
        if (piece.HasComponent<Spreadable>()) coming.push_back(KindOf(piece));
        if (auto* changer = piece.GetComponent<ColorChanger>())
            coming.push_back({changer->PieceToTarget.id, KindOf(piece).color});
        if (auto* merger = piece.GetComponent<PieceMerger>())
            for (auto& merged : merger->TypesToSpawn) AddComing(merged.PieceToSpawn);
        if (auto* cell = piece.GetComponent<Spawner>())
            for (const SpawnType& type : cell->SpawnTypes)
                if (type.Weight > 0) AddComing(type.Type);
    }

    const EntityTemplateDatabase& database;
    std::vector<SpawnType> spawnTypes;
    std::vector<Kind> there, coming;
};

std::string PlaceOf(Point cell) { return fmt::format("column {}, row {} from below", cell.x + 1, cell.y + 1); }

// Where pieces would fall for ever, over gravitation or teleports that lead back: such a board never comes to rest.
std::optional<Point> FindRing(const LevelSimulation& board) {
    std::unordered_set<const Entity*> leadOut;
    for (Entity* cell : board.World().Entities()) {
        std::unordered_set<const Entity*> way;
        for (Entity* at = cell; at && at->HasComponent<Cell>() && !leadOut.contains(at);
             at = at->GetComponent<Cell>()->GetGravityNeighbor(false))
            if (!way.insert(at).second) return at->GetComponent<BoardPosition>()->Position();
        leadOut.merge(way);
    }
    return std::nullopt;
}

// What keeps a level from being played as meant, one line each.
struct Faults {
    const EntityTemplateDatabase& database;
    std::vector<std::string> lines;
    std::map<std::pair<int, int>, std::map<int, std::string>> layers;  // what lies in each cell
    std::set<std::pair<int, int>> cells;

    template <class... A> void Add(fmt::format_string<A...> text, A&&... values) {
        lines.push_back(fmt::format(text, std::forward<A>(values)...));
    }
    void CheckPiece(const std::string& id, const std::string& json, const std::string& place);
    void CheckElements(const Level& level);
    void CheckSize(const Level::Element& element, const Entity* piece, Point at, const std::string& place);
    void CheckSpawnTypes(const Level& level);
    void CheckGoals(const Level& level, const Supply& supply);
    void CheckWanted(const std::string& place, const Kind& wanted, int amount, const Supply& supply);
    void CheckBoard(const Level& level, const Supply& supply);
    void CheckHits(const Entity& piece, const LevelSimulation& board);
    void CheckWay(const Entity& piece, const LevelSimulation& board);
    void CheckStrings(const LevelSimulation& board);
};

void Faults::CheckPiece(const std::string& id, const std::string& json, const std::string& place) {
    if (!database.FindTemplate(id)) Add("{}: there is no piece '{}'", place, id);
    if (json.empty()) return;
    for (const Slip& slip : FindSlips(Json::Parse(json, place)))
        Add("{}: '{}' of {} {}", place, slip.member, id, slip.fault);
}

void Faults::CheckElements(const Level& level) {
    std::set<std::string> unknown;  // one word about each is enough
    for (const Level::Element& element : level.elements) {
        const Json json = element.json.empty() ? Json() : Json::Parse(element.json);
        const Json& position = json["BoardPosition"];
        const Point at(static_cast<int>(position["x"].Int()), static_cast<int>(position["y"].Int()));
        const std::string place = PlaceOf(at);
        if (element.id == "Cell") cells.emplace(at.x, at.y);
        if (!database.FindTemplate(element.id) && !unknown.insert(element.id).second) continue;
        const size_t before = lines.size();
        CheckPiece(element.id, element.json, place);
        if (lines.size() > before) continue;
        const auto piece = EntityType{element.id, element.json}.GetDeserializedEntity();
        for (const std::string& named : piece ? database.UnknownPieces(*piece) : std::vector<std::string>())
            Add("{}: there is no piece '{}'", place, named);
        if (element.id != "Cell" && !database.FindTemplate(element.id)->HasComponent<CellElement>())
            Add("{}: {} can't lie in a cell: it needs a CellElement", place, element.id);
        CheckSize(element, piece.get(), at, place);
    }
    if (cells.empty()) Add("the board has no cell");
}

// Its hit points, and whether its cells are free.
void Faults::CheckSize(const Level::Element& element, const Entity* piece, Point at, const std::string& place) {
    const EntityTemplate& found = *database.FindTemplate(element.id);
    auto valueOf = [&]<class T>(T*) {  // as the level has it, or else the template
        auto* own = piece ? piece->GetComponent<T>() : nullptr;
        return own ? own : found.GetLogicComponent<T>();
    };
    if (auto* health = valueOf(static_cast<Health*>(nullptr)); health && health->Hitpoints() < 1)
        Add("{}: {} has no hit points, and can't be removed", place, element.id);
    auto* covered = valueOf(static_cast<CellElement*>(nullptr));
    auto* layer = valueOf(static_cast<CellLayer*>(nullptr));
    if (!covered || !layer) return;
    const Point size = covered->Size;
    if (size != size.Max(Point(1)).Min(Point(Level::MaxSide))) return Add("{}: {} has no such size", place, element.id);
    auto* usual = found.GetLogicComponent<CellElement>();
    if (usual && size != usual->Size && database.HasOwnLook(element.id))
        Add("{}: {} is always drawn as {} x {}", place, element.id, usual->Size.x, usual->Size.y);
    for (int i = 0; i < size.x; ++i)
        for (int j = 0; j < size.y; ++j) {
            if (!cells.contains({at.x + i, at.y + j})) return Add("{}: {} reaches out of the board", place, element.id);
            auto [there, isFree] = layers[{at.x + i, at.y + j}].emplace(layer->Layer, element.id);
            if (!isFree && layer->Layer >= 0)  // containers hold several below
                Add("{}: {} lies in the same place as {}", place, element.id, there->second);
        }
}

void Faults::CheckSpawnTypes(const Level& level) {
    float normalWeight = 0;
    for (auto* types : {&level.defaultSpawnTypes, &level.additionalSpawnTypes})
        for (const SpawnType& type : *types) {
            CheckPiece(type.Type.id, type.Type.data, "spawn");
            const EntityTemplate* found = database.FindTemplate(type.Type.id);
            if (found && !found->HasComponent<Gravity>()) Add("spawn: {} doesn't fall", type.Type.id);
            if (type.Weight < 0) Add("spawn: the weight of {} is below 0", type.Type.id);
            if (type.Type.id == normalPiece) normalWeight += std::max(0.0f, type.Weight);
        }
    if (normalWeight <= 0) Add("no colour can spawn: name some 'colors'");
}

void Faults::CheckGoals(const Level& level, const Supply& supply) {
    if (level.collectGoals.empty()) Add("there is no goal");
    std::set<std::pair<std::string, std::string>> wanted;
    for (const Level::CollectGoal& goal : level.collectGoals) {
        const std::string& id = goal.type.id;
        if (!wanted.emplace(id, goal.type.data).second) Add("goals: {} stands there twice", id);
        const size_t before = lines.size();
        CheckPiece(id, goal.type.data, "goals");
        if (lines.size() > before) continue;
        const auto there = supply.CountThere({id, {}});
        if (!database.FindTemplate(id)->HasComponent<Spreadable>())
            CheckWanted("goals", KindOf(*supply.Make(goal.type)), goal.goal, supply);
        else if (there != goal.goal)  // the goal follows what is on the board
            Add("goals: {} {} are wanted, but there are {}", goal.goal, id, there);
        else if (there < 1)
            Add("goals: there is no {} on the board", id);
    }
}

void Faults::CheckWanted(const std::string& place, const Kind& wanted, int amount, const Supply& supply) {
    const EntityTemplate& found = *database.FindTemplate(wanted.id);
    if (amount < 1) return Add("{}: {} needs a count", place, wanted.id);
    if (found.HasComponent<CompositeGoal>()) return;
    if (!found.HasComponent<Health>()) return Add("{}: {} has no hit points, and never counts", place, wanted.id);
    if (supply.Has(wanted, amount)) return;
    if (supply.Has({wanted.id, {}}, amount))
        Add("{}: no {} comes in the colour that is wanted", place, wanted.id);
    else
        Add("{}: {} {} are wanted, but there are {}", place, amount, wanted.id, supply.CountThere(wanted));
}

void Faults::CheckBoard(const Level& level, const Supply& supply) {
    LevelSimulation board(database, nullptr, LevelSimulation::Mode::Show);
    board.LoadLevel(level, 0);
    for (auto& lock : board.System<LockAndKeySystem>().Groups())
        if (!lock->VerifyGroupShapeAndSize())
            Add("the lock with the 'gid' {} covers no rectangle of at least 2 x 2 cells", lock->GroupId);
    for (const Entity* piece : board.World().Entities()) {
        CheckHits(*piece, board);
        CheckWay(*piece, board);
        auto* gatherer = piece->GetComponent<Gatherer>();
        auto* lock = piece->GetComponent<LockAndKey>();
        const bool speaks = !lock || !lock->LockAndKeyGroup || lock->LockAndKeyGroup->StartPosition == lock;
        if (gatherer && speaks && database.FindTemplate(gatherer->GoalType.id))
            CheckWanted(PlaceOf(piece->GetComponent<BoardPosition>()->Position()),
                        {gatherer->GoalType.id, gatherer->GatherSameColorOnly ? KindOf(*piece).color : std::nullopt},
                        gatherer->Goal(), supply);
    }
    CheckStrings(board);
    auto ring = FindRing(board);
    if (!ring) {  // one may open when what lies in its way has gone
        for (Entity* piece : board.World().Entities())
            if (piece->HasComponent<Health>() && !piece->HasComponent<Cell>()) piece->Remove();
        board.World().RunActions();
        board.System<CellNeighborSystem>().MakeDirty();
        board.Step(0);
        ring = FindRing(board);
    }
    if (ring) Add("{}: what falls from here comes back, and never rests", PlaceOf(*ring));
}

// What has hit points can lose them: by itself, at the lower end of the board, or in a container.
void Faults::CheckHits(const Entity& piece, const LevelSimulation& board) {
    if (auto* own = piece.GetComponent<Container>()) {
        const auto isHeld = [&](auto* one) { return one->entity->Id() == own->ContainedType.id; };
        if (std::ranges::none_of(piece.GetComponent<CellElement>()->Cell()->Elements(), isHeld))
            Add("{}: {} is empty, and nothing can remove it: put {} in the same place",
                PlaceOf(piece.GetComponent<BoardPosition>()->Position()), piece.Id(), own->ContainedType.id);
    }
    if (!piece.HasComponent<Health>() || piece.HasComponent<Hittable>() || piece.HasComponent<Collectable>()) return;
    const Point at = piece.GetComponent<BoardPosition>()->Position();
    const Cell* cell = board.FindCellFromPosition(at);
    const auto* container = cell ? cell->FindComponentInCell<Container>() : nullptr;
    if (!container || container->ContainedType.id != piece.Id())
        Add("{}: nothing can hit {}: it needs a Hittable, or a piece around it that holds it", PlaceOf(at), piece.Id());
}

// Where it sends others, or says that they go.
void Faults::CheckWay(const Entity& piece, const LevelSimulation& board) {
    auto* position = piece.GetComponent<BoardPosition>();
    if (auto* teleport = piece.GetComponent<Teleport>(); teleport && !board.FindCellFromPosition(teleport->Target()))
        Add("{}: {} leads out of the board", PlaceOf(position->Position()), piece.Id());
    if (auto* fence = piece.GetComponent<EdgeBlocker>(); fence && (fence->OccupiedEdge() & 3) != fence->OccupiedEdge())
        Add("{}: {} stands on side {}, and not below (0), left (1), above (2) or right (3)",
            PlaceOf(position->Position()), piece.Id(), fence->OccupiedEdge());
    auto* rotatable = piece.GetComponent<Rotatable>();
    if (piece.Id() != "Stream" || !rotatable) return;
    const Cell* cell = board.FindCellFromPosition(position->Position());
    auto* gravitation = cell->entity->GetComponent<Gravitation>();
    const std::string_view shown = TypeOf<DirectionType>.NameOf(static_cast<int>(rotatable->Direction()));
    const std::string_view real = TypeOf<Gravitation::GravitationDirection>.NameOf(
        static_cast<int>(gravitation ? gravitation->Direction : Gravitation::GravitationDirection::Down));
    if (shown != real)
        Add("{}: Stream points {}, but what floats there goes {}", PlaceOf(position->Position()), shown, real);
}

// Each lamp of a string touches another one.
void Faults::CheckStrings(const LevelSimulation& board) {
    std::map<int, std::vector<Point>> strings;
    for (const Entity* piece : board.World().Entities())
        if (auto* lamp = piece->GetComponent<ContiguousBlocker>())
            strings[lamp->GroupId()].push_back(piece->GetComponent<BoardPosition>()->Position());
    for (auto& [id, lamps] : strings) {
        std::vector<Point> string{lamps.back()};
        lamps.pop_back();
        for (size_t i = 0; i < string.size(); ++i) {
            const auto touches = [from = string[i]](Point lamp) {
                return std::abs(lamp.x - from.x) <= 1 && std::abs(lamp.y - from.y) <= 1;
            };
            std::ranges::copy_if(lamps, std::back_inserter(string), touches);
            std::erase_if(lamps, touches);
        }
        if (!lamps.empty())
            Add("{}: the string with the 'gid' {} is in several parts: give each its own", PlaceOf(lamps.front()), id);
    }
}

}  // namespace

std::vector<std::string> Level::Check(const EntityTemplateDatabase& database) const {
    Faults faults{database};
    faults.CheckElements(*this);
    const Supply supply(*this, database);
    if (faults.lines.empty()) faults.CheckBoard(*this, supply);
    faults.CheckGoals(*this, supply);
    faults.CheckSpawnTypes(*this);
    if (Moves < 1) faults.Add("there are no moves");
    return faults.lines;
}

std::vector<std::string> Level::CheckAuthored(const EntityTemplateDatabase& database,
                                              std::span<const std::string> characters) const {
    constexpr int fewestMoves = 5;
    auto lines = Check(database);
    if (Moves > 0 && Moves < fewestMoves)
        lines.push_back(fmt::format("nobody wins with {} moves: it needs {} at least", Moves, fewestMoves));
    if (!preferredCharacterId.empty() && !Contains(characters, preferredCharacterId))
        lines.push_back(
            fmt::format("there is no character '{}', but: {}", preferredCharacterId, fmt::join(characters, ", ")));
    return lines;
}

std::string Level::CheckName(std::string_view name) {
    const size_t digits = std::min(name.find_first_not_of("0123456789"), name.size());
    return digits == 3 ? "" : "a level's name begins with three digits, such as 031, and says when it is played";
}

}  // namespace match3
