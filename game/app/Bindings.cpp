// Later rows replace earlier ones; a consumer's own win over those for all.

#include "engine/base/Log.h"
#include "game/app/Systems.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Localization.h"
#include "game/platform/SystemInfo.h"

namespace app {

namespace {

template <class T, auto make> void Value(DIContainer::Rules rules) { rules.WhenInjecting<T>().UseObject(make()); }

DeviceLanguage LanguageOfPhone() {
    return {platform::SystemInfo::GetSystemLanguage(), platform::SystemInfo::GetLocaleCountryCode()};
}

constexpr auto boosterOrder =
    "= BoosterRocket, BoosterRocket_Unlimited, BoosterMissile, BoosterMissile_Unlimimted, BoosterBomb, "
    "BoosterBomb_Unlimited, BoosterCross, BoosterCross_Unlimited, BoosterMagic, BoosterMagic_Unlimited, "
    "BoosterClearSingle, BoosterClearCross";

}  // namespace

const std::vector<Binding> bindings = {
    {"*", "IAbTestModel", "AbTestSystemBuilder"},
    {"*", "IActionSequenceSelector", "DefaultActionSequenceSelector"},
    {"*", "IAreaContentSelectorRepository", "DynamicContentAreasSystemBuilder"},
    {"*", "IBoosterFlowFactory", "BoostersWrapperSystemComposer"},
    {"*", "IBoosterModel", "BoostersWrapperSystemComposer"},
    {"*", "IChoosePropControllerFactory", "ChoosePropSystemComposer"},
    {"*", "IDebugStoryDetailsController", "DebugStoryDetailsController"},
    {"*", "IFeatureManager", "FeatureManagerSystemBuilder"},
    {"*", "FeatureManager", "FeatureManagerSystemBuilder"},
    {"*", "IFullScreenManager", "FullScreenSystemBuilder"},
    {"*", "IFullScreenTransition", "ClientFullScreenTransition"},
    {"*", "IInventoryManager", "InventorySystemBuilder"},
    {"*", "ILivesChecker", "NormalLivesChecker"},
    {"*", "IMapQueries", "MapQueries"},
    {"*", "IMapStreamingQuery", "MapAreaSystemBuilder"},
    {"*", "IAmountTextFormatter", "InventoryClientSystemBuilder"},
    {"*", "IVisualProvider<UISprite>", "InventoryClientSystemBuilder"},
    {"*", "IMapAreaDownloader", "AreaDownloadSystemBuilder"},
    {"*", "IMapScriptDialogPresenter", "DialogPresenterSystemBuilder"},
    {"*", "IPetsEnabledQuery", "ClientMapPetSystemComposer"},
    {"*", "IPostProcessingProfileStack", "PostProcessingSystemComposer"},
    {"*", "IPropsModel", "PropsSystemComposer"},
    {"*", "IRewardFlowFactory", "BasicRewardFlowFactory"},
    {"RewardGiver", "IInventoryTransactionFactory", "VisualInventoryTransactionFactory"},
    {"*", "IVistelAssetLoader", "VistelContentManifestSystemBuilder"},
    {"*", "ITaskRunner", "StorySystemBuilder"},
    {"*", "LevelDatabaseCollection", "LevelDatabaseSystemBuilder"},
    {"*", "SpecialOffersInitializationData", "= the placement MapIdle"},
    {"*", "StringFormattingOptions", "= thousands apart by a blank", "",
     Value<StringFormattingOptions, [] { return StringFormattingOptions{' '}; }>},
    {"*", "map::IAssetModel", "map::AssetModel"},
    {"*", "UserSettingsManager", "UserSettingsSystemBuilder"},
    {"*", "UIViewManager", "BrindleUISystemBuilder"},
    {.configurator = "AftermathSystemConfigurator"},
    {.configurator = "AudioSystemConfigurator"},
    {.configurator = "DebugFeatureManagerSystemConfigurator"},
    {"AreaDownloadSystemBuilder", "ILocalAreaQuery", "LocalAreaQuery"},
    {.configurator = "AskForReviewSystemConfigurator"},
    {.configurator = "AttemptsTournamentSystemConfigurator"},
    {"AutomaticAssetBundlesSystemBuilder", "AutomaticAssetBundlesParameters", "= no web", "",
     Value<content::AutomaticAssetBundlesParameters, [] { return content::AutomaticAssetBundlesParameters(); }>},
    {"AutomaticAssetBundlesSystemBuilder", "AutomaticAssetBundlesParameters", "GameServiceSystem"},
    {.configurator = "BeginnersLuckSystemConfigurator"},
    {"BoosterClientSystem", "IBoosterUnlockController", "BoostersWrapperSystemComposer"},
    {"BoosterClientSystem", "IBoosterRunner", "BoostersWrapperSystemComposer"},
    {"BoostersWrapperSystemComposer", "List<InventoryItem>", boosterOrder},
    {"ClientMapActions", "ITaskActionsProcessorFactory", "RuntimeTaskActionsProcessorFactory"},
    {"ClientRequiredDownloadsSystemComposer", "IStoryPrerequisitesRepository", "VistelRequiredDownloadsSystemBuilder"},
    {"ClientTargetingParametersProvider", "ILevelAttempts", "LevelAttempts"},
    {.configurator = "CollectionLeagueSystemConfigurator"},
    {.configurator = "ContentAreaSelectorSystemConfigurator"},
    {"ContentManifestTransitionChapterRules", "StreamingSettings", "= those of SproutworkSetup"},
    {"DefaultCommandHandlers", "IBoosterUnlockModel", "BoostersWrapperSystemComposer"},
    {"DownloadInitiator", "int", "= 60 seconds", "", Value<int, [] { return 60; }>},
    {.configurator = "EndOfContentSystemConfigurator"},
    {.configurator = "EndlessOfferSystemConfigurator"},
    {.configurator = "EngagementRewardsFlowClientSystemConfigurator"},
    {"FeatureReceivedEventLoggingStateHandler", "ILocalStorageObject<FeatureReceivedEventLoggingState>",
     "= signed, FeatureManager/ReceivedFeatureEvents"},
    {.configurator = "FindTheDifferenceSystemConfigurator"},
    {"GameBoardLevelNumberController", "ILevelSimulationFactory", "RuntimeLevelSimulationFactory"},
    {"HardLevelsSystemBuilder", "ILevelCompletedSequenceFactory", "EndOfContentLevelsSystemBuilder"},
    {.configurator = "InventoryClientSystemConfigurator"},
    {.configurator = "LevelCalendarSystemConfigurator"},
    {"*", "ILevelAssetLocator", "LevelAssetLocatorForRuntime"},
    {"LevelPlayingClientSystem", "IUncompletedLevelAttemptsObserver", "LivesSystemBuilder"},
    {.configurator = "LevelRushSystemConfigurator"},
    {.configurator = "LikeUsSystemConfigurator"},
    {"LocationHubSystemBuilder", "IConfigGetter<SocialConfig>", "LikeUsSystemBuilder"},
    {"LocationHubSystemBuilder", "IMapStreamingQuery", "VistelMapSystemBuilder"},
    {.configurator = "MainLevelsSystemConfigurator"},
    {"ManagedLevelBundles", "ICollection<string>", "= Main", "",
     Value<std::vector<std::string>, [] { return std::vector<std::string>{"Main"}; }>},
    {.configurator = "MapIdleHandlerSystemConfigurator"},
    {"MergeEnergyAwardingEnergySystemBuilder", "ILevelCompletedSequenceFactory", "EndOfContentLevelsSystemBuilder"},
    {.configurator = "MergeBoardSystemConfigurator"},
    {"MergeBoardClientSystemBuilder", "IUnclaimedRewardsClaimer", "MergeBoardClientUnclaimedRewardsSystemComposer"},
    {"MergeBoardClientSystemBuilder", "IUnclaimedRewardsGetter", "MergeBoardClientUnclaimedRewardsSystemComposer"},
    {"MergeBoardClientUnclaimedRewardsSystemComposer", "IInventoryTransactionFactory",
     "VisualInventoryDeltaValuesTransactionFactory"},
    {"LiveVersionClientSystemComposer", "IInventoryTransactionFactory", "VisualInventoryDeltaValuesTransactionFactory"},
    {"RewardGiver", "IRewardFlowFactory", "MixedRewardFlowFactory"},
    {"MixedRewardFlowFactory", "IRewardFlowFactory", "QuickRewardFlowFactory", "quickRewardFlowFactory"},
    {"MixedRewardFlowFactory", "IRewardFlowFactory", "BasicRewardFlowFactory", "basicRewardFlowFactory"},
    {"BrindleUISystemBuilder", "float", "= 0.6, how much dialogs darken what is below", "",
     Value<float, [] { return 0.6f; }>},
    {"ShopCoinsMultiplierSystemComposer", "IFeatureManager", "FeatureManagerSystemBuilder"},
    {.configurator = "OneLifeLeagueSystemConfigurator"},
    {"PetsClientSystem", "IMainMapStateFactory", "VistelMapSystemBuilder"},
    {.configurator = "PhotoAlbumClientSystemConfigurator"},
    {"ProfileViewsSystemBuilder", "IConditionRegistry", "MenuTutorialSystemBuilder"},
    {"ProfileViewsSystemBuilder", "IMenuTutorialEngine", "MenuTutorialSystemBuilder"},
    {"ProfileViewsSystemBuilder", "IProfileTutorial", "ProfileTutorials"},
    {"ProfileViewsSystemBuilder", "IAvatarIdProvider", "AvatarIdProvider"},
    {"RpgBoosterListUpdater", "IBoosterButtonsListener", "BoostersWrapperSystemComposer"},
    {.configurator = "VistelMapSystemConfigurator"},
    {.configurator = "SeasonPassSystemConfigurator"},
    {"SeasonPassSystemComposer", "ISeasonPassMissingAssetsQuery", "SeasonPassMissingAssetsSystemBuilder"},
    {"SeasonPassSystemComposer", "ISeasonPassMissingAssetsResolver", "SeasonPassMissingAssetsSystemBuilder"},
    {.configurator = "SeasonPassDeepLinkingSystemConfigurator"},
    {.configurator = "SettingsSystemConfigurator"},
    {"VistelMapSystemBuilder", "IViewPresentation", "BrindleUIWrapper"},
    {"*", "IViewPresentation", "BrindleUIWrapper"},
    {"*", "IViewPresenter", "BrindleUIWrapper"},
    {.configurator = "SpecialOffersConfigurator"},
    {"BrowseTasksSystemBuilder", "IMapStreamingQuery", "VistelMapSystemBuilder"},
    {"*", "IBoosterButtonsListenerReporter", "BoostersWrapperSystemComposer"},
    {.configurator = "CorvaneAnalyticsSystemConfigurator"},
    {"CorvaneGwsCoreSystemBuilder", "GwsCoreSetupData", "GameServiceSystem"},
    {"CorvaneRequestSystemBuilder", "CorvaneRequestConfiguration", "CloudClientRequestBlockerSystem"},
    {.configurator = "UserSupportSystemConfigurator"},
    {.configurator = "EmailSubscriptionSystemConfigurator"},
    {"VideoForVistelSystemBuilder", "string", "= AUTOMATIC_ASSETBUNDLES_GAME_NAME"},
    {"ExternalSurveysPreparationClientComposer", "IInventoryTransactionFactory", "VisualInventoryTransactionFactory"},
    {"ExternalSurveysPreparationClientComposer", "IRewardFlowFactory", "BasicRewardFlowFactory"},
    {"NoAdsSpecialOffersSystemComposer", "ISpecialOfferPopupController", "SpecialOffersSystemComposer"},
    {"NoAdsSpecialOffersSystemComposer", "IAvailableSpecialOffers", "SpecialOffersSystemComposer"},
    {"UrlCachingSystemBuilder", "IUrlCachingConfiguration", "none"},
    {"CoinsAftermathFactory", "ICoinAftermathRules", "CoinAftermathRules"},
    {"AftermathSystemComposer", "ICoinAftermathRules", "CoinAftermathRules"},
    {"EndOfContentLevelsSystemBuilder", "ICoinAftermathRules", "CoinAftermathRules"},
    {"AftermathSystemComposer", "ICoinAftermathBaseAmountProvider", "CoinAftermathBaseAmountProvider"},
    {"EndOfContentLevelsSystemBuilder", "ICoinAftermathBaseAmountProvider", "CoinAftermathBaseAmountProvider"},
    {"BuyLivesAnalyticsReporter", "IFreeLivesAnalyticsReporter", "FreeLivesTutorialAnalyticsReporter"},
    {"OutOfLivesTutorialSystemComposer", "IInventoryTransactionFactory", "VisualInventoryTransactionFactory"},
    {"OutOfLivesRewardedVideoSystemComposer", "IInventoryTransactionFactory", "VisualInventoryTransactionFactory"},
    {"BattleRoyaleSystemComposer", "IInventoryTransactionFactory", "VisualInventoryTransactionFactory"},
    {"TeamChatIntegrationSystemComposer", "IInventoryTransactionFactory",
     "VisualInventoryDeltaValuesTransactionFactory"},
    {"TeamChatIntegrationSystemComposer", "IRewardFlowFactory", "QuickRewardFlowFactory", "quickRewardFlowFactory"},
    {.configurator = "AttributionSystemConfigurator"},
    {.configurator = "CrashTelemetrySystemConfigurator"},

    // What this application is.
    {"ConfigurationSystemBuilder", "int", "= the version code", "versionCode",
     Value<int, platform::SystemInfo::GetVersionCode>},
    {"LocalizationSystemBuilder", "bool", "= no developer's build", "isDeveloperBuild",
     Value<bool, [] { return false; }>},
    {"LocalizationSystemBuilder", "DeviceLanguage", "= the phone's", "", Value<DeviceLanguage, LanguageOfPhone>},
};

bool Apply(const Binding& binding, DIContainer& container) {
    if (binding.configurator) {
        auto* type = Type::FindByName(binding.configurator);
        if (!type) return false;
        auto made = type->Create();
        static_cast<composition::IDIConfigurator*>(type->Cast(made.get(), TypeOf<composition::IDIConfigurator>))
            ->Configure(container);
        return true;
    }
    const bool isForAll = binding.consumer == std::string_view("*");
    auto* consumer = isForAll ? nullptr : Type::FindByName(binding.consumer);
    if (!isForAll && !consumer) return false;
    if (binding.give) {
        binding.give(consumer ? container.For(*consumer) : container.ForAll());
        return true;
    }
    auto* wanted = Type::FindByName(binding.wanted);
    if (!wanted) return false;
    DIContainer::Target target{container, consumer, wanted, binding.parameter};
    if (binding.source == std::string_view("none")) {
        target.UseObject(static_cast<int*>(nullptr));
        return true;
    }
    auto* source = Type::FindByName(binding.source);
    if (source) target.Use(*source);
    return source != nullptr;
}

void ApplyAll(DIContainer& container) {
    for (auto& binding : bindings) Apply(binding, container);
}

std::string ListServices() {
    DIContainer container;
    std::string text = "Who gets what from whom (+ there, - not yet):\n";
    size_t applied = 0, there = 0, systems = 0;
    std::set<const Type*> order;
    for (auto& binding : bindings) {
        const bool done = Apply(binding, container);
        applied += done;
        text += done ? "  + " : "  - ";
        if (binding.configurator) {
            text += fmt::format("rules of {}\n", binding.configurator);
        } else {
            text += fmt::format("{} gets {}{}{} from {}\n", binding.consumer, binding.wanted,
                                *binding.parameter ? " " : "", binding.parameter, binding.source);
        }
    }
    text += "\nIn which order they are built:\n";
    for (size_t i = 0; i < resolveOrder.size(); ++i) {
        text += fmt::format("  {}\n", i == 0 ? "before the first picture" : fmt::format("batch {}", i));
        for (auto* name : resolveOrder[i]) {
            auto* isThere = Type::FindByName(name);
            order.insert(isThere);
            there += isThere != nullptr;
            ++systems;
            text += fmt::format("  {} {}\n", isThere ? '+' : '-', name);
        }
    }
    text += "  then\n";
    for (auto* system : container.RemainingSystems()) {
        if (order.contains(system)) continue;
        text += fmt::format("  + {}\n", system->FullName());
        ++there;
        ++systems;
    }
    text += "\nStand-ins:\n";
    for (auto& [standIn, offers] : container.StandIns()) {
        text += fmt::format("  {} ", standIn->Name());
        if (offers.empty()) text += "is not needed any more";
        for (auto* offer : offers) text += fmt::format("for {} ", offer->Name());
        text += "\n";
    }
    return text +
           fmt::format("\n{} of {} rules, {} of {} systems are there.\n", applied, bindings.size(), there, systems);
}

}  // namespace app
