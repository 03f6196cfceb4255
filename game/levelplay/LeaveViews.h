#pragma once

// The questions at the end of play: more moves? really leave? no lives left?

#include "game/economy/Lives.h"
#include "game/levelplay/PlayRecords.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/views/Presentation.h"

namespace levelplay {

using namespace foundation;

class PlayLevelImplementation;

class COMPONENT() OutOfMovesView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> movesLabel;
    FIELD() Handle<ui::UILabel> priceLabel;
    FIELD() Handle<match3::ObjectiveGrid> objectiveGrid;
    BUTTON(OnContinueClicked) Event<> ContinueClicked;
    BUTTON(OnCloseClicked) Event<> CloseClicked;
};

class COMPONENT() AbandonLevelView : public views::UIView {
public:
    BUTTON(OnContinueClicked) Event<> ContinueClicked;
    BUTTON(OnQuitClicked) Event<> QuitClicked;
};

Routine<KeepPlayingResult> OfferMoreMoves(views::IViewPresentation& views, PlayLevelImplementation& game);
// True: the player stays.
Routine<bool> AskToAbandonLevel(views::IViewPresentation& views, economy::ILivesManager& lives,
                                PlayLevelImplementation& game);
Routine<> ShowLevelCantBePlayed(views::IViewPresentation& views);
Routine<> ShowOutOfLives(views::IViewPresentation& views, economy::ILivesManager& lives);

}  // namespace levelplay
