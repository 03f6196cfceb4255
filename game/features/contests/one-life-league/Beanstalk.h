#pragma once

// A beanstalk with ten stages, each for five places of a list; behind it stands, pale, how high it can be.
//
//     stalk.Show(7, 4);                         // pale, and grown
//     co_await stalk.Grow(4, 7);
//     co_await stalk.Celebrate(7);              // the feast at its end

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/foundation/Routine.h"

namespace features::contests {

class COMPONENT() Beanstalk : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> stalk, blueprint;
    FIELD() std::string AnimationName = "Robot";  // in which all stages grow, and shrink again
    FIELD() float Duration = 1.2f;
    FIELD() float delayBeforeRankAnimation = 0.4f;  // as that of his row in the list

    void Show(int blueprintStage, int stage) const;  // 0: only the seed
    Routine<> Grow(int from, int to) const { return Grow(stalk, from, to); }
    Routine<> GrowBlueprint(int from, int to) const { return Grow(blueprint, from, to); }
    Routine<> Celebrate(int stage) const;

    static int StageForRank(int rank);  // 0 without one
    static bool GoesUp(int from, int to) { return from == 0 || (from != 10 && to >= from); }
    static std::string GetStageEventName(int stage, bool goesUp);  // at which the animation shows it

private:
    Routine<> Grow(Handle<engine::SkeletalAnimation> figure, int from, int to) const;
    void Stop(Handle<engine::SkeletalAnimation> figure, int stage) const;
};

}  // namespace features::contests
