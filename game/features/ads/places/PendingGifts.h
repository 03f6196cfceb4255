#pragma once

// What a film has brought for a level, moves and boosters, and the moves that he has bought. They wait here until the next
// move on a board has been made, so that neither a kill nor a change of mind takes them away. An attempt that begins
// meanwhile finds them on its board. All else, such as coins, is the player's at once.
//
// Moves can also be sold together with other things, and be paid when he has left the level, or plays it again:
//
//     purchase->Rewards.push_back(pending.AsGameItem({InventoryItem::ExtraMoves, 5}));

#include "game/features/ads/rules/AdRewards.h"
#include "game/levelplay/BoosterPlay.h"
#include "game/persistence/PlayersRecord.h"

namespace features::ads {

using namespace economy;

struct AdReward {
    KEY("rewards") std::vector<ItemAmount> Rewards;
    KEY("level") int Level = 0;          // the farthest one then: who has got past it needs them no more
    KEY("context") std::string Context;  // which kind of play they are for, such as "Main"
};

class PendingGifts final : public ISupportedGameItems {
public:
    PendingGifts(const persistence::UserSettings& settings, ILocalStorage& storage,
                 const levelplay::MainLevelsManager& levels, levelplay::PlayLevelFactory& playLevels,
                 levelplay::LeaveLevelViews& leaveViews, levelplay::BoosterRunner& boosters,
                 InventoryService& inventory);

    std::vector<ItemAmount> For(const levelplay::IPlayFlowContext& play) const;
    void Add(const ItemAmount& gift, const levelplay::IPlayFlowContext& play, const std::string& place);
    bool LiesOnBoard(const std::string& item) const;
    int MovesNow() const { return MovesIn(WaitingFor(context)); }  // for the level that he plays, or played last

    GameItem AsGameItem(const AdRewardData& moves) const;  // for that level alone
    bool IsItemSupported(const GameItem& item) const override;
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override;
    void Set(std::vector<ItemAmount> gifts, const std::string& context);
    void Clear() { stored.Delete(); }

    static int MovesIn(const std::vector<ItemAmount>& gifts);
    Routine<> PlaceBoosters(levelplay::PlayLevelImplementation& game, std::vector<ItemAmount> gifts);
    // With the moves.
    Routine<> Place(levelplay::PlayLevelImplementation& game, std::vector<ItemAmount> gifts, const char* source);

private:
    std::vector<ItemAmount> WaitingFor(const std::string& context) const;
    void Keep(const ItemAmount& gift, const std::string& context);

    const persistence::PlayersRecord<AdReward> stored;
    const levelplay::MainLevelsManager& levels;
    levelplay::BoosterRunner& boosters;
    InventoryService& inventory;
    std::string context = "Main";                             // of the latest play
    std::weak_ptr<levelplay::PlayLevelImplementation> begun;  // since then an attempt takes nothing from here any more
    On created, starts, bought, moved;
};
using AdRewardsPersister = PendingGifts;

ENUMVALUES("LevelStartGifts") std::vector<std::string> LevelStartGifts();  // for the console
COMMAND("ResetLevelStartAdReward", "Removes level start ads pending rewards (if any).", "closes the console") void
ResetLevelStartAdReward(PendingGifts& gifts);
COMMAND("SetLevelStartAdReward", "Sets the following item as pending reward: SetLevelStartAdReward ITEM AMOUNT",
        "closes the console") void
SetLevelStartAdReward(PendingGifts& gifts, SCHEMAENUM("LevelStartGifts") const std::string& itemId, int amount);

}  // namespace features::ads
