#pragma once

// A level as we author it. Its file shows the board as a picture, one character per cell:
//
//     {
//       "moves": 20,
//       "goals": [{"piece": "Cookie", "color": "Red", "count": 12}],
//       "colors": ["Red", "Blue", "Green"],            // or {"Red": 2, "Blue": 1} with weights
//       "legend": {"B": "Box", "C": ["Cookie", "Cage"]},
//       "board": ["  ...  ",
//                 " .rrr. ",
//                 ".BB_BB."]
//     }
//
// A blank is no cell, '_' a cell without a piece, '.' a normal piece in a random colour, and r g b y p v one in Red,
// Green, Blue, Yellow, Pink or Purple. The legend explains all other characters: each stands for a piece, or for
// several in one cell from the lowest up. A piece larger than a cell stands in its lower left one, and '_' in the
// others. Wherever a piece is named, an object adjusts its components:
//
//     {"piece": "Box", "color": "Red", "Health": {"Hitpoints": 2}}
//
// Further members, all optional: "name", "seed", "stars": [1000, 2000, 3000], "difficulty": "Hard", "character": "B" for
// whom it suits best, and "spawn", a list of other pieces that come from above, each where wanted with "weight" (1, as a
// normal colour has), "boardMax", "maxPerTurn", "behaviour" (SpawnBehaviour), "disabledLocations" and "visible": true.

#include "engine/base/Asset.h"
#include "engine/base/Collections.h"
#include "game/match3/Spawning.h"

namespace match3 {

enum class LevelDifficulty { Unspecified, Normal, Hard, SuperHard };

class Level : public Asset {
public:
    static constexpr int MaxSide = 64;  // cells

    struct Element {
        std::string id;
        std::string json;  // entity JSON that adjusts the template, or nothing
    };
    struct CollectGoal {
        EntityType type;
        int goal = 0;
    };

    std::string contentHash;        // of what is played, whatever it is called: tells statistics which version it was
    std::string title;              // for the player
    std::vector<Element> elements;  // in the order of creation: cells first, then pieces, each from the lowest row up
    std::vector<CollectGoal> collectGoals;
    std::vector<SpawnType> defaultSpawnTypes;
    std::vector<SpawnType> additionalSpawnTypes;
    std::array<int, 3> StarThresholds{10000, 20000, 30000};
    int Moves = 20;
    int Seed = -1;  // -1: another one for each attempt
    LevelDifficulty difficulty = LevelDifficulty::Unspecified;
    std::string type = "Default";              // features treat others, such as "Bonus", differently
    std::string preferredCharacterId;          // who suits it best, or empty
    std::vector<EntityType> visualSpawnTypes;  // the board shows where these will come from
    std::map<std::string, char> symbols;       // of the legend, by piece: for the board as text

    // The default types, then the additional ones, without those that can't be used.
    std::vector<SpawnType> SpawnTypes() const;
    bool IsSpawnTypeVisuallyExplicit(const EntityType& type) const { return Contains(visualSpawnTypes, type); }

    // Refuses a damaged text with an exception that names the place. Levels are resources too:
    // Resources::Load<Level>("Levels/001").
    static std::unique_ptr<Level> FromJson(std::string_view text, std::string_view file = "level");

    // What keeps a level from being played as meant, one line each: unknown pieces, values of the wrong kind, pieces
    // outside the board, goals that nothing can reach …
    std::vector<std::string> Check(const EntityTemplateDatabase& database) const;
    // The same for its author, who also hears of slips with which it can be played: too few moves, or a character that isn't
    // among these ids.
    std::vector<std::string> CheckAuthored(const EntityTemplateDatabase& database,
                                           std::span<const std::string> characters) const;
    // What is wrong with the name of its file, by which it has its place among the others; empty for "031" and "031b".
    static std::string CheckName(std::string_view name);
};

}  // namespace match3
