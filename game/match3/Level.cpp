#include "game/match3/Level.h"

#include "game/match3/Json.h"

namespace match3 {

namespace {

constexpr size_t maxSide = 64;
constexpr std::string_view colorLetters = "rgbypv";
constexpr std::array<std::string_view, 7> colorNames{"Red", "Green", "Blue", "Yellow", "Pink", "Purple", "Random"};

template <class... Arguments> [[noreturn]] void Refuse(fmt::format_string<Arguments...> format, Arguments&&... arguments) {
    throw std::runtime_error(fmt::format(format, std::forward<Arguments>(arguments)...));
}

JsonValue Object(std::string name, JsonValue value) { return {JsonValue::Object{{std::move(name), std::move(value)}}}; }

// Takes the members of an object one by one, so that what is left over can be refused: it is misspelt.
class Members {
public:
    Members(const JsonValue& value, std::string place) : place(std::move(place)) {
        auto* object = value.As<JsonValue::Object>();
        if (!object) Refuse("{} must be an object", this->place);
        members = *object;
    }
    // After the last one.
    void RefuseOthers() const {
        if (!members.empty()) Refuse("{} can't have '{}'", place, members.front().name);
    }

    std::optional<JsonValue> Take(std::string_view name) {
        auto found = std::ranges::find(members, name, &JsonMember::name);
        if (found == members.end()) return std::nullopt;
        JsonValue value = std::move(found->value);
        members.erase(found);
        return value;
    }
    template <class T> void Read(std::string_view name, T& out) {
        const auto value = Take(name);
        if (!value) return;
        std::optional<T> read;
        if constexpr (std::is_same_v<T, int>) read = value->Int();
        if constexpr (std::is_same_v<T, float>) read = value->Float();
        if constexpr (std::is_same_v<T, bool>) read = value->Bool();
        if constexpr (std::is_same_v<T, std::string>) read = value->Text();
        if (!read) Refuse("'{}' of {} does not fit", name, place);
        out = std::move(*read);
    }
    template <class T> void ReadName(std::string_view name, T& out, std::span<const std::string_view> names) {
        std::string text;
        Read(name, text);
        if (text.empty()) return;
        auto found = std::ranges::find(names, text);
        if (found == names.end()) Refuse("'{}' of {} must be one of: {}", name, place, fmt::join(names, ", "));
        out = static_cast<T>(found - names.begin());
    }
    // What is left: the piece, and its components, whose names begin with a capital letter.
    EntityType ReadPiece() {
        EntityType piece;
        Read("piece", piece.id);
        if (piece.id.empty()) Refuse("{} must name its 'piece'", place);
        ColorType color = ColorType::Random;
        JsonValue::Object components;
        const bool colored = std::ranges::find(members, "color", &JsonMember::name) != members.end();
        ReadName("color", color, colorNames);
        if (colored) {
            components.push_back({"Colorable", Object("Color", {std::string(colorNames[static_cast<size_t>(color)])})});
        }
        for (JsonMember& member : members)
            if (!member.name.empty() && member.name[0] >= 'A' && member.name[0] <= 'Z') components.push_back(member);
        std::erase_if(members, [](JsonMember& member) { return member.name[0] >= 'A' && member.name[0] <= 'Z'; });
        if (!components.empty()) piece.data = EncodeJson({std::move(components)});
        RefuseOthers();
        return piece;
    }

    const std::string place;

private:
    JsonValue::Object members;
};

EntityType ReadPiece(const JsonValue& value, const std::string& place) {
    if (auto* id = value.As<std::string>()) return {*id, ""};
    return Members(value, place).ReadPiece();
}

template <class F> void ForEach(const std::optional<JsonValue>& list, std::string_view name, F read) {
    if (!list) return;
    auto* array = list->As<JsonValue::Array>();
    if (!array) Refuse("'{}' must be a list", name);
    for (size_t i = 0; i < array->size(); ++i) {
        const std::string place = fmt::format("number {} of '{}'", i + 1, name);
        read((*array)[i], place);
    }
}

EntityType NormalPiece(ColorType color) {
    const std::string name(colorNames[static_cast<size_t>(color)]);
    return {std::string(normalPiece), EncodeJson(Object("Colorable", Object("Color", {name})))};
}

void ReadSpawnTypes(Members& members, Level& level) {
    if (const auto colors = members.Take("colors")) {
        auto add = [&](const std::string& name, float weight) {
            auto found = std::ranges::find(colorNames, name);
            if (found == colorNames.end()) Refuse("'{}' of 'colors' is no colour", name);
            level.defaultSpawnTypes.push_back(
                {.Type = NormalPiece(static_cast<ColorType>(found - colorNames.begin())), .Weight = weight});
        };
        if (auto* weights = colors->As<JsonValue::Object>()) {
            for (const JsonMember& color : *weights) add(color.name, color.value.Float().value_or(1.0f));
        } else {
            ForEach(colors, "colors", [&](const JsonValue& color, auto&) { add(color.Text().value_or(""), 1); });
        }
    }
    static constexpr std::array<std::string_view, 4> behaviours{
        "Always", "StopWhenGoalReached", "StopWhenEnoughOnBoard", "StopWhenSpawnersSpawnEnoughOnBoard"};
    ForEach(members.Take("spawn"), "spawn", [&](const JsonValue& value, const std::string& place) {
        Members spawn(value, place);
        SpawnType type;
        spawn.Read("weight", type.Weight);
        spawn.Read("boardMax", type.BoardMax);
        spawn.Read("maxPerTurn", type.MaxPerTurn);
        spawn.ReadName("behaviour", type.Behaviour, behaviours);
        ForEach(spawn.Take("disabledLocations"), "disabledLocations", [&](const JsonValue& point, const std::string& at) {
            Members members(point, at);
            members.Read("x", type.disabledLocations.emplace_back().x);
            members.Read("y", type.disabledLocations.back().y);
            members.RefuseOthers();
        });
        bool visible = false;
        spawn.Read("visible", visible);
        type.Type = spawn.ReadPiece();
        if (visible) level.visualSpawnTypes.push_back(type.Type);
        level.additionalSpawnTypes.push_back(std::move(type));
    });
}

using Legend = std::map<char, std::vector<EntityType>>;

Legend ReadLegend(const std::optional<JsonValue>& value, Level& level) {
    Legend legend{{'_', {}}, {'.', {NormalPiece(ColorType::Random)}}};
    for (size_t i = 0; i < colorLetters.size(); ++i) {
        legend[colorLetters[i]] = {NormalPiece(static_cast<ColorType>(i))};
    }
    if (!value) return legend;
    auto* entries = value->As<JsonValue::Object>();
    if (!entries) Refuse("'legend' must be an object");
    for (const JsonMember& entry : *entries) {
        const std::string place = fmt::format("'{}' of 'legend'", entry.name);
        if (entry.name.size() != 1 || entry.name == " ") Refuse("{} must be a single character", place);
        auto& pieces = legend[entry.name[0]];
        pieces.clear();
        if (entry.value.As<JsonValue::Array>()) {
            ForEach(entry.value, place, [&](const JsonValue& piece, auto& at) { pieces.push_back(ReadPiece(piece, at)); });
        } else {
            pieces.push_back(ReadPiece(entry.value, place));
        }
        if (!pieces.empty()) level.symbols.emplace(pieces.back().id, entry.name[0]);
    }
    return legend;
}

// The piece's own components, and its place.
std::string PlacedAt(const EntityType& piece, int x, int y) {
    JsonValue components = DecodeJson(piece.data);
    if (!components.As<JsonValue::Object>()) components.value = JsonValue::Object{};
    JsonValue position{JsonValue::Object{{"x", {static_cast<double>(x)}}, {"y", {static_cast<double>(y)}}}};
    std::get<JsonValue::Object>(components.value).push_back({"BoardPosition", std::move(position)});
    return EncodeJson(components);
}

void ReadBoard(const std::optional<JsonValue>& rows, const Legend& legend, Level& level) {
    std::vector<Level::Element> pieces;
    std::vector<std::string> lines;
    ForEach(rows, "board", [&](const JsonValue& row, auto&) { lines.push_back(row.Text().value_or("")); });
    if (lines.empty() || lines.size() > maxSide) Refuse("'board' must have 1 to {} rows", maxSide);
    for (size_t row = lines.size(); row-- > 0;) {
        const int y = static_cast<int>(lines.size() - 1 - row);
        if (lines[row].size() > maxSide) Refuse("row {} of 'board' is too long", row + 1);
        for (size_t column = 0; column < lines[row].size(); ++column) {
            const char c = lines[row][column];
            if (c == ' ') continue;
            auto found = legend.find(c);
            if (found == legend.end()) {
                Refuse("row {}, column {} of 'board': '{}' stands for nothing", row + 1, column + 1, c);
            }
            const int x = static_cast<int>(column);
            EntityType cell{"Cell", ""};
            for (const EntityType& piece : found->second) {
                if (piece.id == cell.id) cell = piece;
                else pieces.push_back({piece.id, PlacedAt(piece, x, y)});
            }
            level.elements.push_back({cell.id, PlacedAt(cell, x, y)});
        }
    }
    std::ranges::move(pieces, std::back_inserter(level.elements));
}

}  // namespace

std::unique_ptr<Level> Level::FromJson(std::string_view text) {
    JsonError error;
    const JsonValue json = DecodeJson(text, &error);
    if (error) throw std::runtime_error(error.ToString());

    auto level = std::make_unique<Level>();
    Members members(json, "a level");
    members.Read("name", level->name);
    members.Read("moves", level->Moves);
    members.Read("seed", level->Seed);
    static constexpr std::array<std::string_view, 4> difficulties{"Unspecified", "Normal", "Hard", "SuperHard"};
    members.ReadName("difficulty", level->difficulty, difficulties);
    size_t stars = 0;
    ForEach(members.Take("stars"), "stars", [&](const JsonValue& threshold, auto& place) {
        if (stars == 3 || !threshold.Int()) Refuse("{} does not fit", place);
        level->StarThresholds[stars++] = *threshold.Int();
    });
    ForEach(members.Take("goals"), "goals", [&](const JsonValue& value, auto& place) {
        Members goal(value, place);
        CollectGoal read;
        goal.Read("count", read.goal);
        read.type = goal.ReadPiece();
        level->collectGoals.push_back(std::move(read));
    });
    ReadSpawnTypes(members, *level);
    const Legend legend = ReadLegend(members.Take("legend"), *level);
    ReadBoard(members.Take("board"), legend, *level);
    members.RefuseOthers();
    return level;
}

std::vector<SpawnType> Level::SpawnTypes() const {
    std::vector<SpawnType> types = defaultSpawnTypes;
    types.insert(types.end(), additionalSpawnTypes.begin(), additionalSpawnTypes.end());
    std::erase_if(types, [](const SpawnType& type) { return !type.Type.IsValid() || type.Weight < 0; });
    for (SpawnType& type : types) type.Prepare();
    return types;
}

}  // namespace match3
