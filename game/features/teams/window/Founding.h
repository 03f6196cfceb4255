#pragma once

// What a team is like: the player says it when he founds one, and later, if he leads it.
//
//     TeamForm& form = …;                                             // in the tab, and in the view of a team that there is
//     TeamEditor editor(form, settings, founding);                    // follows what he presses
//     co_await founding.Found(editor.Settings());

#include "game/features/teams/team/Team.h"
#include "game/features/teams/window/TeamViews.h"
#include "game/persistence/PlayersRecord.h"
#include "game/ui/InputFields.h"
#include "game/ui/ListPanels.h"

namespace economy {
class InventoryService;
}
namespace features::teams {

struct EVENT() TeamSettingsEvent : TeamEventBase {
    std::string TeamName;         // The team's name
    std::string TeamDescription;  // What its owner says of it
    std::string TeamBannerId;     // The ID of its banner
    std::string TeamType;         // open or closed
    int LevelRequirement = 1;     // The level that is needed to join, as players count

    TeamSettingsEvent() = default;
    TeamSettingsEvent(std::string id, const TeamSettingsDTO& team)
        : TeamEventBase{.TeamId = std::move(id)},
          TeamName(team.Name),
          TeamDescription(team.Description),
          TeamBannerId(team.Banner),
          TeamType(team.Type),
          LevelRequirement(team.RequiredLevel + 1) {}
};
// Player has created a team
struct EVENT("teamCreated", "Teams") TeamCreatedEvent : TeamSettingsEvent {
    using TeamSettingsEvent::TeamSettingsEvent;
};
// The owner has changed what the team is like
struct EVENT("teamUpdated", "Teams") TeamUpdatedEvent : TeamSettingsEvent {
    using TeamSettingsEvent::TeamSettingsEvent;
};

// What a team asks for, in levels won: in steps, and no more than its founder has won himself.
struct LevelSteps {
    int least = 0, step = 1, won = 0;
    int Closest(int level) const;
    int Next(int level) const { return Closest(level + step); }
    int Previous(int level) const { return Closest(level - step); }
};

// Lies beside the component of the tab or the view, whose buttons call it.
class COMPONENT() REQUIRES(ui::InputFieldsForm) TeamForm : public Component {
public:
    FIELD() Handle<UISprite> emblem;
    FIELD() Handle<UILabel> typeLabel, levelLabel;
    FIELD() Handle<views::AnimatedButton> done;
    FIELD(0) Handle<UILabel> priceLabel;
    BUTTON(ChangeBanner) Event<> BannerPressed;
    BUTTON(ToggleType) Event<> TypePressed;
    BUTTON(RaiseLevel) Event<> RaisePressed;
    BUTTON(LowerLevel) Event<> LowerPressed;
    BUTTON(Done) Event<> DonePressed;
};

class COMPONENT() BannerSelectView : public views::UIView {
public:
    FIELD() Handle<ui::UIGridPanel> grid;
    BUTTON(Dismiss) Event<> ClosePressed;
    BUTTON(Confirm) Event<> ConfirmPressed;
};
class COMPONENT() BannerCell : public Component {
public:
    FIELD() Handle<UISprite> emblem;
    FIELD() Handle<engine::Object> chosen, current;
};

class COMPONENT() EditView : public views::UIView {
public:
    FIELD() Handle<UILabel> title;
    FIELD() Handle<TeamForm> form;
    BUTTON(Close) Event<> ClosePressed;
};

class Founding {
public:
    struct Needs {
        TeamAssets& assets;
        TeamsAccess& access;
        MyTeam& mine;
        TeamCalls& calls;
        economy::InventoryService& inventory;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
    } needs;

    Routine<> Found(TeamSettingsDTO team);
    Routine<bool> Edit();                                                        // the player's own; true if it is gone
    Routine<std::string> ChooseBanner(std::string chosen, std::string current);  // empty: none
    LevelSteps Levels() const;
    std::string WhyNot(const TeamSettingsDTO& team) const;  // empty: it can be founded

    // What he is about to pay for. The service may have founded it though he never heard of it; then he pays once the game
    // has learned that it is his, unless he has founded it anew on another phone.
    struct Order {
        KEY("team") TeamSettingsDTO Team;
        KEY("price") int Price = 0;
    };
    const persistence::PlayersRecord<Order> order{needs.settings, needs.storage, "Team", "Founding"};
    const persistence::Saved<TeamDataPersistableState> record{needs.settings};
    void PayForUnheard();  // after his progress and his team were synchronized

private:
    void Pay(const Order& founded, const std::string& id);
    Routine<bool> Change(TeamSettingsDTO before, TeamSettingsDTO now);
};

class TeamEditor {
public:
    TeamEditor(TeamForm& form, TeamSettingsDTO settings, Founding& founding);
    TeamSettingsDTO Settings() const;  // with what he has written
    Event<> Changed;

private:
    void Show();
    void SetLevel(int level);
    TeamForm& form;
    TeamSettingsDTO settings;
    const std::string current;  // emblem
    Founding& founding;
    Fiber choosing;
    On banner, type, raise, lower, typed;
};

}  // namespace features::teams
