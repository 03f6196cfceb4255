#pragma once

// The tabs that every team's window has: teams to join, and who is in one's own.

#include "game/features/teams/window/TeamWindow.h"

namespace features::teams {

class COMPONENT() AboutTabContent : public Component {
public:
    FIELD() Handle<UILabel> info;
};

class COMPONENT() JoinTabContent : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
    BUTTON(Search) Event<> SearchPressed;
    BUTTON(Refresh) Event<> RefreshPressed;
};
class JoinTab final : public views::TabContent {
public:
    explicit JoinTab(TeamWindow& window);

private:
    Routine<> Refresh();
    TeamWindow& window;
    JoinTabContent& content;
    Fiber refreshing;
    On refreshed, pressed;
};

class COMPONENT() OverviewTabContent : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
};
class OverviewTab final : public views::TabContent {
public:
    explicit OverviewTab(TeamWindow& window);
    void Shown() override;

private:
    void Refresh();
    TeamWindow& window;
    OverviewTabContent& content;
    Fiber asking;
    On changed;
};

}  // namespace features::teams
