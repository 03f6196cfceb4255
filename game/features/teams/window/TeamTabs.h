/*
 * Declares the content of the tabs in two layers: components that hold what a template provides,
 * and content classes that connect them to the window. The content classes keep a reference to the
 * window, so it must outlive them.
 */
#pragma once

// The tabs that every team's window has: teams to join, and who is in one's own.

#include "game/features/teams/window/TeamWindow.h"

namespace features::teams {

class COMPONENT() AboutTabContent : public Component {
public:
    // Its text in the template has a placeholder, which the window fills with the level that
    // unlocks teams.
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
    // Declared after the fiber, so the subscriptions end before it is destroyed and can't start it
    // again.
    On refreshed, outdated, searched, pressed;
};

class CreationTab final : public views::TabContent {
public:
    explicit CreationTab(TeamWindow& window);

private:
    void ShowWhether();  // it can be founded
    TeamWindow& window;
    TeamForm& form;
    // Must stand before the subscriptions, since one of them is initialised from its Changed
    // event.
    TeamEditor editor;
    On changed, paid, done;
};

class COMPONENT() OverviewTabContent : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
};
class COMPONENT() RemoveMemberPopup : public views::PopupWidget {
public:
    BUTTON(RemoveMember) Event<> RemovePressed;
};
class OverviewTab final : public views::TabContent {
public:
    explicit OverviewTab(TeamWindow& window);
    void Shown() override { window.needs.mine.Refresh(); }

private:
    void Refresh();
    void Press(const std::string& member, Object& row);
    TeamWindow& window;
    OverviewTabContent& content;
    RemoveMemberPopup& popup;  // beside a member whom the owner has pressed
    // The profile ID from the last press that toggled the popup; the remove button acts on it.
    std::string picked;
    On changed, pressed, removed;
};

}  // namespace features::teams
