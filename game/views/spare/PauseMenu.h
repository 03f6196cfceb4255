#pragma once

// A pause menu whose look is one figure: invisible buttons ride on its bones, and its skin shows which of them are on.
// Skins are named by the sum of those spots' masks, "0" to "7" for three of them.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() PauseMenu : public engine::Component {
public:
    struct Pivot {
        FIELD() std::string boneName;
        FIELD() std::string slotName;
        FIELD() Handle<Object> transform;      // follows the bone; buttons and widgets lie below it
        FIELD() std::string changedAnimation;  // when one of the buttons is pressed
        FIELD() std::string onName;            // the child that is active while the spot is on
        FIELD() int binaryMask = 0;
    };
    FIELD() Handle<UIView> view;
    FIELD() std::vector<Pivot> pivots;
    FIELD() Handle<engine::SkeletalAnimation> skeletonAnimation;
    FIELD() std::string closeAnimation;
    FIELD() std::string quitAnimation;
    FIELD() Handle<UIButton> quitButton;

protected:
    void Enabled() override;
    void Disabled() override { subscriptions.clear(); }
    void LateUpdate() override;

private:
    void Play(const std::string& animation) const;
    int Follow(const Pivot& pivot) const;  // its mask if it is on

    std::vector<On> subscriptions;
    bool wasClosedByQuitButton = false;
    int previousMask = -1;
};

}  // namespace views
