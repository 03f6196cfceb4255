#pragma once

// What the player sees while he waits for what lies on his device: how far it has come, and a word about it.

#include "game/views/Progress.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() LoadingView : public UIView {
public:
    FIELD() Handle<AnimatedProgressBar> progressBar;
    FIELD() Handle<ui::UILabel> barLabel;

    void SetProgress(float progress);  // 0 to 1
    void SetLoadingText(const std::string& text);
    Routine<> Load(Routine<> loadFunction, int maxSteps);  // a part of the bar for each frame that it takes
};

}  // namespace views
