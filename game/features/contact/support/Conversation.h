#pragma once

// The conversation on screen: a greeting, what both have written, what came with it, and a line to write in.

#include "game/backend/UrlCache.h"
#include "game/features/contact/support/SavedGarden.h"
#include "game/ui/InputFields.h"
#include "game/views/ListWidget.h"

namespace features::support {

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
    FIELD() int urlMaxLength = 60;  // of what a button says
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
    using Rows = std::vector<views::ListRow>;
    void AddRow(Rows& rows, views::ListRow row, std::function<void()> press);
    void AddRows(Rows& rows, const Message& message);
    void AddWords(Rows& rows, const Message& message);
    void AddGifts(Rows& rows, const Message& message);
    void AddFile(Rows& rows, const Message& message, const backend::FileAttachment& file, const std::string& id);
    void Reply();
    void Press(const std::string& row);
    void FollowLinks(const Message& message);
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
    std::map<std::string, std::function<void()>> presses;  // what they do, by the ids of the rows
    std::map<std::string, On> languages;                   // of the rows that can switch them
};

}  // namespace features::support
