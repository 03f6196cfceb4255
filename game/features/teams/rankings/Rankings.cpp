#include "game/features/teams/rankings/Rankings.h"

#include "engine/base/Collections.h"
#include "game/backend/DeviceRegistration.h"
#include "game/features/teams/window/Search.h"
#include "game/ui/Label.h"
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
      popup(window.needs.assets.Create<InvitePlayerPopup>("TeamRankingsAssets/InvitePlayerPopup")),
      world(content.WorldPressed, [this] { Choose(true); }),
      home(content.HomePressed, [this] { Choose(false); }),
      searched(content.SearchPressed, [this] { this->window.Search(); }),
      pressed(content.list->EntryPressed, [this](const std::string& row, Object& entry) { Press(row, entry); }),
      invited(popup.InvitePressed, [this] { this->window.Do(this->window.joining.Invite(players[picked])); }),
      team(popup.TeamPressed, [this] { ShowTeamOf(picked); }) {
    popup.GetObject().SetParent(object.Get(), engine::Keep::Local);
    popup.GetObject().SetLayerBelow(object->layer);
    popup.Hide();
    Choose(true);
}

void RankingTab::Press(const std::string& row, Object& pressed) {
    if (popup.GetObject().IsActive()) return popup.Hide();
    if (teamOf[row].empty()) return;
    const MyTeam& mine = window.needs.mine;
    if (!mine.IsMember() || !players.contains(row) || teamOf[row] == mine.Get().Id) return ShowTeamOf(row);
    picked = row;
    popup.Toggle(*content.list, pressed);
}

void RankingTab::Choose(bool now) {
    isWorld = now;
    content.world->SetGrayed(!isWorld);
    content.home->SetGrayed(isWorld);
    content.list->Refresh({});  // the other list begins at its top
    fetching.Start(Fetch());
}

// Who only looks has no profile yet: he is where his phone is.
std::string RankingTab::Country() const {
    const auto& profiles = window.needs.account.Profiles();
    if (profiles.HasValidLocalProfile()) return profiles.GetLocalProfile().Country;
    const auto* device = window.needs.device.GetDevice();
    return device ? device->CountryCode : "";
}

Routine<> RankingTab::Fetch() {
    content.list->ShowLoadingGraphics();
    content.nobody->SetActive(false);
    backend::TeamLeaderboardParameters wanted{.MaxResults = 100};
    if (!isWorld) wanted.Country = Country();
    auto& calls = window.needs.calls;
    bool isKnown = false;
    if (what == Of::Teams) {
        const auto reply = co_await calls.Ask(backend::GetTeamLeaderboard, wanted, {}, TeamCalls::Wait::Silently);
        isKnown = reply.WasSuccessful();
        ShowTeams(reply.result.Teams);
    } else {
        const auto reply = co_await calls.Ask(backend::GetTeamUserLeaderboard, wanted, {}, TeamCalls::Wait::Silently);
        isKnown = reply.WasSuccessful();
        ShowPlayers(reply.result.Profiles);
    }
    content.list->HideLoadingGraphics();
    content.nobody->SetActive(isKnown && content.list->IsEmpty());
}

void RankingTab::ShowTeams(std::vector<TeamDTO> teams) {
    std::ranges::stable_sort(teams, std::greater(), &TeamDTO::Score);
    const auto look = window.needs.assets.GetTemplate("TeamRankingsAssets/ListEntries/LeaderboardTeamEntry");
    const MyTeam& mine = window.needs.mine;
    std::vector<views::ListRow> rows;
    const auto add = [&](const TeamDTO& team, bool isRanked) {
        teamOf[team.Id] = team.Id;
        rows.push_back({team.Id, look, [team, isRanked, &mine, &assets = window.needs.assets](Object& row, int place) {
                            row.Get<TeamEntry>()->Show(assets, team, isRanked ? place + 1 : 0);
                            row.Get<UISprite>()->SetSprite(team.Id == mine.Get().Id ? "ListRowActive" : "ListRow");
                        }});
    };
    for (auto& team : teams) add(team, true);
    if (mine.IsMember() && !Contains(teams, mine.Get().Id, &TeamDTO::Id)) add(mine.Get(), false);
    content.list->Refresh(std::move(rows));
}

void RankingTab::ShowPlayers(std::vector<backend::TeamUserWithTeamDTO> ranked) {
    std::erase_if(ranked, [](auto& player) { return !player.Profile; });
    std::ranges::stable_sort(ranked, std::greater(), [](auto& player) { return player.Profile->Score; });
    const auto look = window.needs.assets.GetTemplate("TeamRankingsAssets/ListEntries/LeaderboardPlayerEntry");
    std::vector<views::ListRow> rows;
    for (auto& player : ranked) {
        teamOf[player.Profile->Id] = player.Team.value_or(TeamDTO()).Id;
        players[player.Profile->Id] = *player.Profile;
        rows.push_back(
            {player.Profile->Id, look, [this, member = *player.Profile, team = player.Team](Object& row, int place) {
                 auto& entry = *row.Get<MemberEntry>();
                 entry.Show(member, "", place + 1, window.needs.mine);
                 entry.emblem->GetObject().SetActive(team.has_value());
                 entry.teamLabel->GetObject().SetActive(team.has_value());
                 if (!team) return;
                 ShowEmblem(window.needs.assets, *entry.emblem, team->Banner);
                 accounts::ShowName(*entry.teamLabel, team->Name);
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
