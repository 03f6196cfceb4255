#include "game/features/fair/merge-board/MergeEnergy.h"

#include "game/composition/LifeCycle.h"
#include "game/ui/Label.h"

namespace features::merge_board {

// What is in `all`, but not in `known`; one of each for one.
static std::vector<std::string> Added(std::vector<std::string> all, const std::vector<std::string>& known) {
    for (auto& piece : known)
        if (const auto found = std::ranges::find(all, piece); found != all.end()) all.erase(found);
    return all;
}

void MergeBoardInstanceCustomData::MergeFromOther(const MergeBoardInstanceCustomData& newest,
                                                  const MergeBoardInstanceCustomData* last) {
    // Purchases of an earlier day make nothing dearer.
    const auto day = LastShopProgressDate.Date(), dayThere = newest.LastShopProgressDate.Date();
    if (dayThere > day) ShopProgress = FilmsForEnergyWatched = 0;
    if (dayThere >= day) {
        ShopProgress = std::max(ShopProgress, newest.ShopProgress);
        FilmsForEnergyWatched = std::max(FilmsForEnergyWatched, newest.FilmsForEnergyWatched);
    }
    LastShopProgressDate = std::max(LastShopProgressDate, newest.LastShopProgressDate);
    WasFreeBubbleGranted |= newest.WasFreeBubbleGranted;
    WaitsForGreeting &= newest.WaitsForGreeting;
    Album.MergeFromOther(newest.Album, last ? &last->Album : nullptr);
    if (last && last->CoinsForRest == 0) RestPaidTwice = std::min(CoinsForRest, newest.CoinsForRest);
    CoinsForRest = std::max(CoinsForRest, newest.CoinsForRest);
    FreeCooldownGrantedAmount = std::max(FreeCooldownGrantedAmount, newest.FreeCooldownGrantedAmount);
    FreeWindUpsGrantedAmount = std::max(FreeWindUpsGrantedAmount, newest.FreeWindUpsGrantedAmount);

    // The chest goes with the board that holds: what was taken out of it lies there. What either has put in is added.
    // An earlier version of the game leaves the hash out: then this phone's stays.
    const bool isBoardFromThere = newest.BoardHash != 0 && newest.BoardHash != (last ? last->BoardHash : 0);
    const auto& chest = isBoardFromThere ? newest.RewardedPiecesQueue : RewardedPiecesQueue;
    const auto& other = isBoardFromThere ? RewardedPiecesQueue : newest.RewardedPiecesQueue;
    auto merged = chest;
    for (auto& piece : Added(other, last ? last->RewardedPiecesQueue : chest)) merged.push_back(piece);
    RewardedPiecesQueue = std::move(merged);
    if (isBoardFromThere) BoardHash = newest.BoardHash;
}

EnergyTracker::EnergyTracker(InventoryService& inventory, RegenerationItemService& regeneration,
                             composition::ApplicationLifeCycleEvents& life, ConfigGetter<MergeBoardConfig> given)
    : inventory(inventory), regeneration(regeneration), config(given), boot(life.BootCompleted, [this] {
          if (regenerates || config->EnergyRegenerationTime < 1 || config->MaxEnergy < 1) return;
          regenerates = true;
          this->regeneration.Register(InventoryItem::MergeBoardEnergy, config->MaxEnergy,
                                      config->EnergyRegenerationTime);
          // Its timer is kept at once, the energy at the end of the frame: after a kill they may not fit together.
          this->regeneration.SetMaxItems(InventoryItem::MergeBoardEnergy, config->MaxEnergy);
      }) {}

int EnergyTracker::GetTimeLeftToRegeneration() const {
    return regenerates ? regeneration.GetTimeLeft(InventoryItem::MergeBoardEnergy) : 0;
}
int EnergyTracker::GetTimeLeftUntilFull() const {
    const int next = GetTimeLeftToRegeneration();
    return next > 0 ? next + std::max(MaxEnergy() - CurrentEnergy() - 1, 0) * config->EnergyRegenerationTime : 0;
}
void EnergyTracker::AddEnergy(int amount) {
    AddExtraEnergy(std::clamp(amount, 0, std::max(MaxEnergy() - CurrentEnergy(), 0)));
}

EnergyOfLevels::EnergyOfLevels(Services given)
    : needs(given),
      decided(needs.results.LevelDecided, [this](auto& level) { justWon = level.IsWon() ? Give(level) : 0; }),
      around(needs.places,
             {.id = "MergeEnergy",
              .result = {.look = "MergeBoard/MergeEnergyBanner",
                         .fill =
                             [this](Object& made) {
                                 made.Get<MergeEnergyBanner>()->amount->SetText(fmt::format("+{}", justWon));
                             },
                         .isThere = [this] { return justWon > 0; }}}) {}

// Later attempts than the table knows give what its last one does.
int EnergyOfLevels::GetMergeEnergy(const std::vector<MergeEnergyPerLevelAttempt>& table, int attempt) {
    std::map<int, int> byAttempt;
    for (auto& row : table) byAttempt[row.LevelAttempt] = row.MergeEnergy;
    if (byAttempt.empty()) return 0;
    const auto found = byAttempt.find(attempt);
    return found == byAttempt.end() ? byAttempt.rbegin()->second : found->second;
}

int EnergyOfLevels::Give(const levelplay::LevelResult& level) {
    if (!needs.config->Enabled || !needs.fair.Data()) return 0;  // after its time it becomes coins with the rest
    const int energy = GetMergeEnergy(level.IsHard() ? needs.config->MergeEnergyPerLevelAttemptsForHardLevels
                                                     : needs.config->MergeEnergyPerLevelAttemptsForRegularLevels,
                                      level.LevelAttemptCount);
    needs.wonLevels.Give({InventoryItem::MergeBoardEnergy, energy}, "MergeEnergyAftermath");
    return energy;
}

void MergeEnergyGauge::Update() {
    const float part = Part ? Part() : 0;
    static constexpr std::array from{0.001f, 0.32f, 0.62f};
    for (size_t i = 0; i < std::min(bolts.size(), from.size()); ++i)
        if (const bool isShown = part >= from[i]; bolts[i]->IsActive() != isShown) bolts[i]->SetActive(isShown);
    const auto time = static_cast<float>(std::fmod(engine::Clock::Time(), 1.5) / 1.5);
    picture->transform.SetLocalScale(part >= 0.9f ? 1 + 0.06f * std::sin(time * 6.2832f) : 1);
}

}  // namespace features::merge_board
