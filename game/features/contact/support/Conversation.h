#pragma once

// The conversation on screen: a greeting, what both have written, what came with it, and a line to write in.

#include "game/backend/UrlCache.h"
#include "game/economy/RewardGrid.h"
#include "game/features/contact/support/SavedGarden.h"
#include "game/ui/InputFields.h"
#include "game/views/ListWidget.h"

namespace features::support {

// ---- Its rows ----

// Somebody's words, in a bubble as high as they are.
class COMPONENT() REQUIRES(ui::UIElement) MessageRenderer : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> messageLabel, dateLabel;
    FIELD(0) Handle<Object> translation;  // there are words in two languages; a tap on it shows the others
    BUTTON(SwitchLanguage) Event<> LanguageSwitched;
    void Render(const std::string& words, const std::string& date, bool isTranslated = false);

protected:
    void Created() override;

private:
    float plainHeight = 0;  // with one line
};

class COMPONENT() MessageAttachmentRenderer : public engine::Component {
public:
    FIELD() Handle<RewardGrid> gifts;
    FIELD() Handle<Object> checkmark, gift;  // he has them, or not yet
    void Render(const InventoryService& inventory, const std::vector<backend::Attachment>& attachments);
};

class COMPONENT() ImageMessageRenderer : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> imageQuad;
    FIELD() Handle<Object> loadingIndicator;
    FIELD() Handle<ui::UILabel> dateLabel;
    // Also a file of this phone.
    void Render(backend::UrlCacher cacher, const std::string& url, const std::string& date);
    engine::Texture* GetTexture() const { return image.get(); }

private:
    Routine<> Load(backend::UrlCacher cacher);
    std::string url;
    std::shared_ptr<engine::Texture> image;
    Fiber loading;
};

class COMPONENT() BackupMessageRenderer : public engine::Component {
public:
    FIELD() Handle<Object> pendingPivot, appliedPivot, dismissedPivot;
    void Render(const std::string& state) const;
};

// ---- Its views ----

class COMPONENT() ConversationView : public views::UIView {
public:
    FIELD() Handle<views::ListWidget> itemList;
    FIELD() Handle<ui::InputFieldsForm> form;                // with one field
    FIELD() Handle<Object> imageSelector, loadingIndicator;  // in its place, until somebody has answered
    BUTTON(OnReply) Event<> ReplyClicked;
    BUTTON(SelectImage) Event<> ImageSelectorClicked;
    BUTTON(DismissClicked) Event<> ViewClosed;
    ui::InputField& Field() const { return *form->fields.at(0); }
    void ShowLoading(bool isLoading) const {
        imageSelector->SetActive(!isLoading);
        loadingIndicator->SetActive(isLoading);
    }
};
class COMPONENT() UserInformationInputView : public views::UIView {
public:
    FIELD() Handle<ui::InputFieldsForm> form;  // with the field "Name"
    FIELD() Handle<ui::UILabel> errorMessageLabel;
    BUTTON(Submit) Event<> Submitted;
    BUTTON(Dismiss) Event<> ViewClosed;
};
class COMPONENT() UrlsView : public views::UIView {
public:
    FIELD() Handle<views::ListWidget> itemList;
    BUTTON(OnClose) Event<> ViewClosed;
};
class COMPONENT() AlertView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> label;
    BUTTON(Dismiss) Event<> ViewClosed;
};
class COMPONENT() PictureView : public views::UIView {
public:
    FIELD() Handle<ui::UITextureQuad> picture;
    BUTTON(Dismiss) Event<> ViewClosed;
};

// ---- One showing ----

class Conversation {
public:
    struct Services {
        UserSupport& support;
        SavedGarden& garden;
        const InventoryService& inventory;
        backend::UrlCachingService& caching;
        views::IViewPresentation& views;
    };
    explicit Conversation(Services services) : services(services), support(services.support) {}
    Routine<> Run();
    bool IsBusy() const;  // the player writes, reads something else, or waits for his letters

private:
    void Updated();
    void Render();
    void AddRows(std::vector<views::ListRow>& rows, const Message& message);
    void Reply();
    void Press(const std::string& row);
    void Open(Routine<> dialog);  // one at a time
    Routine<> ShowThatItWaits() const;
    Routine<> Refresh();
    Routine<> Read();
    Routine<bool> AskForName();  // false: he doesn't say it
    Routine<> SendNamed(std::string words);
    Routine<> TakeGifts();
    Routine<> TellOfRefusal();
    void SwitchLanguage();
    std::string WordsOf(const Message& message) const;
    Routine<> SendPicture();
    Routine<> ShowLinks(std::vector<std::string> urls);
    Routine<> ShowPicture(Handle<engine::Texture> picture);
    Routine<> Alert(std::string text);
    void Send(const std::string& words);

    const Services services;
    UserSupport& support;
    Handle<ConversationView> view;
    bool isLoading = true;  // until the service was asked first
    Fiber waiting, refreshing, reading, dialog, telling;
    std::map<std::string, On> languages;  // of the rows that can switch them
};

// Those in a text, as addresses that can be opened.
std::vector<std::string> LinksIn(const std::string& text);
std::string ShortName(std::string url);  // for a button

}  // namespace features::support
