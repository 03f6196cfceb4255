/*
 * Fills three tabs of the team's window: open teams to join, the form for founding one, and the
 * members of the player's own team. Each tab builds its object from a template, subscribes to
 * events in its constructor and redraws itself when they fire. Joining, founding and removing a
 * member are handed to the window through Do, so that one such action runs at a time.
 */
#include "game/features/teams/window/TeamTabs.h"

#include "game/economy/Inventory.h"
#include "game/features/teams/window/Search.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::teams {

// ---- Teams to join ----

JoinTab::JoinTab(TeamWindow& window)
    : TabContent(window.needs.assets.GetTemplate("TeamMainAssets/TabContent/JoinTabContent")->Create()),
      window(window),
      content(*object->Get<JoinTabContent>()),
      refreshed(content.RefreshPressed, [this] { refreshing.Start(Refresh()); }),
      outdated(window.joining.Refused, [this] { refreshing.Start(Refresh()); }),
      searched(content.SearchPressed, [this] { this->window.Search(); }),
      pressed(content.list->EntryPressed,
              [this](const std::string& team, Object&) { this->window.Do(this->window.ShowTeam(team)); }) {
    // The first search starts with the tab; later ones come from the refresh button or from a
    // refused join.
    refreshing.Start(Refresh());
}

Routine<> JoinTab::Refresh() {
    constexpr int most = 20;
    content.list->ShowLoadingGraphics();
    const int level = window.needs.access.levels.CurrentLevel();
    // Asks for teams that he could enter right away: open, with room left, and with a required
    // level not above his own. A player whose current level is 12 is offered requirements up to
    // 12.
    const auto reply =
        co_await window.needs.calls.Ask(backend::SearchTeam,
                                        {.Filters = {.MaxRequiredLevel = level, .Full = false, .Type = "open"},
                                         .Descending = false,
                                         .MaxResults = most},
                                        {}, TeamCalls::Wait::Silently);
    content.list->HideLoadingGraphics();
    // The lambda holds the window and not the tab: joining a team replaces the tab set, so the tab
    // may be gone while the join still runs.
    window.ShowTeams(*content.list, reply.result.Teams, "TeamMainAssets/ListEntries/JoinTeamListEntry",
                     [&window = window](const TeamDTO& team) { window.Do(window.Join(team)); });
}

// ---- A new one ----

CreationTab::CreationTab(TeamWindow& window)
    : TabContent(window.needs.assets.GetTemplate("TeamMainAssets/TabContent/TeamCreationTabContent")->Create()),
      window(window),
      form(*object->Get<TeamForm>()),
      editor(form, {.RequiredLevel = window.founding.Levels().Closest(window.needs.access.levels.CurrentLevel())},
             window.founding),
      changed(editor.Changed, [this] { ShowWhether(); }),
      paid(window.founding.needs.inventory.InventoryChanged, [this](auto&) { ShowWhether(); }),
      done(form.DonePressed, [this] {
          ShowWhether();  // he is asked once more whether he is sure, and sees what it costs now
          this->window.Do(this->window.founding.Found(editor.Settings()));
      }) {
    ShowWhether();
}

void CreationTab::ShowWhether() {
    form.priceLabel->SetText(L::FormatNumber(window.needs.access.config->CostToCreate));
    // An empty text from WhyNot means that nothing stands in the way. It is asked again after
    // edits and after changes of the inventory.
    form.done->SetGrayed(!window.founding.WhyNot(editor.Settings()).empty());
}

// ---- One's own ----

OverviewTab::OverviewTab(TeamWindow& window)
    : TabContent(window.needs.assets.GetTemplate("TeamMainAssets/TabContent/OverviewTabContent")->Create()),
      window(window),
      content(*object->Get<OverviewTabContent>()),
      popup(window.needs.assets.Create<RemoveMemberPopup>("TeamMainAssets/RemoveMemberPopup")),
      changed(window.needs.mine.Changed, [this] { Refresh(); }),
      pressed(content.list->EntryPressed, [this](const std::string& member, Object& row) { Press(member, row); }),
      removed(popup.RemovePressed, [this] {
          popup.Hide();
          this->window.Do(this->window.RemoveMember(picked));
      }) {
    // The popup is put under the tab's object and on its layer, and stays hidden until the owner
    // presses a member.
    popup.GetObject().SetParent(object.Get(), engine::Keep::Local);
    popup.GetObject().SetLayerBelow(object->layer);
    popup.Hide();
    Refresh();
}

void OverviewTab::Press(const std::string& member, Object& row) {
    const MyTeam& mine = window.needs.mine;
    // Other members get no popup, and the owner gets none for his own row, as he can't remove
    // himself here.
    if (!mine.IsOwner() || member == mine.ProfileId()) return;
    picked = member;
    popup.Toggle(*content.list, row);
}

void OverviewTab::Refresh() {
    const TeamDTO& team = window.needs.mine.Get();
    // Without a team the list is left as it is. A team whose members are still empty shows the
    // loading graphics until Changed calls this again with the full list.
    if (team.Id.empty()) return;
    if (team.Members.empty()) return content.list->ShowLoadingGraphics();  // he has just come
    content.list->HideLoadingGraphics();
    window.ShowMembers(*content.list, team, "TeamMainAssets/ListEntries/MemberEntry");
}

}  // namespace features::teams
