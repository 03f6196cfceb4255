/*
 * Keeps who the player is and derives the board's cluster powers from him. The saved choice lies
 * in the persisted state, while a visitor covers it without being saved and is dropped when the
 * flow ends. Both setters raise ChangedCharacter after storing the new value, so listeners can ask
 * Current at once.
 */
#include "game/levelplay/Characters.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Localization.h"
#include "game/match3/Merging.h"
#include "game/persistence/UserSettings.h"

namespace levelplay {

std::string ClusterPowerAbility::ConstructInGameDescription() const {
    return L::FillIn(ingameDescription, {typeToSpawn});
}

std::vector<match3::ClusterPower> RpgCharacterDefinition::ClusterPowers() const {
    std::vector<match3::ClusterPower> powers;
    for (auto& ability : abilities) powers.push_back({ability.clusterSize, ability.colors, {ability.typeToSpawn, ""}});
    return powers;
}

const RpgCharacterDefinition* RpgCharacterDatabase::Get(std::string_view id) const {
    const auto found = std::ranges::find(characters, id, &RpgCharacterDefinition::id);
    return found == characters.end() ? nullptr : &*found;
}

void RpgPersistableState::MergeFromOther(const RpgPersistableState& newest, const RpgPersistableState* last) {
    // The choice made here since the last meeting stays.
    if (!last || last->CurrentCharacterId == CurrentCharacterId) CurrentCharacterId = newest.CurrentCharacterId;
    // Unlocked characters are united, so neither side loses one.
    for (auto& id : newest.Unlocked)
        if (!Contains(Unlocked, id)) Unlocked.push_back(id);
}

// chosenId is a second copy of the saved choice, as a merge overwrites the state itself and
// TakeMerged needs the former value to notice a change.
RpgModel::RpgModel(persistence::UserSettings& settings, PlayFlowEvents& events)
    : database(engine::Resources::Load<RpgCharacterDatabase>("Rpg/CharacterDatabase")),
      state(settings),
      chosenId(state->CurrentCharacterId),
      synced(settings.SettingsSynced, [this] { TakeMerged(); }) {
    flowCreated = On(events.PlayFlowCreated, [this](CorePlayFlow& flow) {
        isVisiting = true;
        levelStarted = flow.LevelStartedHook.Register([this](LevelAttempt&) {
            lastPlayedCharacterId = Current().id;
            return Routine<>();
        });
        flowEnded = On(flow.PlayFlowEnded, [this] {
            isVisiting = false;
            SetVisitor("");
        });
    });
}

// Whom his other phone has chosen comes with the next level: in the middle of one he would change the board's rules.
void RpgModel::TakeMerged() {
    const std::string before = std::exchange(chosenId, state->CurrentCharacterId);
    if (before == chosenId) return;
    if (!isVisiting)
        ChangedCharacter.Raise();
    else if (visitorId.empty())
        visitorId = before;
}

// An id that the database does not know falls back to the first character, so the database must
// not be empty.
const RpgCharacterDefinition& RpgModel::Current() const {
    auto* current = database->Get(visitorId.empty() ? state->CurrentCharacterId : visitorId);
    return current ? *current : database->characters.front();
}

// Clears the visitor too, who would otherwise go on hiding the new choice.
void RpgModel::SetCurrentCharacterId(const std::string& id) {
    if (!database->Get(id)) return;
    visitorId.clear();
    state->CurrentCharacterId = chosenId = id;
    state.Save();
    ChangedCharacter.Raise();
}

// An empty id sends the visitor away; an unknown one is ignored.
void RpgModel::SetVisitor(const std::string& id) {
    if (!id.empty() && !database->Get(id)) return;
    if (std::exchange(visitorId, id) != id) ChangedCharacter.Raise();
}

void RpgModel::Unlock(const std::string& id) {
    if (Contains(state->Unlocked, id)) return;
    state->Unlocked.push_back(id);
    state.Save();
}

void ModifyRewards(std::vector<economy::ItemAmount>& rewards, const economy::InventoryService& inventory) {
    for (auto& reward : rewards) reward.ItemId = inventory.WhatIsMeantBy(reward.ItemId);
}

}  // namespace levelplay
