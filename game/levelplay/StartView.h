#pragma once

// What the player sees before a level: its number, its goals, and the button to play.

#include "game/levelplay/PlayFlow.h"
#include "game/match3/Level.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/views/Presentation.h"

namespace levelplay {

class COMPONENT() LevelStartView : public views::UIView {
public:
    struct LevelDifficultyPivot {
        FIELD() match3::LevelDifficulty difficulty = match3::LevelDifficulty::Normal;
        FIELD() std::vector<Handle<Object>> pivots;  // shown for such levels only
    };
    FIELD() std::vector<LevelDifficultyPivot> difficultyFrames;
    FIELD() Handle<Object> hardLevelsPivot;  // while the hard levels are an event
    FIELD() Handle<ui::UILabel> levelName;
    FIELD() Handle<ui::UILabel> playLabel;
    FIELD() Handle<match3::ObjectiveGrid> objectiveGrid;
    BUTTON(OnPlayClicked) Event<> PlayButtonClicked;
    BUTTON(OnPlayWithExtraMovesClicked) Event<> PlayButtonWithExtraMovesClicked;
    BUTTON(OnCloseClicked) Event<> DismissButtonClicked;

    void ShowDifficulty(match3::LevelDifficulty difficulty);
};

// Until the view has closed; writes what was chosen.
Routine<> ShowLevelStartView(CorePlayFlow& flow, views::IViewPresentation& views, bool isRetrying,
                             LevelStartInfo& info);

}  // namespace levelplay
