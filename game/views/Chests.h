#pragma once

// Chests and presents with rewards: they wait, ready or closed, and open with a burst while they fade.
//
//     chest.Init(4);                           // looks like one of the fourth tier
//     chest.Appear(canClaim);
//     co_await chest.AnimateOpen();            // the lid is up; sparks and fading go on by themselves

#include "engine/particles/ParticleSystem.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/views/View.h"

namespace views {

enum class GiftRewardTier { Regular = -1, Silver = 0, Gold = 1, Bronze = 2, Diamond = 3 };

class COMPONENT() ChestVisual : public Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletalAnimation;  // none: the one beside it
    FIELD() Handle<engine::SkeletalAnimation> shimmer;            // lies over it and moves along
    FIELD() Handle<engine::ParticleSystem> openParticles;
    FIELD() float animationOpenDuration = 0.6f;
    FIELD() engine::Curve animationOpenCurve;
    FIELD() float fadeSizeMultiplier = 1;  // grows as it fades
    FIELD() std::string stillClosed = "stillClosed";
    FIELD() std::string stillOpen = "stillOpen";
    FIELD() std::string ready = "ready";
    FIELD() std::string open = "open";
    FIELD() std::string stillPeek = "stillPeek";
    FIELD() std::string locked = "locked";
    // Its looks: a chest's by its tier, the best one last, and a present's.
    FIELD() std::vector<std::string> chestDatas{"default", "Tier_2", "Tier_3", "Tier_4", "Tier_5", "Tier_6"};
    FIELD() std::string regular = "regular";
    FIELD() std::string bronze = "bronze";
    FIELD() std::string silver = "silver";
    FIELD() std::string gold = "gold";
    FIELD() std::string diamond = "diamond";
    FIELD() std::string christmasSkin = "christmas";

    void Init(int tier);             // a chest, from 1
    void Init(GiftRewardTier tier);  // a present
    void SetSkin(const std::string& name);
    void SetChristmasSkin() { SetSkin(christmasSkin); }

    void Appear(bool canClaim) { canClaim ? PlayReadyAnimation() : PlayStillClosedAnimation(); }
    void PlayReadyAnimation(bool loops = true) { Play(ready, loops); }
    void PlayOpenAnimation() { Play(open, false); }
    void PlayStillOpenAnimation() { Play(stillOpen, true); }
    void PlayStillClosedAnimation() { Play(stillClosed, true); }
    void PlayLockedAnimation() { Play(locked, true); }
    void OpenChest();  // open a crack, at once
    void Burst();      // the sparks, for who opens it without having it fade
    Routine<> AnimateOpen();

protected:
    void Started() override;
    void Disabled() override;

private:
    engine::SkeletalAnimation* Figure() const;
    std::vector<engine::SkeletalAnimation*> Figures() const;  // with the shimmer
    void SetAlpha(float alpha);
    void Play(const std::string& animation, bool loops);
    Routine<> PostOpenFadeOut();
    Fiber fading;
};

}  // namespace views
