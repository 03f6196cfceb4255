#include "game/match3/Level.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Digest.h"
#include "engine/base/Json.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/LevelSimulation.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/Spreadables.h"

namespace match3 {

namespace {

constexpr size_t maxSide = Level::MaxSide;
constexpr std::string_view colorLetters = "rgbypv";
constexpr std::array<std::string_view, 7> colorNames{"Red", "Green", "Blue", "Yellow", "Pink", "Purple", "Random"};

struct Refusal {
    int line;
    std::string text;
};

template <class... Arguments>
[[noreturn]] void Refuse(const Json& where, fmt::format_string<Arguments...> format, Arguments&&... arguments) {
    throw Refusal{where.Line(), fmt::format(format, std::forward<Arguments>(arguments)...)};
}

// Takes the members of an object one by one, so that what is left over can be refused: it is misspelt.
class Members {
public:
    explicit Members(const Json& json) : json(json) {
        if (!json.IsObject()) Refuse(json, "expected an object, found {}", json.KindName());
        for (auto& [name, value] : json.Entries()) {
            if (Find(name)) Refuse(value, "'{}' stands here twice", name);
            left.emplace_back(name, &value);
        }
    }

    const Json* Take(std::string_view name) {
        const Json* found = Find(name);
        std::erase_if(left, [&](auto& member) { return member.first == name; });
        return found;
    }
    void Read(std::string_view name, std::string& out) {
        const Json* value = Take(name);
        if (!value) return;
        if (!value->IsText()) Refuse(*value, "'{}' must be a text", name);
        out = value->Text();
    }
    template <class T>
        requires std::is_arithmetic_v<T>
    void Read(std::string_view name, T& out) {
        const Json* value = Take(name);
        if (!value) return;
        if constexpr (std::is_same_v<T, bool>) {
            if (!value->IsBool()) Refuse(*value, "'{}' must be true or false", name);
            out = value->Bool();
        } else {
            const double number = value->Number();
            if (!value->IsNumber() || (std::is_integral_v<T> && !value->IsInt()) || std::abs(number) > 1e9) {
                Refuse(*value, "'{}' must be a {}number", name, std::is_integral_v<T> ? "whole " : "");
            }
            out = static_cast<T>(number);
        }
    }
    template <class T> void ReadName(std::string_view name, T& out, std::span<const std::string_view> names) {
        const Json* value = Take(name);
        if (value) out = static_cast<T>(FindName(*value, value->Text(), names));
    }
    // What is left: the piece, and its components, whose names begin with a capital letter.
    EntityType ReadPiece() {
        EntityType piece;
        Read("piece", piece.id);
        if (piece.id.empty()) Refuse(json, "a 'piece' must be named");
        Json::Object components;
        if (Find("color")) {
            ColorType color;
            ReadName("color", color, colorNames);
            components.emplace_back("Colorable", Colored(color));
        }
        std::erase_if(left, [&](auto& member) {
            const bool isComponent = member.first[0] >= 'A' && member.first[0] <= 'Z';
            if (isComponent) components.emplace_back(member.first, *member.second);
            return isComponent;
        });
        if (!components.empty()) piece.data = Json(std::move(components)).Write();
        RefuseOthers();
        return piece;
    }
    // After the last one.
    void RefuseOthers() const {
        if (!left.empty()) Refuse(*left.front().second, "'{}' means nothing here", left.front().first);
    }

    static size_t FindName(const Json& where, std::string_view name, std::span<const std::string_view> names) {
        auto found = std::ranges::find(names, name);
        if (found == names.end()) Refuse(where, "'{}' is none of {}", name, fmt::join(names, ", "));
        return found - names.begin();
    }
    static Json Colored(ColorType color) { return Json::Object{{"Color", colorNames[static_cast<size_t>(color)]}}; }

private:
    const Json* Find(std::string_view name) const {
        auto found = std::ranges::find(left, name, [](auto& member) { return member.first; });
        return found == left.end() ? nullptr : found->second;
    }

    const Json& json;
    std::vector<std::pair<std::string_view, const Json*>> left;
};

EntityType ReadPiece(const Json& json) {
    return json.IsText() ? EntityType{json.Text(), ""} : Members(json).ReadPiece();
}

const Json::Array& ListOf(const Json* json) {
    static const Json::Array none;
    if (!json) return none;
    if (!json->IsArray()) Refuse(*json, "expected a list, found {}", json->KindName());
    return json->Items();
}

EntityType NormalPiece(ColorType color) {
    return {std::string(normalPiece), Json(Json::Object{{"Colorable", Members::Colored(color)}}).Write()};
}

void ReadSpawnTypes(Members& members, Level& level) {
    if (const Json* colors = members.Take("colors")) {
        auto add = [&](const Json& where, std::string_view name, float weight) {
            const auto color = static_cast<ColorType>(Members::FindName(where, name, std::span(colorNames).first(6)));
            level.defaultSpawnTypes.push_back({.Type = NormalPiece(color), .Weight = weight});
        };
        for (auto& [name, weight] : colors->Entries()) add(weight, name, static_cast<float>(weight.Number(1)));
        for (const Json& name : colors->Items()) add(name, name.Text(), 1);
    }
    static constexpr std::array<std::string_view, 4> behaviours{
        "Always", "StopWhenGoalReached", "StopWhenEnoughOnBoard", "StopWhenSpawnersSpawnEnoughOnBoard"};
    for (const Json& json : ListOf(members.Take("spawn"))) {
        Members spawn(json);
        SpawnType type;
        spawn.Read("weight", type.Weight);
        spawn.Read("boardMax", type.BoardMax);
        spawn.Read("maxPerTurn", type.MaxPerTurn);
        spawn.ReadName("behaviour", type.Behaviour, behaviours);
        for (const Json& location : ListOf(spawn.Take("disabledLocations"))) {
            Members point(location);
            point.Read("x", type.disabledLocations.emplace_back().x);
            point.Read("y", type.disabledLocations.back().y);
            point.RefuseOthers();
        }
        bool visible = false;
        spawn.Read("visible", visible);
        type.Type = spawn.ReadPiece();
        if (visible) level.visualSpawnTypes.push_back(type.Type);
        level.additionalSpawnTypes.push_back(std::move(type));
    }
}

using Legend = std::map<char, std::vector<EntityType>>;

Legend ReadLegend(const Json* json, Level& level) {
    Legend legend{{'_', {}}, {'.', {NormalPiece(ColorType::Random)}}};
    for (size_t i = 0; i < colorLetters.size(); ++i) {
        legend[colorLetters[i]] = {NormalPiece(static_cast<ColorType>(i))};
    }
    if (!json) return legend;
    for (auto& [character, meaning] : json->Entries()) {
        if (character.size() != 1 || character[0] <= ' ') Refuse(meaning, "'{}' is not one character", character);
        auto& pieces = legend[character[0]];
        pieces.clear();
        for (const Json& piece : meaning.IsArray() ? meaning.Items() : Json::Array{meaning}) {
            pieces.push_back(ReadPiece(piece));
        }
        if (!pieces.empty()) level.symbols.emplace(pieces.back().id, character[0]);
    }
    return legend;
}

Level::Element Place(const EntityType& piece, int x, int y) {
    Json components = piece.data.empty() ? Json(Json::Object{}) : Json::Parse(piece.data);
    components["BoardPosition"] = Json::Object{{"x", x}, {"y", y}};
    return {piece.id, components.Write()};
}

void ReadBoard(const Json& where, const Json* json, const Legend& legend, Level& level) {
    const auto& rows = ListOf(json);
    if (rows.empty() || rows.size() > maxSide) Refuse(json ? *json : where, "a 'board' has 1 to {} rows", maxSide);
    std::vector<Level::Element> pieces;
    for (size_t row = rows.size(); row-- > 0;) {
        const int y = static_cast<int>(rows.size() - 1 - row);
        const std::string& cells = rows[row].Text();
        if (cells.size() > maxSide) Refuse(rows[row], "a row has at most {} cells", maxSide);
        for (int x = 0; x < std::ssize(cells); ++x) {
            if (cells[x] == ' ') continue;
            auto found = legend.find(cells[x]);
            if (found == legend.end()) Refuse(rows[row], "'{}' in column {} stands for nothing", cells[x], x + 1);
            EntityType cell{"Cell", ""};
            for (const EntityType& piece : found->second) {
                if (piece.id == cell.id)
                    cell = piece;
                else
                    pieces.push_back(Place(piece, x, y));
            }
            level.elements.push_back(Place(cell, x, y));
        }
    }
    std::ranges::move(pieces, std::back_inserter(level.elements));
}

}  // namespace

static void Read(const Json& json, Level& level) {
    Members members(json);
    members.Read("name", level.title);
    members.Read("moves", level.Moves);
    members.Read("seed", level.Seed);
    members.Read("type", level.type);
    members.Read("character", level.preferredCharacterId);
    static constexpr std::array<std::string_view, 4> difficulties{"Unspecified", "Normal", "Hard", "SuperHard"};
    members.ReadName("difficulty", level.difficulty, difficulties);
    if (const Json* stars = members.Take("stars")) {
        if (stars->Items().size() != 3) Refuse(*stars, "'stars' are three numbers of points");
        for (int i = 0; i < 3; ++i) level.StarThresholds[i] = static_cast<int>(stars->Items()[i].Int());
    }
    for (const Json& json : ListOf(members.Take("goals"))) {
        Members goal(json);
        Level::CollectGoal& read = level.collectGoals.emplace_back();
        goal.Read("count", read.goal);
        read.type = goal.ReadPiece();
    }
    ReadSpawnTypes(members, level);
    const Legend legend = ReadLegend(members.Take("legend"), level);
    ReadBoard(json, members.Take("board"), legend, level);
    members.RefuseOthers();
}

std::unique_ptr<Level> Level::FromJson(std::string_view text, std::string_view file) {
    auto level = std::make_unique<Level>();
    try {
        Json json = Json::Parse(text, file);
        Read(json, *level);
        for (auto* label : {"name", "difficulty", "type"}) json.Erase(label);
        level->contentHash = engine::ToHex(engine::Md5(json.Write()));
    } catch (const Refusal& refusal) {
        throw JsonError(fmt::format("{}:{}: {}", file, refusal.line, refusal.text));
    }
    return level;
}

static const bool reader = AssetSource::AddReader(TypeOf<Level>, {".json"},
                                                  [](auto& bytes, auto& path) { return Level::FromJson(bytes, path); });

std::vector<SpawnType> Level::SpawnTypes() const {
    std::vector<SpawnType> types = defaultSpawnTypes;
    types.insert(types.end(), additionalSpawnTypes.begin(), additionalSpawnTypes.end());
    std::erase_if(types, [](const SpawnType& type) { return !type.Type.IsValid() || type.Weight < 0; });
    for (SpawnType& type : types) type.Prepare();
    return types;
}

// From above, or out of another piece.
bool Level::CanAppear(std::string_view id, const EntityTemplateDatabase& database) const {
    auto spawns = [&](const SpawnType& type) { return type.Type.id == id && type.Weight > 0; };
    if (std::ranges::any_of(defaultSpawnTypes, spawns) || std::ranges::any_of(additionalSpawnTypes, spawns))
        return true;
    return std::ranges::any_of(elements, [&](const Element& element) {
        const EntityTemplate* found = database.FindTemplate(element.id);
        auto* spawner = found ? found->GetLogicComponent<HittableSpawner>() : nullptr;
        if (element.id != id && element.json.contains(id)) return true;  // the level makes this one give it
        return spawner && spawner->PieceToSpawn.id == id;
    });
}

// From above, or by something on the board that is of this colour, such as a bucket of paint.
bool Level::HasColorOf(const EntityType& goal) const {
    const auto colorOf = [](const EntityType& type) {
        const auto piece = type.GetDeserializedEntity();
        const auto* colorable = piece ? piece->GetComponent<Colorable>() : nullptr;
        return colorable ? std::optional(colorable->Color()) : std::nullopt;
    };
    const auto wanted = colorOf(goal);
    return !wanted || std::ranges::any_of(defaultSpawnTypes, [&](auto& type) {
        return type.Weight > 0 && colorOf(type.Type) == wanted;
    }) || std::ranges::any_of(elements, [&](auto& element) { return colorOf({element.id, element.json}) == wanted; });
}

// Where pieces would fall for ever, over gravitation or teleports that lead back: such a board never comes to rest.
static std::optional<Point> FindRing(const LevelSimulation& board) {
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

namespace {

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
    void CheckBoard(const Level& level);
};

void Faults::CheckPiece(const std::string& id, const std::string& json, const std::string& place) {
    if (!database.FindTemplate(id)) Add("{}: there is no piece '{}'", place, id);
    if (json.empty()) return;
    for (const std::string& name : UnknownNames(Json::Parse(json, place)))
        Add("{}: '{}' of {} means nothing", place, name, id);
}

void Faults::CheckElements(const Level& level) {
    for (const Level::Element& element : level.elements) {
        const Json json = element.json.empty() ? Json() : Json::Parse(element.json);
        const Json& position = json["BoardPosition"];
        const Point at(static_cast<int>(position["x"].Int()), static_cast<int>(position["y"].Int()));
        const std::string place = fmt::format("column {}, row {} from below", at.x + 1, at.y + 1);
        if (element.id == "Cell") cells.emplace(at.x, at.y);
        const size_t before = lines.size();
        CheckPiece(element.id, element.json, place);
        if (lines.size() > before) continue;
        const auto piece = EntityType{element.id, element.json}.GetDeserializedEntity();
        for (const std::string& unknown : piece ? database.UnknownPieces(*piece) : std::vector<std::string>())
            Add("{}: there is no piece '{}'", place, unknown);
        CheckSize(element, piece.get(), at, place);
    }
}

// Its hit points, and whether its cells are free.
void Faults::CheckSize(const Level::Element& element, const Entity* piece, Point at, const std::string& place) {
    auto valueOf = [&]<class T>(T*) {  // as the level has it, or else the template
        auto* own = piece ? piece->GetComponent<T>() : nullptr;
        return own ? own : database.FindTemplate(element.id)->GetLogicComponent<T>();
    };
    if (auto* health = valueOf(static_cast<Health*>(nullptr)); health && health->Hitpoints() < 1)
        Add("{}: {} has no hit points, and can't be removed", place, element.id);
    auto* covered = valueOf(static_cast<CellElement*>(nullptr));
    auto* layer = valueOf(static_cast<CellLayer*>(nullptr));
    if (!covered || !layer) return;
    const Point size = covered->Size;
    if (size != size.Max(Point(1)).Min(Point(Level::MaxSide))) return Add("{}: {} has no such size", place, element.id);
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
            if (type.Weight < 0) Add("spawn: the weight of {} is below 0", type.Type.id);
            if (type.Type.id == normalPiece) normalWeight += std::max(0.0f, type.Weight);
        }
    if (normalWeight <= 0) Add("no colour can spawn: name some 'colors'");
}

void Faults::CheckBoard(const Level& level) {
    LevelSimulation board(database, nullptr, LevelSimulation::Mode::Show);
    board.LoadLevel(level, 0);
    for (auto& lock : board.System<LockAndKeySystem>().Groups())
        if (!lock->VerifyGroupShapeAndSize())
            Add("the lock with the 'gid' {} covers no rectangle of at least 2 x 2 cells", lock->GroupId);
    auto ring = FindRing(board);
    if (!ring) {  // one may open when what lies in its way has gone
        for (Entity* piece : board.World().Entities())
            if (piece->HasComponent<Health>()) piece->Remove();
        board.World().RunActions();
        board.System<CellNeighborSystem>().MakeDirty();
        board.Step(0);
        ring = FindRing(board);
    }
    if (ring)
        Add("column {}, row {} from below: what falls from here comes back, and never rests", ring->x + 1, ring->y + 1);
}

}  // namespace

std::vector<std::string> Level::Check(const EntityTemplateDatabase& database) const {
    Faults faults{database};
    faults.CheckElements(*this);
    if (faults.lines.empty()) faults.CheckBoard(*this);
    if (collectGoals.empty()) faults.Add("there is no goal");
    for (const CollectGoal& goal : collectGoals) {
        faults.CheckPiece(goal.type.id, goal.type.data, "goals");
        if (goal.goal < 1) faults.Add("goals: {} needs a count", goal.type.id);
        const auto there = std::ranges::count(elements, goal.type.id, &Element::id);
        const EntityTemplate* found = database.FindTemplate(goal.type.id);
        const bool isAll = found && found->HasComponent<Spreadable>();  // the goal follows what is on the board
        if (isAll ? there != goal.goal : there < goal.goal && !CanAppear(goal.type.id, database)) {
            faults.Add("goals: {} {} are wanted, but there are {}", goal.goal, goal.type.id, there);
        } else if (goal.type.id == normalPiece && !HasColorOf(goal.type)) {
            faults.Add("goals: no {} comes in the colour that is wanted", goal.type.id);
        }
    }
    faults.CheckSpawnTypes(*this);
    if (Moves < 1) faults.Add("there are no moves");
    return faults.lines;
}

}  // namespace match3
