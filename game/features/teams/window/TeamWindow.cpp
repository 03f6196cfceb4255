#include "game/features/teams/window/TeamWindow.h"

#include "game/features/teams/window/TeamTabs.h"
#include "game/foundation/Localization.h"

namespace features::teams {

void TeamWindow::AddTabs() {
    auto create = [this](const std::string& look) {
        return
            [this, path = "TeamMainAssets/" + look]() -> Object& { return needs.assets.GetTemplate(path)->Create(); };
    };
    needs.tabs.Register({.Identifier = "ABOUT", .Button = create("TabButtons/AboutTabButton"), .Content = [this] {
                             auto& content =
                                 needs.assets.Create<AboutTabContent>("TeamMainAssets/TabContent/AboutTabContent");
                             content.info->SetText(
                                 fmt::format(fmt::runtime(content.info->text), needs.access.config->UnlockedLevel + 1));
                             return std::make_unique<views::TabContent>(content.GetObject());
                         }});
    needs.tabs.Register({.Identifier = "JOIN", .Button = create("TabButtons/JoinTabButton"), .Content = [this] {
                             return std::make_unique<JoinTab>(*this);
                         }});
    needs.tabs.Register({.Identifier = "CREATE",
                         .Button = create("TabButtons/TeamCreationTabButton"),
                         .Content = [this] { return std::make_unique<CreationTab>(*this); }});
    needs.tabs.Register({.Identifier = "OVERVIEW",
                         .Button = [this]() -> Object& {
                             ownTab = needs.assets.Create<TeamEntry>("TeamMainAssets/TabButtons/OverviewTabButton");
                             ownTab->Show(needs.mine.Get());
                             return ownTab->GetObject();
                         },
                         .Content = [this] { return std::make_unique<OverviewTab>(*this); }});
}

void TeamWindow::ShowOwnEmblem(ButtonAreaButton& shown) const {
    auto& emblem = *shown.GetObject().FindChild("emblem");
    emblem.SetActive(needs.mine.IsMember());
    shown.GetObject().FindChild("sign")->SetActive(!needs.mine.IsMember());
    if (needs.mine.IsMember()) ShowEmblem(*emblem.Get<UISprite>(), needs.mine.Get().Banner);
}

void TeamWindow::Do(Routine<> next) {
    if (action.IsTerminated()) action.Start(std::move(next));
}

// ---- Opening ----

Routine<bool> TeamWindow::Prepare() {
    auto& profiles = needs.account.Profiles();
    co_await profiles.Synchronize();
    co_return !profiles.HasValidLocalProfile() || co_await needs.mine.Synchronize();
}

Routine<> TeamWindow::Open() {
    const auto isReady = co_await needs.internet.Run(Prepare());
    if (!isReady) co_return;  // he was told
    if (!*isReady) {
        co_await needs.calls.Tell(L::Get("Lost connection"), L::Get("Something went wrong! Please try again later."));
        co_return;
    }
    co_await needs.profile.EnsureChosen();  // whoever meets others has a name
    if (!needs.account.Profiles().HasValidLocalProfile()) {
        co_await needs.calls.Tell(L::Get("Profile needed"),
                                  L::Get("You can't access teams without creating a profile."));
        co_return;
    }
    view = needs.assets.Create<TeamView>("TeamMainAssets/Views/TeamView");
    ShowTabs();
    On close{view->ClosePressed, [this] { view->Close(); }};
    On about{view->AboutPressed, [this] { Do(ShowTeam(needs.mine.Get().Id)); }};
    On moved{needs.mine.Moved, [this] { ShowTabs(); }};
    On edited{needs.mine.Changed, [this] { ShowHead(); }};
    On lost{needs.calls.ConnectionLost, [this] {
                if (IsOpen()) view->Close();
            }};
    Opened.Raise();
    OnExit closed{[this] { Closed.Raise(); }};
    co_await needs.views.ShowViewAndWait(*view);
}

void TeamWindow::ShowHead() {
    if (!IsOpen()) return;
    const bool isMember = needs.mine.IsMember();
    view->ownTeam->SetActive(isMember);
    view->anyTeam->SetActive(!isMember);
    if (!isMember) return;
    view->head->Show(needs.mine.Get());
    if (ownTab) ownTab->Show(needs.mine.Get());
}

void TeamWindow::ShowTabs() {
    if (!IsOpen()) return;
    ShowHead();
    if (tabSet) tabSet->Destroy();
    const std::string set = !needs.access.IsUnlocked() ? "TeamsNotUnlockedTabSet"
                            : needs.mine.IsMember()    ? "PlayerPartOfTeamTabSet"
                                                       : "PlayerNotPartOfTeamTabSet";
    tabSet = needs.assets.GetTemplate("TeamMainAssets/TabSets/" + set)->Create();
    tabSet->SetParent(view->tabs.Get(), engine::Keep::Local);
    tabSet->transform.SetLocalPosition({0, 0, 0});
    tabSet->SetLayerBelow(view->GetObject().layer);
    ui::GetElement(*tabSet)->SetSizeAndDoLayout(ui::GetElement(*view->tabs)->Size());
}

// ---- About a team ----

Routine<> TeamWindow::ShowTeam(std::string id) {
    if (id != needs.mine.Get().Id) {
        co_await ShowOtherTeam(std::move(id));
        co_return;
    }
    auto& about = needs.assets.Create<AboutMyTeamView>("TeamMainAssets/Views/AboutMyTeamView");
    about.card->Show(needs.mine.Get());
    about.ownerButtons->SetActive(needs.mine.IsOwner());
    about.memberButtons->SetActive(!needs.mine.IsOwner());
    enum class Choice { None, Edit, Leave };
    const auto choice = co_await views::Ask<Choice>(
        needs.views, about, views::Closes::InHandler,
        {{about.EditPressed, Choice::Edit}, {about.LeavePressed, Choice::Leave}, {about.ClosePressed, {}}});
    if (choice == Choice::Edit) co_await founding.Edit();
    if (choice == Choice::Leave) co_await AskToLeave();
}

Routine<> TeamWindow::ShowOtherTeam(std::string id) {
    const auto reply = co_await needs.calls.Ask(backend::GetTeam, {.TeamId = id}, {"This team can't be shown now."});
    if (!reply.WasSuccessful() || !reply.result.Team) co_return;
    const TeamDTO team = *reply.result.Team;
    auto& about = needs.assets.Create<AboutOtherTeamView>("TeamMainAssets/Views/AboutOtherTeamView");
    about.card->Show(team);
    ShowMembers(*about.members, team, "TeamMainAssets/ListEntries/OtherMemberEntry");
    about.join->SetDisabled(!needs.access.IsUnlocked());
    const bool joins = co_await views::Ask<bool>(needs.views, about, views::Closes::InHandler,
                                                 {{about.JoinPressed, true}, {about.ClosePressed, false}});
    if (joins) co_await joining.Join(team);
}

Routine<> TeamWindow::AskToLeave() {
    auto& leave = needs.assets.Create<LeaveView>("TeamMainAssets/Views/LeaveView");
    ShowEmblem(*leave.emblem, needs.mine.Get().Banner);
    accounts::ShowName(*leave.team, needs.mine.Get().Name);
    leave.words->SetText(L::Get(needs.mine.IsOwner()
                                    ? "Are you sure you want to leave your team? You will lose your owner rights."
                                    : "Are you sure you want to leave your team?"));
    if (co_await views::Ask<bool>(needs.views, leave, views::Closes::InHandler,
                                  {{leave.YesPressed, true}, {leave.NoPressed, false}}))
        co_await joining.Leave();
}

Routine<> TeamWindow::RemoveMember(std::string profile) {
    const auto& members = needs.mine.Get().Members;
    const auto member = std::ranges::find(members, profile, &TeamUserDTO::Id);
    if (member == members.end()) co_return;
    const std::string question = fmt::format(fmt::runtime(L::Get("Do you want to remove {0} from your team?")),
                                             accounts::NameToShow(member->UserName));
    if (!co_await needs.calls.Confirm(L::Get("Remove member?"), question, L::Get("Yes"), L::Get("No"))) co_return;
    const auto reply = co_await needs.calls.Ask(backend::RemoveTeamMember, {profile},
                                                {"Failed to remove member. Please try again later."});
    if (!reply.WasSuccessful()) co_return;
    needs.analytics.LogEvent(
        TeamLeftEvent{{.TeamId = needs.mine.Get().Id}, "KICKED", needs.mine.Get().MembersCount - 1, profile});
    co_await needs.mine.Synchronize();
}

void TeamWindow::ShowTeams(views::ListWidget& list, const std::vector<TeamDTO>& teams, const std::string& look,
                           std::function<void(const TeamDTO&)> joins) const {
    std::vector<views::ListRow> rows;
    for (auto& team : teams)
        rows.push_back({team.Id, needs.assets.GetTemplate(look), [team, joins, this](Object& row, int) {
                            auto& entry = *row.Get<TeamEntry>();
                            entry.Show(team);
                            entry.joins = [team, joins] { joins(team); };
                            row.Get<UISprite>()->SetSprite(team.Id == needs.mine.Get().Id ? "ListRowActive"
                                                                                          : "ListRow");
                        }});
    list.Refresh(std::move(rows));
}

// The best first: by what they have won, or by how much they help others, in a team that one looks at from outside.
void TeamWindow::ShowMembers(views::ListWidget& list, const TeamDTO& team, const std::string& look) const {
    auto members = team.Members;
    std::ranges::stable_sort(members, std::greater(), &TeamUserDTO::Score);
    std::vector<views::ListRow> rows;
    for (auto& member : members)
        rows.push_back(
            {member.Id, needs.assets.GetTemplate(look), [this, member, owner = team.Owner](Object& row, int index) {
                 row.Get<MemberEntry>()->Show(member, owner, index + 1, needs.mine);
             }});
    list.Refresh(std::move(rows));
}

}  // namespace features::teams
