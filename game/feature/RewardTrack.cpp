/*
 * Compares points with the thresholds of the steps, to say what is reached, what may still be
 * taken and how a bar moves. What was taken stays in the caller's record, which TakenSteps reaches
 * by reference, so the record must outlive the track. Taking writes there at once; saving is left
 * to the caller.
 */
#include "game/feature/RewardTrack.h"

#include "engine/base/Collections.h"
#include "game/economy/Inventory.h"
#include "game/persistence/UserSettings.h"

namespace features {

TakenSteps TakenUpTo(int& latest) {
    // One number can't show gaps: noting step 2 after step 0 would mark step 1 as taken too, hence
    // InOrder.
    return {.Has = [&latest](int step) { return step <= latest; },
            .Add = [&latest](int step) { latest = step; },
            .InOrder = true};
}

TakenSteps TakenNumbers(std::vector<int>& numbers, int first) {
    return {.Has = [&numbers, first](int step) { return Contains(numbers, step + first); },
            .Add = [&numbers, first](int step) { numbers.push_back(step + first); }};
}

TakenSteps TakenKeys(std::vector<std::string>& keys, std::function<std::string(int)> keyOf) {
    return {.Has = [&keys, keyOf](int step) { return Contains(keys, keyOf(step)); },
            .Add = [&keys, keyOf](int step) { keys.push_back(keyOf(step)); }};
}

int RewardTrack::CountReachedWith(int otherPoints) const {
    // Points equal to a threshold reach it: with 3, 6, 10 and 6 points the count is 2. The search
    // relies on thresholds that never fall.
    return static_cast<int>(std::ranges::upper_bound(steps, otherPoints) - steps.begin());
}

bool RewardTrack::CanTake(int step) const {
    return isOpen && IsReached(step) && !taken.Has(step) && (!taken.InOrder || step == 0 || taken.Has(step - 1));
}

std::vector<int> RewardTrack::Waiting() const {
    std::vector<int> waiting;
    for (int step = 0; isOpen && step < CountReached(); ++step)
        if (!taken.Has(step)) waiting.push_back(step);
    return waiting;
}

bool RewardTrack::AreAllTaken() const {
    return Count() > 0 && std::ranges::all_of(std::views::iota(0, Count()), taken.Has);
}

bool RewardTrack::Take(int step) {
    if (!CanTake(step)) return false;
    taken.Add(step);
    return true;
}

std::optional<int> RewardTrack::TakeNext() {
    const auto waiting = Waiting();
    if (waiting.empty()) return std::nullopt;
    taken.Add(waiting.front());
    return waiting.front();
}

std::vector<int> RewardTrack::TakeAll() {
    const auto waiting = Waiting();
    for (int step : waiting) taken.Add(step);
    return waiting;
}

std::vector<RewardTrack::Way> RewardTrack::WayFrom(int seen) const {
    std::vector<Way> ways;
    std::optional<Way> full;
    // After a merge the points may be fewer than were seen; then the bar stands at the new ones
    // instead of running backwards.
    const int from = std::min(seen, points);
    for (int step = 0, start = 0; step < Count(); start = PointsAt(step++)) {
        const int end = PointsAt(step);
        // A step at the same points as the one before has no way of its own.
        if (end <= start) continue;
        const Way way{step, std::clamp(from, start, end) - start, std::clamp(points, start, end) - start, end - start};
        if (from < end) {
            ways.push_back(way);
        } else {
            full = way;
        }
        if (points < end) break;
    }
    // Past the last step there is no way left, so the last part is shown full: 999 points on 0,
    // 100, 250, 450 give 200-200/200.
    if (ways.empty() && full) ways.push_back(*full);
    return ways;
}

std::vector<int> Accumulated(std::vector<int> steps) {
    std::partial_sum(steps.begin(), steps.end(), steps.begin());
    return steps;
}

std::vector<int> PaidTwice(int here, int there, int last) {
    std::vector<int> twice;
    for (int step = last + 1; step <= std::min(here, there); ++step) twice.push_back(step);
    return twice;
}

void TakeBack(economy::InventoryService& inventory, const std::vector<economy::ItemAmount>& items,
              const std::optional<std::string>& tag) {
    // What he has spent since can't be taken: of 10 coins with 4 left, 4 go.
    for (auto& [item, amount] : items) inventory.Consume(item, std::min(amount, inventory.GetAmount(item)), tag);
}

On WhenMerged(persistence::UserSettings& settings, std::function<void()> then) {
    return On(settings.SettingsSynced, std::move(then));
}

}  // namespace features
