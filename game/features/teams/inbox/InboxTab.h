#pragma once

// The inbox on screen, and how often the service is asked for what is new.

#include "game/composition/LifeCycle.h"
#include "game/features/teams/inbox/Mail.h"
#include "game/features/teams/window/TeamWindow.h"

namespace economy {
class VisualInventory;
}

namespace features::teams {

class COMPONENT() LetterEntry : public Component {
public:
    FIELD(0) Handle<accounts::UserImageWidget> face;
    FIELD(0) Handle<UISprite> emblem;
    FIELD() Handle<UILabel> nameLabel, wordsLabel;
    FIELD(0) Handle<UILabel> lives;
    FIELD(0) Handle<views::AnimatedButton> claim;
    FIELD() engine::Curve animationCurve;  // it shrinks as the lives are taken: over seconds, until its last key
    BUTTON(Accept) Event<> AcceptPressed;
    BUTTON(Reject) Event<> RejectPressed;
    FIELD(0) Handle<engine::Object> answers;  // the buttons
    void Show(const TeamAssets& assets, const Letter& letter, bool hasRoom) const;
    std::vector<On> presses;
};

class COMPONENT() InboxTabButton : public Component {
public:
    FIELD() Handle<engine::Object> news;
};

class COMPONENT() InboxTabContent : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
    FIELD() Handle<engine::Object> empty;
    FIELD() Handle<UILabel> info;  // what comes here, while nothing is there
};

class InboxTab final : public views::TabContent {
public:
    InboxTab(TeamWindow& window, Mail& mail, economy::VisualInventory& shown);
    void Shown() override;
    void Hidden() override { mail.isRead = false; }

private:
    Routine<> Fetch();
    void Refresh();
    std::vector<Letter> InOrder(std::vector<Letter> letters) const;
    void NoteOrder(const std::vector<views::ListRow>& rows);
    void Press(const Letter& letter, bool accepts, Handle<LetterEntry> entry);
    Routine<> TakeLives(Handle<LetterEntry> entry);
    Routine<> FlyLives();
    TeamWindow& window;
    Mail& mail;
    economy::VisualInventory& shown;
    InboxTabContent& content;
    std::vector<std::string> order;           // of the rows, since he looks
    double movedAt = -1;                      // when another one came to lie where one had been
    bool isAsking = false;                    // he has opened it, and there is no answer yet
    bool isTaking = false;                    // the entry with the lives goes just now
    Vec3 taken{};                             // where he has last taken lives
    std::vector<RewardGiver::Granted> lives;  // that have yet to fly
    Fiber fetching, taking, flying;
    On changed, hasRoom, pressed, arrived;
};

struct InboxSystem : composition::SystemComposer {
    struct Needs {
        Mail& mail;
        TeamAssets& assets;
        TeamWindow& window;
        views::TabFactoryRegistry& tabs;
        composition::ApplicationLifeCycleEvents& life;
        economy::VisualInventory& shown;
    } needs;
    Handle<InboxTabButton> button;
    Fiber polling;
    composition::Step registration{[this] { AddTab(); }};
    On booted{needs.life.BootCompleted, [this] { polling.Start(Poll()); }};
    On foreground{needs.life.ApplicationWillEnterForeground, [this] { polling.Start(Poll()); }};
    On opened{needs.window.Opened, [this] { polling.Start(Poll()); }};
    On closed{needs.window.Closed, [this] { polling.Start(Poll()); }};
    On changed{needs.mail.Changed, [this] { ShowNews(); }};

private:
    void AddTab();
    void ShowNews();
    Routine<> Poll();
};

}  // namespace features::teams
