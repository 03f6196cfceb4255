#pragma once

// The team's window: a button on the map opens it, once the service has said in which team the player is. Its tabs come from
// whoever has registered them (game/views/Tabs.h); which of them it shows depends on whether he is in a team.
//
// What a tab starts, such as joining, runs here: it goes on when the tab goes, which is what joining leads to.

#include "game/feature/MapButton.h"
#include "game/features/account/profile/Profile.h"
#include "game/features/teams/team/Team.h"
#include "game/features/teams/window/Founding.h"
#include "game/features/teams/window/Joining.h"
#include "game/liveops/Placements.h"
#include "game/views/InternetRequired.h"
#include "game/views/Tabs.h"

namespace backend {
class DeviceRegistrator;
}
namespace cloudsave {
class UserSettingsCloudSynchronizer;
}

namespace features::teams {

struct TeamWindow : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        TeamsAccess& access;
        MyTeam& mine;
        TeamCalls& calls;
        accounts::Account& account;
        backend::DeviceRegistrator& device;
        profile::Profile& profile;
        ButtonAreaRegistration& buttons;
        views::TabFactoryRegistry& tabs;
        views::InternetRequiredCommandFlow& internet;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        economy::InventoryService& inventory;
        persistence::UserSettings& settings;
        cloudsave::UserSettingsCloudSynchronizer& progress;
        ILocalStorage& storage;
        liveops::Placements& placements;
    } needs;
    PROVIDES Joining joining{needs.mine,    needs.access, needs.calls,    needs.assets,
                             needs.account, needs.views,  needs.analytics};

    Founding founding{{needs.assets, needs.access, needs.mine, needs.calls, needs.inventory, needs.views,
                       needs.analytics, needs.settings, needs.storage}};

    // Whether there are any, from whoever has a tab; the button on the map tells it.
    std::vector<std::function<bool()>> news;
    bool IsOpen() const { return view && !view->IsClosing(); }
    Event<> Opened, Closed;

    Routine<> Open();           // as the button on the map does
    void Do(Routine<> action);  // one at a time; a press meanwhile does nothing
    void Search();              // for other teams, in a view above
    Routine<> ShowTeam(std::string id);
    Routine<> Join(TeamDTO team) { co_await joining.Join(std::move(team)); }
    Routine<> RemoveMember(std::string profile);
    void ShowTeams(views::ListWidget& list, const std::vector<TeamDTO>& teams, const std::string& look,
                   std::function<void(const TeamDTO&)> joins) const;
    void ShowMembers(views::ListWidget& list, const TeamDTO& team, const std::string& look) const;

    composition::Step registration{[this] { AddTabs(); }};
    MapButton button{
        needs.buttons,
        {.area = ButtonAreaCategory::MapLeft,
         .look = "Teams/TeamMapButton",
         .isThere = [this] { return needs.access.IsAvailable(); },
         .clicked = [this] { return Open(); },
         .created = [this](auto&) { waiting.Start(ShowProgress()); },
         .badge = {.redSign = [this] { return std::ranges::any_of(news, [](auto& has) { return has(); }); }}}};
    liveops::NoBreakPopUp sentAway{needs.placements, "TeamSentAway", liveops::Turn::News,
                                   [this](auto&) { return TellIfSentAway(needs.mine.TakeLost()); }};
    std::string lostTeam;  // that has sent him away, as he opens the window
    Handle<TeamView> view;
    Handle<TeamEntry> ownTab;  // on its button
    Handle<engine::Object> tabSet;
    Handle<UISprite> mapEmblem;
    std::string openTab;
    Fiber action, searching, waiting;
    On changed{needs.mine.Changed, [this] { ShowMapEmblem(); }};
    On tabShown{needs.tabs.TabContentShown, [this](const std::string& tab) {
                    openTab = tab;
                    ShowHead();
                }};

private:
    void AddTabs();
    Routine<> ShowProgress();  // on the map's button, until all that it opens is there
    void ShowMapEmblem();
    Routine<> TellIfSentAway(std::string team);
    Routine<bool> Prepare();
    Routine<bool> OpenOnce();  // true: somebody else plays now, and it opens anew for him
    void ShowHead();
    void ShowTabs();
    struct Offer {
        Event<>& pressed;
        std::function<Routine<bool>()> accept;  // true: it is done, and the card goes
    };
    Routine<> ShowCard(views::UIView& card, Event<>& closed, std::vector<Offer> offers);
    Routine<> ShowOwnTeam();
    Routine<> ShowOtherTeam(std::string id);
    Routine<bool> AskToLeave();
};

}  // namespace features::teams
