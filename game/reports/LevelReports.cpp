/*
 * Reports the course of a level, from the opened session to its end. Follow hooks into each new
 * play flow; Open then remembers the session and its moves adjustments, which the later events
 * draw on. Started, Continued and Ended each build an event and let the Describe overloads fill
 * it, from level facts through start data to the results of the attempt. Running out of moves is
 * told by TellOfOutOfMoves, both after a continue and after a failure. The session is only
 * borrowed, so it is set to null when the session or the flow ends.
 */
#include "game/reports/LevelReports.h"

#include "engine/assets/Resources.h"
#include "game/foundation/JsonSerializer.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/MainLevelFlow.h"
#include "game/match3/Merging.h"

namespace reports {

using namespace levelplay;

void LevelReports::Follow(CorePlayFlow& flow) {
    // Drops the subscriptions to the previous flow, so that only the newest one is heard and
    // nothing is reported twice.
    hooks.clear();
    hooks.emplace_back(flow.LevelSessionStarted, [this](LevelSessionRunner& opened) { Open(opened); });
    hooks.emplace_back(flow.LevelSessionEnded, [this] { session = nullptr; });
    hooks.emplace_back(flow.PlayFlowEnded, [this] { session = nullptr; });  // also a visit that breaks off
    hooks.push_back(flow.LevelStartedHook.Register([this](LevelAttempt& attempt) { return Started(attempt); }));
    hooks.push_back(flow.LevelContinuedHook.Register(
        [this](LevelAttempt& attempt, const KeepPlayingResult& how) { return Continued(attempt, how); }));
    hooks.push_back(flow.LevelEndedHook.Register([this](LevelAttempt& attempt) { return Ended(attempt); }));
}

On LevelReports::HearReactions() const {
    return On(needs.leaving.ReactedToLoss, [this](const LeaveLevelViews::Reaction& reaction) {
        needs.analytics.LogEvent(ReactOnConsequenceView{.PlayOn = reaction.playsOn,
                                                        .LevelNumber = reaction.levelNumber,
                                                        .ConsequenceType = reaction.feature,
                                                        .ConsequenceInfo = reaction.loss});
    });
}

On LevelReports::HearFailures() const {
    return On(needs.mainFlows.CantBePlayed, [this](const LevelProxy& level, const std::string& why) {
        // The index counts from 0 and the player from 1, so index 4 is sent as "5".
        needs.analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "LevelCantBePlayed",
                                                             .exception = why,
                                                             .data0 = std::to_string(level.Index() + 1),
                                                             .data1 = std::to_string(level.LocationData().Revision)});
    });
}

void LevelReports::Open(const LevelSessionRunner& opened) {
    // Set before the event goes out, so that LevelFacts, if read while it is logged, already gives
    // the id of this session.
    session = &opened;
    hasPlayed = true;
    // Calculated once per session: every later event of it, also after a retry within it, reports
    // these same adjustments.
    adjustedMoves = needs.movesAdjustment.Calculate(opened.PlayFlow.LevelProxy);
    LevelSessionCreatedEvent event;
    Describe(event, opened.PlayFlow.LevelProxy);
    needs.analytics.LogEvent(event);
}

void LevelReports::Describe(BasicMissionEventBase& event, const LevelProxy& level) const {
    const auto facts = LevelAnalyticsData::Create(level);
    event.Character = needs.characters.Current().id;
    event.AssetBundleName = facts.databaseAssetBundleName;
    event.AssetBundleUrl = facts.databaseAssetBundleUrl;
    event.AvailableMainMapLevels = needs.levels.NumberOfAvailableLevels();
    event.IsHard = facts.isHard;
    event.IsTutorial = level.HasTutorial();
    event.LevelCollection = facts.levelDatabaseName;  // its groups are laid among its levels
    event.LevelDatabaseName = facts.levelDatabaseName;
    event.LevelDatabaseRevision = facts.levelDatabaseRevision;
    event.LevelFilename = facts.levelFilename;
    // The optional must hold a value before the loop adds to it through *. TellOfOutOfMoves also
    // reads it that way and relies on this line.
    event.LevelGoalPiecesTotal = 0;
    for (auto& goal : level.LevelAsset().collectGoals) *event.LevelGoalPiecesTotal += goal.goal;
    event.LevelHash = facts.levelHash;
    event.LevelNumber = facts.levelNumber;
    event.LevelType = level.LevelType();
    event.LevelDifficulty = facts.levelDifficulty;
}

void LevelReports::Describe(BasicMissionEvent& event, const LevelAttempt& attempt) const {
    Describe(static_cast<BasicMissionEventBase&>(event), attempt.LevelProxy);
    std::vector<CollectGoalData> goals;
    for (auto& [type, amount] : attempt.LevelProxy.LevelAsset().collectGoals) goals.push_back({type.id, amount});
    event.LevelTypeOfGoalsNumber = static_cast<int>(goals.size());
    event.LevelGoals = JsonSerializer::Encode(goals);
    Json movesById = Json::Object{};
    // With {"a", 3} and {"b", -1} the sum is 2, the ids are "a,b" and the JSON holds both numbers.
    // Without adjustments the JSON field stays an empty string, not "{}".
    for (auto& [id, moves] : adjustedMoves) {
        movesById[id] = moves;
        event.MovesAdjusted += moves;
        event.MovesAdjustedByIds += (event.MovesAdjustedByIds.empty() ? "" : ",") + id;
    }
    if (!adjustedMoves.empty()) event.MovesAdjustmentPerId = movesById.Write();
    // What follows needs the start info. Without it the fields below keep no value, which is not
    // the same as 0.
    if (!session || !session->LevelStartInfo) return;
    const LevelStartInfo& start = *session->LevelStartInfo;
    event.PregameBoostersUsed =
        static_cast<int>(start.SelectedRegularPregameBoosters.size() + start.SelectedUnlimitedPregameBoosters.size());
    // There may be no board; then the seed comes from the attempt's own stats.
    const GameBoard* board = attempt.PlayFlow.GameImplementation().Board();
    event.LevelSeed = board ? board->Session().LevelSeed : attempt.Stats.LevelSeed;
}

void LevelReports::Describe(MissionEndEvent& event, const LevelAttempt& attempt) const {
    // The cast chooses the overload for the base type. Without it this method would be the best
    // match for its own call and recurse without end.
    Describe(static_cast<BasicMissionEvent&>(event), attempt);
    const LevelPlayedInfo& stats = attempt.Stats;
    event.LevelGoalsLeft = JsonSerializer::Encode(stats.GoalsLeft);
    // Each distance is converted before it is added, so fractions are cut goal by goal: 2.7 and
    // 1.6 would give 3, not 4.
    for (auto& goal : stats.GoalsLeft) event.TotalGoalsDistance += static_cast<int>(goal.Distance);
    // Compares with what Started noted, so Started has to run before any end event is described.
    event.CharacterChanged = needs.characters.Current().id != characterAtStart;
    event.ChoiceReminderShown = needs.characters.WasOtherSuggested;
    event.AdContinuesUsed = attempt.GetNumberOfContinuesUsedByContext(ContinueType::Ads);
    event.MovesAddedByAdsContinue = stats.GetMovesAddedBySource(ExtraMovesSource::ContinueAds);
    event.MovesAddedByPreLevelAds = stats.GetMovesAddedBySource(ExtraMovesSource::PreGameAds);
    event.LevelGoalPiecesCollected = stats.GoalPiecesCollected;
    // Continues by ads are left out here, as AdContinuesUsed has them: one by ad and two by coins
    // give 1 there and 2 here.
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
    event.TotalUselessMoves = stats.TotalUselessMoves;
    event.BiggestStreakOfUselessMoves = stats.BiggestStreakOfUselessMoves;
    event.GoalsDistancePerMove = fmt::format("{}", fmt::join(stats.GoalsDistancePerMove, ", "));
}

// Joins the ids with commas and no spaces, as in "a,b"; no boosters give an empty string.
static std::string IdsOf(const std::vector<BoosterInfo>& boosters) {
    std::string ids;
    for (auto& booster : boosters) ids += (ids.empty() ? "" : ",") + booster.id;
    return ids;
}

Routine<> LevelReports::Started(LevelAttempt& attempt) {
    characterAtStart = needs.characters.Current().id;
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

// Adds up the pieces still to collect, not the distances: goals with 3 and 2 left give 5.
static int PiecesLeft(const LevelPlayedInfo& stats) {
    int pieces = 0;
    for (auto& goal : stats.GoalsLeft) pieces += goal.Goal;
    return pieces;
}

// Takes the result by value, so that the coroutine owns its copy and does not depend on the
// caller's.
Routine<> LevelReports::Continued(LevelAttempt& attempt, KeepPlayingResult how) const {
    LevelContinuedEvent event;
    Describe(event, attempt);
    event.LevelGoalsRemaining = PiecesLeft(attempt.Stats);
    event.CoinBalance = needs.inventory.Coins();
    event.OutOfMovesType = how.continueType;
    event.MovesAddedByLastContinue = how.moves;
    needs.analytics.LogEvent(event);
    TellOfOutOfMoves(attempt, how.continueType);
    co_return;
}

void LevelReports::TellOfOutOfMoves(const LevelAttempt& attempt, const std::string& how) const {
    // Loaded at the first call and kept for all later ones. If there are no settings, SoClose is
    // false.
    static const auto settings = engine::Resources::Load<NearWinRatioSettings>("Settings/NearWinRatioSettings");
    LevelOutOfMovesEvent event;
    Describe(event, attempt);
    event.SoClose = settings && settings->IsNearWin(*event.LevelGoalPiecesTotal, PiecesLeft(attempt.Stats));
    event.CoinBalance = needs.inventory.Coins();
    event.OutOfMovesType = how.empty() ? "fail" : how;
    needs.analytics.LogEvent(event);
}

InGameBoostersActivatedEvent PowersOf(const match3::ClientSpecificGameBoardStats& made) {
    InGameBoostersActivatedEvent event{.RocketRocketCombo = made.Rocket2RocketsCreatedFromMerge,
                                       .RocketBombCombo = made.Rocket2BombsCreatedFromMerge,
                                       .RocketBombCrossCombo = made.Rocket2BombCrossesCreatedFromMerge,
                                       .RocketMagicCombo = made.Rockets2MagicsCreatedFromMerge,
                                       .BombBombCombo = made.Bomb2BombsCreatedFromMerge,
                                       .BombMagicCombo = made.Bomb2MagicsCreatedFromMerge,
                                       .MagicMagicCombo = made.Magic2MagicsCreatedFromMerge,
                                       .RocketsInSoloTotal = made.RocketsCreatedFromMerge,
                                       .BombsInSoloTotal = made.BombsCreatedFromMerge,
                                       .MagicsInSoloTotal = made.MagicsCreatedFromMerge};
    // A combo counts in the sums only if it is in this list. With 2 rocket-rocket, 1 bomb-magic
    // and 3 solo rockets, CombosAmount is 3, UniqueCombosAmount 2 and TotalAmount 6.
    for (const int amount :
         {event.RocketRocketCombo, event.RocketBombCombo, event.RocketBombCrossCombo, event.RocketMagicCombo,
          event.BombBombCombo, event.BombMagicCombo, event.MagicMagicCombo}) {
        event.CombosAmount += amount;
        event.UniqueCombosAmount += amount > 0;
    }
    event.TotalAmount =
        event.CombosAmount + event.RocketsInSoloTotal + event.BombsInSoloTotal + event.MagicsInSoloTotal;
    return event;
}

Routine<> LevelReports::Ended(LevelAttempt& attempt) const {
    // Takes the event in its concrete type, so one body serves all three endings and the part
    // about stars is compiled only for the completed one.
    auto tell = [&](auto event) {
        Describe(event, attempt);
        if constexpr (requires { event.LevelStars; }) {
            const LevelProxy farthest("Main", needs.levels.CurrentLevel());
            event.LevelStars = attempt.Stats.Stars;
            // No level is won twice, but for those that come again after the last one.
            event.FirstComplete = attempt.PlayFlow.PlayFlowContext->Identifier() != levelsThatComeAgain;
            // Past the last level the proxy is not valid, and the reached level stays empty.
            if (event.FirstComplete && farthest.IsValid()) {
                event.ReachedLevelNumber = farthest.HumanNumber();
                event.ReachedLevelFilename = farthest.LevelAssetName();
            }
        }
        needs.analytics.LogEvent(event);
    };
    switch (attempt.FinalEndState) {
        case LevelEndState::Completed:
            tell(MissionCompletedEvent());
            break;
        case LevelEndState::Failed:
            tell(MissionFailedEvent());
            break;
        case LevelEndState::Abandoned:
            tell(MissionAbandonedEvent());
            break;
        // Any other end state sends nothing, not even the boosters.
        default:
            co_return;
    }
    if (const GameBoard* board = attempt.PlayFlow.GameImplementation().Board()) {
        InGameBoostersActivatedEvent powers = PowersOf(board->Simulation().LevelSimulationStats());
        // Gives "levelFailed" for Failed, so renaming an enumerator changes what is sent.
        powers.LevelEvent =
            "level" + std::string(TypeOf<LevelEndState>.NameOf(static_cast<int>(attempt.FinalEndState)));
        needs.analytics.LogEvent(powers);
    }
    if (attempt.FinalEndState != LevelEndState::Failed) co_return;
    // The attempt is held by reference and must outlive this wait. The session may be gone by
    // then, which Describe allows for.
    co_await Frame{};  // who sorts by time reads it after the others
    TellOfOutOfMoves(attempt, "");
}

}  // namespace reports
