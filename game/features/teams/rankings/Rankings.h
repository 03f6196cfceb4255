#pragma once

// The best teams and the best players, in the world or in the player's own country: tabs within a tab.

#include "game/features/teams/window/TeamWindow.h"

namespace features::teams {

class COMPONENT() RankingList : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
    FIELD() Handle<views::AnimatedButton> world, home;
    FIELD(0) Handle<engine::Object> search;
    FIELD() Handle<engine::Object> nobody;  // says so
    BUTTON(Global) Event<> WorldPressed;
    BUTTON(Local) Event<> HomePressed;
    BUTTON(Search) Event<> SearchPressed;
};

// Beside a player of another team, for who is in one himself.
class COMPONENT() InvitePlayerPopup : public views::PopupWidget {
public:
    BUTTON(InvitePlayer) Event<> InvitePressed;
    BUTTON(ShowTeam) Event<> TeamPressed;
};

class RankingTab final : public views::TabContent {
public:
    enum class Of { Teams, Players };
    RankingTab(TeamWindow& window, Of what);

private:
    void Choose(bool isWorld);
    std::string Country() const;  // the player's
    Routine<> Fetch();
    void ShowTeams(std::vector<TeamDTO> teams);
    void ShowPlayers(std::vector<backend::TeamUserWithTeamDTO> players);
    void Press(const std::string& row, Object& pressed);
    void ShowTeamOf(const std::string& row) { window.Do(window.ShowTeam(teamOf[row])); }

    TeamWindow& window;
    const Of what;
    RankingList& content;
    InvitePlayerPopup& popup;
    bool isWorld = true;
    std::map<std::string, std::string> teamOf;            // by the row's id; empty: he is in none
    std::map<std::string, backend::TeamUserDTO> players;  // the same
    std::string picked;
    Fiber fetching;
    On world, home, searched, pressed, invited, team;
};

struct RankingSystem : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        TeamWindow& window;
        views::TabFactoryRegistry& tabs;
    } needs;
    composition::Step registration{[this] { AddTabs(); }};

private:
    void AddTabs();
};

}  // namespace features::teams
