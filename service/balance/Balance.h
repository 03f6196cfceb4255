#pragma once

// Sixty days of many players, by the rules and without pictures: what comes in, from where, and what it goes out for. The
// numbers of all features are set by what this shows.
//
//     build/release/balance           writes docs/balance.md and its two diagrams
//
// What features give is read from the packaged configuration and schedule. Levels are won as often as the board's own strategy
// wins them (game/match3/Headless.h), and the fair's orders are served as tools/merge does. How people play stands in `Kind`.

#include "game/economy/Items.h"
#include "service/calendar/Calendar.h"

namespace service {

struct Kind {
    std::string name;
    int visits = 3, levelsAVisit = 3;  // a day, and attempts that he has time for
    double carelessness = 1.15;        // moves that he needs, for each of the strategy's
    bool buysSeason = false;
    double buysOffers = 0;  // of those that he meets
};
std::vector<Kind> AllKinds();

enum class Good { Coins, Boosters, Lives, Energy, Count };  // lives that do not run out count for one in ten minutes
constexpr std::array goodNames{"Coins", "Boosters", "Lives", "Energy"};

constexpr int weeks = 9;
using ByWeek = std::array<double, weeks>;
using Flows = std::map<std::string, ByWeek>;  // by source or by use
inline double Sum(const ByWeek& amounts) { return std::accumulate(amounts.begin(), amounts.end(), 0.); }
double Sum(const Flows& flows);

struct Outcome {
    std::array<Flows, static_cast<size_t>(Good::Count)> in, out;  // of an average player
    std::map<int, double> coinsAfterDay, levelsAfterDay;
    std::map<int, double> storyFinished;  // day of the story, and the day on which he finishes it
};

class Balance {
public:
    explicit Balance(int gamesALevel);  // more of them tell more exactly how hard each level is; this takes its time
    ~Balance();

    Outcome Play(const Kind& kind, int players, int days = 60) const;

private:
    struct World;
    class Player;
    std::unique_ptr<const World> world;
};

// Page.cpp
std::string BalancePage(const std::vector<std::pair<Kind, Outcome>>& outcomes);
std::string Diagram(const std::vector<std::pair<Kind, Outcome>>& outcomes, bool isIncome);  // of coins, an SVG

}  // namespace service
