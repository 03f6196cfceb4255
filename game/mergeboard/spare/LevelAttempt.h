#pragma once

// A merge board that is played as a level: it ends without energy, or when its goals are done. And one that scrolls.

#include "game/foundation/Routine.h"
#include "game/mergeboard/Content.h"
#include "game/mergeboard/spare/Cells.h"

namespace mergeboard {

enum class MergeBoardState { Running = 0, CompletedGoals = 1, OutOfEnergy = 2, Failed = 3 };

struct LevelAttempt {
    std::function<int()> CurrentEnergy;
    std::function<bool()> IsBoardStable = [] { return true; };
    std::function<bool()> CompletedAllGoals = [] { return false; };  // none: it ends by energy alone
    MergeBoardState State = MergeBoardState::Running;
    bool IsBlockingInput = false;  // once all goals are done
    foundation::Routine<MergeBoardState> Run();
};

// Boards that are played one after the other, each as Board.json has the fair's.
struct LevelDatabase {
    KEY("levels") std::vector<BoardPlan> Levels;
    KEY("loopingIndex") int LoopingIndex = 0;  // with which whoever has played all of them goes on
    const BoardPlan* Find(int played) const;   // the next one; none if there are none
};

// Whoever wants to know that the board rests. It goes on ticking: what a rest means is theirs.
struct BoardPausing {
    bool IsPaused = false;
    Event<> Paused, Unpaused;
    void Pause() { Paused.Raise(), IsPaused = true; }
    void Unpause() { Unpaused.Raise(), IsPaused = false; }
};

// Moves all pieces one cell on; whoever finds the next one taken stays. False: the top has been reached.
bool Scroll(Board& board, Coord direction = Up);

}  // namespace mergeboard
