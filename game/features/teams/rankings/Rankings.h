#pragma once

// The best teams and the best players, in the world or in the player's own country: tabs within a tab.

#include "game/features/teams/window/TeamWindow.h"

namespace features::teams {

class COMPONENT() RankingList : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
    FIELD() Handle<views::AnimatedButton> world, home;
    FIELD(0) Handle<engine::Object> search;
    BUTTON(Global) Event<> WorldPressed;
    BUTTON(Local) Event<> HomePressed;
    BUTTON(Search) Event<> SearchPressed;
};

class RankingTab final : public views::TabContent {
public:
    enum class Of { Teams, Players };
    RankingTab(TeamWindow& window, Of what);

private:
    void Choose(bool isWorld);
    Routine<> Fetch();
    void ShowTeams(const std::vector<TeamDTO>& teams);
    void ShowPlayers(const std::vector<backend::TeamUserWithTeamDTO>& players);

    TeamWindow& window;
    const Of what;
    RankingList& content;
    bool isWorld = true;
    std::map<std::string, std::string> teamOf;  // by the row's id
    Fiber fetching;
    On world, home, searched, pressed;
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
