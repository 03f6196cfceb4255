/*
 * Works out with how many moves a level starts on the trail: a number listed for that very level
 * goes first, else the asset's moves are lowered by stage of the game and difficulty.
 */
#include "game/features/contests/hard-levels/HardLevels.h"

#include "game/match3/Level.h"

namespace features::hard_levels {

const HardLevelsMovesReductionDefinition& HardLevelsMovesReductions::At(int humanNumber) const {
    // With thresholds 50 and 200, level 49 is early, 50 and 199 are mid and 200 is late. The
    // thresholds must rise, or no level is mid.
    return humanNumber < EarlyGameLevelThreshold ? EarlyGameMovesReduction
           : humanNumber < MidGameLevelThreshold ? MidGameMovesReduction
                                                 : LateGameMovesReduction;
}

std::optional<int> HardLevelsMetaData::StartingMoves(const levelplay::LevelProxy& level) const {
    const int number = level.HumanNumber();
    if (level.Database() != LevelDatabaseContext || number < RequiredLevel) return std::nullopt;
    const auto own = std::ranges::find(HardLevelsDefinitions, number, &HardLevelDefinition::HumanNumber);
    // HardMoves is the number of moves itself, not a decrease, so the asset is not needed here.
    if (own != HardLevelsDefinitions.end()) return own->HardMoves;
    const auto asset = level.GetLevelAsset();
    if (!asset) return std::nullopt;
    const auto& less = MovesReductions.At(number);
    return asset->Moves - (level.Difficulty() == match3::LevelDifficulty::Hard ? less.DefaultHardLevelDecrease
                                                                               : less.DefaultNormalLevelDecrease);
}

}  // namespace features::hard_levels
