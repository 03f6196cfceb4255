#pragma once

// A merge board that is played as a level: it ends without energy, or when its goals are done. And one that scrolls.

#include "game/foundation/Routine.h"
#include "game/mergeboard/Content.h"
#include "game/mergeboard/spare/Cells.h"
#include "game/mergeboard/spare/PieceLife.h"

namespace mergeboard {

enum class MergeBoardState { Running = 0, CompletedGoals = 1, OutOfEnergy = 2, Failed = 3 };

// Whether the board has been quiet for so long that one may say how its level has ended:
//
//     BoardStability stability(board, life);                     // ticks with the board
//     LevelAttempt attempt{.CurrentEnergy = …, .IsBoardStable = [&] { return stability.IsBoardStable(); }};
struct BoardStabilitySettings {
    int SettleFrames = 2;      // How many frames to settle
    float StableDuration = 1;  // How long to be settled before considered stable enough to assess win/lose etc
};
class BoardStability {
public:
    BoardStability(Board& board, PieceLife& life, BoardStabilitySettings settings = {});
    Event<> BoardBecameUnstable;
    void Tick(float seconds, bool isLogicRunning = false);
    float StableDuration() const { return stableDuration; }  // seconds since it has settled
    bool IsBoardStable() const { return settleFrames < 1 && stableDuration > settings.StableDuration; }

private:
    void BecomeUnstable();
    const PieceLife& life;
    const BoardStabilitySettings settings;
    int settleFrames = settings.SettleFrames;
    float stableDuration = 0;
    On added, removed, collected;
};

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
