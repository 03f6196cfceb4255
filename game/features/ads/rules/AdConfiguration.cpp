#include "game/features/ads/rules/AdConfiguration.h"

#include "engine/base/DateTime.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Logging.h"

namespace features::ads {

using engine::DateTime;

constexpr auto timeFormat = "yyyy-MM-dd HH:mm:ss";

std::vector<std::string> FilmPlaces() {
    return {"OutOfMoves",
            "LevelStart",
            "InLevel",
            "Aftermath",
            "OutOfLives",
            "Shop",
            "WheelOfFortune",
            "MergeEnergy",
            "MergeSpawner",
            "MergeBubble",
            "MergeShopPieceOffersRefresh",
            "Debug",
            "Popup",
            "MainMapButton",
            "CorvaneHub",
            "LevelObjective",
            "RewardFlow",
            "Default"};
}

bool RequirementsConfiguration::IsMet(int level, int secondsSinceInstall) const {
    const bool isFar = level >= LevelRequired, isOld = secondsSinceInstall >= MinimumSecondsBeforeFirstAd;
    switch (RequirementsType) {
        case RequirementsType::And:
            return isFar && isOld;
        case RequirementsType::Or:
            return isFar || isOld;
    }
    return false;
}

void AdsPersistableState::MergeFromOther(const AdsPersistableState& newest, const AdsPersistableState*) {
    const auto isThere = [](const std::string& time) { return DateTime::Parse(time, timeFormat).has_value(); };
    if (isThere(newest.PersistedInstallTime) &&
        (!isThere(PersistedInstallTime) || newest.PersistedInstallTime < PersistedInstallTime))
        PersistedInstallTime = newest.PersistedInstallTime;
}

// Else nobody finds out why nothing is shown.
static void WarnOfUnknownRules(const AdConfiguration& config) {
    for (auto& rule : config.ConfigurationSelectionRules)
        if (const auto type = rule.RequirementsConfiguration.RequirementsType;
            type != RequirementsType::And && type != RequirementsType::Or)
            Log::Warning("Ads", "Rule '{}' has the unknown requirementsType {}: it is never met", rule.RuleId,
                         static_cast<int>(type));
}

AdConfigurationProvider::AdConfigurationProvider(ConfigurationService& configuration,
                                                 persistence::UserSettings& settings,
                                                 const platform::InstallTime& installTime,
                                                 levelplay::MainLevelsManager& levels,
                                                 composition::ApplicationLifeCycleEvents& life)
    : config(configuration.GetConfiguration<AdConfiguration>()),
      state(settings),
      installTime(installTime),
      levels(levels) {
    updated = On(configuration.ConfigurationUpdated, [this] {
        WarnOfUnknownRules(*config);
        Resolve();
    });
    progressed = On(levels.ProgressChanged, [this] { Resolve(); });
    returned = On(life.ApplicationWillEnterForeground, [this] { Resolve(); });
    booted = On(life.BootCompleted, [this] {
        if (!DateTime::Parse(state->PersistedInstallTime, timeFormat)) {
            const int seconds = this->installTime.GetSecondsSinceFirstInstall();
            state->PersistedInstallTime = DateTime::UtcNow().AddSeconds(-seconds).Format(timeFormat);
            state.Save();
        }
        Resolve();
    });
}

// None if the clock was ahead then, and has been put right. Whoever has just signed in has no such record before the next
// start, and is taken to have begun with this phone.
int AdConfigurationProvider::SecondsSinceFirstInstall() const {
    const auto installed = DateTime::Parse(state->PersistedInstallTime, timeFormat);
    if (!installed) return std::max(0, installTime.GetSecondsSinceFirstInstall());
    return static_cast<int>(std::clamp<double>(DateTime::UtcNow() - *installed, 0, std::numeric_limits<int>::max()));
}

bool AdConfigurationProvider::IsMet(const std::string& ruleId) const {
    const auto& rules = config->ConfigurationSelectionRules;
    const auto rule = std::ranges::find(rules, ruleId, &ConfigurationSelectionRule::RuleId);
    return rule != rules.end() &&
           rule->RequirementsConfiguration.IsMet(levels.GetFarthestUnlockedHumanNumber(), SecondsSinceFirstInstall());
}

template <class T> const T* AdConfigurationProvider::LastMet(const std::vector<T>& entries) const {
    const auto met = std::ranges::find_if(entries | std::views::reverse, [this](auto& e) { return IsMet(e.RuleId); });
    return met == (entries | std::views::reverse).end() ? nullptr : &*met;
}

const InterstitialConfiguration* AdConfigurationProvider::GetActiveInterstitialConfig() const {
    return LastMet(config->InterstitialConfigurations);
}
const BannerConfiguration* AdConfigurationProvider::GetBannerConfig() const {
    return LastMet(config->BannerConfiguration);
}

const RewardedVideoContextConfiguration* AdConfigurationProvider::GetRewardedVideoPlacementConfig(
    const std::string& place) const {
    const auto* films = LastMet(config->RewardedVideoConfigurations);
    if (!films) return nullptr;
    const auto& places = config->RewardedVideoContextConfiguration;
    for (auto& name : films->RewardedVideoContextConfigurationsNames) {
        const auto found = std::ranges::find(places, name, &RewardedVideoContextConfiguration::Name);
        if (found != places.end() && found->RewardedVideoContext == place) return &*found;
    }
    return nullptr;
}

std::set<std::string> AdConfigurationProvider::Places() const {
    std::set<std::string> places;
    for (auto& known : config->RewardedVideoContextConfiguration) places.insert(known.RewardedVideoContext);
    return places;
}

size_t AdConfigurationProvider::NumberOfActivePlaces() const {
    const auto* films = LastMet(config->RewardedVideoConfigurations);
    return films ? films->RewardedVideoContextConfigurationsNames.size() : 0;
}

bool AdConfigurationProvider::HasAnyAdPlacementActive() const {
    return std::ranges::any_of(Places(), [this](auto& known) {
        const auto* place = GetRewardedVideoPlacementConfig(known);
        return place && place->IsActive && known != "Debug";
    });
}

AdConfigurationProvider::ActiveConfigurationData AdConfigurationProvider::GetActive() const {
    const auto rule = [](const auto* entry) { return entry ? entry->RuleId : std::string(); };
    return {config->ConfigName, rule(LastMet(config->RewardedVideoConfigurations)), rule(GetActiveInterstitialConfig()),
            rule(GetBannerConfig())};
}

void AdConfigurationProvider::Resolve() {
    TellChange();
    later.Start(ResolveLater());
}

void AdConfigurationProvider::TellChange() {
    if (auto now = GetActive(); now != known) {
        known = std::move(now);
        OnConfigurationChanged.Raise();
    }
}

// Each time that the player has known the game for long enough for another rule.
Routine<> AdConfigurationProvider::ResolveLater() {
    for (;; TellChange()) {
        const int since = SecondsSinceFirstInstall();
        int next = 0;
        for (auto& rule : config->ConfigurationSelectionRules)
            if (const int left = rule.RequirementsConfiguration.MinimumSecondsBeforeFirstAd - since; left > 0)
                next = next == 0 ? left : std::min(next, left);
        if (next == 0) co_return;
        co_await FiberHelper::WaitForRealtime(static_cast<float>(next) + 1);
    }
}

}  // namespace features::ads
