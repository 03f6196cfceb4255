#pragma once

// What the player is taught at the board: a sentence, and a finger that points at what it is about. A lesson begins once its
// moment has come and he looks at a quiet board, and is noted with the board when it is over. None holds up anything that it
// can't find. The game's own stand in the source; the board's view may have more, made of spare/BoardLesson.h.

#include "game/mergeboard/visual/MergeGameView.h"

namespace features::merge_board {

struct Pointed {
    mergeboard::Place from, to{};       // as for ShowLesson
    std::function<Routine<>()> goal{};  // until he has done it; none: whatever he does then, who wants to go on may
};
struct Lesson {
    std::string id;
    std::string text;
    std::function<std::optional<Pointed>(mergeboard::MergeGameView&)> due;  // none: not now
    std::optional<mergeboard::PieceRole> frees{};                           // until one has gone it comes at each visit
    std::function<bool(const mergeboard::MergeGame&)> isKnown = [](auto&) { return false; };  // he was faster
    std::vector<std::function<std::optional<Pointed>(mergeboard::MergeGameView&)>> then{};  // more to do, in this order
};

class IBoardLesson {
public:
    virtual ~IBoardLesson() = default;
    virtual Lesson Make(std::function<void()> allowFreebies) = 0;
};

bool IsOpen(const Handle<mergeboard::MergeGameView>& view);

// Each waits for one thing, and nothing else can be done meanwhile.
std::optional<Pointed> PointAtMerge(mergeboard::MergeGameView& view, const std::string& piece = {});
std::optional<Pointed> PointAtSpawner(mergeboard::MergeGameView& view, const std::string& spawner, int times = 1);
std::optional<Pointed> PointAtOrder(mergeboard::MergeGameView& view);  // that can be served

// Those that he hasn't had yet. What he has got flies to its place before.
Routine<> TeachFirstSteps(Handle<mergeboard::MergeGameView> view, std::function<void()> allowFreebies,
                          std::function<bool()> hasLanded);

}  // namespace features::merge_board
