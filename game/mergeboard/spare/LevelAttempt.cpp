#include "game/mergeboard/spare/LevelAttempt.h"

namespace mergeboard {

BoardStability::BoardStability(Board& board, PieceLife& life, BoardStabilitySettings settings)
    : life(life),
      settings(settings),
      added(board.PieceAdded, [this] { BecomeUnstable(); }),
      removed(board.PieceRemoved, [this] { BecomeUnstable(); }),
      collected(life.PieceCollectedForGoal, [this] { BecomeUnstable(); }) {}

void BoardStability::BecomeUnstable() {
    settleFrames = settings.SettleFrames;
    stableDuration = 0;
    BoardBecameUnstable.Raise();
}

void BoardStability::Tick(float seconds, bool isLogicRunning) {
    if (isLogicRunning || life.IsAnyDying()) return BecomeUnstable();
    if (settleFrames > 0 && --settleFrames > 0) return;
    stableDuration += seconds;
}

foundation::Routine<MergeBoardState> LevelAttempt::Run() {
    State = MergeBoardState::Running;
    while (State == MergeBoardState::Running) {
        const bool areGoalsDone = IsBlockingInput = CompletedAllGoals();
        if (IsBoardStable() && (areGoalsDone || CurrentEnergy() <= 0))
            State = areGoalsDone ? MergeBoardState::CompletedGoals : MergeBoardState::OutOfEnergy;
        else
            co_await foundation::Frame{};
    }
    co_return State;
}

const BoardPlan* LevelDatabase::Find(int played) const {
    const int count = static_cast<int>(Levels.size()), first = std::clamp(LoopingIndex, 0, std::max(count - 1, 0));
    if (count == 0) return nullptr;
    return &Levels[static_cast<size_t>(played < count ? played : first + (played - count) % (count - first))];
}

bool Scroll(Board& board, Coord direction) {
    const OpenCells cells(board);
    auto all = board.Cells();
    // Those in front make room first.
    std::ranges::stable_sort(all, std::greater(), [&](Coord at) { return at.x * direction.x + at.y * direction.y; });
    for (Coord at : all) {
        const auto next = cells.FindNextCell(at, direction, CellsFilter::AllCells);
        if (next && board.IsEmpty(*next) && !board.Get(at)->Is(PieceRole::Empty)) board.SwapMainPieces(at, *next);
    }
    return std::ranges::none_of(board.Cells(), [&](Coord at) {
        const auto next = cells.FindNextCell(at, direction, CellsFilter::AllCells);
        return !board.Get(at)->Is(PieceRole::Empty) &&
               (!next || !cells.FindNextCell(*next, direction, CellsFilter::AllCells));
    });
}

}  // namespace mergeboard
