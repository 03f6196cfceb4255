// Plays the merge board without a screen.
//
//     merge run             a thousand players on all cores, as a table: after how much energy and on which day each goal
//                           is reached
//     merge watch [SEED]    shows the board after each visit of one player
//     merge check           says what is wrong with pieces, goals and board
//
// --seeds N changes the number of players, --days N how long they play, --visits N and --levels N what they do each day:
// how often they come, and how much energy they win in levels.

#include <iostream>

#include "game/mergeboard/Headless.h"

using namespace mergeboard;

namespace {

const std::string folder = "assets/resources/MergeBoard";

std::string GoalText(const ObjectiveDefinition& objective) {
    std::string text = objective.Person + ":";
    for (auto& goal : objective.Goals) text += fmt::format(" {} {}", goal.Amount, goal.Piece);
    return text;
}

void Run(const MergeContent& content, const PlayerHabits& habits, int seeds) {
    std::vector<PlayerLife> lives(static_cast<size_t>(seeds));
    std::atomic<int> next = 0;
    std::vector<std::thread> threads;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        threads.emplace_back([&] {
            for (int seed; (seed = next++) < seeds;) lives[static_cast<size_t>(seed)] = PlayLife(content, habits, seed);
        });
    for (auto& thread : threads) thread.join();

    std::cout << fmt::format("{:<4}{:<36} {:>8} {:>8} {:>6} {:>9}\n", "", "goal", "reached", "energy", "more", "day");
    double before = 0;
    for (size_t i = 0; i < content.Objectives.Objectives.size(); ++i) {
        double energy = 0, day = 0;
        int reached = 0;
        for (auto& life : lives) {
            if (i >= life.goals.size()) continue;
            ++reached;
            energy += life.goals[i].energy;
            day += life.goals[i].day;
        }
        if (reached == 0) break;
        std::cout << fmt::format("{:<4}{:<36} {:>7.1f}% {:>8.0f} {:>6.0f} {:>9.1f}\n", i + 1,
                                 GoalText(content.Objectives.Objectives[i]), 100.0 * reached / seeds, energy / reached,
                                 energy / reached - before, 1 + day / reached);
        before = energy / reached;
    }
    int full = 0, sold = 0;
    for (auto& life : lives) {
        full += life.fullVisits;
        sold += life.sold;
    }
    std::cout << fmt::format("{:.2f} visits of a player ended with energy left and nothing to do.\n",
                             1.0 * full / seeds);
}

void Watch(const MergeContent& content, const PlayerHabits& habits, int seed) {
    PlayerHabits some = habits;
    for (some.days = 1; some.days <= habits.days; ++some.days) {
        PlainWorld world;
        const PlayerLife life = PlayLife(content, some, seed, &world);
        MergeGame game(content.Pieces, content.Objectives, world.saved, world, seed);
        std::cout << fmt::format("After day {}: {} goals, {} energy\n", some.days, life.goals.size(), world.energySpent)
                  << ToText(game);
        for (auto* objective : game.GetObjectives().Current()) std::cout << GoalText(*objective) << "\n";
        std::cout << "\n";
    }
}

}  // namespace

int main(int argc, char** argv) try {
    std::vector<std::string> words;
    PlayerHabits habits;
    int seeds = 1000;
    const std::map<std::string, int*> numbers = {{"--seeds", &seeds},
                                                 {"--days", &habits.days},
                                                 {"--visits", &habits.visits},
                                                 {"--levels", &habits.energyOfLevels}};
    for (int i = 1; i < argc; ++i) {
        const auto number = numbers.find(argv[i]);
        if (number != numbers.end() && i + 1 < argc)
            *number->second = std::max(1, std::atoi(argv[++i]));
        else
            words.push_back(argv[i]);
    }
    const std::string command = words.empty() ? "run" : words[0];
    const auto content = MergeContent::FromFolder(folder);
    if (command == "run") {
        Run(content, habits, seeds);
    } else if (command == "watch") {
        Watch(content, habits, words.size() > 1 ? std::atoi(words[1].c_str()) : 0);
    } else if (command == "check") {
        std::cout << fmt::format("{} goals, nothing wrong.\n", content.Objectives.Objectives.size());
    } else {
        std::cerr << "merge run|check, merge watch [SEED]\n";
        return 2;
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
