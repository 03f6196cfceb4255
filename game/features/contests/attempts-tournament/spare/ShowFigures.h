#pragma once

// Figures with more to say than those of the show have today (AttemptsTournamentToken): one that comes in before it rests, by
// what the level brings, and one who feels something from the start on.
//
//     made.Get<AttemptsTournamentProgressionSkeleton>()->Initialize(show.PointsNow(), isHard);

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/foundation/Names.h"

namespace features::contests {

class COMPONENT() AttemptsTournamentProgressionSkeleton : public engine::Component {
public:
    struct Animation {
        FIELD() std::string Start, Idle;
        FIELD() bool IsHard = false;
        FIELD() int Points = 0;
    };
    FIELD() Handle<engine::SkeletalAnimation> skeletonAnimation;
    FIELD() std::vector<Animation> animations;  // without one for these points it goes on as it is
    FIELD() std::string additionalAnimation;    // besides, all the time

    void Initialize(int points, bool isHard) {
        auto& tracks = skeletonAnimation->GetTracks();
        const auto fits = [=](auto& one) { return one.IsHard == isHard && one.Points == points; };
        if (const auto found = std::ranges::find_if(animations, fits); found != animations.end()) {
            tracks.Set(0, found->Start, false);
            tracks.Add(0, found->Idle, true);
        }
        if (!additionalAnimation.empty()) tracks.Set(1, additionalAnimation, true);
    }
};

class COMPONENT() EndgameTournamentCharacter : public engine::Component {
public:
    enum class Mood { Normal = 0, Happy = 1, Sad = 2 };
    FIELD(0) Handle<engine::SkeletalAnimation> figure;
    FIELD() Mood InitialMood = Mood::Normal;

    void SetMood(Mood mood) {
        if (figure) figure->SetAnimationName(mood == Mood::Happy ? "1" : mood == Mood::Sad ? "3" : "2");
    }
    void SetSkinForColor(const std::string& colorName) { figure->GetSkeleton().SetSkin(colorName); }

protected:
    void Started() override { SetMood(InitialMood); }
};

}  // namespace features::contests
