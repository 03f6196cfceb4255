#pragma once

// The chat on screen. Nothing moves under the player's eyes: what comes in while he points at a row, or moves the list, is
// shown once he is done. The list begins with the newest rows, and goes on with older ones when he has come to its top.

#include "game/features/teams/chat/Chat.h"
#include "game/features/teams/window/TeamWindow.h"
#include "game/ui/InputFields.h"

namespace features::teams {

// A message, as high as its words.
class COMPONENT() REQUIRES(ui::UIElement) ChatEntry : public Component {
public:
    FIELD(0) Handle<accounts::UserImageWidget> face;
    FIELD(0) Handle<UILabel> nameLabel, wordsLabel, dateLabel;
    void Show(const ChatMessageDTO& message, const MyTeam& mine);

protected:
    void Created() override;

private:
    float plainHeight = 0;  // with one line
};

// What stands among the words besides, such as a request for help; for whoever adds it.
struct ChatRow {
    engine::DateTime Time;
    views::ListRow Row;
};
struct ChatRows {
    using Source = std::function<void(std::vector<ChatRow>&)>;
    std::vector<Source> Sources;
    std::function<bool()> CanAskForHelp = [] { return false; };
    // To the chat. What waits for him there stands below all that was said before: after a day nobody looks so far up.
    engine::DateTime CameAt;
    Event<> HelpWanted;                   // the player has pressed "Ask for help"
    Event<const std::string&> Wanted;     // raise it for a row that he shall see
    Event<> Spoke;                        // raise it once he has asked: he sees his own words, at the end
    Event<views::ListWidget&> Shown;      // all rows are as the chat is now
    int Holders = 0;                      // so many point at a row, or show what becomes of it: all stay as they are
    Routine<> Hold(Routine<> action);     // what the player does with one, or above the list
    Routine<> HoldWhile(Routine<> show);  // such as coins that rise out of one
};

class COMPONENT() ChatTabButton : public Component {
public:
    FIELD() Handle<UILabel> onlineLabel;
    FIELD() Handle<engine::Object> news;
};

class COMPONENT() ChatTabContent : public Component {
public:
    FIELD() Handle<views::ListWidget> list;
    FIELD() Handle<engine::Object> choices, writing;  // below the list: one of them
    FIELD() Handle<ui::InputFieldsForm> form;
    BUTTON(WriteMessage) Event<> WritePressed;
    BUTTON(SendMessage) Event<> SendPressed;
    BUTTON(AskForHelp) Event<> AskPressed;
};

class COMPONENT() ReportChatMessagePopup : public views::PopupWidget {
public:
    BUTTON(ReportMessage) Event<> ReportPressed;
};

class ChatTab final : public views::TabContent {
public:
    ChatTab(TeamAssets& assets, Chat& chat, ChatRows& others, MyTeam& mine, TeamCalls& calls);
    void Shown() override;
    void Hidden() override;

private:
    static constexpr size_t rowsAtOnce = 150;
    Routine<> Follow();  // as soon as nothing holds the list
    Routine<> Age();
    Routine<> ShowThatItAsks();
    bool NoteComing();  // true: he was away
    void Refresh();
    void ShowChoices();
    void NoteRead();  // if he sees the newest words
    void ShowOlder();
    void JumpTo(const std::string& row);
    std::vector<ChatRow> NewestRows();
    void Greet(const std::vector<std::string>& rows);
    void BeginWriting();
    void EndWriting();
    void Send();
    void Press(const std::string& message, Object& row);
    Routine<> Report();
    ui::InputField& Field() const { return *content.form->fields.at(0); }

    TeamAssets& assets;
    Chat& chat;
    ChatRows& others;
    MyTeam& mine;
    TeamCalls& calls;
    ChatTabContent& content;
    ReportChatMessagePopup& popup;  // beside a message that was pressed
    std::string picked;
    bool hasSpoken = false;
    size_t mostRows = rowsAtOnce;
    bool hasOlder = false;    // than those that are shown
    engine::DateTime newest;  // time of the last row that was shown
    int64_t refreshed = 0;    // when the list was; seconds since 1970
    Fiber following, aging, asking, reporting;
    On news, write, written, cancelled, sent, said, asked, wanted, spoke, stopped, pressed, reported;
};

struct ChatSystem : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        TeamAssets& assets;
        MyTeam& mine;
        TeamCalls& calls;
        ConfigurationService& configuration;
        analytics::IAnalytics& analytics;
        TeamWindow& window;
        views::TabFactoryRegistry& tabs;
        accounts::ProfileAccess& profiles;
    } needs;
    PROVIDES Chat chat{needs.backend,  needs.mine,    needs.calls,         needs.profiles,
                       needs.settings, needs.storage, needs.configuration, needs.analytics};
    PROVIDES ChatRows rows;
    Handle<ChatTabButton> button;
    composition::Step registration{[this] { AddTab(); }};
    On opened{needs.window.Opened, [this] { chat.SetOpen(true); }};
    On closed{needs.window.Closed, [this] { chat.SetOpen(false); }};
    On heard{chat.Updated, [this] { ShowNews(); }}, read{chat.WasRead, [this] { ShowNews(); }},
        changed{needs.mine.Changed, [this] { ShowNews(); }};

private:
    void AddTab();
    void ShowNews() const;  // on the tab's button
};

}  // namespace features::teams
