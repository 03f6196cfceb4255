#pragma once

// What a level would bring to the show, on a play button or in its place. Today the start of a level tells it.

#include "game/features/contests/attempts-tournament/AttemptsTournament.h"

namespace features::contests {

class COMPONENT() AttemptsTournamentPlayLevelBadge : public engine::Component {
public:
    FIELD() Handle<Object> badge;
    FIELD(0) Handle<Object> originalButton;
    FIELD() bool toggleOriginalButton = false;  // the button goes when the badge comes
    void SetActive(bool showBadge) {
        badge->SetActive(showBadge);
        if (toggleOriginalButton) originalButton->SetActive(!showBadge);
    }
};

}  // namespace features::contests
