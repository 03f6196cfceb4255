/*
 * Settles what an event shows and how two saves of it are joined, with no screen involved.
 * PuzzlesOf turns the week into pictures and seeds, and ChooseDifferences turns such a seed into
 * the differences shown.
 */
#include "game/features/games/find-the-difference/FindTheDifference.h"

#include <random>

namespace features::find_the_difference {

void FindTheDifferenceTypeCustomData::MergeFromOther(const FindTheDifferenceTypeCustomData& newest,
                                                     const FindTheDifferenceTypeCustomData* last) {
    HasEverStartedLocalFeature |= newest.HasEverStartedLocalFeature;
    // No win there since `last`, so what is noted here stays.
    if (newest.LatestWin.empty() || (last && newest.LatestWin == last->LatestWin)) return;
    // Both have won the same event since `last`: the prize noted here was one too many.
    if (last && newest.LatestWin == LatestWin) PaidTwice = Prize;
    LatestWin = newest.LatestWin;
    Prize = newest.Prize;
}

std::vector<Puzzle> PuzzlesOf(const FindTheDifferenceMetaData& meta, int week,
                              const std::vector<std::string>& pictures) {
    constexpr float usualSeconds = 60;  // with none nobody could win
    std::vector<Puzzle> puzzles;
    for (auto& given : meta.Puzzles) {
        // Runs on through the weeks: with 3 puzzles and 7 pictures, week 4 has turns 12, 13, 14
        // and so pictures 5, 6, 0.
        const size_t turn = static_cast<size_t>(week) * meta.Puzzles.size() + puzzles.size();
        const bool isOpen = given.PuzzleID.empty() && !pictures.empty();
        puzzles.push_back({isOpen ? pictures[turn % pictures.size()] : given.PuzzleID,
                           given.TimeLimitSeconds > 0 ? given.TimeLimitSeconds : usualSeconds, static_cast<int>(turn)});
    }
    return puzzles;
}

std::vector<size_t> ChooseDifferences(int seed, size_t count, size_t all) {
    std::mt19937 random(static_cast<unsigned>(seed));
    std::vector<size_t> chosen(all);
    std::iota(chosen.begin(), chosen.end(), 0);
    // Shuffles only the places that are needed.
    for (size_t i = 0; i < std::min(count, all); ++i) std::swap(chosen[i], chosen[i + random() % (all - i)]);
    chosen.resize(std::min(count, all));
    std::ranges::sort(chosen);
    return chosen;
}

}  // namespace features::find_the_difference
