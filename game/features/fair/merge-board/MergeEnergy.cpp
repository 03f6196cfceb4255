#include "game/features/fair/merge-board/MergeEnergy.h"

#include "game/foundation/FiberAnimation.h"

namespace features::merge_board {

void MergeBoardFeatureHandler::MergeInstance(Instance& into, const Instance& here, const Instance& there) {
    into = here;
    into.ShopProgress = std::max(here.ShopProgress, there.ShopProgress);
    into.LastShopProgressDate = std::max(here.LastShopProgressDate, there.LastShopProgressDate);
    into.WasFreeBubbleGranted |= there.WasFreeBubbleGranted;
    into.WaitsForGreeting &= there.WaitsForGreeting;
    into.FreeCooldownGrantedAmount = std::max(here.FreeCooldownGrantedAmount, there.FreeCooldownGrantedAmount);
    into.FreeWindUpsGrantedAmount = std::max(here.FreeWindUpsGrantedAmount, there.FreeWindUpsGrantedAmount);
    auto& queue = into.RewardedPiecesQueue;
    for (auto& piece : there.RewardedPiecesQueue)
        if (std::ranges::find(queue, piece) == queue.end()) queue.push_back(piece);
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
void EnergyTracker::AddEnergy(int amount) {
    AddExtraEnergy(std::min(amount, std::max(MaxEnergy() - CurrentEnergy(), 0)));
}

EnergyOfLevels::EnergyOfLevels(Services given)
    : needs(given),
      won(needs.sessions.FinalResult,
          [this](auto& session) { justWon = session.CompletedLevel ? Give(session.Context) : 0; }),
      owed(needs.attempts.OwedWinFound,
           [this](auto& attempt) {  // one that has ended had its final result
               if (!attempt.LevelAttemptEnded)
                   Give({attempt.PlayFlowContextIdentifier, attempt.LevelType, attempt.LevelDifficulty});
           }),
      shown(needs.wonLevels.LevelCompletedSequenceCreated, [this](auto& sequence) { Show(sequence); }) {}

// Later attempts than the table knows give what its last one does.
int EnergyOfLevels::GetMergeEnergy(const std::vector<MergeEnergyPerLevelAttempt>& table, int attempt) {
    std::map<int, int> byAttempt;
    for (auto& row : table) byAttempt[row.LevelAttempt] = row.MergeEnergy;
    if (byAttempt.empty()) return 0;
    const auto found = byAttempt.find(attempt);
    return found == byAttempt.end() ? byAttempt.rbegin()->second : found->second;
}

int EnergyOfLevels::Give(const levelplay::LevelPlayingContext& level) {
    if (level.FlowContext != "main" && level.FlowContext != "eoc") return 0;  // also who has played all levels
    if (!needs.activation.FeatureEnabled() || !needs.activation.HasActiveFeature()) return 0;
    const bool isHard = level.Difficulty == "hard" || level.Difficulty == "superhard";
    const int energy = GetMergeEnergy(isHard ? needs.config->MergeEnergyPerLevelAttemptsForHardLevels
                                             : needs.config->MergeEnergyPerLevelAttemptsForRegularLevels,
                                      std::max(needs.attempts.Data().LevelAttemptCount, 1));
    if (energy > 0) needs.inventory.Add(InventoryItem::MergeBoardEnergy, energy, "MergeEnergyAftermath");
    return energy;
}

void EnergyOfLevels::Show(levelplay::LevelCompletedSequence& sequence) {
    const int energy = std::exchange(justWon, 0);
    if (energy < 1) return;
    viewShown = On(sequence.ViewShown, [this, energy](levelplay::LevelCompletedView& view) {
        auto& made = engine::Create<MergeEnergyBanner>("MergeBoard/MergeEnergyBanner", &view.GetObject());
        made.GetObject().SetLayerBelow(view.GetObject().layer);
        banner.Start(made.Run(energy));
    });
}

void MergeEnergyGauge::Show(const EnergyTracker& energy, bool isOver) {
    const float part = static_cast<float>(energy.CurrentEnergy()) / static_cast<float>(std::max(energy.MaxEnergy(), 1));
    static constexpr std::array from{0.001f, 0.32f, 0.62f};
    for (size_t i = 0; i < std::min(bolts.size(), from.size()); ++i) bolts[i]->SetActive(!isOver && part >= from[i]);
}

Routine<> MergeEnergyBanner::Run(int energy) {
    amount->SetText(fmt::format("+{}", energy));
    Handle<engine::Object> object = &GetObject();
    static const engine::Curve pop({{0, 0, 0, 3}, {0.6f, 1.15f, 0, 0}, {1, 1, 0, 0}});
    co_await FiberAnimation::Animate(0.45f, pop, [object](float size) {
        if (object) object->transform.SetLocalScale(size);
    });
}

}  // namespace features::merge_board
