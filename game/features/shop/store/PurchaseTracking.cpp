/*
 * Keeps a list of purchases with price, level and time, and sums it up for the targeting
 * parameters. Add appends to it and saves, MergeFromOther joins it with the list of another state,
 * and the getters filter it by time or walk it from its latest end. That walk relies on the order
 * by time, which is why Convert, MergeFromOther and Add each sort when they have changed the list.
 */
#include "game/features/shop/store/PurchaseTracking.h"

namespace features::store {

// Does its work once. The old fields become a purchase of value 0, unless one with the same time
// is there, which then just gets its level. Without an old time and level there is nothing to
// bring over.
void PurchaseTrackingPersistableState::Convert() {
    if (std::exchange(ConvertedToNewFormat, true)) return;
    if (LatestTransactionTimeStamp == engine::DateTime() && LevelProgressionAtLastTransaction == 0) return;
    auto latest = std::ranges::find(Transactions, LatestTransactionTimeStamp, &TrackedPurchase::Timestamp);
    if (latest == Transactions.end()) latest = Transactions.insert(latest, {.Timestamp = LatestTransactionTimeStamp});
    latest->Level = LevelProgressionAtLastTransaction;
    std::ranges::stable_sort(Transactions, {}, &TrackedPurchase::Timestamp);
}

void PurchaseTrackingPersistableState::MergeFromOther(const PurchaseTrackingPersistableState& newest,
                                                      const PurchaseTrackingPersistableState*) {
    HighestSpentValueOnAllUserDevices =
        std::max(HighestSpentValueOnAllUserDevices, newest.HighestSpentValueOnAllUserDevices);
    LatestTransactionTimeStamp = std::max(LatestTransactionTimeStamp, newest.LatestTransactionTimeStamp);
    LevelProgressionAtLastTransaction =
        std::max(LevelProgressionAtLastTransaction, newest.LevelProgressionAtLastTransaction);
    ConvertedToNewFormat |= newest.ConvertedToNewFormat;
    // Their clocks may differ. Whoever buys the same twice in one level has bought it twice.
    for (auto& other : std::views::reverse(newest.Transactions)) {
        const auto isSame = [&](auto& one) { return one.Value == other.Value && one.Level == other.Level; };
        // Ends with as many of a kind as the longer list has: with one of 4.99 at level 12 here
        // and two there, one is added, and the result is two, not three.
        if (std::ranges::count_if(Transactions, isSame) < std::ranges::count_if(newest.Transactions, isSame))
            Transactions.push_back(other);
    }
    std::ranges::stable_sort(Transactions, {}, &TrackedPurchase::Timestamp);
}

void PurchaseTracking::Add(float price) {
    float& highest = state->HighestSpentValueOnAllUserDevices;
    highest = std::max(highest, price);
    // The device's own highest is kept as text, and strtof reads an empty text as 0.
    if (price > std::strtof(highestHere->Load().c_str(), nullptr)) highestHere->Save(fmt::format("{}", price));
    state->Transactions.push_back({needs.levels.GetFarthestUnlockedHumanNumber(), price, DateTime::UtcNow()});
    std::ranges::stable_sort(state->Transactions, {}, &TrackedPurchase::Timestamp);
    state.Save();
}

float PurchaseTracking::GetMaxTransactionInDays(int days) const {
    if (state->Transactions.empty()) return -1;
    // A purchase stamped later than this clock's present is left out too.
    const DateTime now = DateTime::UtcNow(), first = now.AddDays(-days);
    float highest = 0;
    for (auto& one : state->Transactions)
        if (one.Timestamp >= first && one.Timestamp <= now) highest = std::max(highest, one.Value);
    return highest;
}

int PurchaseTracking::GetLevelsCompletedSinceLastTransaction() const {
    const auto& all = state->Transactions;
    if (all.empty()) return -1;
    // Entries of level 0 are skipped. With the last purchase at level 50 and level 57 open, the
    // result is 7; if no entry has a level, the whole progress counts.
    const auto last = std::find_if(all.rbegin(), all.rend(), [](auto& one) { return one.Level != 0; });
    return std::max(needs.levels.GetFarthestUnlockedHumanNumber() - (last == all.rend() ? 0 : last->Level), 0);
}

float PurchaseTracking::GetTotalRevenueForLastNLevels(int levels) const {
    // With level 50 open and a window of 10, purchases from level 40 on count. The largest int
    // gives a negative difference, which is raised to 0.
    const int first = std::max(needs.levels.GetFarthestUnlockedHumanNumber() - levels, 0);
    const auto& all = state->Transactions;
    float sum = 0;
    for (auto one = all.rbegin(); one != all.rend() && one->Level >= first; ++one) sum += one->Value;
    return sum;
}

// 4.99 is no float: it would be told as 4.989999771118164, which is less.
static double InWholeCents(float price) { return std::round(static_cast<double>(price) * 100) / 100; }

Json PurchaseTracking::GetAdditionalTargetingParameters() const {
    const auto& all = state->Transactions;
    // No purchase gives 0 here, like one just made; the -1 for the levels tells the two apart.
    const double seconds = all.empty() ? 0 : DateTime::UtcNow() - all.back().Timestamp;
    Json told =
        Json::Object{{"highestTransactionUserSyncedDevices", InWholeCents(state->HighestSpentValueOnAllUserDevices)},
                     {"highestTransactionOneDevice", InWholeCents(std::strtof(highestHere->Load().c_str(), nullptr))},
                     {"secondsSinceLastTransaction", std::llrint(seconds)},
                     {"highestTransactionUserSyncedDevicesLast30Days", InWholeCents(GetMaxTransactionInDays(30))},
                     {"levelsCompletedSinceLastTransaction", GetLevelsCompletedSinceLastTransaction()},
                     {"totalRevenue", InWholeCents(GetTotalRevenueForLastNLevels(std::numeric_limits<int>::max()))}};
    for (const int window : config->Windows)
        told[fmt::format("totalRevenueForLast{}CompletedLevels", window)] =
            InWholeCents(GetTotalRevenueForLastNLevels(window));
    return told;
}

}  // namespace features::store
