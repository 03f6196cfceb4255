#include "game/features/teams/window/TeamTabs.h"

namespace features::teams {

// ---- Teams to join ----

JoinTab::JoinTab(TeamWindow& window)
    : TabContent(window.needs.assets.GetTemplate("TeamMainAssets/TabContent/JoinTabContent")->Create()),
      window(window),
      content(*object->Get<JoinTabContent>()),
      refreshed(content.RefreshPressed, [this] { refreshing.Start(Refresh()); }),
      pressed(content.list->EntryPressed,
              [this](const std::string& team, Object&) { this->window.Do(this->window.ShowTeam(team)); }) {
    refreshing.Start(Refresh());
}

Routine<> JoinTab::Refresh() {
    constexpr int most = 20;
    content.list->ShowLoadingGraphics();
    const int level = window.needs.access.levels.CurrentLevel();
    const auto reply =
        co_await window.needs.calls.Ask(backend::SearchTeam,
                                        {.Filters = {.MaxRequiredLevel = level, .Full = false, .Type = "open"},
                                         .Descending = false,
                                         .MaxResults = most},
                                        {}, TeamCalls::Wait::Silently);
    content.list->HideLoadingGraphics();
    std::vector<views::ListRow> rows;
    for (auto& team : reply.result.Teams)
        rows.push_back({team.Id, window.needs.assets.GetTemplate("TeamMainAssets/ListEntries/JoinTeamListEntry"),
                        [&window = window, team](Object& row, int) {
                            auto& entry = *row.Get<TeamEntry>();
                            entry.Show(team);
                            entry.joins = [&window, team] { window.Do(window.Join(team)); };
                        }});
    content.list->Refresh(std::move(rows));
}

// ---- One's own ----

OverviewTab::OverviewTab(TeamWindow& window)
    : TabContent(window.needs.assets.GetTemplate("TeamMainAssets/TabContent/OverviewTabContent")->Create()),
      window(window),
      content(*object->Get<OverviewTabContent>()),
      changed(window.needs.mine.Changed, [this] { Refresh(); }) {
    Refresh();
}

void OverviewTab::Shown() {
    asking.Start([](this auto, MyTeam& mine) -> Routine<> { co_await mine.Synchronize(); }(window.needs.mine));
}

void OverviewTab::Refresh() {
    if (window.needs.mine.IsMember())
        window.ShowMembers(*content.list, window.needs.mine.Get(), "TeamMainAssets/ListEntries/MemberEntry");
}

}  // namespace features::teams
