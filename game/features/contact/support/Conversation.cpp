#include "game/features/contact/support/Conversation.h"

#include <regex>

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "game/features/contact/support/Pictures.h"
#include "game/foundation/Dates.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace features::support {

using engine::Texture;

// ---- Rows ----

void MessageRenderer::Created() { plainHeight = ui::GetElementSize(GetObject()).y; }

void MessageRenderer::Render(const std::string& words, const std::string& date, bool isTranslated) {
    dateLabel->SetText(date);
    if (translation) translation->SetActive(isTranslated);
    if (messageLabel->text == words) return;
    messageLabel->SetText(words);
    views::FitRowToWords(GetObject(), *messageLabel, plainHeight);
    const bool isAlone = date.empty() && !isTranslated;  // then it stands in the middle
    if (isAlone) messageLabel->GetTransform().SetLocalPosition({0, 2, messageLabel->GetTransform().LocalPosition().z});
}

// Of many gifts in the row the numbers become smaller, too.
static void KeepNumbersApart(const economy::RewardGrid& gifts) {
    const auto& slots = gifts.GetSlotItems();
    if (slots.size() < 2) return;
    const auto placeOf = [&](size_t slot) { return slots[slot].RewardItem->GetTransform().LocalPosition().x; };
    const float part = std::min(1.f, (placeOf(1) - placeOf(0)) / gifts.itemArea->Element().Size().y);
    for (auto& slot : slots) {
        auto& number = *slot.RewardItem->label->Element();
        number.SetSizeAndDoLayout(number.Size() * part);
    }
}

void MessageAttachmentRenderer::Render(const InventoryService& inventory,
                                       const std::vector<backend::Attachment>& attachments) {
    std::vector<ItemAmount> items;  // others are nothing that one can see, such as some levels
    for (auto& one : attachments)
        if (inventory.CanGive({one.Name, one.Amount})) items.push_back({one.Name, one.Amount});
    const bool isClaimed = !Contains(attachments, false, &backend::Attachment::Claimed);
    if (gifts->GetSlotItems().empty()) {
        gifts->Initialize(inventory, items, true);
        KeepNumbersApart(*gifts);
    }
    checkmark->SetActive(isClaimed);
    gift->SetActive(!isClaimed);
    if (items.empty())  // it has the row for itself
        for (auto& mark : {checkmark, gift})
            mark->transform.SetLocalPosition({0, mark->transform.LocalPosition().y, 0});
}

void ImageMessageRenderer::Render(backend::UrlCacher cacher, const std::string& wanted, const std::string& date) {
    dateLabel->SetText(date);
    const bool isNew = std::exchange(url, wanted) != wanted;
    if (!isNew && (image || !loading.IsTerminated())) return;  // else it is tried again
    imageQuad->GetObject().SetActive(false);
    loadingIndicator->SetActive(true);
    loading.Start(Load(std::move(cacher)));
}

Routine<> ImageMessageRenderer::Load(backend::UrlCacher cacher) {
    constexpr int largestSide = 4096;
    image.reset();  // of another letter
    if (const auto own = engine::Files::Read(url))
        image = Texture::Decode(*own);
    else if (co_await cacher.Cache(url))
        image = cacher.LoadTextureFromCache(url, largestSide);
    if (!image) co_return;  // it turns for as long as the row is there
    loadingIndicator->SetActive(false);
    imageQuad->GetObject().SetActive(true);
    imageQuad->SetTexture(*image);
}

void BackupMessageRenderer::Render(const std::string& state) const {
    using backend::Backup;
    pendingPivot->SetActive(state == Backup::PENDING);
    appliedPivot->SetActive(state == Backup::APPLIED);
    dismissedPivot->SetActive(state == Backup::DISMISSED);
}

// ---- Links ----

std::vector<std::string> LinksIn(const std::string& text) {
    // An address with its beginning, or what looks like one.
    static const std::regex form(R"(https?://[-\w@:%.+~#?&/=]+|([-\w]+\.)+[a-z]{2,6}\b[-\w@:%.+~#?&/=]*)",
                                 std::regex::optimize);
    constexpr size_t longest = 2000;  // the search takes a step of the stack for each letter
    std::string plain = text;         // other languages have no blanks around an address
    std::ranges::replace_if(plain, [](unsigned char c) { return c >= 128; }, ' ');
    std::vector<std::string> links;
    std::istringstream words(plain);
    for (std::string word; words >> word;) {
        if (word.size() > longest) continue;
        for (std::sregex_iterator found(word.begin(), word.end(), form), end; found != end; ++found) {
            std::string link = found->str();
            while (link.ends_with('.') || link.ends_with('?')) link.pop_back();  // of the sentence
            if (link.starts_with("http://")) link = std::regex_replace(link, std::regex("http://"), "https://");
            links.push_back(link.starts_with("https://") ? link : "https://" + link);
        }
    }
    return links;
}

// What it begins with goes everywhere, also from an address within it.
std::string ShortName(std::string url) {
    for (std::string_view part : {"http://", "https://", "www."})
        if (url.starts_with(part))
            for (size_t at; (at = url.find(part)) != url.npos;) url.erase(at, part.size());
    constexpr int mostCharacters = 60;
    return foundation::Shortened(url, mostCharacters);
}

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
    if (!support.draft.empty()) view->Field().SetText(support.draft);
    Render();
    waiting.Start(ShowThatItWaits());
    refreshing.Start(Refresh());
    co_await views::Ask<bool>(services.views, *view, {{view->ViewClosed, true}});
    support.ClaimGifts(true);  // of what he has seen, also if that was for a moment only
}

bool Conversation::IsBusy() const {
    return !dialog.IsTerminated() || (view && (view->Field().IsWritten() || view->loadingIndicator->IsActive()));
}

Routine<> Conversation::TellOfRefusal() {
    while (!dialog.IsTerminated()) co_await Frame{};  // he looks at something else
    if (!std::exchange(support.isRefusalNews, false)) co_return;
    if (view->Field().Typed().empty()) view->Field().SetText(support.draft);
    Open(Alert(NotPossible()));
}

// For his letters, and then for what came with them.
Routine<> Conversation::ShowThatItWaits() const {
    for (; view; co_await Frame{}) view->ShowLoading(isLoading || !support.claiming.IsTerminated());
}

Routine<> Conversation::Refresh() {
    co_await Frame{};                // the view comes first, then the gifts over it
    telling.Start(TellOfRefusal());  // of what he sent before
    for (bool isFirst = true;; isFirst = false) {
        support.Send();
        const bool isLoaded = co_await support.Load();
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
    if (HasUnread(support) && reading.IsTerminated()) reading.Start(Read());
}

// Also what comes while he looks.
Routine<> Conversation::Read() {
    while (HasUnread(support)) {
        if (!co_await support.SetRead()) co_return;
        co_await Wait{1};  // he reads first what the gifts are for
    }
    support.ClaimGifts(true);
}

void Conversation::Open(Routine<> wanted) {
    if (dialog.IsTerminated()) dialog.Start(std::move(wanted));
}

// ---- What he writes ----

void Conversation::Reply() {
    view->form->GetObject().Get<ui::KeyboardHandler>()->Hide();
    const std::string words{Trim(view->Field().Typed())};
    if (words.empty()) return;
    if (support.UserName().empty())
        Open(SendNamed(words));
    else
        Send(words);
}

void Conversation::Send(const std::string& words) {
    support.draft.clear();
    support.Write(words);
    if (!view) return;
    view->Field().SetText("");
    view->Field().Deselect();
    view->itemList->JumpToBottom();
}

// Whoever doesn't say it keeps what he has written.
Routine<> Conversation::SendNamed(std::string words) {
    if (co_await AskForName()) Send(words);
}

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
    if (picture && view) view->itemList->JumpToBottom();
}

// ---- What he sees ----

// What the service writes by itself is among the game's texts.
std::string Conversation::WordsOf(const Message& message) const {
    if (!message.IsFromSupport()) return message.Body;
    const bool isTranslated = support.user.Load().PrefersTranslation && !message.BodyTranslated.empty();
    return isTranslated ? message.BodyTranslated : L::Get(message.Body);
}

void Conversation::SwitchLanguage() {
    auto user = support.user.Load();
    user.PrefersTranslation = !user.PrefersTranslation;
    support.user.Save(user);
    Render();
}

static std::string DateOf(const Message& message) {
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
    std::vector<views::ListRow> rows{gap("top")};  // the first row and the last one keep clear of the wood
    const std::string name = support.UserName();
    const std::string greeting =
        name.empty() ? L::Get("Hello! How can I help you?") : L::Format("Hello, {0}! How can I help you?", name);
    rows.push_back({"greeting", Look("Support"),
                    [greeting](Object& row, int) { row.Get<MessageRenderer>()->Render(greeting, ""); }});
    bool hasLastWord = false;
    for (auto& message : support.messages) {
        if (message.IsSilent()) continue;
        AddRows(rows, message);
        hasLastWord = !message.IsFromSupport();
    }
    const auto waiting = support.Waiting();
    for (auto& letter : waiting) {
        Message own{.Id = letter.Id, .Sender = Message::USER, .Body = letter.Body};
        if (letter.HasPicture) own.FileAttachments = {{letter.FileOfPicture(), "image/png"}};
        AddRows(rows, own);
    }
    if (waiting.empty() && hasLastWord) rows.push_back({"sent", Look("SentResponse"), [](Object&, int) {}});
    rows.push_back(gap("bottom"));
    const bool seesNewest = view->itemList->IsEmpty() || view->itemList->IsAtBottom();
    view->itemList->Refresh(std::move(rows));
    if (seesNewest) view->itemList->JumpToBottom();
}

static std::string NameOf(const backend::FileAttachment& file) {
    return file.Name.empty() ? file.Url.substr(file.Url.rfind('/') + 1) : file.Name;
}

// The words, and what came with them.
void Conversation::AddRows(std::vector<views::ListRow>& rows, const Message& message) {
    const bool isHis = !message.IsFromSupport();
    const bool isPicture = isHis && std::ranges::any_of(message.FileAttachments, &backend::FileAttachment::IsImage);
    if (!isPicture && !message.Body.empty()) {
        const std::string words = WordsOf(message);
        const bool isTranslated = !message.BodyTranslated.empty();
        rows.push_back({message.Id, Look(isHis ? "User" : "Support"),
                        [=, this, id = message.Id, date = DateOf(message)](Object& row, int) {
                            auto& bubble = *row.Get<MessageRenderer>();
                            bubble.Render(words, date, isTranslated);
                            languages.try_emplace(id, bubble.LanguageSwitched, [this] { SwitchLanguage(); });
                        }});
    }
    auto gifts = message.Attachments;  // without those for a later version, and those of which nobody speaks
    std::erase_if(gifts, [this](auto& gift) {
        return gift.Name == "AdsOff" || !(gift.Claimed || support.needs.gifts.Supports(gift.Name));
    });
    if (!gifts.empty() && !message.HasPendingBackup())
        rows.push_back({message.Id + "/gifts", Look("Gifts"), [this, gifts](Object& row, int) {
                            row.Get<MessageAttachmentRenderer>()->Render(services.inventory, gifts);
                        }});
    for (size_t i = 0; i < message.FileAttachments.size(); ++i) {
        const auto& file = message.FileAttachments[i];
        const std::string id = fmt::format("{}/{}", message.Id, i);
        if (file.IsImage())
            rows.push_back({id, Look(isHis ? "OwnImage" : "Image"),
                            [this, url = file.Url, date = DateOf(message)](Object& row, int) {
                                row.Get<ImageMessageRenderer>()->Render(
                                    services.caching.Create("UserSupportUrlCaching"), url, date);
                            }});
        else if (file.IsFile() && !isHis)
            rows.push_back({id, Look(file.Type.starts_with("video/") ? "Film" : "File"),
                            [name = NameOf(file)](Object& row, int) { row.FindBelow<ui::UILabel>()->SetText(name); }});
    }
    if (message.Backup && !isHis)
        rows.push_back({message.Id + "/backup", Look("Backup"), [state = message.Backup->State](Object& row, int) {
                            row.Get<BackupMessageRenderer>()->Render(state);
                        }});
}

void Conversation::Press(const std::string& row) {
    const size_t slash = row.find('/');
    const std::string part = slash == row.npos ? "" : row.substr(slash + 1);
    const auto message = std::ranges::find(support.messages, row.substr(0, slash), &Message::Id);
    if (auto* picture = view->itemList->Find(row)->Get<ImageMessageRenderer>(); picture && picture->GetTexture())
        return Open(ShowPicture(*picture->GetTexture()));
    if (message == support.messages.end()) return;
    if (part == "gifts") return Open(TakeGifts());
    if (part == "backup") return Open(services.garden.Show());
    if (!part.empty()) return engine::OpenAddress(message->FileAttachments.at(std::stoul(part)).Url);
    auto links = LinksIn(WordsOf(*message));
    if (links.empty()) links = LinksIn(message->Body);  // a translation may have lost them
    if (!links.empty()) return Open(ShowLinks(std::move(links)));
    if (!message->BodyTranslated.empty()) SwitchLanguage();
}

Routine<> Conversation::TakeGifts() {
    support.ClaimGifts(true);
    while (!support.claiming.IsTerminated()) co_await Frame{};
    if (support.claimed.Exists()) co_await Alert(NotPossible());  // nobody has answered
}

Routine<> Conversation::ShowLinks(std::vector<std::string> urls) {
    constexpr size_t most = 3;
    urls.resize(std::min(urls.size(), most));
    Handle<UrlsView> list = &Create<UrlsView>("UserSupport/UrlsView");
    std::vector<views::ListRow> rows;
    for (auto& url : urls)
        rows.push_back({url, Look("Link"),
                        [name = ShortName(url)](Object& row, int) { row.FindBelow<ui::UILabel>()->SetText(name); }});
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

Routine<> Conversation::Alert(std::string text) {
    auto& alert = Create<AlertView>("UserSupport/AlertView");
    alert.label->SetText(text);
    co_await views::Ask<bool>(services.views, alert, {{alert.ViewClosed, true}});
}

}  // namespace features::support
