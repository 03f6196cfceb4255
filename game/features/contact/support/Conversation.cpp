#include "game/features/contact/support/Conversation.h"

#include "engine/assets/Resources.h"
#include "game/foundation/Dates.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"

namespace features::support {

void MessageRenderer::Created() { plainHeight = ui::GetElementSize(GetObject()).y; }

void MessageRenderer::Render(const std::string& words, const std::string& date) {
    if (dateLabel) dateLabel->SetText(date);
    if (messageLabel->text == words) return;
    messageLabel->SetText(words);
    views::FitRowToWords(GetObject(), *messageLabel, plainHeight);
}

// What the service writes by itself is among the game's texts; all else stays as it is.
static std::string WordsOf(const Message& message) {
    return message.IsFromSupport() ? L::Get(message.Body) : message.Body;
}

static std::string DateOf(const Message& message) {
    const auto date = engine::DateTime::ParseAny(message.CreatedAt);
    return date ? GetPrettyDate(*date) : "";
}

Routine<> Conversation::Run() {
    view = &Create<ConversationView>("UserSupport/ConversationView");
    auto& form = *view->form;
    On updated{support.Updated, [this] { Render(); }};
    On replied{view->ReplyClicked, [this] { Reply(); }};
    On written{form.Submit, [this](const std::string&) { Reply(); }};
    Render();
    refreshing.Start(Refresh());
    co_await views::Ask<bool>(views, *view, views::Closes::InHandler, {{view->CloseClicked, true}});
}

Routine<> Conversation::Refresh() {
    co_await Frame{};  // the view comes first, then the gifts over it
    support.Send();
    if (!co_await support.Load()) co_return;
    support.ClaimGifts();
    co_await support.SetRead();
}

void Conversation::Reply() {
    const std::string words{Trim(view->Field().Typed())};
    view->form->GetObject().Get<ui::KeyboardHandler>()->Hide();
    if (words.empty()) return;
    view->Field().SetText("");
    view->Field().Deselect();
    support.Write(words);
    view->itemList->JumpToBottom();
}

void Conversation::Render() {
    if (!view) return;
    std::vector<views::ListRow> rows;
    const auto add = [&](std::string id, const char* look, std::string words, std::string date) {
        rows.push_back({std::move(id), engine::Resources::Load<Template>(std::string("UserSupport/Items/") + look),
                        [words, date](Object& row, int) { row.Get<MessageRenderer>()->Render(words, date); }});
    };
    const std::string name = support.UserName();
    add("greeting", "Support",
        name.empty() ? L::Get("Hello! How can I help you?") : L::Format("Hello, {0}! How can I help you?", name), "");
    for (auto& message : support.messages)
        if (!message.IsSilent)
            add(message.Id, message.IsFromSupport() ? "Support" : "User", WordsOf(message), DateOf(message));
    for (auto& letter : support.Waiting()) add(letter.Id, "User", letter.Body, L::Get("on its way"));
    const bool isFirst = view->itemList->IsEmpty(), seesNewest = isFirst || view->itemList->IsAtBottom();
    view->itemList->Refresh(std::move(rows));
    if (seesNewest) view->itemList->JumpToBottom();
}

}  // namespace features::support
