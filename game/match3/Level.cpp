/*
 * Builds a Level from JSON text. FromJson parses the text and lets Read fill the level part by
 * part; what doesn't fit is thrown as a Refusal, which FromJson turns into a JsonError with file
 * and line. Members takes an object apart, so that leftovers can be refused or, where AssetSource
 * allows it, passed over. The legend has to be read before the board, whose characters it
 * explains. SpawnTypes later joins the two lists of spawn types that were read.
 */
#include "game/match3/Level.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Digest.h"
#include "engine/base/Json.h"
#include "game/foundation/Mistakes.h"
#include "game/match3/EntityJson.h"

namespace match3 {

namespace {

constexpr size_t maxSide = Level::MaxSide;
// The index in either list is cast to ColorType, so their order must follow the enum: p is 4,
// Pink, and v is 5, Purple. Random has no letter here; the legend gives it the point.
constexpr std::string_view colorLetters = "rgbypv";
constexpr std::array<std::string_view, 7> colorNames{"Red", "Green", "Blue", "Yellow", "Pink", "Purple", "Random"};

// Knows the line but not the file, which FromJson adds when it catches this.
struct Refusal {
    int line;
    std::string text;
};

template <class... Arguments>
[[noreturn]] void Refuse(const Json& where, fmt::format_string<Arguments...> format, Arguments&&... arguments) {
    throw Refusal{where.Line(), fmt::format(format, std::forward<Arguments>(arguments)...)};
}

// A level of a newer build may say more than this game understands.
void PassOver(const Json& where, const std::string& unknown) {
    // If this returns, the caller goes on as though the unknown thing weren't there.
    if (!AssetSource::PassesOver(unknown)) Refuse(where, "{}", unknown);
}

// The same for what a piece is said to have. What is unknown in the game's own levels is told by Check.
void DropUnknown(Json& components) {
    if (!AssetSource::Reading() || !AssetSource::Reading()->MayBeNewer()) return;
    for (const Slip& slip : FindSlips(components)) {
        if (!slip.isName || !AssetSource::PassesOver(fmt::format("'{}' {}", slip.member, slip.fault))) continue;
        Json* owner = &components;
        std::string name = slip.member;
        // A slip names its member by a path. For A.b.c the loop steps to A, then to b, and leaves
        // c to be erased there. A step that isn't found makes owner null and ends the loop.
        for (size_t dot; owner && (dot = name.find('.')) != name.npos; name.erase(0, dot + 1))
            owner = owner->Find(name.substr(0, dot));
        if (owner) owner->Erase(name);
    }
}

// Takes the members of an object one by one, so that what is left over can be refused: it is misspelt.
class Members {
public:
    explicit Members(const Json& json) : json(json) {
        if (!json.IsObject()) Refuse(json, "expected an object, found {}", json.KindName());
        for (auto& [name, value] : json.Entries()) left.emplace_back(name, &value);
    }

    // The pointer leads into the JSON and not into left, so it survives the erasing. A second Take
    // of the same name finds nothing.
    const Json* Take(std::string_view name) {
        const Json* found = Find(name);
        std::erase_if(left, [&](auto& member) { return member.first == name; });
        return found;
    }
    // An absent member leaves out untouched, so the default that the caller put there stays. The
    // other readers keep to this too.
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
            // A whole type refuses 2.5, and the bound of 1e9 keeps the value within a 32-bit int.
            if (!value->IsNumber() || (std::is_integral_v<T> && !value->IsInt()) || std::abs(number) > 1e9) {
                Refuse(*value, "'{}' must be a {}number", name, std::is_integral_v<T> ? "whole " : "");
            }
            out = static_cast<T>(number);
        }
    }
    // The position of the name becomes the enum's value, so names must stand in the enum's order.
    // An unknown name that is passed over leaves out as it was.
    template <class T> void ReadName(std::string_view name, T& out, std::span<const std::string_view> names) {
        const Json* value = Take(name);
        if (!value) return;
        const auto found = std::ranges::find(names, value->Text());
        if (found == names.end()) return PassOver(*value, NoneOf(value->Text(), names));
        out = static_cast<T>(found - names.begin());
    }
    // What is left: the piece, and its components, whose names begin with a capital letter.
    EntityType ReadPiece() {
        // Callers must take their own members, such as count or weight, before this: RefuseOthers
        // at the end treats whatever is still left as unknown.
        EntityType piece;
        Read("piece", piece.id);
        if (piece.id.empty()) Refuse(json, "a 'piece' must be named");
        Json::Object components;
        // A short form: a color of Red becomes the component Colorable with Red as its Color.
        if (const Json* color = Take("color"))
            components.emplace_back("Colorable",
                                    Colored(static_cast<ColorType>(FindName(*color, color->Text(), colorNames))));
        std::erase_if(left, [&](auto& member) {
            const bool isComponent = member.first[0] >= 'A' && member.first[0] <= 'Z';
            if (isComponent) components.emplace_back(member.first, *member.second);
            return isComponent;
        });
        // Without components the data stays an empty text, which Place allows for.
        if (!components.empty()) {
            Json its{std::move(components)};
            DropUnknown(its);
            piece.data = its.Write();
        }
        RefuseOthers();
        return piece;
    }
    // After the last one.
    void RefuseOthers() const {
        for (auto& [name, value] : left) PassOver(*value, fmt::format("'{}' means nothing here", name));
    }

    // Unlike ReadName, this refuses an unknown name in any case, since there is no earlier value
    // to keep.
    static size_t FindName(const Json& where, std::string_view name, std::span<const std::string_view> names) {
        auto found = std::ranges::find(names, name);
        if (found == names.end()) Refuse(where, "{}", NoneOf(name, names));
        return found - names.begin();
    }
    static std::string NoneOf(std::string_view name, std::span<const std::string_view> names) {
        return fmt::format("'{}' is none of {}", name, fmt::join(names, ", "));
    }
    static Json Colored(ColorType color) { return Json::Object{{"Color", colorNames[static_cast<size_t>(color)]}}; }

private:
    const Json* Find(std::string_view name) const {
        auto found = std::ranges::find(left, name, [](auto& member) { return member.first; });
        return found == left.end() ? nullptr : found->second;
    }

    const Json& json;
    // Views and pointers into the JSON, which must outlive this object and stay unchanged
    // meanwhile.
    std::vector<std::pair<std::string_view, const Json*>> left;
};

// A plain text is short for an object that has nothing but a piece.
EntityType ReadPiece(const Json& json) {
    return json.IsText() ? EntityType{json.Text(), ""} : Members(json).ReadPiece();
}

// An absent list counts as empty, so callers can loop without a test. The empty one is static
// because a reference to it is returned.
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
    // Either a list of names, each with weight 1, or an object such as {"Red": 2, "Blue": 0.5}.
    // Random is the seventh name, which first(6) cuts off, so it is refused here.
    if (const Json* colors = members.Take("colors")) {
        if (!colors->IsArray() && !colors->IsObject()) Refuse(*colors, "'colors' are a list, or weights by name");
        auto add = [&](const Json& where, std::string_view name, float weight) {
            const auto color = static_cast<ColorType>(Members::FindName(where, name, std::span(colorNames).first(6)));
            level.defaultSpawnTypes.push_back({.Type = NormalPiece(color), .Weight = weight});
        };
        for (auto& [name, weight] : colors->Entries()) {
            if (!weight.IsNumber()) Refuse(weight, "the weight of {} must be a number", name);
            add(weight, name, static_cast<float>(weight.Number()));
        }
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
        // Each point is added first and then filled in place, so a coordinate that isn't given
        // keeps its default.
        for (const Json& location : ListOf(spawn.Take("disabledLocations"))) {
            Members point(location);
            point.Read("x", type.disabledLocations.emplace_back().x);
            point.Read("y", type.disabledLocations.back().y);
            point.RefuseOthers();
        }
        bool visible = false;
        spawn.Read("visible", visible);
        type.Type = spawn.ReadPiece();
        // Copied before the next line moves type away.
        if (visible) level.visualSpawnTypes.push_back(type.Type);
        level.additionalSpawnTypes.push_back(std::move(type));
    }
}

using Legend = std::map<char, std::vector<EntityType>>;

// Starts with built-in meanings, which the level's own entries may replace: _ is a cell with
// nothing on it, the point a normal piece of random color, and the letters are the six colors.
Legend ReadLegend(const Json* json, Level& level) {
    Legend legend{{'_', {}}, {'.', {NormalPiece(ColorType::Random)}}};
    for (size_t i = 0; i < colorLetters.size(); ++i) {
        legend[colorLetters[i]] = {NormalPiece(static_cast<ColorType>(i))};
    }
    if (!json) return legend;
    for (auto& [character, meaning] : json->Entries()) {
        // A space can't get a meaning, because ReadBoard takes it as a gap without a cell.
        if (character.size() != 1 || character[0] <= ' ') Refuse(meaning, "'{}' is not one character", character);
        auto& pieces = legend[character[0]];
        // An entry for a built-in character replaces its pieces instead of adding to them.
        pieces.clear();
        for (const Json& piece : meaning.IsArray() ? meaning.Items() : Json::Array{meaning}) {
            pieces.push_back(ReadPiece(piece));
        }
        // Only the last piece of an entry is given the character. If several entries end with the
        // same piece, emplace keeps the character that came first.
        if (!pieces.empty()) level.symbols.emplace(pieces.back().id, character[0]);
    }
    return legend;
}

Level::Element Place(const EntityType& piece, int x, int y) {
    Json components = piece.data.empty() ? Json(Json::Object{}) : Json::Parse(piece.data);
    // Set after the piece's own components, so a BoardPosition from the legend is replaced by the
    // real one.
    components["BoardPosition"] = Json::Object{{"x", x}, {"y", y}};
    return {piece.id, components.Write()};
}

void ReadBoard(const Json& where, const Json* json, const Legend& legend, Level& level) {
    const auto& rows = ListOf(json);
    if (rows.empty() || rows.size() > maxSide) Refuse(json ? *json : where, "a 'board' has 1 to {} rows", maxSide);
    // Pieces wait here until the loop is done, so that in the level's elements all cells come
    // before the pieces on them.
    std::vector<Level::Element> pieces;
    for (size_t row = rows.size(); row-- > 0;) {
        // The last row of the text is y 0: of 9 rows, row 8 gets 0 and row 0 gets 8. Rows may
        // differ in length.
        const int y = static_cast<int>(rows.size() - 1 - row);
        if (!rows[row].IsText()) Refuse(rows[row], "a row must be a text");
        const std::string& cells = rows[row].Text();
        if (cells.size() > maxSide) Refuse(rows[row], "a row has at most {} cells", maxSide);
        for (int x = 0; x < std::ssize(cells); ++x) {
            if (cells[x] == ' ') continue;
            auto found = legend.find(cells[x]);
            if (found == legend.end()) Refuse(rows[row], "'{}' in column {} stands for nothing", cells[x], x + 1);
            // Each character but a space makes exactly one cell. A legend piece with the id Cell
            // takes the place of the plain one, so a cell can have components of its own; of
            // several, the last counts.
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
    // Whatever is reported here is refused before anything is put into the level.
    foundation::FindDoubles(json, [](auto& what, auto& at) { Refuse(at, "{}", what); });
    Members members(json);
    members.Read("name", level.title);
    members.Read("moves", level.Moves);
    members.Read("seed", level.Seed);
    members.Read("type", level.type);
    members.Read("character", level.preferredCharacterId);
    static constexpr std::array<std::string_view, 4> difficulties{"Unspecified", "Normal", "Hard", "SuperHard"};
    members.ReadName("difficulty", level.difficulty, difficulties);
    if (const Json* stars = members.Take("stars")) {
        // Finds a neighbor that isn't higher: 1000, 1000, 3000 is refused because 1000 >= 1000.
        // The number of items and their kind are tested before this compares them.
        const auto isMore = [](const Json& one, const Json& other) { return one.Number() >= other.Number(); };
        if (stars->Items().size() != 3 || !std::ranges::all_of(stars->Items(), &Json::IsInt) ||
            std::ranges::adjacent_find(stars->Items(), isMore) != stars->Items().end())
            Refuse(*stars, "'stars' are three numbers of points, each higher than the one before");
        for (int i = 0; i < 3; ++i) level.StarThresholds[i] = static_cast<int>(stars->Items()[i].Int());
    }
    for (const Json& json : ListOf(members.Take("goals"))) {
        Members goal(json);
        Level::CollectGoal& read = level.collectGoals.emplace_back();
        goal.Read("count", read.goal);
        read.type = goal.ReadPiece();
    }
    ReadSpawnTypes(members, level);
    // Also fills the level's symbols.
    const Legend legend = ReadLegend(members.Take("legend"), level);
    ReadBoard(json, members.Take("board"), legend, level);
    members.RefuseOthers();
}

std::unique_ptr<Level> Level::FromJson(std::string_view text, std::string_view file) {
    auto level = std::make_unique<Level>();
    try {
        Json json = Json::Parse(text, file);
        Read(json, *level);
        // Must follow Read, which needs these members. The hash is taken of what remains, so a new
        // name, difficulty or type leaves it the same, while a change to the board or the moves
        // shows in it.
        for (auto* label : {"name", "difficulty", "type"}) json.Erase(label);
        level->contentHash = engine::ToHex(engine::Md5(json.Write()));
    } catch (const Refusal& refusal) {
        throw JsonError(fmt::format("{}:{}: {}", file, refusal.line, refusal.text));
    }
    return level;
}

// Nothing reads this variable: its initializer registers the reader during static initialization,
// so no other code has to call for it.
static const bool reader = AssetSource::AddReader(TypeOf<Level>, {".json"},
                                                  [](auto& bytes, auto& path) { return Level::FromJson(bytes, path); });

// Works on copies, with the default types first, and leaves the level unchanged. A negative weight
// drops a type while 0 keeps it, and Prepare runs only on those that remain.
std::vector<SpawnType> Level::SpawnTypes() const {
    std::vector<SpawnType> types = defaultSpawnTypes;
    types.insert(types.end(), additionalSpawnTypes.begin(), additionalSpawnTypes.end());
    std::erase_if(types, [](const SpawnType& type) { return !type.Type.IsValid() || type.Weight < 0; });
    for (SpawnType& type : types) type.Prepare();
    return types;
}

}  // namespace match3
