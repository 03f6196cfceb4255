#pragma once

// For an editor in which one draws boards with a mouse: the pieces that differ there, what its keys place, and what it offers.
// Today a level is written as text (Level.h), and its legend does all this.

#include "engine/base/Math.h"
#include "game/match3/Level.h"

namespace match3 {

class ASSET() LevelEditorKeys : public engine::DataAsset {
public:
    enum class ModifierKeys { None, Shift, Control, Alt, Command };
    struct Key {
        FIELD() std::string key;   // "b"
        FIELD() std::string id;    // of the piece that it places
        FIELD() std::string data;  // entity JSON that adjusts it
    };
    struct ExtendedKey {
        FIELD() ModifierKeys extendedKey = ModifierKeys::None;
        FIELD() std::string key;
        FIELD() std::string action;
    };
    FIELD() std::vector<Key> keys;
    FIELD() std::vector<ExtendedKey> extendedKeys;
};

class ASSET() LevelEditorSettings : public engine::DataAsset {
public:
    struct SubstituteEntityTemplate {
        FIELD() std::string id;
        FIELD() std::string json;  // as a file in Pieces
    };
    struct LevelEditorDifficulty {
        FIELD() LevelDifficulty difficulty = LevelDifficulty::Normal;
        FIELD() Color color;
    };
    FIELD() Handle<LevelEditorKeys> keys;
    FIELD() std::vector<SubstituteEntityTemplate> substituteTemplates;  // the first one of an id counts
    FIELD() std::vector<std::string> autoGoalIgnoredTypes;              // never proposed as a goal …
    FIELD() std::vector<std::string> excludeTypeFromGoalPicker;         // … or not even to be chosen as one
    FIELD() std::vector<LevelEditorDifficulty> levelEditorDifficulties;
    FIELD() bool showHealthPermutations = true;  // a piece for each number of hit points, and for each colour
    FIELD() bool showColorPermutations = true;

    // The game's pieces with the editor's in their places.
    EntityTemplateDatabase PieceDatabase(EntityTemplateDatabase pieces) const {
        for (auto& [id, json] : std::views::reverse(substituteTemplates)) pieces.AddPiece(id, json);
        return pieces;
    }
    bool IsTypeIgnoredForAutomaticGoals(std::string_view id) const { return Contains(autoGoalIgnoredTypes, id); }
};

}  // namespace match3
