#pragma once

// Requests for help in the chat, and the choice of what to ask for.

#include "game/features/teams/chat/ChatTab.h"
#include "game/features/teams/help/Help.h"
#include "game/foundation/FiberRunner.h"
#include "game/views/Progress.h"

namespace features::teams {

// For how long boosters last, once so many have helped; stands on the bar.
class COMPONENT() HelpTier : public Component {
public:
    FIELD() Handle<engine::Object> own, other, done;
    FIELD() Handle<UILabel> time;
};

class COMPONENT() PleaEntry : public Component {
public:
    FIELD(0) Handle<accounts::UserImageWidget> face;
    FIELD(0) Handle<UILabel> nameLabel, dateLabel;
    FIELD() Handle<views::AnimatedProgressBar> bar;
    FIELD() float progressBarAnimationTime = 0.4f;
    FIELD(0) Handle<UILabel> helped, gift;  // how many have, and what it brings
    FIELD(0) Handle<views::AnimatedButton> help, claim;
    FIELD(0) std::vector<Handle<UISprite>> items;  // places for the boosters that it is about
    FIELD() Handle<UILabel> info;                  // says what it is good for; a press on the row shows and hides it
    HANDLER void ToggleInfo(ui::UIEvent);
    BUTTON(GiveHelp) Event<> HelpPressed;
    BUTTON(Claim) Event<> ClaimPressed;

    void Show(const Plea& plea, const Help& rules, const engine::Template& tierLook);
    void ShowGiven(bool isGiven, const Help& rules) const;  // by the player
    std::vector<On> presses;

private:
    void ShowTiers(const Plea& plea, bool isOwn, const engine::Template& look);
    std::vector<Handle<HelpTier>> tiers;
};

class COMPONENT() RequestSelectorView : public views::UIView {
public:
    FIELD() Handle<UILabel> amount;  // of lives
    FIELD() Handle<engine::Object> lives, boosters;
    FIELD() std::vector<Handle<UISprite>> items;  // places for the boosters that one gets
    FIELD() Handle<views::AnimatedButton> askForLives, askForBoosters;
    BUTTON(AskForLives) Event<> LivesPressed;
    BUTTON(AskForBoosters) Event<> BoostersPressed;
    BUTTON(CloseButtonClicked) Event<> ClosePressed;
};

struct HelpSystem : composition::SystemComposer {
    struct Needs {
        TeamAssets& assets;
        TeamsAccess& access;
        MyTeam& mine;
        TeamCalls& calls;
        TeamWindow& window;
        Chat& chat;
        ChatRows& rows;
        accounts::Inbox& inbox;
        economy::LivesManager& lives;
        economy::InventoryService& inventory;
        RewardGiver& rewards;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
    } needs;
    PROVIDES Help help{{needs.access, needs.mine, needs.calls, needs.inbox, needs.lives, needs.inventory, needs.rewards,
                        needs.analytics, needs.settings, needs.storage}};
    Fiber action;
    FiberRunner thanking{};
    std::set<std::string> thanked;  // for which requests he is thanked just now
    composition::Step rows{[this] {
        needs.rows.Sources.emplace_back([this](std::vector<ChatRow>& rows) { AddPleas(rows); });
        needs.window.joining.untaken.emplace_back([this] { return !RequestToClaim().empty(); });
        needs.rows.CanAskForHelp = [this] { return CanAskFor(HelpKind::Lives) || CanAskFor(HelpKind::Boosters); };
    }};
    On wanted{needs.rows.HelpWanted, [this] { Do(Choose()); }};
    On opened{needs.window.Opened, [this] {
                  help.LimitPauses();
                  if (!help.Unheard().empty()) Do(Claim(help.Unheard(), Help::Claims::SinceLastRun));
              }};

private:
    void Do(Routine<> next) {
        if (action.IsTerminated()) action.Start(needs.rows.Hold(std::move(next)));
    }
    bool IsHidden(HelpKind kind) const {  // by the service
        return needs.chat.IsHidden(kind == HelpKind::Lives ? ChatMessageType::LifeRequest
                                                           : ChatMessageType::BoosterRequest);
    }
    bool CanAskFor(HelpKind kind) const;
    void AddPleas(std::vector<ChatRow>& rows);
    void Add(std::vector<ChatRow>& rows, Plea plea);
    Routine<> Choose();
    Routine<std::optional<HelpKind>> ChooseKind();
    std::string RequestToClaim() const;  // his own, with boosters in it; empty if there is none
    Routine<> ShowPause(Handle<views::AnimatedButton> button, HelpKind kind);
    Routine<> SayInboxFull();
    Routine<> Give(Plea plea, Handle<PleaEntry> entry);
    Routine<> Thank(RewardGiver::Granted thanks, Plea plea, Handle<PleaEntry> entry);
    Routine<> ShowHelp(Handle<PleaEntry> entry, Plea plea);
    Routine<> SayWhyNot(std::string plea);  // he can't claim it
    Routine<> Claim(std::string plea, Help::Claims when, Handle<PleaEntry> entry = {});
};

}  // namespace features::teams
