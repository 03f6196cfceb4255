#pragma once

// What the team's screens are made of: rows and cards that show what they are given. Their looks are kinds of the bundle
// TeamAssets. Names and words come from other players, so they are shown as text and nothing else.

#include "game/accounts/Portraits.h"
#include "game/features/teams/team/MyTeam.h"
#include "game/features/teams/window/Banners.h"
#include "game/views/Buttons.h"
#include "game/views/ListWidget.h"

namespace features::teams {

using engine::Component;
using ui::UILabel;
using ui::UISprite;

// A row of a list, and the team's own card. What a template lacks is left out.
class COMPONENT() REQUIRES(ui::UIElement) TeamEntry : public Component {
public:
    FIELD(0) Handle<UISprite> emblem;
    FIELD(0) Handle<UILabel> nameLabel, wordsLabel, membersLabel, scoreLabel, helpsLabel, levelLabel, typeLabel,
        rankLabel;
    FIELD(0) Handle<UISprite> medal;  // of the first three
    FIELD(0) Handle<views::AnimatedButton> join;
    std::function<void()> joins;

    void Show(const TeamAssets& assets, const TeamDTO& team, int rank = 0);  // 0: none
    HANDLER void JoinTeam(ui::UIEvent) {
        if (joins) joins();
    }
};

class COMPONENT() REQUIRES(ui::UIElement) MemberEntry : public Component {
public:
    FIELD(0) Handle<accounts::UserImageWidget> face;
    FIELD(0) Handle<UILabel> nameLabel, seenLabel, levelLabel, helpsLabel, scoreLabel, rankLabel, teamLabel;
    FIELD(0) Handle<UISprite> medal, emblem;              // of his team
    FIELD(0) Handle<engine::Object> crown;                // of the owner
    FIELD(0) std::vector<Handle<engine::Object>> merits;  // with their signs; of who has no profile nobody knows any
    FIELD() std::string seenMessage = "Last seen: {0}", todayText = "Today", yesterdayText = "Yesterday";
    FIELD() std::string thisWeekText = "This week", thisMonthText = "This month", overAMonthText = "Over a month";
    void Show(const TeamUserDTO& member, const std::string& owner, int rank, const MyTeam& mine);

private:
    std::string SeenText(int64_t secondsAgo) const;
};

class COMPONENT() TeamView : public views::UIView {
public:
    FIELD() Handle<TeamEntry> head;         // above the tabs: his team,
    FIELD() Handle<engine::Object> titles;  // or what the open tab is about, each named after one,
    FIELD(0) Handle<UISprite> about;        // and beside it his team's emblem, which leads there, too
    FIELD() Handle<engine::Object> tabs;
    BUTTON(Dismiss) Event<> ClosePressed;
    BUTTON(ShowTeam) Event<> AboutPressed;
};

class COMPONENT() AboutMyTeamView : public views::UIView {
public:
    FIELD() Handle<TeamEntry> card;
    FIELD() Handle<engine::Object> ownerButtons, memberButtons;
    BUTTON(Dismiss) Event<> ClosePressed;
    BUTTON(Edit) Event<> EditPressed;
    BUTTON(Leave) Event<> LeavePressed;
};

class COMPONENT() AboutOtherTeamView : public views::UIView {
public:
    FIELD() Handle<TeamEntry> card;
    FIELD() Handle<views::ListWidget> members;
    FIELD() Handle<views::AnimatedButton> join;
    BUTTON(Dismiss) Event<> ClosePressed;
    BUTTON(Join) Event<> JoinPressed;
};

class COMPONENT() LeaveView : public views::UIView {
public:
    FIELD() Handle<UISprite> emblem;
    FIELD() Handle<UILabel> team, words;
    BUTTON(LeaveTeam) Event<> YesPressed;
    BUTTON(DoNotLeaveTeam) Event<> NoPressed;
};

class COMPONENT() SwitchTeamView : public views::UIView {
public:
    FIELD() Handle<UISprite> from, to;
    FIELD() Handle<UILabel> fromName, toName, words;
    BUTTON(SwitchTeam) Event<> YesPressed;
    BUTTON(DoNotSwitchTeam) Event<> NoPressed;
};

}  // namespace features::teams
