/*
 * Runs one showing of the support conversation. Run creates the view, connects its events and
 * those of the support object, and waits for the view to close, while fibers beside it load
 * letters, mark them as read and claim gifts. A change in the support object leads to Render,
 * which builds the whole list anew from the stored messages and the letters still waiting. AddRow
 * keeps what a press on a row does under the row's id, where Press finds it. Dialogs share one
 * fiber, so a second one can't open over the first.
 */
#include "game/features/contact/support/Conversation.h"

#include "engine/assets/Resources.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "game/features/contact/support/Pictures.h"
#include "game/features/contact/support/Rows.h"
#include "game/foundation/Dates.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace features::support {

using engine::Texture;

// ---- The talk ----

Routine<> Conversation::Run() {
    view = &Create<ConversationView>("UserSupport/ConversationView");
    On updated{support.Updated, [this] { Updated(); }};
    On replied{view->ReplyClicked, [this] { Reply(); }};
    On written{view->form->Submit, [this](const std::string&) { Reply(); }};
    On refused{support.Refused, [this] { telling.Start(TellOfRefusal()); }};
    On picture{view->ImageSelectorClicked, [this] { Open(SendPicture()); }};
    On pressed{view->itemList->EntryPressed, [this](const std::string& row, Object&) { Press(row); }};
    On typing{view->form->InputChanged, [this](const std::string& words) { support.draft = words; }};
    // The draft is kept in the support object, not in this showing, so words typed before the view
    // was closed are there again the next time.
    if (!support.draft.empty()) view->Field().SetText(support.draft);
    Render();
    waiting.Start(ShowThatItWaits());
    refreshing.Start(Refresh());
    co_await views::Ask<bool>(services.views, *view, {{view->ViewClosed, true}});
    support.ClaimGifts(true);  // of what he has seen, also if that was for a moment only
}

bool Conversation::IsBusy() const {
    // Without a view only the dialog counts, and the field and the indicator aren't touched.
    return !dialog.IsTerminated() || (view && (view->Field().IsWritten() || view->loadingIndicator->IsActive()));
}

Routine<> Conversation::TellOfRefusal() {
    while (!dialog.IsTerminated()) co_await Frame{};  // he looks at something else
    // Both the event and Refresh start this routine. Taking the flag back while reading it means
    // one refusal is told once. It is read only after the wait above, because Open would drop an
    // alert that comes while another dialog is up.
    if (!std::exchange(support.isRefusalNews, false)) co_return;
    // Only an empty field gets the draft back, so that newer words aren't overwritten.
    if (view->Field().Typed().empty()) view->Field().SetText(support.draft);
    Open(Alert(NotPossible()));
}

// For his letters, and then for what came with them.
Routine<> Conversation::ShowThatItWaits() const {
    for (; view; co_await Frame{}) view->ShowLoading(isLoading || !support.claiming.IsTerminated());
}

// Loads at once and then about every 30 seconds. Without a connection it goes on waiting in steps
// of 30: offline at 30 and 60 but online at 90, it loads next at 90. A failure is told in the
// first round only. The loop has no end of its own and lasts as long as its fiber.
Routine<> Conversation::Refresh() {
    co_await Frame{};                // the view comes first, then the gifts over it
    telling.Start(TellOfRefusal());  // of what he sent before
    for (bool isFirst = true;; isFirst = false) {
        support.Send();
        const bool isLoaded = co_await support.Load();
        // Cleared after a failure as well, otherwise the loading indicator would stay in the place
        // of the picture button.
        isLoading = false;
        if (isLoaded) {
            co_await Wait{1};  // he reads first what the gifts are for
            support.ClaimGifts(true);
        } else if (isFirst) {
            Open(Alert(NotPossible()));
        }
        do co_await Wait{30};
        while (engine::Phone::Get().Reachability() == 0);  // it could only fail again
    }
}

// Also what he never sees: else the service would send it again and again.
static bool HasUnread(const UserSupport& support) { return Contains(support.messages, false, &Message::IsRead); }

void Conversation::Updated() {
    Render();
    // One Read at a time is enough: its loop looks for unread messages again after each step, so
    // it also takes those that arrive while it runs.
    if (HasUnread(support) && reading.IsTerminated()) reading.Start(Read());
}

// Also what comes while he looks.
Routine<> Conversation::Read() {
    while (HasUnread(support)) {
        // A failure ends the routine instead of trying again at once. The messages stay unread,
        // and the next Updated starts it anew.
        if (!co_await support.SetRead()) co_return;
        co_await Wait{1};  // he reads first what the gifts are for
    }
    support.ClaimGifts(true);
}

void Conversation::Open(Routine<> wanted) {
    // A routine that comes while a dialog is open is dropped, not queued. Whoever can't afford
    // that has to wait first, as TellOfRefusal does.
    if (dialog.IsTerminated()) dialog.Start(std::move(wanted));
}

// ---- What he writes ----

void Conversation::Reply() {
    view->form->GetObject().Get<ui::KeyboardHandler>()->Hide();
    // Trimmed before the test, so a field with nothing but spaces sends nothing and doesn't ask
    // for a name either.
    const std::string words{Trim(view->Field().Typed())};
    if (words.empty()) return;
    if (support.UserName().empty())
        Open(SendNamed(words));
    else
        Send(words);
}

void Conversation::Send(const std::string& words) {
    // Cleared before the view is looked at: a letter sent after the view has gone must not come
    // back as a draft.
    support.draft.clear();
    support.Write(words);
    if (!view) return;
    view->Field().SetText("");
    view->Field().Deselect();
    view->itemList->JumpToBottom();
}

// Whoever doesn't say it keeps what he has written.
Routine<> Conversation::SendNamed(std::string words) {
    // The words are a copy that lives in this coroutine. Reply, whose local string they come from,
    // has returned long before the name is typed.
    if (co_await AskForName()) Send(words);
}

// The name is set only by submit. An empty one shows the error and leaves the view open, a real
// one closes it and so ends the wait below. If the player dismisses the view without submitting,
// the name is still empty and the result is false.
Routine<bool> Conversation::AskForName() {
    Handle<UserInformationInputView> question =
        &Create<UserInformationInputView>("UserSupport/UserInformationInputView");
    question->errorMessageLabel->SetText("");
    std::string name;
    const auto submit = [&] {
        name = Trim(question->form->fields.at(0)->Typed());
        if (name.empty()) return question->errorMessageLabel->SetText(L::Get("Please type your name."));
        question->CloseClicked();
    };
    On submitted{question->Submitted, submit};
    On begun{question->form->Selected, [&](auto&&...) { question->errorMessageLabel->SetText(""); }};
    On typed{question->form->Submit, [&](const std::string&) { submit(); }};
    co_await views::Ask<bool>(services.views, *question, {{question->ViewClosed, true}});
    if (name.empty()) co_return false;
    support.SetUserName(name);
    co_return true;
}

Routine<> Conversation::SendPicture() {
    if (support.UserName().empty() && !co_await AskForName()) co_return;
    const auto picture = co_await ChoosePicture(services.views);
    if (picture) support.SendPicture(picture->EncodePng());
    // The view may have been closed while he was choosing. The picture is sent all the same, only
    // the jump is left out.
    if (picture && view) view->itemList->JumpToBottom();
}

// ---- What he sees ----

// What the service writes by itself is among the game's texts.
std::string Conversation::WordsOf(const Message& message) const {
    if (!message.IsFromSupport()) return message.Body;
    const bool isTranslated = support.user.Load().PrefersTranslation && !message.BodyTranslated.empty();
    return isTranslated ? message.BodyTranslated : L::Get(message.Body);
}

// The choice is stored for the user and not for a single message, so one press switches all
// translated messages. The rows hold copies of their words, hence the new Render.
void Conversation::SwitchLanguage() {
    auto user = support.user.Load();
    user.PrefersTranslation = !user.PrefersTranslation;
    support.user.Save(user);
    Render();
}

static std::string DateOf(const Message& message) {
    // Render makes messages without this date out of letters that still wait. A date that can't be
    // parsed gives an empty text instead.
    if (message.CreatedAt.empty()) return L::Get("on its way");
    const auto date = engine::DateTime::ParseAny(message.CreatedAt);
    return date ? GetPrettyDate(*date) : "";
}

static Handle<engine::Template> Look(const std::string& name) {
    return engine::Resources::Load<engine::Template>("UserSupport/Items/" + name);
}

void Conversation::Render() {
    if (!view) return;
    const auto gap = [](const char* id) { return views::ListRow{id, Look("Gap"), [](Object&, int) {}}; };
    Rows rows{gap("top")};  // the first row and the last one keep clear of the wood
    const std::string name = support.UserName();
    const std::string greeting =
        name.empty() ? L::Get("Hello! How can I help you?") : L::Format("Hello, {0}! How can I help you?", name);
    rows.push_back({"greeting", Look("Support"),
                    [greeting](Object& row, int) { row.Get<MessageRenderer>()->Render(greeting, ""); }});
    // Silent messages are skipped before this is set, so the last visible message decides.
    bool hasLastWord = false;
    for (auto& message : support.messages) {
        if (message.IsSilent()) continue;
        AddRows(rows, message);
        hasLastWord = !message.IsFromSupport();
    }
    const auto waiting = support.Waiting();
    for (auto& letter : waiting) {
        // A letter that still waits is shown as a message without CreatedAt, which DateOf and
        // AddFile take as the sign that it hasn't been sent.
        Message own{.Id = letter.Id, .Sender = Message::USER, .Body = letter.Body};
        if (letter.HasPicture) own.FileAttachments = {{letter.FileOfPicture(), "image/png"}};
        AddRows(rows, own);
    }
    if (waiting.empty() && hasLastWord) rows.push_back({"sent", Look("SentResponse"), [](Object&, int) {}});
    rows.push_back(gap("bottom"));
    // Asked before Refresh, while the list still has its old rows. Somebody who has scrolled up to
    // older messages stays there, and only who was at the bottom is taken to the new end.
    const bool seesNewest = view->itemList->IsEmpty() || view->itemList->IsAtBottom();
    view->itemList->Refresh(std::move(rows));
    if (seesNewest) view->itemList->JumpToBottom();
}

static std::string NameOf(const backend::FileAttachment& file) {
    // For "a/b.pdf" the last slash is at 1, so the name starts at 2: "b.pdf". Without a slash,
    // npos + 1 wraps to 0 and the whole address is the name.
    return file.Name.empty() ? file.Url.substr(file.Url.rfind('/') + 1) : file.Name;
}

void Conversation::AddRow(Rows& rows, views::ListRow row, std::function<void()> press) {
    // The id is read here, before the row is moved away. A row built again under the same id
    // replaces its earlier action.
    presses[row.Id] = std::move(press);
    rows.push_back(std::move(row));
}

// The words, and what came with them.
void Conversation::AddRows(Rows& rows, const Message& message) {
    // The row ids come from the message: "m7" with gifts and two files gives "m7", "m7/gifts",
    // "m7/0" and "m7/1". They have to differ, as presses are found by them. A picture of the
    // player's own is shown without the words of its message.
    const bool isHis = !message.IsFromSupport();
    const bool isPicture = isHis && std::ranges::any_of(message.FileAttachments, &backend::FileAttachment::IsImage);
    if (!isPicture && !message.Body.empty()) AddWords(rows, message);
    AddGifts(rows, message);
    for (size_t i = 0; i < message.FileAttachments.size(); ++i)
        AddFile(rows, message, message.FileAttachments[i], fmt::format("{}/{}", message.Id, i));
    if (message.Backup && !isHis)
        AddRow(rows,
               {message.Id + "/backup", Look("Backup"),
                [state = message.Backup->State](Object& row, int) { row.Get<BackupMessageRenderer>()->Render(state); }},
               [this] { Open(services.garden.Show()); });
}

void Conversation::AddWords(Rows& rows, const Message& message) {
    // Everything is captured by value: for a waiting letter the message is a local of Render's
    // loop and is gone when the list fills its rows.
    const auto fill = [this, id = message.Id, words = WordsOf(message), date = DateOf(message),
                       isTranslated = !message.BodyTranslated.empty()](Object& row, int) {
        auto& bubble = *row.Get<MessageRenderer>();
        bubble.Render(words, date, isTranslated);
        // A row can be filled more than once. try_emplace leaves an entry that is already there,
        // so no second handler is added that would switch the language straight back.
        languages.try_emplace(id, bubble.LanguageSwitched, [this] { SwitchLanguage(); });
    };
    AddRow(rows, {message.Id, Look(message.IsFromSupport() ? "Support" : "User"), fill},
           [this, message] { FollowLinks(message); });
}

// Without those for a later version, and those of which nobody speaks.
void Conversation::AddGifts(Rows& rows, const Message& message) {
    auto gifts = message.Attachments;
    // Works on a copy, so the message keeps its full list. A gift that isn't supported is hidden
    // while unclaimed, but stays visible once it has been claimed.
    std::erase_if(gifts, [this](auto& gift) {
        return gift.Name == "AdsOff" || !(gift.Claimed || support.needs.gifts.Supports(gift.Name));
    });
    if (gifts.empty() || message.HasPendingBackup()) return;
    const auto fill = [this, gifts](Object& row, int) {
        row.Get<MessageAttachmentRenderer>()->Render(services.inventory, gifts);
    };
    AddRow(rows, {message.Id + "/gifts", Look("Gifts"), fill}, [this] { Open(TakeGifts()); });
}

void Conversation::AddFile(Rows& rows, const Message& message, const backend::FileAttachment& file,
                           const std::string& id) {
    // Images get a row from either side, other files only when they come from support.
    const bool isHis = !message.IsFromSupport();
    if (file.IsImage()) {
        const auto fill = [this, url = file.Url, date = DateOf(message)](Object& row, int) {
            row.Get<ImageMessageRenderer>()->Render(services.caching.Create("UserSupportUrlCaching"), url, date);
        };
        const bool isSent = !message.CreatedAt.empty();
        AddRow(rows, {id, Look(isHis ? "OwnImage" : "Image"), fill}, [this, id, isSent, url = file.Url] {
            // The texture is looked up at the press, since it may have been loaded after the row
            // was built. Without one, the address is opened outside the game, but only for a sent
            // message: a waiting letter has just its own file.
            if (auto* picture = view->itemList->Find(id)->Get<ImageMessageRenderer>()->GetTexture())
                Open(ShowPicture(*picture));
            else if (isSent)
                engine::OpenAddress(url);
        });
    } else if (file.IsFile() && !isHis) {
        const auto fill = [name = NameOf(file)](Object& row, int) { row.FindBelow<ui::UILabel>()->SetText(name); };
        AddRow(rows, {id, Look(file.Type.starts_with("video/") ? "Film" : "File"), fill},
               [url = file.Url] { engine::OpenAddress(url); });
    }
}

void Conversation::Press(const std::string& row) {
    const auto found = presses.find(row);
    // The greeting, the gaps and the "sent" row are added without an action and end here.
    if (found == presses.end()) return;
    // A copy, because the action can lead through SwitchLanguage to Render, where AddRow assigns
    // over the very entry that is running.
    const auto press = found->second;  // it may fill the list anew
    press();
}

// A press on the words opens their links, if there are any. Only a message without links uses the
// press to switch between translation and original.
void Conversation::FollowLinks(const Message& message) {
    auto links = LinksIn(WordsOf(message));
    if (links.empty()) links = LinksIn(message.Body);  // a translation may have lost them
    if (!links.empty()) return Open(ShowLinks(std::move(links)));
    if (!message.BodyTranslated.empty()) SwitchLanguage();
}

Routine<> Conversation::TakeGifts() {
    support.ClaimGifts(true);
    while (!support.claiming.IsTerminated()) co_await Frame{};
    // Awaited directly and not through Open: this routine itself runs in the dialog fiber, so Open
    // would find it busy and drop the alert.
    if (support.claimed.Exists()) co_await Alert(NotPossible());  // nobody has answered
}

Routine<> Conversation::ShowLinks(std::vector<std::string> urls) {
    constexpr size_t most = 3;
    // Five links become three, two stay two. Without the minimum, resize would fill a shorter list
    // up with empty addresses.
    urls.resize(std::min(urls.size(), most));
    Handle<UrlsView> list = &Create<UrlsView>("UserSupport/UrlsView");
    std::vector<views::ListRow> rows;
    // The full address serves as the row's id, so the handler below gets it whole although the
    // button shows a shortened name.
    for (auto& url : urls)
        rows.push_back({url, Look("Link"), [name = ShortName(url, list->urlMaxLength)](Object& row, int) {
                            row.FindBelow<ui::UILabel>()->SetText(name);
                        }});
    list->itemList->Refresh(std::move(rows));
    On opened{list->itemList->EntryPressed, [list](const std::string& url, Object&) {
                  engine::OpenAddress(url);
                  list->CloseClicked();
              }};
    co_await views::Ask<bool>(services.views, *list, {{list->ViewClosed, true}});
}

Routine<> Conversation::ShowPicture(Handle<Texture> picture) {
    auto& large = Create<PictureView>("UserSupport/PictureView");
    large.picture->SetTexture(picture);
    co_await views::Ask<bool>(services.views, large, {{large.ViewClosed, true}});
}

// Ends when the alert is dismissed, so a caller that awaits it goes on only after that.
Routine<> Conversation::Alert(std::string text) {
    auto& alert = Create<AlertView>("UserSupport/AlertView");
    alert.label->SetText(text);
    co_await views::Ask<bool>(services.views, alert, {{alert.ViewClosed, true}});
}

}  // namespace features::support
