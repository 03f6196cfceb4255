#include "game/features/teams/rankings/Rankings.h"

#include "game/features/teams/window/Search.h"
#include "game/ui/Sprite.h"

namespace features::teams {

static std::string Path(RankingTab::Of what, const char* folder, const char* end) {
    return fmt::format("TeamRankingsAssets/{}/{}{}", folder, what == RankingTab::Of::Teams ? "TopTeams" : "TopPlayers",
                       end);
}

RankingTab::RankingTab(TeamWindow& window, Of what)
    : TabContent(window.needs.assets.GetTemplate(Path(what, "TabContent", "TabContent"))->Create()),
      window(window),
      what(what),
      content(*object->Get<RankingList>()),
      world(content.WorldPressed, [this] { Choose(true); }),
      home(content.HomePressed, [this] { Choose(false); }),
      searched(content.SearchPressed, [this] { this->window.Do(SearchTeams(this->window)); }),
      pressed(content.list->EntryPressed,
              [this](const std::string& row, Object&) { this->window.Do(this->window.ShowTeam(teamOf[row])); }) {
    Choose(true);
}

void RankingTab::Choose(bool now) {
    isWorld = now;
    content.world->SetGrayed(!isWorld);
    content.home->SetGrayed(isWorld);
    fetching.Start(Fetch());
}

Routine<> RankingTab::Fetch() {
    content.list->ShowLoadingGraphics();
    backend::TeamLeaderboardParameters wanted;
    if (!isWorld) wanted.Country = window.needs.account.Profiles().GetLocalProfile().Country;
    if (what == Of::Teams)
        ShowTeams((co_await window.needs.calls.Ask(backend::GetTeamLeaderboard, wanted, {}, TeamCalls::Wait::Silently))
                      .result.Teams);
    else
        ShowPlayers(
            (co_await window.needs.calls.Ask(backend::GetTeamUserLeaderboard, wanted, {}, TeamCalls::Wait::Silently))
                .result.Profiles);
    content.list->HideLoadingGraphics();
}

void RankingTab::ShowTeams(const std::vector<TeamDTO>& teams) {
    const auto look = window.needs.assets.GetTemplate("TeamRankingsAssets/ListEntries/LeaderboardTeamEntry");
    const MyTeam& mine = window.needs.mine;
    std::vector<views::ListRow> rows;
    const auto add = [&](const TeamDTO& team, bool isRanked) {
        teamOf[team.Id] = team.Id;
        rows.push_back({team.Id, look, [team, isRanked, &mine](Object& row, int place) {
                            row.Get<TeamEntry>()->Show(team, isRanked ? place + 1 : 0);
                            row.Get<UISprite>()->SetSprite(team.Id == mine.Get().Id ? "ListRowActive" : "ListRow");
                        }});
    };
    for (auto& team : teams) add(team, true);
    if (mine.IsMember() && std::ranges::count(teams, mine.Get().Id, &TeamDTO::Id) == 0) add(mine.Get(), false);
    content.list->Refresh(std::move(rows));
}

void RankingTab::ShowPlayers(const std::vector<backend::TeamUserWithTeamDTO>& players) {
    const auto look = window.needs.assets.GetTemplate("TeamRankingsAssets/ListEntries/LeaderboardPlayerEntry");
    std::vector<views::ListRow> rows;
    for (auto& player : players) {
        if (!player.Profile || !player.Team) continue;
        teamOf[player.Profile->Id] = player.Team->Id;
        rows.push_back(
            {player.Profile->Id, look,
             [member = *player.Profile, team = player.Team->Name, &mine = window.needs.mine](Object& row, int place) {
                 auto& entry = *row.Get<MemberEntry>();
                 entry.Show(member, "", place + 1, mine);
                 accounts::ShowName(*entry.teamLabel, team);
             }});
    }
    content.list->Refresh(std::move(rows));
}

void RankingSystem::AddTabs() {
    auto create = [this](const std::string& path) {
        return [this, path]() -> Object& { return needs.assets.GetTemplate("TeamRankingsAssets/" + path)->Create(); };
    };
    // What is chosen within it is a set of tabs of its own.
    needs.tabs.Register({.Identifier = "RANKING", .Button = create("TabButtons/RankingTabButton"), .Content = [create] {
                             return std::make_unique<views::TabContent>(create("RankingsTabSet")());
                         }});
    for (auto [name, what] : {std::pair("TOP_TEAMS", RankingTab::Of::Teams), {"TOP_USERS", RankingTab::Of::Players}})
        needs.tabs.Register({.Identifier = name,
                             .Button = create(what == RankingTab::Of::Teams ? "TabButtons/TopTeamsTabButton"
                                                                            : "TabButtons/TopPlayersTabButton"),
                             .Content = [this, what] { return std::make_unique<RankingTab>(needs.window, what); }});
}

}  // namespace features::teams
