/*
 * Shows the chat as a list of rows, with a field to write in and a popup to report messages.
 * Chat's Updated starts Follow, which waits until the list may be disturbed and then calls
 * Refresh; NewestRows mixes the visible messages with rows from other features and sorts them by
 * time. At most mostRows are shown, a number that grows when he scrolls to the top. What he writes
 * goes out through Chat, and what failed comes back into the field.
 */
#include "game/features/teams/chat/ChatTab.h"

#include "engine/base/Text.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"

namespace features::teams {

// ---- A message ----

void ChatEntry::Created() { plainHeight = ui::GetElementSize(GetObject()).y; }

void ChatEntry::Show(const ChatMessageDTO& message, const MyTeam& mine) {
    if (face && message.Sender) face->Show(AvatarOf(*message.Sender));
    if (nameLabel) accounts::ShowName(*nameLabel, message.Sender ? message.Sender->UserName : "");
    if (dateLabel) dateLabel->SetText(AgeText(mine.SecondsSince(message.CreatedAt)));
    const std::string words = TextOf(message);
    // The date above is set at every call, but fitting is needed only for new words. It starts
    // from plainHeight, so heights don't add up from one fitting to the next.
    if (wordsLabel->text == words) return;
    wordsLabel->SetText(words);
    views::FitRowToWords(GetObject(), *wordsLabel, plainHeight);
}

Routine<> ChatRows::Hold(Routine<> action) {
    // A count, since several actions may hold the rows at once; OnExit brings it down even when
    // the routine is ended early.
    ++Holders;
    OnExit done{[this] { --Holders; }};
    co_await std::move(action);
}

Routine<> ChatRows::HoldWhile(Routine<> show) {
    constexpr float untilCoinsHaveRisen = 1.1f;
    return Hold(FiberHelper::RunParallel(std::move(show), FiberHelper::Wait(untilCoinsHaveRisen)));
}

// ---- The tab ----

ChatTab::ChatTab(TeamAssets& assets, Chat& chat, ChatRows& others, MyTeam& mine, TeamCalls& calls)
    : TabContent(assets.GetTemplate("TeamChatAssets/ChatTabContent")->Create()),
      assets(assets),
      chat(chat),
      others(others),
      mine(mine),
      calls(calls),
      content(*object->Get<ChatTabContent>()),
      popup(assets.Create<ReportChatMessagePopup>("TeamChatAssets/ReportChatMessagePopup")),
      news(chat.Updated, [this] { following.Start(Follow()); }),
      write(content.WritePressed, [this] { BeginWriting(); }),
      written(content.form->Submit, [this](const std::string&) { Send(); }),
      cancelled(content.form->GetObject().Get<ui::KeyboardHandler>()->Cancelled,
                [this](const std::string& text) {
                    if (!text.empty()) return;  // it stays there, to be sent or gone on with
                    // He has emptied the field, so the queue is stored without the words that were
                    // put back there.
                    this->chat.ForgetTaken();
                    EndWriting();
                }),
      sent(content.SendPressed, [this] { Send(); }),
      said(chat.Said, [this] { hasSpoken = true; }),
      asked(content.AskPressed, [this] { this->others.HelpWanted.Raise(); }),
      wanted(others.Wanted, [this](const std::string& row) { JumpTo(row); }),
      spoke(others.Spoke, [this] { hasSpoken = true; }),
      stopped(content.list->StoppedMoving,
              [this] {
                  NoteRead();
                  ShowOlder();
              }),
      pressed(content.list->EntryPressed, [this](const std::string& message, Object& row) { Press(message, row); }),
      reported(popup.ReportPressed, [this] { reporting.Start(Report()); }) {
    popup.GetObject().SetParent(object.Get(), engine::Keep::Local);
    popup.GetObject().SetLayerBelow(object->layer);
    popup.Hide();
    ShowChoices();
    if (chat.Messages().empty())
        content.list->ShowLoadingGraphics();
    else
        Refresh();
    aging.Start(Age());
}

void ChatTab::Shown() {
    // SetRead asks the service at once. It must come before ShowThatItAsks, which ends as soon as
    // nothing is being asked.
    chat.SetRead(true);
    NoteRead();
    asking.Start(ShowThatItAsks());
}

// What he reads may be old. An answer that comes at once needs no sign.
Routine<> ChatTab::ShowThatItAsks() {
    if (!chat.Messages().empty()) co_await Wait{0.3f};
    while (chat.IsAsking()) {
        content.list->loadingGraphicsPivot->SetActive(true);
        co_await Frame{};
    }
    content.list->HideLoadingGraphics();
}

void ChatTab::Hidden() {
    EndWriting();
    chat.SetRead(false);
}

Routine<> ChatTab::Follow() {
    // A rebuild now would disturb his scrolling, the open popup or an action that holds the rows.
    // An empty list has no rows to protect, so holders don't delay it.
    while (content.list->IsMoving() || popup.GetObject().IsActive() || (others.Holders > 0 && !content.list->IsEmpty()))
        co_await Frame{};
    // At the bottom the list may shrink to its first size again; higher up, that could remove the
    // older rows he is reading.
    if (content.list->IsAtBottom()) mostRows = rowsAtOnce;
    Refresh();
    if (!content.writing->IsActive() && Field().Typed().empty())  // the chat has answered, and doesn't have it
        if (const std::string unsaid = chat.TakeUnsaid(); !unsaid.empty()) Field().SetText(unsaid);
}

// Also while nobody writes. No frames pass while the phone is locked, but time does.
Routine<> ChatTab::Age() {
    constexpr int64_t aMinute = 60;
    for (;;) {
        co_await Wait{1};
        // With refreshed at 1000 the list is due from 1060 on. A Follow that is still waiting
        // isn't started again.
        const bool isOld = refreshed > 0 && mine.Now() >= refreshed + aMinute;
        if (isOld && following.IsTerminated()) following.Start(Follow());
    }
}

void ChatTab::NoteRead() {
    if (content.list->IsAtBottom()) chat.NoteRead();
}

void ChatTab::ShowOlder() {
    if (!hasOlder || !content.list->IsAtTop()) return;
    mostRows += rowsAtOnce;
    Refresh();
}

void ChatTab::JumpTo(const std::string& row) {
    if (!content.list->Find(row) && hasOlder) {
        mostRows = chat.Messages().size() + rowsAtOnce;  // all
        Refresh();
    }
    content.list->JumpTo(row);
}

// As many as may be shown, the oldest first.
std::vector<ChatRow> ChatTab::NewestRows() {
    std::vector<ChatRow> all;
    hasOlder = false;
    for (auto& message : chat.Messages() | std::views::reverse) {
        if (chat.IsHidden(message)) continue;
        // Only a visible message gets here, so hidden ones take up no room. With mostRows at 50,
        // the 51st visible message sets hasOlder and ends the search.
        if ((hasOlder = all.size() == mostRows)) break;
        const bool isOwn = message.Sender && message.Sender->Id == mine.ProfileId();
        const char* look = message.Type == "system" ? "TeamChatAssets/ListEntries/SystemChatMessage"
                           : isOwn                  ? "TeamChatAssets/ListEntries/MyPlainChatMessage"
                                                    : "TeamChatAssets/ListEntries/OtherPlainChatMessage";
        // The row keeps its own copy of the message, because it may be drawn after the chat has
        // changed its list.
        all.push_back({TimeOf(message.CreatedAt),
                       {message.Id, assets.GetTemplate(look),
                        [message, &mine = mine](Object& row, int) { row.Get<ChatEntry>()->Show(message, mine); }}});
    }
    std::ranges::reverse(all);
    for (auto& add : others.Sources) add(all);
    std::ranges::stable_sort(all, {}, &ChatRow::Time);
    // 45 messages and 10 other rows with a limit of 50 lose the 5 oldest, and hasOlder becomes
    // true though the loop found no more messages. What the loop found stays true.
    hasOlder |= all.size() > mostRows;
    if (all.size() > mostRows) all.erase(all.begin(), all.end() - static_cast<ptrdiff_t>(mostRows));
    return all;
}

// The service may hide one of them while he reads; the other one then stands in the middle.
void ChatTab::ShowChoices() {
    Object &message = *content.choices->FindChild("message"), &ask = *content.choices->FindChild("ask");
    message.SetActive(!chat.IsHidden(ChatMessageType::Plain));
    ask.SetActive(others.CanAskForHelp());
    Vec3 place = content.choices->transform.LocalPosition();
    // A lone choice is brought to the middle by moving the parent the opposite way: if only ask is
    // active and stands at 120, the parent goes to -120.
    place.x = message.IsActive() == ask.IsActive() ? 0 : -(ask.IsActive() ? ask : message).transform.LocalPosition().x;
    content.choices->transform.SetLocalPosition(place);
}

// The list is made anew each minute, unless the game was closed or put away.
bool ChatTab::NoteComing() {
    constexpr int64_t away = 300;
    const int64_t now = mine.Now();
    // This also starts the count anew, so it may be called just once per Refresh. After a list
    // made at 1000, one made at 1060 gives false and one made at 1400 gives true.
    if (now - std::exchange(refreshed, now) < away) return false;
    others.CameAt = engine::DateTime::FromUnix(static_cast<double>(now));
    return true;
}

void ChatTab::Refresh() {
    ShowChoices();
    // hasSpoken stands first so that it is cleared at each refresh. The list is asked before the
    // new rows go in, as they change where the bottom is.
    const bool seesNewest = std::exchange(hasSpoken, false) || content.list->IsEmpty() || content.list->IsAtBottom();
    std::vector<views::ListRow> rows;
    std::vector<std::string> fresh;  // since the last time
    // After a long absence this is the default time, and nothing counts as fresh. Otherwise, with
    // newest at 10:00, a row from 10:01 is fresh and one from 9:58 is not, even if it arrived just
    // now.
    const engine::DateTime before = NoteComing() ? engine::DateTime() : newest;
    for (auto& row : NewestRows()) {
        if (before > engine::DateTime() && row.Time > before) fresh.push_back(row.Row.Id);
        newest = std::max(newest, row.Time);
        rows.push_back(std::move(row.Row));
    }
    content.list->HideLoadingGraphics();
    content.list->Refresh(std::move(rows));
    if (seesNewest) content.list->JumpToBottom();
    // A tab that is out of sight neither greets nor marks anything as read.
    if (seesNewest && object->IsActive()) {
        Greet(fresh);
        chat.NoteRead();
    }
    others.Shown.Raise(*content.list);
}

static Routine<> PopUp(Handle<Object> row) {
    co_await FiberAnimation::Animate(0.25f, [row](float part) {
        const float size = 0.7f + 0.3f * part + 0.08f * std::sin(part * 3.14159f);  // a little over
        if (row) row->transform.SetLocalScale({size, size, 1});
    });
}

// What comes in while he reads pops up, and is heard. All that was there when he came stays still.
void ChatTab::Greet(const std::vector<std::string>& rows) {
    for (auto& id : rows) FiberCtrl::Pool.Run(PopUp(content.list->Find(id)), false);
    if (!rows.empty()) audio::Sounds::Play("Message");
}

// Only what others write has a button.
void ChatTab::Press(const std::string& message, Object& row) {
    // The id is kept and not the row, which a refresh may replace before he has decided.
    picked = message;
    popup.Toggle(*content.list, row);
}

Routine<> ChatTab::Report() {
    const bool isSure = co_await calls.Confirm(
        L::Get("Report Message"),
        L::Get("Are you sure you want to report this message? Reporting the message will remove it from your chat."),
        L::Get("Yes"), L::Get("No"));
    if (!isSure) {
        if (Object* row = content.list->Find(picked)) popup.Toggle(*content.list, *row);  // as it was
        co_return;
    }
    // Looked up only now, since the chat may have changed while he was asked; if the message is
    // gone, nothing is reported.
    const auto message = std::ranges::find(chat.Messages(), picked, &ChatMessageDTO::Id);
    if (message == chat.Messages().end()) co_return;
    // Hidden first, because Report raises Updated, and Follow waits for as long as the popup is
    // active.
    popup.Hide();
    chat.Report(ChatMessageDTO(*message));
}

void ChatTab::BeginWriting() {
    content.choices->SetActive(false);
    content.writing->SetActive(true);
    Field().Selected.Raise(Field());
}

void ChatTab::EndWriting() {
    content.form->GetObject().Get<ui::KeyboardHandler>()->Hide();
    content.writing->SetActive(false);
    content.choices->SetActive(true);
}

void ChatTab::Send() {
    const std::string words = Field().Typed();
    Field().SetText("");
    EndWriting();
    const auto said = foundation::Trim(words);
    // Blank text sends nothing and, like emptying the field, gives up the words that were put
    // back.
    if (said.empty()) return chat.ForgetTaken();
    chat.Say(std::string(said));
}

// ---- What it is part of ----

void ChatSystem::AddTab() {
    needs.window.news.push_back([this] { return chat.HasNews(); });
    needs.tabs.Register(
        {.Identifier = "CHAT",
         .Button = [this]() -> Object& {
             button = needs.assets.GetTemplate("TeamChatAssets/ChatTabButton")->Create<ChatTabButton>();
             ShowNews();
             return button->GetObject();
         },
         .Content = [this] { return std::make_unique<ChatTab>(needs.assets, chat, rows, needs.mine, needs.calls); }});
}

void ChatSystem::ShowNews() const {
    if (!button) return;
    const int online = chat.OnlineMembers();
    // The two numbers are fetched separately and may disagree: 6 online with 5 known members shows
    // "6/6" rather than "6/5".
    button->onlineLabel->SetText(fmt::format("{}/{}", online, std::max(online, needs.mine.Get().MembersCount)));
    button->news->SetActive(chat.HasNews());
}

}  // namespace features::teams
