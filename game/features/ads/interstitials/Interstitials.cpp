#include "game/features/ads/interstitials/Interstitials.h"

#include "engine/base/Durations.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/Logging.h"
#include "game/home/HomeScreen.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::ads {

constexpr auto timeFormat = "yyyy-MM-dd HH:mm:ss";
constexpr int firstLevel = 15;    // whatever is configured: beginners see none
constexpr int away = 7 * oneDay;  // seconds; who comes back after them finds a game, and no advertisement

bool SimpleInterstitialConfig::IsForMap(bool isWon) const {
    switch (Placement) {
        case InterstitialPlacement::MainMapOnWin:
        case InterstitialPlacement::GameBoardOnLoseAndMainMapOnWin:
            return isWon;
        case InterstitialPlacement::MainMapAlways:
        case InterstitialPlacement::GameBoardOnLoseAndMainMapAlways:
            return true;
        case InterstitialPlacement::GameBoardOnLose:
            break;
    }
    return false;
}

void InterstitialPresenter::Prepare(const levelplay::LevelResult& level) {
    if (level.WasClosed) return;  // that was before this start, perhaps days ago
    justPlayed = level.EndState;
    isBackAfterDays = HasBeenAway();
    latestLevel.Save({needs.day.Utc()});
    if (InterstitialRequirementsAreMet() && config->Interstitial->IsForMap(level.IsWon()))
        needs.network.Request(AdFormat::Interstitial);
}

bool InterstitialPresenter::HasBeenAway() const {
    const DateTime before = latestLevel.Load().Utc;
    return before == DateTime() || needs.day.SecondsSince(before) >= away;
}

// Also if one would come too soon now: that may be over by the end of the level.
void InterstitialPresenter::Fetch() const {
    if (IsForPlayer()) needs.network.Request(AdFormat::Interstitial);
}

void InterstitialPresenter::RememberFilm() const { latestFilm.Save({needs.day.Utc().Format(timeFormat), true}); }

int InterstitialPresenter::ShownToday() const {
    const auto shown = history.Load();
    return shown.LastInterstitialShown.Date() == needs.day.Now().Date() ? shown.InterstitialsShownToday : 0;
}

bool InterstitialPresenter::IsConfigured() const {
    return needs.rules.GetActiveInterstitialConfig() && config->Interstitial;
}

bool InterstitialPresenter::IsForPlayer() const {
    return IsConfigured() && needs.levels.GetFarthestUnlockedHumanNumber() >= firstLevel &&
           !needs.store.user->IsPayingUser;
}

bool InterstitialPresenter::InterstitialRequirementsAreMet() const {
    const auto* active = needs.rules.GetActiveInterstitialConfig();
    const auto shown = history.Load();
    return IsForPlayer() && ShownToday() < active->DailyLimit &&
           needs.day.SecondsSince(shown.LastShownUtc, shown.LastInterstitialShown) >=
               active->MinimumSecondsBetweenInterstitials &&
           !isBackAfterDays && !HasJustWatchedFilm();
}

bool InterstitialPresenter::HasJustWatchedFilm() const {
    const auto film = latestFilm.Load();
    const auto at = DateTime::Parse(film.Timestamp, timeFormat);
    const auto* interstitial = config->Interstitial.get();
    return film.IsActive && at && interstitial && needs.day.SecondsSince(*at) < interstitial->GracePeriod;
}

void InterstitialPresenter::ForgetFilm() const {
    auto film = latestFilm.Load();
    if (!film.IsActive || HasJustWatchedFilm()) return;
    film.IsActive = false;
    latestFilm.Save(film);
}

bool InterstitialPresenter::IsReady(const char* place) const {
    if (!InterstitialRequirementsAreMet() || !needs.network.IsAllowed(AdFormat::Interstitial, place)) {
        Log::Warning("Ads", "Could not show interstitials as requirements are not met.");
        return false;
    }
    if (needs.network.IsReady(AdFormat::Interstitial)) return true;
    Log::Info("Ads", "No interstitials were available for provider {}.", mediationName);
    Log::Warning("Ads", "Failed showing interstitial, no provider had an interstitial available.");
    return false;
}

Routine<> InterstitialPresenter::ReturnToMap(ChangeInfo change) {
    if (!std::dynamic_pointer_cast<home::MainMapState>(change.NextOwner)) co_return;
    hasCoveredWayToMap = false;
    const auto played = std::exchange(justPlayed, std::nullopt);
    if (!played || !IsConfigured()) co_return;
    const bool isWon = *played == levelplay::LevelEndState::Completed;
    if (config->Interstitial->IsForMap(isWon) && IsReady("MainMap") && needs.news.Begins("interstitials"))
        co_await Show("MainMap");
}

Routine<bool> InterstitialPresenter::GiveUp() {
    isBackAfterDays = HasBeenAway();  // this level has not ended yet
    if (!IsConfigured() || !config->Interstitial->IsForBoard()) co_return false;
    if (IsReady("GameBoard") && needs.news.Begins("interstitials")) co_await Show("GameBoard");
    Fetch();
    co_await Thank();
    co_return false;
}

Routine<> InterstitialPresenter::Show(const char* place) {
    needs.analytics.LogEvent(AdConditionsMetToDisplayEvent{.Location = place});
    needs.network.TrackOpportunity(AdFormat::Interstitial, place);
    const auto earned = [this, place] {
        const int total = history.Load().TotalInterstitialsShown;
        history.Save({needs.day.Now(), needs.day.Utc(), total + 1, ShownToday() + 1,
                      needs.levels.GetFarthestUnlockedHumanNumber()});
        const auto* when = config->Interstitial.get();  // the service may have changed its mind meanwhile
        const auto reward = when ? when->RewardAfterCompleting : std::nullopt;
        if (reward && needs.inventory.CanGive(reward->GetItemAmount()))
            thanks = needs.rewards.Grant({reward->GetItemAmount()}, "interstitialReward");
        hasCoveredWayToMap = place == std::string_view("MainMap");
    };
    co_await needs.network.Show(AdFormat::Interstitial, place, earned);
}

Routine<> InterstitialPresenter::Thank() {
    const auto granted = std::exchange(thanks, nullptr);
    if (!granted) co_return;
    const Handle<MessageBoxViewWithRewardItem> view =
        &Create<MessageBoxViewWithRewardItem>("Advertising/MessageBoxViewAds");
    const ItemAmount item = granted->GetItems().front();
    SetSpriteForItem(needs.inventory, *view->item, item.ItemId);
    view->amount->SetText(GetFormattedQuantity(needs.inventory, item));
    views::ScopedView closed(&*view);
    needs.views.ShowView(*view);
    const double end = engine::Clock::Time() + 1.5;
    co_await Wait{0.25f};
    if (!view) co_return;
    co_await granted->Animate([from = view->item->GetTransform().Position()](auto&) { return from; });
    while (engine::Clock::Time() < end) co_await Frame{};
}

}  // namespace features::ads
