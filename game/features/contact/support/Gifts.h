#pragma once

// What the team can send with a letter, and what each gift does.
//
//     if (gifts.Supports("Coin")) co_await gifts.Claim({{"Coin", 50}}, silently);
//
// All of it is the player's from the call on; what is awaited only shows it. A gift that can't be given now, such as a piece
// for a fair that is over, gives nothing.

#include "game/composition/SystemComposer.h"
#include "game/feature/RewardGiver.h"
#include "game/foundation/Routine.h"

namespace cloudsave {
class UserSettingsCloudSynchronizer;
}
namespace content {
class IVistelAssetLoader;
}
namespace economy {
class InventoryService;
class VisualInventory;
}  // namespace economy
namespace features::merge_board {
struct MergeBoardEvent;
}
namespace features::offers {
class ConsecutiveOffers;
class EndlessOffer;
}  // namespace features::offers
namespace features::pets {
class PetInventory;
}
namespace features::piggy_bank {
class PiggyBank;
}
namespace features::season {
class SeasonPass;
}
namespace features::store {
class Store;
}
namespace levelplay {
class MainLevelsManager;
}
namespace persistence {
class UserSettings;
}
namespace story {
class IAvailableChapters;
class StoryProps;
class StorylineProgressionCollection;
struct StoryEvents;
}  // namespace story
namespace views {
class IViewPresentation;
}

namespace features::support {

struct AttachmentClaimer : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        InventoryService& inventory;
        VisualInventory& shown;
        RewardGiver& rewards;
        levelplay::MainLevelsManager& levels;
        story::StorylineProgressionCollection& storylines;
        story::IAvailableChapters& chapters;
        story::StoryProps& built;
        story::StoryEvents& tasks;
        pets::PetInventory& pets;
        content::IVistelAssetLoader& assets;
        piggy_bank::PiggyBank& piggyBank;
        season::SeasonPass& season;
        merge_board::MergeBoardEvent& fair;
        offers::ConsecutiveOffers& chains;
        offers::EndlessOffer& path;
        store::Store& store;
        cloudsave::UserSettingsCloudSynchronizer& progress;
        views::IViewPresentation& views;
    } needs;
    Fiber telling;  // his other phones

    bool Supports(const std::string& name) const;
    Routine<> Claim(std::vector<ItemAmount> gifts, bool silently);

private:
    using Shows = std::vector<Routine<>>;
    struct Kind {
        const char* name;
        void (AttachmentClaimer::*give)(int amount, Shows& shows);
    };
    static const std::vector<Kind>& Kinds();

    void GiveItems(const std::vector<ItemAmount>& items, Shows& shows);
    int SkipLevels(int next);  // gives how many
    void SkipLevelsWithStars(int next, Shows& shows);
    void SkipLevelsWithoutStars(int next, Shows& shows);
    void UnlockOffers(int amount, Shows& shows);
    void MoveOnPath(int tiers, Shows& shows);
    void FillPiggyBank(int coins, Shows& shows);
    void OpenPiggyBank(int amount, Shows& shows);
    void GiveSeasonStages(int amount, Shows& shows);
    void TurnAdsOff(int amount, Shows& shows);
    void GoToDay(int day, Shows& shows);
    Routine<> Close();
    Routine<> TellOtherPhones() const;
};

}  // namespace features::support
