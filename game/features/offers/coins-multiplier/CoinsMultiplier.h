#pragma once

// For some days the shop gives more coins for the same money: until the time is up, or the player has bought some. It
// begins for him with a pop-up that leads to the shop.

#include "game/composition/ComponentLifecycle.h"
#include "game/feature/SkinnedBundle.h"
#include "game/features/shop/screen/ShopScreen.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/MetaUpgrades.h"
#include "game/liveops/Placements.h"
#include "game/persistence/PlayersRecord.h"
#include "game/views/TimerLabel.h"

namespace features::coins_multiplier {

struct CONFIG("ShopCoinsMultiplierConfig") ShopCoinsMultiplierConfig {
    DESCRIPTION("Is feature enabled?")
    KEY("Enabled") bool FeatureEnabled = false;
    DESCRIPTION("Main Progression requirement to activate feature")
    KEY("Level Requirement") int LevelRequirement = 0;  // levels that must have been won
};
struct SCHEDULED("shop-coins-multiplier") TITLE("💲 Shop Coins Multiplier")
    DESCRIPTION("Initial version") ShopCoinsMultiplierMetadata : FeatureMetaData {
    DESCRIPTION("Applied coins multiplier during the event")
    KEY("multiplier") int Multiplier = 2;
    KEY("skin") std::string Skin;  // how it looks this time
};
struct ShopCoinsMultiplierActivationData {
    KEY("hasStartedFeature") bool HasStartedFeature = false;
};

class COMPONENT() ShopCoinsMultiplierEventStartedView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> description;
    BUTTON(Use) Event<> UsePressed;
    void Initialize(int multiplier);
};

struct ShopCoinsMultiplier : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        levelplay::MainLevelsManager& levels;
        Placements& placements;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        composition::Prerequisites& prerequisites;
        views::IViewPresentation& views;
        shop::ShopScreen& shop;
        store::Store& store;
    } needs;
    const ConfigGetter<ShopCoinsMultiplierConfig> config =
        needs.configuration.GetConfiguration<ShopCoinsMultiplierConfig>();
    LiveFeature<ShopCoinsMultiplierMetadata> event{
        needs.features,
        {.type = "shop-coins-multiplier",
         .enabled = [this] { return config->FeatureEnabled; },
         .conditions = {{"LevelReached", [this] { return IsLevelReached(); }}},
         .ended = [this](auto&) { SetStarted(false); },
         .upgrade = StaysAsItIs}};
    SkinnedBundle assets{{needs.bundles, needs.life, needs.prerequisites}, "ShopCoinsMultiplier", event, [this] {
                             return IsLevelReached();
                         }};
    FeatureLook<ShopCoinsMultiplierEventStartedView> startedView{assets, "Views/ShopCoinsMultiplierEventStartedView"};
    const persistence::PlayersRecord<ShopCoinsMultiplierActivationData> started{
        needs.settings, needs.storage, "ShopCoinsMultiplier", "ActivationData"};
    bool isStarted = started.Load().HasStartedFeature;

    NoBreakPopUp popUp{needs.placements, "ShopCoinsMultiplier", Turn::Offer,
                       [this](auto& views) { return Begin(views); }};

    On shopOpens{needs.shop.ViewCreated, [this](auto&) {  // while it is open, nothing gets dearer
                     if (isStarted && !event.IsOn()) SetStarted(false);
                     if (event.IsOver()) event.End();
                 }};
    composition::Step modifies{[this] {
        needs.shop.RegisterModifier({.ShouldModifyRewards = [this](auto& rewards) { return ShouldModify(rewards); },
                                     .Modify = [this](auto rewards) { return Modify(std::move(rewards)); }});
        needs.shop.CloseAfter([this](auto& purchase) { return IsToBeAnnouncedOrOn() && IsCoinsForMoney(purchase); });
    }};
    On bought{needs.shop.ItemPurchased, [this](auto& result) {
                  if (result.success && result.purchase && IsLast(*result.purchase)) event.End();
              }};
    On arrived{needs.store.GoodsGiven, [this](auto& purchase, bool isAwaited) {
                   if (!isAwaited && Multiplier() > 1 && needs.shop.HasExtraCoins(purchase)) event.End();
               }};
    composition::OnComponent<shop::CoinsMultiplierBadge> badges{composition::Timing::Created,
                                                                [this](auto& badge) { Connect(badge); }};

    Fiber telling{FiberBucket::Update};

    int Multiplier() const;  // 1 while it isn't on

private:
    bool IsLevelReached() const { return needs.levels.CurrentLevel() >= config->LevelRequirement; }
    void SetStarted(bool isOn);
    // It is announced on the map: whoever buys coins before that is led back there.
    bool IsToBeAnnouncedOrOn() const { return event.Meta() && event.Meta()->Multiplier > 1; }
    void Connect(shop::CoinsMultiplierBadge& badge);
    bool ShouldModify(const std::vector<GameItem>& rewards) const;
    std::vector<GameItem> Modify(std::vector<GameItem> rewards) const;
    static bool IsCoinsForMoney(const Purchase& purchase);  // such a purchase ends it
    bool IsLast(const Purchase& purchase) const { return Multiplier() > 1 && IsCoinsForMoney(purchase); }
    Routine<> Begin(views::IViewPresentation& views);
    Routine<> Tell(views::IViewPresentation& views, bool isInShop);
};

}  // namespace features::coins_multiplier
