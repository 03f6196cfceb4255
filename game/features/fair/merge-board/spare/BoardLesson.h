#pragma once

// A lesson that a designer adds to the board, beside the game's own (MergeLessons.h). It stands on an object of
// MergeBoard/MergeGameView. The finger points at what the goal is about, or else at that object:
//
//     object hello 0,100 +BoardLesson guid=hello lessonText="Here we are!" trigger=FirstRun
//     round shop … +BoardLesson guid=more lessonText="So much energy!" trigger=EnergyOverflow goal=ButtonClicked

#include "game/features/fair/merge-board/MergeLessons.h"

namespace features::merge_board {

class COMPONENT() BoardLesson : public engine::Component, public IBoardLesson {
public:
    enum class Trigger {
        FirstRun,                       // as the board opens, but only then
        EnergyAmount,                   // beside `value`
        EnergyOverflow,                 // there is more than comes back by itself
        ObjectiveReady,                 // somebody can be served
        ObjectiveCompleted,             // somebody has been
        PieceSpawned,                   // one of `pieces` lies free; of none: any
        PieceOnBoard,                   // the same, also below something else
        RewardBoxPieceAdded,            // it comes out of the chest next
        MultipleGoalsRequirements,      // somebody wants several things: `triggerTarget`
        SelectedAvailablePieceWithSet,  // he has chosen something else so often: `value`
        FirstTimePieceCooldown,         // he has chosen somebody who rests
        TutorialSequenceFinished,       // nothing else than the lessons and orders before it
    };
    enum class Comparision { Equal, Less, LessOrEqual, More, MoreOrEqual };
    enum class Target {
        MultipleGoalsInstantTrigger,               // two kinds
        MultipleGoalsAnyWithMultipleRequirements,  // two kinds, and several of one
        MultipleGoalsAllWithMultipleRequirements,  // and of both
        AnyGoalsAnyWithMultipleRequirements,       // several of one kind
        AnyGoalsAllWithMultipleRequirements,       // of each that he wants
    };
    enum class Goal { TapToContinue, Merge, PieceSelected, SpawnerUsed, ObjectiveCompleted, ButtonClicked };
    struct Step {
        FIELD() Goal goal = Goal::TapToContinue;
        FIELD() std::string goalPiece, forcedSpawnedPiece;
    };

    FIELD() std::string guid;  // no other lesson has it; never changed, since saved boards know it
    FIELD() std::string lessonText;
    // Before it there have been these lessons, and so many orders.
    FIELD() std::vector<std::string> preRequirementSequencesGuids;
    FIELD() int completedObjectivesAmountPreRequirement = 0;
    FIELD() Trigger trigger = Trigger::TutorialSequenceFinished;
    FIELD() std::vector<std::string> pieces;
    FIELD() int value = 0;
    FIELD() Comparision comparision = Comparision::Equal;
    FIELD() Target triggerTarget = Target::MultipleGoalsInstantTrigger;
    FIELD() Goal goal = Goal::TapToContinue;
    FIELD() std::string goalPiece;           // that is merged, chosen or tapped; none: any that can be, or no piece
    FIELD() std::string forcedSpawnedPiece;  // comes out of it then
    FIELD() std::vector<Step> goals;         // further ones with the same sentence, one after the other
    FIELD() float minimumWaitInSecondsUntilEnablingInteraction = 0.33f;  // not by a tap that was on its way already

    Lesson Make(std::function<void()> allowFreebies) override;

protected:
    void Update() override;

private:
    struct Seen {
        int energy, served;
        mergeboard::PiecePtr selected;
    };
    bool AreRequirementsMet(mergeboard::MergeGame& game) const;
    bool HasCome(mergeboard::MergeGame& game, const Seen& now) const;
    std::optional<Pointed> PointAt(mergeboard::MergeGameView& view, const Step& step) const;

    std::optional<Seen> seen;  // in the frame before; none: it opens
    int selections = 0;
    bool hasCome = false;
};

}  // namespace features::merge_board
