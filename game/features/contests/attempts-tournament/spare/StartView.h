#pragma once

// A first word to whoever takes part in the show. Today the way into it (LeagueQualificationView) says it.
//
//     co_await views::Ask<bool>(views, view, {{view.Closed, true}});
//     co_await screens.Open(views, hasBegunLevel);                        // the list

#include "game/features/contests/attempts-tournament/AttemptsTournament.h"

namespace features::contests {

class COMPONENT() AttemptsTournamentStartView : public views::UIView {
public:
    BUTTON(CloseButtonClicked) Event<> Closed;
};

}  // namespace features::contests
