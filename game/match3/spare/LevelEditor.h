#pragma once

// For an editor in which one draws boards with a mouse: the pieces that differ there, what its keys place and do, what it offers,
// and what it draws with. Today a level is written as text (Level.h), and its legend does all this.

#include "engine/base/Math.h"
#include "engine/scene/Template.h"
#include "game/match3/Level.h"

namespace match3 {

// An action of the editor's that somebody else brings along.
class KeyActionCustomization : public engine::DataAsset {
public:
    virtual std::string GetActionName() const = 0;
};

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
    FIELD() std::vector<Handle<KeyActionCustomization>> keyActionCustomizations;

    const KeyActionCustomization* GetKeyActionCustomization(std::string_view action) const {  // the first of that name
        for (auto& one : keyActionCustomizations)
            if (one && one->GetActionName() == action) return one.Get();
        return nullptr;
    }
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
    FIELD() Handle<engine::Template> visualLevelSimulation;  // the board
    FIELD() Handle<engine::Template> cursorTemplate;
    FIELD() Handle<engine::Template> arrowTemplate;
    FIELD() Handle<engine::Template> fingerTemplate;
    FIELD() Handle<engine::Template> regionTemplate;
    FIELD() std::string cellTexture;              // the path of an empty cell's picture
    FIELD() std::string levelDatabasesScanRoot;   // the folders in which it looks for levels …
    FIELD() std::string levelGroupAssetScanRoot;  // … and for groups of them
    FIELD() bool allowEditorSceneDragging = false;

    // The game's pieces with the editor's in their places.
    EntityTemplateDatabase PieceDatabase(EntityTemplateDatabase pieces) const {
        for (auto& [id, json] : std::views::reverse(substituteTemplates)) pieces.AddPiece(id, json);
        return pieces;
    }
    bool IsTypeIgnoredForAutomaticGoals(std::string_view id) const { return Contains(autoGoalIgnoredTypes, id); }
};

}  // namespace match3
