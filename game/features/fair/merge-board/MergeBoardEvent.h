#pragma once

// The garden fair: for two weeks people ask for things, and the player merges them on a board of its own. Read this
// first; the rules are in game/mergeboard, the screen in game/mergeboard/visual.
//
//     service says it is on -> popUp greets -> Visit, also from the button -> popUp or button counts up and ends it
//
// Its energy comes back by itself, with every level that is won, and for coins.

#include "game/composition/LifeCycle.h"
#include "game/feature/FilmButton.h"
#include "game/feature/GiftsAtMap.h"
#include "game/feature/MapButton.h"
#include "game/feature/RewardGiver.h"
#include "game/features/fair/album/PhotoAlbumFlow.h"
#include "game/features/fair/merge-board/MergeEnergy.h"
#include "game/features/fair/merge-board/MergeShop.h"
#include "game/features/fair/merge-board/MergeStatistics.h"
#include "game/features/fair/merge-board/PublishedBoard.h"
#include "game/home/HomeStory.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/liveops/LinkedPopUps.h"
#include "game/liveops/MetaUpgrades.h"
#include "game/mergeboard/visual/MergeGameView.h"
#include "game/ui/Label.h"

namespace features::store {
class ArrivedPurchases;
class Store;
}  // namespace features::store
namespace tutorials {
class Tutorials;
}
namespace views {
class InternetRequiredCommandFlow;
}

namespace features::merge_board {

class COMPONENT() MergeBoardStartView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> timerLabel;
    FIELD() Handle<ui::UILabel> words;
    BUTTON(Confirm) Event<> Confirmed;
};

// What is left of energy and film becomes coins.
class COMPONENT() MergeBoardEndView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> words;
    FIELD() Handle<ui::UILabel> energyToConvertLabel;
    FIELD() Handle<ui::UILabel> photoCurrencyToConvertLabel;
    FIELD() Handle<ui::UILabel> coinsToReceiveLabel;
    BUTTON(Claim) Event<> ClaimClicked;
    void ShowAmounts(int energy, int film, int coins) {
        energyToConvertLabel->SetText(L::FormatNumber(energy));
        photoCurrencyToConvertLabel->SetText(L::FormatNumber(film));
        coinsToReceiveLabel->SetText(L::FormatNumber(coins));
    }
};

class MergeVisit;
struct OpenVisit {  // ends before the game does
    std::weak_ptr<MergeVisit> visit;
    ~OpenVisit();
};

struct MergeBoardEvent : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        InventoryService& inventory;
        VisualInventory& shown;
        RegenerationItemService& regeneration;
        composition::ApplicationLifeCycleEvents& life;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelFlows& levelFlows;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::LevelCompletedSequenceFactory& wonLevels;
        Placements& placements;
        LinkedPopUps& linked;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        views::InternetRequiredCommandFlow& internet;
        FullScreenManager& screens;
        FlowStack& flows;
        IShop& shop;
        store::Store& store;
        store::ArrivedPurchases& late;
        GameItemsDistributor& items;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        Films& films;
        content::DownloadRequestFactory& bundles;
        content::RequiredDownloads& downloads;
        content::ManualAssetBundlesHandler& listed;
        content::AssetBundleDownloader& downloader;
        analytics::IAnalytics& analytics;
        home::HomeStory& story;
        tutorials::Tutorials& tutorials;
    } needs;
    // What other features add to the thanks for an order.
    std::function<std::vector<ItemAmount>(const mergeboard::ObjectiveDefinition&)> OrdersAlsoGive = [](auto&) {
        return std::vector<ItemAmount>();
    };

    const ConfigGetter<MergeBoardConfig> config = needs.configuration.GetConfiguration<MergeBoardConfig>();
    const ConfigGetter<album::PhotoAlbumConfig> albumConfig =
        needs.configuration.GetConfiguration<album::PhotoAlbumConfig>();
    Fair fair{
        needs.features,
        {.type = "merge-board",
         .moment = Moment::Own,
         .enabled = [this] { return config->Enabled; },
         .conditions = {{"LevelReached",
                         [this] { return needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired; }}},
         .ended = [this](auto& over) { HasEnded(over); },
         .upgrade = StaysAsItIs}};
    EnergyTracker energy{needs.inventory, needs.regeneration, needs.life, config};
    EnergyOfLevels energyOfLevels{{needs.results, needs.places, needs.wonLevels, fair, config}};
    const persistence::Saved<mergeboard::MergeBoardDataPersistableState> boards{needs.settings};
    album::PhotoAlbum album{needs.settings, needs.inventory, [this] { return AlbumNow(); }};
    FeatureBundle albumAssets{needs.bundles, needs.life, "PhotoAlbumAssets"};
    album::ClientPhotoAlbumFlow albumFlow{{album, albumAssets, needs.inventory, needs.rewards, needs.views}};
    MergeShop shop{{needs.settings, needs.items, needs.inventory, needs.analytics, fair, config,
                    [this]() -> const mergeboard::PieceSet& { return Content().Pieces; },
                    [this](const Purchase& purchase) { return IsProduct(purchase); }}};

    composition::Step lesson{[this] { AddLesson(); }};

    MergeStatistics statistics{needs.settings, needs.analytics, fair, album, needs.inventory, needs.life};
    On filmGiven{needs.inventory.InventoryChanged, [this](auto& change) { TakeFilm(change); }};

    NoBreakPopUp ended{needs.placements, "FairEnded", Turn::End,  // next come "GiftsAtMap", his album's among them
                       [this](auto& views) { return TellOfEnd(views); }};
    CanBreakPopUp popUp{needs.placements, "MergeBoard",
                        [this](auto& views, bool& breakFlow) { return AtMap(views, breakFlow); }};
    LinkedPopUp link{needs.linked, "merge-board", [this](auto&, bool& breakFlow) { return Linked(breakFlow); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "MergeBoard/MergeBoardButton",
                      .isThere = [this] { return fair.IsOn() || HasToEnd(); },
                      .clicked = [this] { return Clicked(); },
                      .created = [this](MergeEnergyGauge& made) { made.Part = [this] { return EnergyPart(); }; },
                      .secondsLeft = [this]() -> int64_t { return fair.SecondsLeft(); },
                      .hasNews = [this] { return EnergyPart() >= 0.9f; }}};

    const mergeboard::MergeContent& Content();
    void FetchNewestContent();                             // once there is a fair for him
    void TakeNewestContent();                              // when a visit begins
    void GivePieces(const std::string& piece, int count);  // into the chest on the board; nothing between two fairs
    std::string BoardId() { return BoardOf(fair.Id()); }
    std::string BoardOf(const std::string& id) { return Content().LevelGuid + "/" + id; }
    int FilmOf(const std::string& id);  // as the board was last saved, and what he was given besides
    void TakeFilm(const ItemChangeInfo& gift);
    bool HasAlbum(const MergeBoardInstanceCustomData& mine) const;  // from a level on; one that he has begun stays his
    std::optional<album::AlbumOfFair> AlbumNow();
    void HasEnded(const Fair::Ended& over);
    Routine<> Visit();
    Routine<> End(views::IViewPresentation& views);
    Routine<> FlyCoins(Handle<MergeBoardEndView> view, std::vector<RewardGiver::Granted> granted, int energy, int film,
                       int coins);

    bool HasToEnd() const { return config->Enabled && fair.Data() && fair.SecondsLeft() <= 0; }
    bool IsProduct(const Purchase& purchase) const;
    void AddLesson();          // at the stall; those on the board are in MergeLessons.cpp
    float EnergyPart() const;  // of the maximum; 0 once the fair is over
    Routine<> TellOfEnd(PlacementViewMediator& views);
    Routine<> AtMap(PlacementViewMediator& views, bool& breakFlow);
    Routine<> Greet(PlacementViewMediator& views, bool& breakFlow);
    bool WaitsForGreeting() const { return fair.Data() && fair.Data()->WaitsForGreeting; }
    void SetWaitsForGreeting(bool waits);
    Routine<> Linked(bool& breakFlow);  // from a message on the phone; before his first visit he is greeted as usual
    void Enter(bool& breakFlow);
    Routine<> Clicked();  // to the board, or to the fair's end if its time is over

    std::optional<PublishedBoard> published;
    std::unique_ptr<mergeboard::MergeContent> content;                     // read when the player first comes
    std::vector<std::unique_ptr<mergeboard::MergeContent>> formerContent;  // what leaves the screen may show it
    On booted{needs.life.BootCompleted, [this] { FetchNewestContent(); }};
    On begun{fair.Changed, [this] { FetchNewestContent(); }};
    OpenVisit open;
};

}  // namespace features::merge_board
