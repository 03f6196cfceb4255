#include <cxxabi.h>

#include "game/foundation/JsonSerializer.h"
#include "game/reports/CommonFacts.h"
#include "game/reports/InventoryReports.h"
#include "game/reports/LevelReports.h"

namespace reports {

using namespace levelplay;

// ---- Common facts ----

// Also of a class that only one source file knows.
static std::string NameOf(const IFlow& flow) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> whole(
        abi::__cxa_demangle(typeid(flow).name(), nullptr, nullptr, &status), std::free);
    const std::string_view name = whole ? whole.get() : "";
    const size_t space = name.rfind(':');
    return std::string(space == name.npos ? name : name.substr(space + 1));
}

std::string PathOf(const FlowStack& flows) {
    std::string path;
    for (auto& flow : flows.TraverseStack())
        if (flow) path += (path.empty() ? "" : "/") + NameOf(*flow);
    return path;
}

// ---- Inventory ----

void InventoryReports::Tell(const economy::ItemChangeInfo& change) const {
    if (!change.ProductOrCause || change.ChangeByAmount == 0) return;
    auto log = [&](auto event) {
        event.TotalAmount = needs.inventory.GetAmount(change.Item);
        event.ShopItemProduct = *change.ProductOrCause;
        if constexpr (requires { event.ItemType; }) event.ItemType = change.Item;
        if constexpr (requires { event.AmountUsed; }) {
            event.AmountUsed = -change.ChangeByAmount;
        } else {
            event.AmountReceived = change.ChangeByAmount;
            event.TransactionId = change.TransactionId;
            event.PurchaseSessionId = change.PurchaseSessionId;
        }
        needs.analytics.LogEvent(event);
    };
    const bool isCoin = change.Item == economy::InventoryItem::Coin, isUsed = change.ChangeByAmount < 0;
    if (isCoin)
        isUsed ? log(CoinsUsedEvent()) : log(CoinsReceivedEvent());
    else
        isUsed ? log(ItemsUsedEvent()) : log(ItemsReceivedEvent());
}

// ---- Levels ----

void LevelReports::Follow(CorePlayFlow& flow) {
    hooks.clear();
    hooks.emplace_back(flow.LevelSessionStarted, [this](LevelSessionRunner& opened) {
        session = &opened;
        LevelSessionCreatedEvent event;
        Describe(event, opened.PlayFlow.LevelProxy);
        needs.analytics.LogEvent(event);
    });
    hooks.emplace_back(flow.LevelSessionEnded, [this] { session = nullptr; });
    hooks.push_back(flow.LevelStartedHook.Register([this](LevelAttempt& attempt) { return Started(attempt); }));
    hooks.push_back(flow.LevelContinuedHook.Register(
        [this](LevelAttempt& attempt, const KeepPlayingResult& how) { return Continued(attempt, how); }));
    hooks.push_back(flow.LevelEndedHook.Register([this](LevelAttempt& attempt) { return Ended(attempt); }));
}

void LevelReports::Describe(BasicMissionEventBase& event, const LevelProxy& level) const {
    const auto facts = LevelAnalyticsData::Create(level);
    event.AssetBundleName = facts.databaseAssetBundleName;
    event.AssetBundleUrl = facts.databaseAssetBundleUrl;
    event.AvailableMainMapLevels = needs.levels.NumberOfAvailableLevels();
    event.IsHard = facts.isHard;
    event.IsTutorial = level.HasTutorial();
    event.LevelDatabaseName = facts.levelDatabaseName;
    event.LevelDatabaseRevision = facts.levelDatabaseRevision;
    event.LevelFilename = facts.levelFilename;
    event.LevelHash = facts.levelHash;
    event.LevelNumber = facts.levelNumber;
    event.LevelType = level.LevelType();
    event.LevelDifficulty = facts.levelDifficulty;
}

void LevelReports::Describe(BasicMissionEvent& event, const LevelAttempt& attempt) const {
    Describe(static_cast<BasicMissionEventBase&>(event), attempt.LevelProxy);
    if (!session || !session->LevelStartInfo) return;
    const LevelStartInfo& start = *session->LevelStartInfo;
    event.PregameBoostersUsed =
        static_cast<int>(start.SelectedRegularPregameBoosters.size() + start.SelectedUnlimitedPregameBoosters.size());
    event.LevelSeed = attempt.Stats.LevelSeed;
}

void LevelReports::Describe(MissionEndEvent& event, const LevelAttempt& attempt) const {
    Describe(static_cast<BasicMissionEvent&>(event), attempt);
    const LevelPlayedInfo& stats = attempt.Stats;
    event.LevelGoalsLeft = JsonSerializer::Encode(stats.GoalAmountsLeft);
    event.LevelGoalPiecesCollected = stats.GoalPiecesCollected;
    event.ContinuesUsed = attempt.GetNumberOfContinuesUsedByContext(ContinueType::Coins) +
                          attempt.GetNumberOfContinuesUsedByContext(ContinueType::Purchase);
    event.IngameBoostersUsed = stats.IngameBoostersUsed;
    event.LevelPoints = stats.Score;
    event.LevelSecondsPlayed = static_cast<int>(attempt.SecondsPlayed);
    event.MovesAddedByContinue = stats.GetMovesAddedBySource(ExtraMovesSource::Continue);
    event.MovesAddedByGamePiece = stats.GetMovesAddedBySource(ExtraMovesSource::GamePiece);
    event.MovesAddedByInGameBooster = stats.GetMovesAddedBySource(ExtraMovesSource::InGameBooster);
    event.MovesAddedByPreGameBooster = stats.GetMovesAddedBySource(ExtraMovesSource::PreGameBooster);
    event.MovesLeft = stats.MovesLeftBeforeAftermath;
    event.MovesUsed = stats.MovesUsed;
}

static std::string IdsOf(const std::vector<BoosterInfo>& boosters) {
    std::string ids;
    for (auto& booster : boosters) ids += (ids.empty() ? "" : ",") + booster.id;
    return ids;
}

Routine<> LevelReports::Started(LevelAttempt& attempt) const {
    MissionStartedEvent event;
    Describe(event, attempt);
    if (session && session->LevelStartInfo) {
        const LevelStartInfo& start = *session->LevelStartInfo;
        event.PregameRegularBoostersUsed = static_cast<int>(start.SelectedRegularPregameBoosters.size());
        event.PregameUnlimitedBoostersUsed = static_cast<int>(start.SelectedUnlimitedPregameBoosters.size());
        event.PregameRegularBoostersUsedIds = IdsOf(start.SelectedRegularPregameBoosters);
        event.PregameUnlimitedBoostersUsedIds = IdsOf(start.SelectedUnlimitedPregameBoosters);
        event.UnlimitedLivesTimeLeft = start.UnlimitedLivesTimeLeft;
        event.BoosterInventory = JsonSerializer::Encode(start.BoosterInventory);
    }
    needs.analytics.LogEvent(event);
    co_return;
}

Routine<> LevelReports::Continued(LevelAttempt& attempt, KeepPlayingResult how) const {
    LevelContinuedEvent event;
    Describe(event, attempt);
    for (auto& [_, amount] : attempt.Stats.GoalAmountsLeft) event.LevelGoalsRemaining += amount;
    event.CoinBalance = needs.inventory.Coins();
    event.OutOfMovesType = how.continueType;
    event.MovesAddedByLastContinue = how.moves;
    needs.analytics.LogEvent(event);
    co_return;
}

Routine<> LevelReports::Ended(LevelAttempt& attempt) const {
    auto tell = [&](auto event) {
        Describe(event, attempt);
        if constexpr (requires { event.LevelStars; }) event.LevelStars = attempt.Stats.Stars;
        needs.analytics.LogEvent(event);
    };
    switch (attempt.FinalEndState) {
        case LevelEndState::Completed:
            tell(MissionCompletedEvent());
            break;
        case LevelEndState::Failed:
            tell(MissionFailedEvent());
            break;
        default:
            tell(MissionAbandonedEvent());
    }
    co_return;
}

}  // namespace reports
