#include "game/app/Systems.h"

namespace app {

const std::vector<std::vector<const char*>> resolveOrder = {
    {"backend::BuildIdContextProviderSystem", "reports::CrashTelemetrySystem", "composition::LocalizationSystem"},
    {"performance::LiveProfilingSystem", "backend::CorvaneRequestDiagnosticsSystem",
     "accounts::AppleSynchronizationSystem", "backend::UrlCachingSystem", "attribution::AttributionSystem",
     "performance::MemoryMonitorSystem", "features::consent::PersonalData", "composition::PrerequisiteClientSystem",
     "cloud::CloudConfigurationSystem", "levelplay::OutOfLivesTutorialSystemComposer"},
    {"match3::EffectPool", "economy::QuickRewards", "features::store::PurchaseTracking", "map::LightingSystem",
     "economy::LivesViewsSystem", "performance::GamePerformanceSystem", "composition::RegisterManagers"},
    {"levelplay::MovesAdjustmentSystem", "levelplay::BoostersWrapperSystemComposer", "features::account::SocialSystem",
     "cloud::CloudClientSystem", "features::profile::Profile", "levelplay::ManagedLevelBundles",
     "content::LocalizationClientSystem", "accounts::ProfileSynchronizationSystem"},
    {"features::live_version::LiveVersion", "features::nameables::Nameables"},
    {"features::notifications::NotificationsToggle", "features::piggy_bank::PiggyBankSystem",
     "features::notifications::AskForNotificationSystem", "features::locations::LocationHub",
     "features::pets::MapPetSystem"},
    {"features::account::PlatformAuthenticationViewsClientSystem", "accounts::DetachedFacebookAccountSystem"},
    {"composition::ConfigurationSystem", "reports::PuzzleCoreCommonAnalyticsSystem",
     "levelplay::ContentAreaSelectorClientSystem"},
    {"home::MapIdleHandler", "features::external_survey::ExternalSurvey", "features::chapter_rating::ChapterRating",
     "liveops::ButtonAreaRegistration"},
    {"app::LoadingScreensSystem", "cloud::CloudSynchronizationController", "accounts::GoogleSigninSystem",
     "accounts::GoogleSynchronizationSystem", "features::profile::GooglePortraitsSystem",
     "map::PostProcessingSystemComposer", "audio::VistelAudioSystem"},
    {"levelplay::MainLevelsClientSystemComposer", "home::LevelFlowPlayButtonSystem",
     "features::saved_progress::UserSettingsProviderSystem",
     "features::saved_progress::UserSettingsCompatibilitySystem", "cloudsave::UserSettingsBackupSystem",
     "accounts::InboxSynchronizeTrigger", "settings::SettingsSystem", "features::daily_reward::DailyRewardSystem",
     "app::AbTestsSystem", "reports::WrenfieldLiveProfiling", "economy::GameItemsSystem", "economy::PurchasingSystem",
     "economy::ShopCatalogSystem", "features::shop::ShopTutorials", "map::MapPostProcessingSystemComposer",
     "features::reengagement_reward::ReengagementReward"},
    {"app::StorageNotice", "app::BootPresentation", "economy::LocalLivesNotification", "views::InternetRequiredSystem",
     "views::SharedViewControllersSystem", "tutorials::ViewTutorialsClientSystem", "features::store::StoreSystem",
     "features::merge_board::MergeBoardEvent", "features::email_subscription::EmailSubscription",
     "analytics::CorvaneAnalyticsSystem", "attribution::AnalyticsSdkSystem", "backend::DeviceSynchronizationSystem",
     "platform::UserMessagingPlatformSystem", "levelplay::FTUISystemComposer", "features::ads::AdsSystemComposer",
     "performance::TieredPerformanceSystem", "devtools::DeveloperConsoleSystem"},
};

}  // namespace app
