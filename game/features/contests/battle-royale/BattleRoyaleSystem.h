#pragma once

// How the race meets the game: levels move the player on, a button on the map and some pop-ups open it.

#include "game/feature/GiftsAtMap.h"
#include "game/feature/MapButton.h"
#include "game/features/contests/battle-royale/BattleRoyaleScreens.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/PlayFlow.h"
#include "game/liveops/MetaUpgrades.h"
#include "game/liveops/Placements.h"

namespace features::battle_royale {

// The types of the player's next levels, as many as are asked for. What comes after the last one is normal.
std::vector<std::string> GetUpcomingLevels(const levelplay::MainLevelsManager& levels, int amount);
bool IsLevelValid(const std::string& type, const std::string& flowContext);  // it counts for a sprint

// Takes over the sprints that are paid for.
struct BattleRoyaleGameItemConsumer : economy::IGameItemConsumer {
    explicit BattleRoyaleGameItemConsumer(BattleRoyale& race) : race(race) {}
    std::string DomainId() const override { return ContinuePurchasesIdentifiers::ContinuePurchaseDomainIdentifier; }
    bool TryConsumeGameItem(const economy::GameItemAmount& item, const std::string&) override {
        return race.Continue(item.id.item);
    }
    BattleRoyale& race;
};

struct BattleRoyaleSystem : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        foundation::ConfigurationService& configuration;
        persistence::UserSettings& settings;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::LevelFlows& levelFlows;
        levelplay::PlayFlowEvents& flows;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        BoughtItems& bought;
        economy::GameItemsDistributor& items;
        IShop& shop;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        accounts::ProfileAccess& profiles;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        composition::Prerequisites& prerequisites;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<BattleRoyaleConfig> config = needs.configuration.GetConfiguration<BattleRoyaleConfig>();

    BattleRoyaleEvent event{
        needs.features,
        {.type = "battle-royale",
         .metaVersion = 11,
         .removed = Removed::Nothing,
         .moment = Moment::Own,
         .enabled = [this] { return config->FeatureEnabled; },
         .conditions = {{"LevelReached",
                         [this] { return needs.levels.GetFarthestUnlockedHumanNumber() >= config->UnlocksAtLevel; }},
                        {"HasWayAndPrize",
                         [](const BattleRoyaleMetaData& meta) {
                             return meta.ProgressRequiredForCompletion > 0 && meta.GetGrandPrize() > 0;
                         }}},
         .begun =
             [this](auto& data) {
                 data.NumberOfPlayersInCurrentRun = 0;  // until a sprint begins
                 WarnOfMissingSettings();
             },
         .ended = [this](auto& over) { End(over); },
         .upgrade = StaysAsItIs}};
    BattleRoyale race{event, needs.rewards, [this](int amount) { return GetUpcomingLevels(needs.levels, amount); }};
    BattleRoyaleReports reports{race, needs.levels, needs.inventory, needs.analytics};
    BattleRoyaleGameItemConsumer consumer{race};
    composition::Step sold{[this] { needs.items.Register(consumer); }};
    FeatureBundle assets{needs.bundles, needs.life, [this] {
                             return event.Id().empty() ? "" : SkinOf("BattleRoyale", race.Meta().CustomSettings.Skin);
                         }};
    composition::Step skins{[this] { needs.prerequisites.RegisterProvider([this] { return GetPrerequisites(); }); }};
    BattleRoyaleScreens screens{{race, assets, reports, needs.settings, needs.shop, needs.inventory,
                                 needs.visualInventory, needs.bought, needs.profiles, needs.levelFlows, needs.views}};

    // ---- Levels ----
    bool hasPlayed = false;  // a level, while it was on; in this run of the game
    bool isOfRace = false;   // the level that is played, or was last: others neither help nor harm
    // Nor does one that he is playing already as a sprint begins.
    const levelplay::BegunWhile counts{needs.flows, [this] { return race.GetState() == State::InProgress; }};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Decide(level); }};
    On opened, left;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) {
                   opened = On(flow.LevelSessionStarted, [this](auto& session) { Open(session); });
                   left = On(flow.LevelSessionEnded, [this](auto&) { hasPlayed |= race.IsOn(); });
               }};
    // What a level has brought flies to its counter when he has seen himself jump.
    On notSeen{needs.visualInventory.NotSeen, [this](const std::string& item, int& amount) {
                   if (WillSeeGift()) amount += ItemAmount::GetAmount(screens.GiftNotSeen(), item);
               }};
    levelplay::AroundLevel around{needs.places,
                                  {.id = "BattleRoyale",
                                   .assets = &assets,
                                   .isThere = [this] { return IsPlaceAtStake(); },
                                   .loses = {.look = "Widgets/BattleRoyaleLoss"}}};

    // ---- On the map ----
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "Widgets/BattleRoyaleMapButton",
                      .assets = &assets,
                      .isThere = [this] { return IsButtonThere(); },
                      .clicked = [this] { return screens.Visit(needs.views); },
                      .created = [this](BattleRoyaleMapButton& made) { ButtonCreated(made); },
                      .badge = {.redNumber = [this] { return race.Data().IsPrizeWaiting() ? 1 : 0; },
                                .redSign = [this] { return race.CanStart() && race.GetState() == State::Ready; },
                                .seenIn = "BattleRoyaleIntroView"}}};
    On started{race.SprintStarted, [this] { RefreshButton(); }};
    On advanced{race.SprintProgressChanged, [this] { RefreshButton(); }};
    On failed{race.SprintFailed, [this] {
                  button.Badge().Remind();
                  RefreshButton();
              }};
    On changed{event.Changed, [this] {
                   if (auto* data = event.Data()) {
                       TakeBackWhatWasPaidTwice(*data, race.Meta());
                       // On his other phone, or he has begun anew there: no jump will show him what the way has brought.
                       const bool hasBegun = data->ProgressionState == State::InProgress && data->Progress == 0;
                       if (data->RewardClaimed || hasBegun) screens.ForgetNews();
                   }
                   RefreshButton();
               }};
    On timeIsUp;

    NoBreakPopUp reward{needs.placements, "BattleRoyaleReward", Turn::Contest,
                        [this](auto& views) { return PopUpReward(views); }};
    NoBreakPopUp progressed{needs.placements, "BattleRoyaleProgressionUpdated", Turn::Contest,
                            [this](auto& views) { return PopUpNews(views, false); }};
    NoBreakPopUp terminated{needs.placements, "BattleRoyaleProgressionTerminated", Turn::Contest,
                            [this](auto& views) { return PopUpNews(views, true); }};
    CanBreakPopUp invitation{needs.placements, "BattleRoyaleInvitation",
                             [this](auto& views, bool& breakFlow) { return Invite(views, breakFlow); }};
    CanBreakPopUp rested{needs.placements, "BattleRoyaleCooldownExpired",
                         [this](auto& views, bool& breakFlow) { return InviteAgain(views, breakFlow); }};
    CanBreakPopUp cancelCooldown{needs.placements, "BattleRoyaleCancelCooldown", Turn::Offer,
                                 [this](auto& views, bool& breakFlow) { return OfferToGoOn(views, breakFlow); }};
    CanBreakPopUp replay{needs.placements, "BattleRoyaleReplaySprint", Turn::Offer,
                         [this](auto& views, bool& breakFlow) { return OfferReplay(views, breakFlow); }};

    // He is told when a rest is over that he has seen begin.
    bool isResting = false;
    On moment{needs.features.MomentCame, [this] {
                  if (!IsChestToBeShown()) event.EndOrBegin();
                  if (!config->FeatureEnabled) event.End();
                  FollowRest();
              }};

private:
    void Open(const levelplay::LevelSessionRunner& session);
    void Decide(const levelplay::LevelResult& level);
    bool IsPlaceAtStake() const {  // in the level that is played
        return isOfRace && counts && race.IsOn() && race.GetState() == State::InProgress;
    }
    bool WillSeeGift() const;
    void WarnOfMissingSettings() const;
    void End(const BattleRoyaleEvent::Ended& over);
    void TakeBackWhatWasPaidTwice(BattleRoyaleInstanceCustomData& data, const BattleRoyaleMetaData& meta);
    bool IsButtonThere() const;
    void ButtonCreated(BattleRoyaleMapButton& made);
    void Fill(BattleRoyaleMapButton& look) const;
    void RefreshButton();
    void FollowRest();
    composition::PrerequisiteList GetPrerequisites() const;

    bool IsReady() const { return race.IsOn() && assets.AreAssetsReady(); }
    // The race does not end before he has opened it, unless it can't come up: then it is a gift.
    bool IsChestToBeShown() const;
    Routine<> PopUpReward(PlacementViewMediator& views);
    Routine<> PopUpNews(PlacementViewMediator& views, bool isOut);
    Routine<> Invite(PlacementViewMediator& views, bool& breakFlow);
    Routine<> InviteAgain(PlacementViewMediator& views, bool& breakFlow);
    Routine<> OfferToGoOn(PlacementViewMediator& views, bool& breakFlow);
    Routine<> OfferReplay(PlacementViewMediator& views, bool& breakFlow);
};

}  // namespace features::battle_royale
