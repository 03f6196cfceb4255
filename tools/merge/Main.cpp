// Plays the merge board without a screen.
//
//     merge run             a thousand players on all cores, as tables: when each goal and each photo is reached, and what
//                           is left to open on each day
//     merge watch [SEED]    shows the board after each visit of one player
//     merge check           says what is wrong with pieces, goals and board
//
// --seeds N changes the number of players, --days N how long they play, --visits N and --levels N what they do each day:
// how often they come, and how much energy they win in levels.

#include <fstream>
#include <iostream>

#include "game/mergeboard/Headless.h"

using namespace mergeboard;

namespace {

const std::string folder = "assets/resources/MergeBoard";
const std::string schedule = "assets/resources/Schedule/schedule.list/GardenFair.json";  // with the album's steps

std::string GoalText(const ObjectiveDefinition& objective) {
    std::string text = objective.Person + ":";
    for (auto& goal : objective.Goals) text += fmt::format(" {} {}", goal.Amount, goal.Piece);
    return text;
}

// days holds, by name, one day for each player who got there. Those who did not are missing, so
// the percentage is set against players, while first, half and last tell only of those who made
// it: 250 entries of 1000 players are 25.0%.
void PrintDays(const char* what, const std::map<std::string, std::vector<float>>& days, int players) {
    std::cout << fmt::format("\n{:<20}{:>9}{:>7}{:>7}{:>7}\n", what, "reached", "first", "half", "last");
    // A copy, so sorting leaves the caller's map alone. front and back need a list with something
    // in it; callers add a name only together with a day.
    for (auto [name, all] : days) {
        std::ranges::sort(all);
        std::cout << fmt::format("{:<20}{:>8.1f}%{:>7.1f}{:>7.1f}{:>7.1f}\n", name,
                                 100.0 * static_cast<double>(all.size()) / players, all.front(), all[all.size() / 2],
                                 all.back());
    }
}

// When film reaches each photo of the album.
void PrintPhotos(const std::vector<PlayerLife>& lives) {
    std::ifstream file(schedule, std::ios::binary);
    const auto fair = engine::Json::Parse(std::string(std::istreambuf_iterator<char>(file), {}));
    std::map<std::string, std::vector<float>> photos;
    for (auto& stage : fair["meta"]["album"]["stagesConfig"].Items()) {
        const auto film = stage["currency"].Int();
        for (auto& life : lives) {
            // Takes the first goal whose film is enough, so life.goals has to be in the order of
            // play.
            const auto found = std::ranges::find_if(life.goals, [&](auto& goal) { return goal.film >= film; });
            if (found == life.goals.end() || !stage["reward"].Has("photoRewardId")) continue;
            // The film is padded to five places because the map sorts by text: without it 1200
            // would come before 900. Days count from 0, hence the 1.
            photos[fmt::format("{:>5} {}", film, stage["reward"]["photoRewardId"].Text())].push_back(1 + found->day);
        }
    }
    PrintDays("photo", photos, static_cast<int>(lives.size()));
}

void Run(const MergeContent& content, const PlayerHabits& habits, int seeds) {
    // One place for each seed, there before the threads start. They draw seeds from next and fill
    // only those places, so no lock is needed.
    std::vector<PlayerLife> lives(static_cast<size_t>(seeds));
    std::atomic<int> next = 0;
    std::vector<std::thread> threads;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        threads.emplace_back([&] {
            for (int seed; (seed = next++) < seeds;) lives[static_cast<size_t>(seed)] = PlayLife(content, habits, seed);
        });
    for (auto& thread : threads) thread.join();

    std::cout << fmt::format("{:<4}{:<36} {:>8} {:>8} {:>6} {:>9}\n", "", "goal", "reached", "energy", "film", "day");
    for (size_t i = 0; i < content.Objectives.Objectives.size(); ++i) {
        const auto& goal = content.Objectives.Objectives[i];
        double energy = 0, day = 0;
        int reached = 0;
        for (auto& life : lives) {
            // Goals are compared by address, so content has to be the very object the lives were
            // played with.
            const auto found = std::ranges::find(life.goals, &goal, &GoalReached::goal);
            if (found == life.goals.end()) continue;
            ++reached;
            energy += found->energy;
            day += found->day;
        }
        // Skips goals nobody reached, which would divide by 0. The percentage is of all players;
        // energy and day are means over those who got there.
        if (reached > 0)
            std::cout << fmt::format("{:<4}{:<36} {:>7.1f}% {:>8.0f} {:>6} {:>9.1f}\n", i + 1, GoalText(goal),
                                     100.0 * reached / seeds, energy / reached, goal.PhotoAlbumReward,
                                     1 + day / reached);
    }
    std::cout << fmt::format("\n{:<6}{:>8}{:>8}{:>8}{:>8}\n", "day", "goals", "energy", "film", "covers");
    for (size_t day = 0; day < static_cast<size_t>(habits.days); ++day) {
        // Takes the column as a pointer to member, so one loop serves all four. Each life needs an
        // entry for every day up to habits.days.
        const auto mean = [&](int DayPlayed::* number) {
            double sum = 0;
            for (auto& life : lives) sum += life.days[day].*number;
            return sum / seeds;
        };
        std::cout << fmt::format("{:<6}{:>8.1f}{:>8.0f}{:>8.0f}{:>8.1f}\n", day + 1, mean(&DayPlayed::goals),
                                 mean(&DayPlayed::energy), mean(&DayPlayed::film), mean(&DayPlayed::covers));
    }
    std::map<std::string, std::vector<float>> makers;
    for (auto& life : lives)
        for (auto& [id, day] : life.makers) makers[id].push_back(1 + day);
    PrintDays("maker", makers, seeds);
    PrintPhotos(lives);
    int full = 0, empty = 0;
    for (auto& life : lives) {
        full += life.fullVisits;
        empty += life.emptyVisits;
    }
    std::cout << fmt::format(
        "{:.2f} visits of a player ended with energy left and nothing to do, in {:.1f} he served nobody.\n",
        1.0 * full / seeds, 1.0 * empty / seeds);
}

void Watch(const MergeContent& content, const PlayerHabits& habits, int seed) {
    PlayerHabits some = habits;
    // Each round plays the life again from its first day, one day longer, with the same seed and a
    // new world; so 30 days cost 1 + 2 + … + 30 = 465 days of play.
    for (some.days = 1; some.days <= habits.days; ++some.days) {
        PlainWorld world;
        const PlayerLife life = PlayLife(content, some, seed, &world);
        // Built from what the life saved, only to show the board as it was left.
        MergeGame game(content.Pieces, content.Objectives, world.saved, world, seed);
        std::cout << fmt::format("After day {}: {} goals, {} energy\n", some.days, life.goals.size(), world.energySpent)
                  << ToText(game);
        for (auto* objective : game.GetObjectives().Current()) std::cout << GoalText(*objective) << "\n";
        std::cout << "\n";
    }
}

// Faults go to the error stream and give exit code 1.
int Check() {
    const auto files = MergeFiles::FromFolder(folder);
    const auto faults = MergeContent::Check(files, AuthoredPictures());
    for (auto& fault : faults) std::cerr << fault << "\n";
    if (faults.empty())
        std::cout << fmt::format("{} goals, nothing wrong.\n", files.Objectives.Content["objectives"].Items().size());
    return faults.empty() ? 0 : 1;
}

}  // namespace

int main(int argc, char** argv) try {
    std::vector<std::string> words;
    PlayerHabits habits;
    int seeds = 1000;
    // Each option writes straight into the variable it points at, so what isn't given keeps its
    // default.
    const std::map<std::string, int*> numbers = {{"--seeds", &seeds},
                                                 {"--days", &habits.days},
                                                 {"--visits", &habits.visits},
                                                 {"--levels", &habits.energyOfLevels}};
    // Values below 1, and text that atoi reads as 0, become 1, which keeps the means from dividing
    // by 0 players. An option at the end without its value counts as a word.
    for (int i = 1; i < argc; ++i) {
        const auto number = numbers.find(argv[i]);
        if (number != numbers.end() && i + 1 < argc)
            *number->second = std::max(1, std::atoi(argv[++i]));
        else
            words.push_back(argv[i]);
    }
    const std::string command = words.empty() ? "run" : words[0];
    // Check reads the files itself, so it runs before FromFolder and does not depend on what that
    // makes of them.
    if (command == "check") return Check();
    const auto content = MergeContent::FromFolder(folder);
    if (command == "run") {
        Run(content, habits, seeds);
    } else if (command == "watch") {
        Watch(content, habits, words.size() > 1 ? std::atoi(words[1].c_str()) : 0);
    } else {
        std::cerr << "merge run|check, merge watch [SEED]\n";
        return 2;
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
