/*
 * Runs the team's window, from the button on the map to the cards and questions inside it. Open
 * makes sure that the assets are there; OpenOnce then synchronizes progress, profile and team,
 * shows the view and waits until it closes, and a login or logout makes it start over. While the
 * window is open, events of the player's team redraw the head or replace the whole tab set.
 * Actions go through Do, which drops a second one while the first is running, and the cards share
 * ShowCard, which keeps them open until an offer succeeds or they are closed.
 */
#include "game/features/teams/window/TeamWindow.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/cloudsave/SettingsSync.h"
#include "game/features/teams/window/Search.h"
#include "game/features/teams/window/TeamTabs.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/Progress.h"

namespace features::teams {

static constexpr const char* mapEmblemLook = "TeamMainAssets/TeamMapEmblem";

// Hands the registry functions that create a tab's button and content, not the objects themselves.
// They capture this window, so it has to be alive whenever one of them is called.
void TeamWindow::AddTabs() {
    needs.assets.Require(mapEmblemLook);
    auto create = [this](const std::string& look) {
        return
            [this, path = "TeamMainAssets/" + look]() -> Object& { return needs.assets.GetTemplate(path)->Create(); };
    };
    needs.tabs.Register({.Identifier = "ABOUT", .Button = create("TabButtons/AboutTabButton"), .Content = [this] {
                             auto& content =
                                 needs.assets.Create<AboutTabContent>("TeamMainAssets/TabContent/AboutTabContent");
                             // The label's own text serves as the pattern. The unlocking level is
                             // counted from zero, so a configured 11 is shown as 12.
                             content.info->SetText(L::FillIn(content.info->text,
                                                             {std::to_string(needs.access.config->UnlockedLevel + 1)}));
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
                             // Kept so that ShowHead can redraw the button when the team's name,
                             // emblem or numbers change.
                             ownTab = needs.assets.Create<TeamEntry>("TeamMainAssets/TabButtons/OverviewTabButton");
                             ownTab->Show(needs.assets, needs.mine.Get());
                             return ownTab->GetObject();
                         },
                         .Content = [this] { return std::make_unique<OverviewTab>(*this); }});
}

// ---- The button on the map ----

Routine<> TeamWindow::ShowProgress() {
    const Handle<views::AnimatedProgressBar> progress =
        button.Live()->GetObject().FindChild("progress")->Get<views::AnimatedProgressBar>();
    // Ends when the assets are ready or when the bar has been destroyed, as when the map is left.
    // The handle is therefore tested again on each round and once more after the loop.
    while (progress && !needs.assets.AreAssetsReady()) {
        const float part = needs.assets.DownloadProgress();
        progress->GetObject().SetActive(true);
        progress->SetFillAmount(part);
        // The cast cuts off the fraction, so 0.996 reads as 99% and 100% appears only when all is
        // there.
        progress->progressLabel->SetText(fmt::format("{}%", static_cast<int>(part * 100)));
        co_await Wait{0.1f};
    }
    if (!progress) co_return;
    progress->GetObject().SetActive(false);
    ShowMapEmblem();
}

void TeamWindow::ShowMapEmblem() {
    // Needs both the button and the assets; whichever comes later has to call this again, as
    // ShowProgress does after the download.
    if (!button.Live() || !needs.assets.AreAssetsReady()) return;
    Object& shown = button.Live()->GetObject();
    // The emblem belongs to one map button. If that has been replaced, the old emblem hangs under
    // another parent, and a new one is created for the new button.
    if (!mapEmblem || mapEmblem->GetObject().Parent() != &shown) {  // the map as it was before lives a moment longer
        mapEmblem = needs.assets.Create<UISprite>(mapEmblemLook);
        mapEmblem->GetObject().SetParent(&shown, engine::Keep::Local);
        mapEmblem->GetObject().SetLayerBelow(shown.layer);
        mapEmblem->GetTransform().SetLocalPosition({0, 2, -1});
    }
    // Emblem and sign take turns: a member sees his team's emblem, anyone else the sign.
    mapEmblem->GetObject().SetActive(needs.mine.IsMember());
    shown.FindChild("sign")->SetActive(!needs.mine.IsMember());
    ShowEmblem(needs.assets, *mapEmblem, needs.mine.Get().Banner);
}

// A new action is dropped, not queued, while another runs. This keeps a double press from joining,
// founding or removing twice.
void TeamWindow::Do(Routine<> next) {
    if (action.IsTerminated()) action.Start(std::move(next));
}

// The search has a fiber of its own because joining from its list goes through Do: if the search
// itself occupied the action, each join from there would be dropped.
void TeamWindow::Search() {
    if (action.IsTerminated() && searching.IsTerminated()) searching.Start(SearchTeams(*this));
}

Routine<> TeamWindow::TellIfSentAway(std::string team) {
    if (!team.empty()) co_await needs.calls.TellSentAway(team);
}

// ---- Opening ----

// Others see how far he is. It goes on by itself where the line is too slow to wait for it.
static Routine<> SaveProgress(cloudsave::UserSettingsCloudSynchronizer& progress) {
    constexpr double patience = 3;
    // Shared with the saving routine, which may finish long after this one has given up waiting; a
    // local flag would be gone by then.
    auto isSaved = std::make_shared<bool>(false);
    // The lambda captures nothing and takes what it needs as parameters, because a coroutine's
    // parameters live in its own frame while captures live in the lambda object. The synchronizer
    // is passed by reference and must outlive the saving.
    auto save = [](this auto, auto& progress, auto isSaved) -> Routine<> {
        co_await progress.Synchronize();
        *isSaved = true;
    };
    FiberCtrl::Pool.Run(save(progress, isSaved), true);
    // Looks once a frame and gives up after 3 seconds of real time, whether or not the saving is
    // done.
    for (const double began = engine::Clock::RealTime(); !*isSaved && engine::Clock::RealTime() - began < patience;)
        co_await Frame{};
}

// The result tells whether the window can go on: false only if the team couldn't be synchronized.
// A player without a profile gives true, since OpenOnce deals with him.
Routine<bool> TeamWindow::Prepare() {
    co_await SaveProgress(needs.progress);
    auto& profiles = needs.account.Profiles();
    co_await profiles.Synchronize();
    if (!profiles.HasValidLocalProfile()) co_return true;
    if (!co_await needs.mine.Synchronize()) co_return false;
    lostTeam = needs.mine.TakeLost();  // else he would hear it on the map, while the window opens
    founding.PayForUnheard();
    co_return true;
}

// Without the assets the window doesn't open by itself later: the download is started, the player
// is told, and he has to press again.
Routine<> TeamWindow::Open() {
    if (!needs.assets.AreAssetsReady()) {
        needs.assets.StartDownload();
        co_await needs.calls.Tell(L::Get("Downloading"),
                                  L::Get("You need to wait for all assets to download, before you can access teams."));
        co_return;
    }
    // Each round prepares everything anew, because after a login or logout the profile and the
    // team are those of another account.
    while (co_await OpenOnce()) {
    }
}

// Gives true only if the account changed while the window was open, which makes Open begin again.
// Each early return gives false and so ends the opening.
Routine<bool> TeamWindow::OpenOnce() {
    const auto isReady = co_await needs.internet.Run(Prepare());
    if (!isReady) co_return false;  // he was told
    // Two kinds of failure are told apart: an empty result means that the connection's own
    // handling has spoken already, while a result of false still needs a message here.
    if (!*isReady) {
        co_await needs.calls.Tell(L::Get("Lost connection"), L::Get("Something went wrong! Please try again later."));
        co_return false;
    }
    if (needs.access.IsUnlocked()) co_await needs.profile.EnsureChosen();  // whoever meets others has a name
    if (needs.access.IsUnlocked() && !needs.account.Profiles().HasValidLocalProfile()) {
        // Asks the backend once to tell a bad connection from a missing profile; only an answered
        // request leads to the message about the profile.
        if (!(co_await needs.calls.Ask(backend::GetProfile, {})).WasAnswered()) co_return false;  // he was told
        co_await needs.calls.Tell(L::Get("Profile needed"),
                                  L::Get("You can't access teams without creating a profile."));
        co_return false;
    }
    // The name is taken out as it is read, so a second round of Open doesn't tell him of the same
    // loss again.
    co_await TellIfSentAway(std::exchange(lostTeam, {}));
    view = needs.assets.Create<TeamView>("TeamMainAssets/Views/TeamView");
    ShowTabs();
    On dismissed{view->ClosePressed, [this] { view->Close(); }};
    On about{view->AboutPressed, [this] { Do(ShowTeam(needs.mine.Get().Id)); }};
    // A change of membership needs another tab set, while a change within the team only needs a
    // new head.
    On moved{needs.mine.Moved, [this] { ShowTabs(); }};
    On edited{needs.mine.Changed, [this] { ShowHead(); }};
    const auto close = [this] {
        if (IsOpen()) view->Close();
    };
    On lost{needs.calls.ConnectionLost, close};
    // Set before the view is closed, so that the waiting routine below finds it when it goes on.
    bool isOther = false;
    const auto reopen = [&] {
        isOther = true;
        close();
    };
    On loggedIn{needs.account.LoggedIn, reopen}, loggedOut{needs.account.LoggedOut, reopen};
    Opened.Raise();
    // Raised on each way out of the routine from here on, so that listeners such as an open lesson
    // end with the window.
    OnExit closed{[this] { Closed.Raise(); }};
    co_await needs.views.ShowViewAndWait(*view);
    co_return isOther;
}

void TeamWindow::ShowHead() {
    if (!IsOpen()) return;
    const auto& titles = view->titles->Children();
    // In these two tabs the head shows the team's card in place of a title.
    const bool isOfTeam = openTab == "CHAT" || openTab == "OVERVIEW";
    // A name that has no title and isn't one of the team's tabs leaves title and head as the
    // surrounding tab set them.
    if (isOfTeam || view->titles->FindChild(openTab)) {  // else it is a choice within a tab
        for (auto& title : titles) title->SetActive(title->name == openTab);
        view->head->GetObject().SetActive(isOfTeam);
        if (view->about) view->about->GetObject().SetActive(needs.mine.IsMember() && !isOfTeam);
    }
    // The rest draws the player's team, which he doesn't have here.
    if (!needs.mine.IsMember()) return;
    view->head->Show(needs.assets, needs.mine.Get());
    if (view->about) ShowEmblem(needs.assets, *view->about, needs.mine.Get().Banner);
    if (ownTab) ownTab->Show(needs.assets, needs.mine.Get());
}

void TeamWindow::ShowTabs() {
    if (!IsOpen()) return;
    if (tabSet) {
        // The old set is left before it is destroyed, and both happen before the new one is
        // created, so two sets never stand in the view together.
        tabSet->Get<views::TabSetWidget>()->Leave();
        tabSet->Destroy();
    }
    // The lock is tested first: a member for whom teams are locked still gets the locked set.
    const std::string set = !needs.access.IsUnlocked() ? "TeamsNotUnlockedTabSet"
                            : needs.mine.IsMember()    ? "PlayerPartOfTeamTabSet"
                                                       : "PlayerNotPartOfTeamTabSet";
    tabSet = needs.assets.GetTemplate("TeamMainAssets/TabSets/" + set)->Create();
    tabSet->SetParent(view->tabs.Get(), engine::Keep::Local);
    tabSet->transform.SetLocalPosition({0, 0, 0});
    tabSet->SetLayerBelow(view->GetObject().layer);
    // Comes last, since the layout takes its size from the place in the view that the set now
    // hangs in.
    ui::GetElement(*tabSet)->SetSizeAndDoLayout(ui::GetElement(*view->tabs)->Size());
}

// ---- About a team ----

Routine<> TeamWindow::ShowTeam(std::string id) {
    return id == needs.mine.Get().Id ? ShowOwnTeam() : ShowOtherTeam(std::move(id));
}

// A card stays open while what it offers comes to nothing.
Routine<> TeamWindow::ShowCard(views::UIView& card, Event<>& closed, std::vector<Offer> offers) {
    const views::ScopedView shown(&card);
    const auto close = [card = Handle(card)] {
        if (card && !card->IsClosing()) card->Close();
    };
    const On dismissed{closed, close}, lost{needs.calls.ConnectionLost, close};
    // The offers were made for the membership at the time of opening, so the card closes when that
    // changes.
    const On moved{needs.mine.Moved, close};  // an owner has let him in, or sent him away
    const Offer* chosen = nullptr;
    std::vector<On> presses;
    // The handlers only note the offer; the loop below runs it, since it may wait for questions
    // and replies. The pointers stay valid because the list of offers isn't changed after this.
    for (auto& offer : offers) presses.emplace_back(offer.pressed, [&chosen, &offer] { chosen = &offer; });
    const auto state = needs.views.ShowView(card);
    while (!state->ClosingResult.has_value()) {
        // True means that the offer was carried out and the card is done. False, such as a "no" to
        // the question, leaves it open for another choice.
        if (chosen && co_await chosen->accept()) co_return;
        chosen = nullptr;  // also what was pressed meanwhile
        co_await Frame{};
    }
}

Routine<> TeamWindow::ShowOwnTeam() {
    auto& about = needs.assets.Create<AboutMyTeamView>("TeamMainAssets/Views/AboutMyTeamView");
    const auto show = [this, &about, view = Handle(about)] {
        if (!view) return;
        // The team was lost while the card was open. Raising the card's own close event takes the
        // same way as a press on its button.
        if (!needs.mine.IsMember()) return about.ClosePressed.Raise();
        view->card->Show(needs.assets, needs.mine.Get());
        view->ownerButtons->SetActive(needs.mine.IsOwner());
        view->memberButtons->SetActive(!needs.mine.IsOwner());
    };
    show();
    const On changed{needs.mine.Changed, show};
    // Comes after the subscription, so that the refreshed team reaches the card. Until then it
    // shows what is known already.
    needs.mine.Refresh();
    co_await ShowCard(about, about.ClosePressed,
                      {{about.LeavePressed, [this] { return AskToLeave(); }},
                       {about.EditPressed, [this] { return founding.Edit(); }}});
}

Routine<> TeamWindow::ShowOtherTeam(std::string id) {
    constexpr const char* problem = "This team can't be shown right now.";
    // Only these fields are asked for. They cover what the card and the member list read, so a
    // value that either comes to need has to be added here.
    static const std::vector<std::string> fields{"_id",   "name",          "description", "banner",
                                                 "type",  "requiredLevel", "members",     "membersCount",
                                                 "score", "helps",         "owner"};
    const auto reply = co_await needs.calls.Ask(backend::GetTeam, {.TeamId = id, .Fields = fields}, {problem});
    if (!reply.WasSuccessful()) co_return;
    if (!reply.result.Team) co_return co_await needs.calls.Tell(L::Get("Error"), L::Get(problem));  // it is no more
    const TeamDTO team = *reply.result.Team;
    auto& about = needs.assets.Create<AboutOtherTeamView>("TeamMainAssets/Views/AboutOtherTeamView");
    about.card->Show(needs.assets, team);
    ShowMembers(*about.members, team, "TeamMainAssets/ListEntries/OtherMemberEntry");
    about.join->SetDisabled(!needs.access.IsUnlocked());
    // The team has changed since it was loaded, so joining is switched off, but the card can still
    // be read.
    const On refused{joining.Refused, [join = about.join] {
                         if (join) join->SetDisabled(true);
                     }};
    co_await ShowCard(about, about.ClosePressed, {{about.JoinPressed, [&] { return joining.Join(team); }}});
}

Routine<bool> TeamWindow::AskToLeave() {
    auto& leave = needs.assets.Create<LeaveView>("TeamMainAssets/Views/LeaveView");
    ShowEmblem(needs.assets, *leave.emblem, needs.mine.Get().Banner);
    accounts::ShowName(*leave.team, needs.mine.Get().Name);
    leave.words->SetText(joining.LeaveQuestion());
    const bool isSure = co_await views::Ask<bool>(needs.views, leave,
                                                  {{leave.YesPressed, true},
                                                   {leave.NoPressed, false},
                                                   {needs.mine.Moved, false},  // he has been sent away
                                                   {needs.calls.ConnectionLost, false}});
    // Leaving begins only after a yes. The result goes back to ShowCard, so a no or a failed
    // attempt keeps the card of his team open.
    co_return isSure&& co_await joining.Leave();
}

Routine<> TeamWindow::RemoveMember(std::string profile) {
    const auto& members = needs.mine.Get().Members;
    const auto member = std::ranges::find(members, profile, &TeamUserDTO::Id);
    if (member == members.end()) co_return;
    // Copied before the question is asked, because the team may be replaced while the owner thinks
    // and the iterator would then point nowhere.
    const std::string name = accounts::NameToShow(member->UserName);
    const std::string question = L::Format("Do you want to remove {0} from your team?", name) + "\n" +
                                 L::Format("{0} can come back after a week.", name);
    if (!co_await needs.calls.Confirm(L::Get("Remove member?"), question, L::Get("Yes"), L::Get("No"))) co_return;
    const auto reply = co_await needs.calls.Ask(backend::RemoveTeamMember, {profile},
                                                {"Failed to remove member. Please try again later."});
    if (!reply.WasSuccessful()) co_return needs.mine.Refresh();  // he may have gone already
    // Logged before the local team is changed, so one is taken off the count here: from 12
    // members, 11 are reported.
    needs.analytics.LogEvent(
        TeamLeftEvent{{.TeamId = needs.mine.Get().Id}, "KICKED", needs.mine.Get().MembersCount - 1, profile});
    // Works on a copy and sets it as a whole, so the owner sees the member gone before the refresh
    // brings the backend's own state.
    TeamDTO without = needs.mine.Get();
    std::erase_if(without.Members, [&](auto& one) { return one.Id == profile; });
    --without.MembersCount;
    needs.mine.Set(std::move(without));  // also if the line breaks now
    needs.mine.Refresh();
}

void TeamWindow::ShowTeams(views::ListWidget& list, const std::vector<TeamDTO>& teams, const std::string& look,
                           std::function<void(const TeamDTO&)> joins) const {
    // Each row gets a function that fills it when the list calls it. It holds its own copy of the
    // team, as the reply that the teams came from may be gone by then.
    std::vector<views::ListRow> rows;
    for (auto& team : teams)
        rows.push_back({team.Id, needs.assets.GetTemplate(look), [team, joins, this](Object& row, int) {
                            auto& entry = *row.Get<TeamEntry>();
                            entry.Show(needs.assets, team);
                            entry.join->GetObject().SetActive(team.Id != needs.mine.Get().Id);  // he is in it
                            entry.join->SetDisabled(!needs.access.IsUnlocked());
                            entry.joins = [team, joins] { joins(team); };
                            row.Get<UISprite>()->SetSprite(team.Id == needs.mine.Get().Id ? "ListRowActive"
                                                                                          : "ListRow");
                        }});
    list.Refresh(std::move(rows));
}

// The best first: by their score, or in a team that one looks at from outside, by what they have won and helped.
void TeamWindow::ShowMembers(views::ListWidget& list, const TeamDTO& team, const std::string& look) const {
    auto members = team.Members;
    // Decides by what the members are ranked. In another team, 40 levels won and 15 helps give 55
    // and stand before 50 levels without help.
    const bool isOwn = team.Id == needs.mine.Get().Id;
    // Stable, so members with equal values keep the order in which they came and don't change
    // places at each refresh.
    std::ranges::stable_sort(members, std::greater(), [isOwn](const TeamUserDTO& member) {
        return isOwn ? member.Score : LevelsWonBy(member) + member.Helps;
    });
    std::vector<views::ListRow> rows;
    for (auto& member : members)
        rows.push_back(
            {member.Id, needs.assets.GetTemplate(look), [this, member, owner = team.Owner](Object& row, int index) {
                 row.Get<MemberEntry>()->Show(member, owner, index + 1, needs.mine);
             }});
    // The rank is the place in the sorted list plus one, so members with equal values still get
    // different ranks.
    list.Refresh(std::move(rows));
}

}  // namespace features::teams
