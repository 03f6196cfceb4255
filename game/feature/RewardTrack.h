#pragma once

// Points that lead from reward to reward. A track stores nothing itself: it reads and writes the feature's own record, for
// one moment. Like the record it is fetched anew at each use, and after each wait.
//
// Rewards that come one after the other, so that a single number says how far they are taken, as in a level rush:
//
//     RewardTrack Track() {
//         return {StepsOf(meta->Rewards, &Reward::LevelIndex), data->Progress, TakenUpTo(data->LatestRewardClaimed)};
//     }
//     while (auto step = Track().TakeNext()) {                     // taken and granted in one frame: no kill comes between
//         auto granted = giver.Grant(meta->Rewards[*step].Items, "LevelRushReward");
//         handler.Save();
//         co_await giver.Show(granted, DefaultGiftRewardData{});
//     }
//
// Two sides of the same points, of which the player taps what he wants, and one has to be bought, as in a season:
//
//     RewardTrack Free() { return {thresholds, data->Points, TakenNumbers(data->FreeTaken)}; }
//     RewardTrack Paid() { return {thresholds, data->Points, TakenNumbers(data->PaidTaken), data->HasPass}; }
//     card.claimed = [this](int step) { if (Paid().Take(step)) Grant(step); };
//     for (int step : Free().TakeAll()) …                           // at the end, what he has left there
//
// An album whose record has a text for each reward, and a bar that goes on from where the player saw it last:
//
//     RewardTrack track{StepsOf(stages, &Stage::Currency), coins, TakenKeys(data->Claimed, [&](int step) { return KeyOf(step); })};
//     for (auto& way : track.WayFrom(seen)) co_await bar.Animate(way.From, way.To, way.Length, 0.6f);
//
// When two phones have taken part, see MergedSteps below.

#include "engine/base/Collections.h"
#include "engine/base/Event.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace economy {
class InventoryService;
struct ItemAmount;
}  // namespace economy
namespace persistence {
class UserSettings;
}

namespace features {

// How a record notes the steps that were taken.
struct TakenSteps {
    std::function<bool(int step)> Has;
    std::function<void(int step)> Add;
    bool InOrder = false;  // each only after the one before it
};
TakenSteps TakenUpTo(int& latest);                                  // its index; -1 before the first
TakenSteps TakenNumbers(std::vector<int>& numbers, int first = 1);  // as a player counts them
TakenSteps TakenKeys(std::vector<std::string>& keys, std::function<std::string(int step)> keyOf);

class RewardTrack {
public:
    // `steps` has the points at which each is reached, counted from the beginning; they never fall. What is not open
    // can't be taken.
    RewardTrack(std::vector<int> steps, int points, TakenSteps taken, bool isOpen = true)
        : steps(std::move(steps)), points(points), taken(std::move(taken)), isOpen(isOpen) {}

    int Count() const { return static_cast<int>(steps.size()); }
    int Points() const { return points; }
    int PointsAt(int step) const { return steps.at(static_cast<size_t>(step)); }
    int CountReached() const { return CountReachedWith(points); }  // which is the index of the next one
    int CountReachedWith(int otherPoints) const;

    bool IsReached(int step) const { return step >= 0 && step < CountReached(); }
    bool IsTaken(int step) const { return taken.Has(step); }
    bool CanTake(int step) const;
    std::vector<int> Waiting() const;  // reached, open, and not taken
    bool AreAllTaken() const;          // and there are some

    bool Take(int step);  // only once; false, and nothing changes, if it can't be taken
    std::optional<int> TakeNext();
    std::vector<int> TakeAll();

    // A part of the way from one step to the next: the bar goes from `From` to `To`, of `Length`, towards `Step`.
    struct Way {
        int Step, From, To, Length;
    };
    // From points that were seen before to those of now, a part for each step that is touched. Where nothing is new, it is
    // where the player stands; it is empty only if no step needs points.
    std::vector<Way> WayFrom(int seen) const;

private:
    const std::vector<int> steps;
    const int points;
    const TakenSteps taken;
    const bool isOpen;
};

template <class Rewards, class Reward> std::vector<int> StepsOf(const Rewards& rewards, int Reward::* points) {
    std::vector<int> steps;
    for (auto& reward : rewards) steps.push_back(reward.*points);
    return steps;
}
// From the points between neighbours to those from the beginning: 100, 150, 200 are 100, 250, 450.
std::vector<int> Accumulated(std::vector<int> steps);

// ---- Two phones that have both taken part ----
// `last` is the state from which both went on, or a new player's. Points add up (AddUp of persistence/Saved.h).

template <class T> std::vector<T> MergedSteps(std::vector<T> here, const std::vector<T>& there) {  // taken on either
    for (auto& step : there)
        if (std::ranges::count(here, step) == 0) here.push_back(step);
    return here;
}
// Paid on both: to be taken back once.
template <class T>
std::vector<T> PaidTwice(const std::vector<T>& here, const std::vector<T>& there, const std::vector<T>& last) {
    std::vector<T> twice;
    for (auto& step : here)
        if (Contains(there, step) && !Contains(last, step)) twice.push_back(step);
    return twice;
}
std::vector<int> PaidTwice(int here, int there, int last);  // the same for those that are taken in their order
// Such gifts, or what is left of them. The tag is for statistics.
void TakeBack(economy::InventoryService& inventory, const std::vector<economy::ItemAmount>& items,
              const std::optional<std::string>& tag);
// When his other phone's progress has come in: then something may have to be taken back.
On WhenMerged(persistence::UserSettings& settings, std::function<void()> then);

}  // namespace features
