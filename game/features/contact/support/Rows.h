#pragma once

// What the conversation's list shows: words in a bubble, gifts, pictures, and a copy of the garden that the team has sent.

#include "game/backend/UrlCache.h"
#include "game/economy/RewardGrid.h"
#include "game/features/contact/support/Support.h"

namespace features::support {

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

// The links in a text, as addresses that can be opened.
std::vector<std::string> LinksIn(const std::string& text);
std::string ShortName(std::string url, int mostCharacters);  // for a button

}  // namespace features::support
