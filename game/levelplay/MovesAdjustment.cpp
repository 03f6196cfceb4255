#include "game/levelplay/MovesAdjustment.h"

#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "game/foundation/Logging.h"
#include "game/match3/Level.h"
#include "game/ui/Element.h"

namespace levelplay {

void MovesAdjustment::Register(std::string id, Adjuster adjuster) {
    if (std::ranges::find(adjusters, id, &std::pair<std::string, Adjuster>::first) == adjusters.end())
        adjusters.emplace_back(std::move(id), std::move(adjuster));
}

std::vector<std::pair<std::string, int>> MovesAdjustment::Calculate(const LevelProxy& level) const {
    std::vector<std::pair<std::string, int>> changes;
    for (auto& [id, adjuster] : adjusters)
        if (const auto moves = adjuster(level)) changes.emplace_back(id, *moves);
    return changes;
}

int MovesAdjustment::Total(const LevelProxy& level) const {
    int total = 0;
    for (auto& [id, moves] : Calculate(level)) total += moves;
    return total;
}

std::optional<int> MovesAdjustmentForMainLevelsConfig::GetAdjustment(int humanNumber) const {
    const auto found = std::ranges::find_if(
        Levels, [=](auto& level) { return level.LevelNumber == humanNumber && level.Track.empty(); });
    if (!Enabled || found == Levels.end()) return std::nullopt;
    return found->ManualMovesAdjustment != MovesAdjustmentForMainLevel::NotSet ? found->ManualMovesAdjustment
                                                                               : found->MovesAdjustment;
}

// ---- Rows of wins ----

int ConsecutiveWinsConfig::MovesAdjustment::GetMoves(int movesOfLevel) const {
    if (!UseMovesPercentage) return Moves;
    const float part = static_cast<float>(std::clamp(MovesPercentage, 0, 100)) / 100 * static_cast<float>(movesOfLevel);
    const float rounded = Rounding == MovesPercentageRounding::Ceil ? std::ceil(part)
                          : Rounding == MovesPercentageRounding::Floor
                              ? std::floor(part)
                              : std::nearbyint(part);  // halves to the even one
    return -static_cast<int>(rounded);
}

int ConsecutiveWinsConfig::GetMovesToAddAtConsecutiveWins(int wins, const std::string& difficulty,
                                                          int movesOfLevel) const {
    if (!IsEnabled) return 0;
    const auto suits = [&](const DifficultyMovesAdjustment& entry) {
        return Contains(entry.LevelDifficulties, difficulty, &LevelDifficulty::Value);
    };
    const auto entry = std::ranges::find_if(DifficultyMovesAdjustments, suits);
    if (entry == DifficultyMovesAdjustments.end()) return 0;
    const MovesAdjustment* best = nullptr;
    for (auto& step : entry->MovesAdjustments)
        if (step.FromConsecutiveWins <= wins && (!best || step.FromConsecutiveWins > best->FromConsecutiveWins))
            best = &step;
    return best ? best->GetMoves(movesOfLevel) : 0;
}

void ConsecutiveWinsLastAdjustment::MergeFromOther(const ConsecutiveWinsLastAdjustment& newest,
                                                   const ConsecutiveWinsLastAdjustment*) {
    if (newest.LastAdjustedLevel >= LastAdjustedLevel)
        Log::Info("ConsecutiveWinsBasedMovesAdjustment",
                  "Merging newest | newest.LastAdjustedLevel:{} newest.LastMovesAdjustment:{} | LastAdjustedLevel:{} "
                  "LastMovesAdjustment:{}",
                  newest.LastAdjustedLevel, newest.LastMovesAdjustment, LastAdjustedLevel, LastMovesAdjustment);
    TakeNewer(newest);
}

static bool IsDefaultType(const std::string& levelType) { return engine::ToLower(levelType) == "default"; }

ConsecutiveWinsCounter::ConsecutiveWinsCounter(ConfigGetter<ConsecutiveWinsCounterConfig> config,
                                               persistence::UserSettings& settings, LevelResults& results,
                                               PlayLevelFactory& playLevels)
    : config(config), state(settings) {
    gameCreated =
        On(playLevels.NewGameStarted, [this](PlayLevelImplementation& created) { game = created.weak_from_this(); });
    decided = On(results.LevelDecided, [this](const LevelResult& level) {
        if (!IsDefaultType(level.LevelType)) return;
        const auto playing = game.lock();
        const bool usedContinue = playing && playing->GetStats().GetMovesAddedBySource(ExtraMovesSource::Continue) > 0;
        LevelEnded(level.LevelHumanNumber - 1, level.IsWon(), usedContinue);
    });
}

int ConsecutiveWinsCounter::GetConsecutiveWins(int levelIndex) const {
    const auto& lost = state->LostStreak;
    return lost && lost->LostAtLevelIndex == levelIndex ? lost->ConsecutiveWins : state->ConsecutiveWins;
}

// The level at which a row ended neither counts nor forgets it.
void ConsecutiveWinsCounter::LevelEnded(int levelIndex, bool isWon, bool usedContinue) {
    const bool wasLostHere = state->LostStreak && state->LostStreak->LostAtLevelIndex == levelIndex;
    if (isWon) {
        const bool counts = !usedContinue || !config->StreakShouldNotIncreaseIfBoughtContinue;
        if (counts && !wasLostHere) ++state->ConsecutiveWins;
    } else {
        if (!wasLostHere) {
            state->LostStreak.reset();
            if (state->ConsecutiveWins >= 1) state->LostStreak = {levelIndex, state->ConsecutiveWins};
        }
        state->ConsecutiveWins = 0;
    }
    state.Save();
}

// ---- All together ----

// What the level has got once, or else what it gets now.
template <class Record>
static std::optional<int> Kept(const persistence::Saved<Record>& record, const LevelProxy& level,
                               const std::function<int()>& get) {
    if (record->LastAdjustedLevel == level.HumanNumber()) return record->LastMovesAdjustment;
    const int moves = get();
    if (moves == 0) return std::nullopt;
    record->LastAdjustedLevel = level.HumanNumber();
    record->LastMovesAdjustment = moves;
    record.Save();
    return moves;
}

void MovesAdjustmentSystem::Register() {
    auto& configuration = needs.configuration;
    adjustment.Register("maintenance", [config = configuration.GetConfiguration<MovesAdjustmentForMainLevelsConfig>(),
                                        record = persistence::Saved<MovesAdjustmentForMainLevelsPersistence>(
                                            needs.settings)](const LevelProxy& level) {
        const auto moves = level.Database() == "Main" ? config->GetAdjustment(level.HumanNumber()) : std::nullopt;
        return moves ? Kept(record, level, [&] { return *moves; }) : std::nullopt;
    });
    adjustment.Register("eoc", [this, config = configuration.GetConfiguration<MovesAdjustmentForEndOfContentConfig>()](
                                   const LevelProxy& level) {
        const bool isReplayed =
            needs.levels.AllLevelsCompleted() && level.Database() == "Main" && level.LevelType() != "Bonus";
        return config->Enabled && isReplayed ? std::optional(config->MovesAdjustment) : std::nullopt;
    });
    adjustment.Register("ConsecutiveWins",
                        [this, config = configuration.GetConfiguration<ConsecutiveWinsConfig>(),
                         record = persistence::Saved<ConsecutiveWinsLastAdjustment>(needs.settings)](
                            const LevelProxy& level) -> std::optional<int> {
                            if (!IsDefaultType(level.LevelType())) return std::nullopt;
                            return Kept(record, level, [&] {
                                const int row = wins.GetConsecutiveWins(level.HumanNumber() - 1);  // gates don't count
                                return config->GetMovesToAddAtConsecutiveWins(row, ToString(level.Difficulty()),
                                                                              level.LevelAsset().Moves);
                            });
                        });
    needs.playLevels.StartingMoves.Adjustment = [this](const LevelProxy& level) { return adjustment.Total(level); };
    needs.playLevels.StartingMoves.Minimum = [config = configuration.GetConfiguration<MinimumMovesConfig>()] {
        return config->MinimumMoves;
    };
}

}  // namespace levelplay
