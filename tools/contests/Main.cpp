// Plays the contests of the schedule without a screen, on the levels that there are.
//
//     build/dev/contests                 how many points a day and a level bring, and where players end, as a page

#include <filesystem>
#include <iostream>

#include "engine/assets/Resources.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "game/features/contests/attempts-tournament/AttemptsTournamentSystems.h"
#include "game/features/contests/league/LevelGoal.h"
#include "game/levelplay/Levels.h"
#include "game/match3/Goals.h"
#include "game/match3/Headless.h"
#include "service/Contests.h"

using namespace match3;
using namespace features::contests;

namespace {

struct Player {
    const char* name;
    int triesADay;
    int triesInOneEvening;  // at the end
    int carelessPercent;    // of taps that anything may be
};
// In a week they make 21, 70, 110 and 140 tries: days times triesADay, and the evening on top.
constexpr std::array players{Player{"looks in now and then", 3, 0, 30}, Player{"plays for a while each day", 10, 0, 15},
                             Player{"does so, and plays for one long evening", 10, 40, 15},
                             Player{"plays well, and twice as much as others", 20, 0, 0}};
constexpr int firstLevel = 40, days = 7, weeks = 16;

// Tap is handed to PlayGame as a plain function that knows no player, so Play leaves his
// percentage here before the first game. With 0, Tap never picks at random.
thread_local int careless = 0;
std::optional<Point> Tap(const LevelSimulation& simulation, Random& random) {
    return random.Range(0, 100) < careless ? ChooseRandomTap(simulation, random) : ChooseTap(simulation, random);
}

struct Week {
    int points = 0;
    std::vector<int> ofLevels;  // that he has won
};

// What he has after each day, from a level of his on.
Week Play(const EntityTemplateDatabase& pieces, const std::vector<std::unique_ptr<Level>>& levels, const Player& player,
          const std::string& type, const TournamentGoalData& goal, const AttemptsTournamentConfig& table, int seed) {
    LevelSimulation simulation(pieces);
    int collected = 0;
    // Adds up the goal's points for what is collected. It listens through all games of the week,
    // which is why collected goes back to 0 before each.
    const On counted{simulation.System<CollectSlotCollectSystem>().EntityCollected,
                     [&](Entity& piece) { collected += goal.PointsFor(piece); }};
    careless = player.carelessPercent;
    Week week;
    int score = 0, run = 0, tries = 0;
    // An index from 0: seeds 0 to 15 start at 40 to 55, so the weeks differ in their levels too.
    // Past the last level, the remainder below leads back to the first.
    size_t next = firstLevel + static_cast<size_t>(seed) % 30;
    for (int i = 0; i < days * player.triesADay + player.triesInOneEvening; ++i) {
        const Level& level = *levels[next % levels.size()];
        collected = 0;
        // i is at most 139, so no two games of a player share a seed: in week 3, the game with i
        // 12 gets 3012.
        const GameResult game = PlayGame(simulation, level, seed * 1000 + i, Tap);
        // The attempts tournament pays by difficulty and by the lost tries before this one, so
        // tries may change only afterwards. Elsewhere moves left are added to what was collected,
        // in whole points: 10 of them bring 2 where the goal collects pieces, and 15 otherwise.
        const int points = type == "attempts-tournament"
                               ? table.GetPointsForAttempts(levelplay::ToString(level.difficulty), tries)
                               : collected + (goal.collectsPieces ? game.movesLeft / 4 : game.movesLeft * 3 / 2);
        tries = game.won ? 0 : tries + 1;
        // A loss ends the run and leaves the same level to be tried again. Wins of 10 and 20, a
        // loss and a win of 5 make 30 in the one-life league, which takes the best run, and 35
        // elsewhere.
        run = game.won ? run + points : 0;
        if (!game.won) continue;
        ++next;
        week.ofLevels.push_back(points);
        score = type == "one-life-league" ? std::max(score, run) : score + points;
    }
    week.points = score;
    return week;
}

int RankOf(int points, const service::ContestPace& pace, int64_t list) {
    constexpr int64_t start = 1'768'000'000;
    const service::ContestList rivals{
        .number = list, .starts = start, .opened = start, .ends = start + days * engine::oneDay, .pace = pace};
    // Only rivals with more points stand ahead, so a tie goes to the player: 50 points against 80,
    // 50 and 20 are rank 2.
    int rank = 1;
    for (uint32_t place = 0; place < service::ContestList::rivals; ++place)
        rank += rivals.PointsOfRival(place, rivals.ends) > points;
    return rank;
}

// The divisor is at least 1, so that of no numbers the mean is 0 and not a division by zero.
double Mean(const std::vector<int>& numbers) {
    return std::accumulate(numbers.begin(), numbers.end(), 0.) /
           std::max<double>(1, static_cast<double>(numbers.size()));
}

std::vector<std::unique_ptr<Level>> AllLevels() {
    std::vector<std::filesystem::path> files;
    for (auto& entry : std::filesystem::directory_iterator("assets/resources/Levels")) files.push_back(entry.path());
    // A directory is walked in no fixed order, but firstLevel and the seeds count on each level
    // keeping its index.
    std::ranges::sort(files);
    std::vector<std::unique_ptr<Level>> levels;
    for (auto& file : files) levels.push_back(Level::FromJson(*engine::Files::Read(file.string()), file.string()));
    return levels;
}

}  // namespace

int main() {
    const auto levels = AllLevels();
    const auto pieces = EntityTemplateDatabase::FromResources();
    const Json schedule = service::PackagedFiles("Schedule/schedule");
    const auto table = JsonSerializer::FromJson<AttemptsTournamentConfig>(
        service::PackagedFiles("Configuration/configuration")["AttemptsTournamentMP"]);
    std::cout << "| contest | a player who | points | ends as | a day | of a level | the most |\n"
                 "| --- | --- | --: | --: | --: | --: | --: |\n";
    for (auto& [file, entry] : schedule.Entries()) {
        const auto feature = JsonSerializer::FromJson<service::ScheduledFeature>(entry);
        if (!feature.Contest || feature.Type == "end-of-content-tournament") continue;
        const TournamentGoalData goal(feature.Meta["ObjectiveType"].Text());
        for (auto& player : players) {
            std::vector<int> points, ranks, ofLevels;
            for (int seed = 0; seed < weeks; ++seed) {
                const Week week = Play(pieces, levels, player, feature.Type, goal, table, seed);
                points.push_back(week.points);
                ranks.push_back(RankOf(week.points, *feature.Contest, seed + 1));
                ofLevels.insert(ofLevels.end(), week.ofLevels.begin(), week.ofLevels.end());
            }
            std::cout << fmt::format("| {} | {} | {:.0f} | {:.0f}. | {:.0f} | {:.0f} | {} |\n", file, player.name,
                                     Mean(points), Mean(ranks), Mean(points) / days, Mean(ofLevels),
                                     std::ranges::max(ofLevels))
                      << std::flush;
        }
    }
}
