#pragma once

// Finds teams by their names.

#include "game/features/teams/window/TeamWindow.h"
#include "game/ui/InputFields.h"

namespace features::teams {

class COMPONENT() SearchView : public views::UIView {
public:
    FIELD() Handle<ui::InputFieldsForm> form;
    FIELD() Handle<views::AnimatedButton> search;
    FIELD() Handle<UILabel> info;
    FIELD() Handle<views::ListWidget> list;
    BUTTON(Search) Event<> SearchPressed;
    BUTTON(Dismiss) Event<> ClosePressed;
};

Routine<> SearchTeams(TeamWindow& window);  // until the player closes it, or has joined one

}  // namespace features::teams
