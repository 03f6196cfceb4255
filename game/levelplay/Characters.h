#pragma once

// Whom the player plays as. The character decides what large clusters turn into, and which boosters are offered before a
// level.

#include "engine/base/Asset.h"
#include "engine/base/Math.h"
#include "game/economy/Items.h"
#include "game/levelplay/PlayFlow.h"
#include "game/persistence/Saved.h"

namespace economy {
class InventoryService;
}
namespace match3 {
enum class ColorType;
struct ClusterPower;
}  // namespace match3

namespace levelplay {

struct ClusterPowerAbility {
    FIELD() int clusterSize = 10;                   // the smallest cluster
    FIELD() std::vector<match3::ColorType> colors;  // none: every colour
    FIELD() std::string typeToSpawn;
    FIELD() std::string ingameDescription;  // "Six alike make a {0}"
    std::string ConstructInGameDescription() const;
};

struct RpgCharacterDefinition {
    FIELD() std::string id;
    FIELD() std::string ingameIconResourcePath;
    FIELD() std::vector<std::string> ingameBackgrounds;  // one of them is behind the board
    FIELD() engine::Color uiColorTint{1, 1, 1, 1};       // of widgets with a ColorChangeByCharacter
    FIELD() std::vector<std::string> pregameBoosters;    // inventory items
    FIELD() std::vector<std::string> changeReminderTexts;
    FIELD() std::vector<ClusterPowerAbility> abilities;

    std::vector<match3::ClusterPower> ClusterPowers() const;
};

class ASSET() RpgCharacterDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<RpgCharacterDefinition> characters;  // the first one is everybody's
    FIELD() int unlockChoosingAtLevel = 13;
    FIELD() bool recommendedDictatesBackground = false;  // then that of a level stays, whoever plays it

    const RpgCharacterDefinition* Get(std::string_view id) const;
};

struct RECORD("rpg") RpgPersistableState {
    KEY("characterId") std::string CurrentCharacterId = "A";
    KEY("unlocked") std::vector<std::string> Unlocked{"A"};
    // Nobody loses a character on another device.
    void MergeFromOther(const RpgPersistableState& newest, const RpgPersistableState* last);
};

class RpgModel {
public:
    RpgModel(persistence::UserSettings& settings, PlayFlowEvents& events);

    Event<> ChangedCharacter;
    bool WasOtherSuggested = false;  // for the level that is played
    const RpgCharacterDefinition& Current() const;
    const RpgCharacterDatabase& Database() const { return *database; }
    // What the player chooses himself. An unknown one is passed over.
    void SetCurrentCharacterId(const std::string& id);
    // Whom a level brings stays until the visit ends, or the player chooses.
    void SetVisitor(const std::string& id);
    void Unlock(const std::string& id);
    const std::vector<std::string>& GetUnlockedIds() const { return state->Unlocked; }
    bool IsCurrentCharacterDifferentThanAtLastLevel() const {
        return !lastPlayedCharacterId.empty() && lastPlayedCharacterId != Current().id;
    }

private:
    void TakeMerged();

    const Handle<RpgCharacterDatabase> database;
    const persistence::Saved<RpgPersistableState> state;
    std::string chosenId;               // by the player, as all have heard
    std::string visitorId;              // or none
    std::string lastPlayedCharacterId;  // since the start of the program
    bool isVisiting = false;            // a level
    On flowCreated, levelStarted, flowEnded, synced;
};

// A reward that gives a booster without saying which becomes the one that the player has fewest of.
void ModifyRewards(std::vector<economy::ItemAmount>& rewards, const economy::InventoryService& inventory);

}  // namespace levelplay
