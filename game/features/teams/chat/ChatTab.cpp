#include "game/features/teams/chat/ChatTab.h"

#include "engine/base/Text.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::teams {

// ---- A message ----

void ChatEntry::Created() { plainHeight = ui::GetElementSize(GetObject()).y; }

void ChatEntry::Show(const ChatMessageDTO& message, const MyTeam& mine) {
    if (face && message.Sender) face->Show(AvatarOf(*message.Sender));
    if (nameLabel) accounts::ShowName(*nameLabel, message.Sender ? message.Sender->UserName : "");
    if (dateLabel) dateLabel->SetText(AgeText(mine.SecondsSince(message.CreatedAt)));
    const std::string words = TextOf(message);
    if (wordsLabel->text == words) return;
    wordsLabel->SetText(words);
    views::FitRowToWords(GetObject(), *wordsLabel, plainHeight);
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
      news(chat.Updated,
           [this] {
               if (!content.list->IsMoving() && !popup.GetObject().IsActive() && !this->others.IsHeld) Refresh();
           }),
      write(content.WritePressed, [this] { BeginWriting(); }),
      written(content.form->Submit, [this](const std::string&) { Send(); }),
      cancelled(content.form->GetObject().Get<ui::KeyboardHandler>()->Cancelled,
                [this](const std::string& text) {
                    if (text.empty()) EndWriting();  // else it stays there, to be sent or gone on with
                }),
      sent(content.SendPressed, [this] { Send(); }),
      asked(content.AskPressed, [this] { this->others.HelpWanted.Raise(); }),
      wanted(others.Wanted, [this](const std::string& row) { content.list->JumpTo(row); }),
      spoke(others.Spoke, [this] { hasSpoken = true; }),
      pressed(content.list->EntryPressed, [this](const std::string& message, Object& row) { Press(message, row); }),
      reported(popup.ReportPressed, [this] { reporting.Start(Report()); }) {
    popup.GetObject().SetParent(object.Get(), engine::Keep::Local);
    popup.GetObject().SetLayerBelow(object->layer);
    popup.Hide();
    using enum ChatMessageType;
    content.choices->FindChild("message")->SetActive(!chat.IsHidden(Plain));
    content.choices->FindChild("ask")->SetActive(!chat.IsHidden(LifeRequest) || !chat.IsHidden(BoosterRequest));
    if (chat.Messages().empty())
        content.list->ShowLoadingGraphics();
    else
        Refresh();
}

void ChatTab::Hidden() {
    EndWriting();
    chat.SetRead(false);
}

void ChatTab::Refresh() {
    const bool seesNewest = std::exchange(hasSpoken, false) || content.list->IsEmpty() || content.list->IsAtBottom();
    std::vector<ChatRow> all;
    for (auto& message : chat.Messages()) {
        if (chat.IsHidden(message)) continue;
        const bool isOwn = message.Sender && message.Sender->Id == mine.ProfileId();
        const char* look = message.Type == "system" ? "TeamChatAssets/ListEntries/SystemChatMessage"
                           : isOwn                  ? "TeamChatAssets/ListEntries/MyPlainChatMessage"
                                                    : "TeamChatAssets/ListEntries/OtherPlainChatMessage";
        all.push_back({message.CreatedAt,
                       {message.Id, assets.GetTemplate(look),
                        [message, &mine = mine](Object& row, int) { row.Get<ChatEntry>()->Show(message, mine); }}});
    }
    for (auto& add : others.Sources) add(all);
    std::ranges::stable_sort(all, {}, &ChatRow::CreatedAt);
    std::vector<views::ListRow> rows;
    std::vector<std::string> ids;
    for (auto& row : all) {
        ids.push_back(row.Row.Id);
        rows.push_back(std::move(row.Row));
    }
    content.list->HideLoadingGraphics();
    content.list->Refresh(std::move(rows));
    if (seesNewest) content.list->JumpToBottom();
    Greet(ids, seesNewest);
    others.Shown.Raise(*content.list);
}

static Routine<> PopUp(Handle<Object> row) {
    co_await FiberAnimation::Animate(0.25f, [row](float part) {
        const float size = 0.7f + 0.3f * part + 0.08f * std::sin(part * 3.14159f);  // a little over
        if (row) row->transform.SetLocalScale({size, size, 1});
    });
}

// What comes in while he reads pops up, and is heard. All that was there when he came stays still.
void ChatTab::Greet(const std::vector<std::string>& rows, bool areInSight) {
    const bool hasJustCome = known.empty();
    bool isHeard = false;
    for (auto& id : rows) {
        if (!known.insert(id).second || hasJustCome || !areInSight || !object->IsActive()) continue;
        FiberCtrl::Pool.Run(PopUp(content.list->Find(id)), false);
        isHeard = true;
    }
    if (isHeard) audio::Sounds::Play("Message");
}

// Only what others write has a button.
void ChatTab::Press(const std::string& message, Object& row) {
    picked = message;
    popup.Toggle(*content.list, row);
}

Routine<> ChatTab::Report() {
    const bool isSure = co_await calls.Confirm(
        L::Get("Report Message"),
        L::Get("Are you sure you want to report this message? Reporting the message will remove it from your chat."),
        L::Get("Yes"), L::Get("No"));
    const auto message = std::ranges::find(chat.Messages(), picked, &ChatMessageDTO::Id);
    if (!isSure || message == chat.Messages().end()) co_return;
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
    std::string words = Field().Typed();
    EndWriting();
    if (words.empty() || !speaking.IsTerminated()) return;
    speaking.Start([](this auto, ChatTab& tab, std::string words) -> Routine<> {
        if (!co_await tab.chat.Say(std::move(words))) co_return;  // what he wrote stays in the field
        tab.Field().SetText("");
        tab.hasSpoken = true;
    }(*this, std::move(words)));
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
    button->onlineLabel->SetText(std::to_string(chat.OnlineMembers()));
    button->news->SetActive(chat.HasNews());
}

}  // namespace features::teams
