#pragma once

// Pictures that go along with letters: the player chooses one from his phone's gallery, looks at it, and sends it.
//
//     ImageSelector selector;
//     On chosen{selector.Chosen, [&](std::shared_ptr<engine::Texture> picture) { … }};
//     selector.Select();
//     support.SendPicture(picture->EncodePng());
//
// What leaves the phone is drawn anew, and 1024 pixels at most: it says nothing of where and with what it was taken.

#include "engine/device/Plugin.h"
#include "engine/graphics/Graphics.h"
#include "game/backend/Support.h"
#include "game/views/Presentation.h"

namespace backend {
struct ReplyStatus;
}

namespace features::support {

// Settled: the service has acted, or never will; else the same is asked again.
enum class Sent { Settled, Unanswered, NoLine };
Sent FateOf(const backend::ReplyStatus& reply);

struct UploadResult {
    Sent fate;
    std::string url;  // empty: the picture is refused, or not settled yet
};
Routine<UploadResult> Upload(backend::Backend& backend, std::string png, std::string name);

class ImageSelector {
public:
    static constexpr int largestSide = 1024;
    ImageSelector();
    void Select() const;  // nothing comes if he changes his mind
    Event<std::shared_ptr<engine::Texture>> Chosen;
    Event<> Refused;     // by the phone: the game may not see its pictures
    Event<> Unreadable;  // of a kind that the game doesn't know, or far too large

private:
    void Load(const std::string& file);
    engine::Plugin* const gallery;
    On told;
};

class COMPONENT() ImageUploadPreviewView : public views::UIView {
public:
    FIELD() Handle<ui::UITextureQuad> imagePreview;
    FIELD() Handle<Object> imageIcon, selectButton, uploadButton;
    BUTTON(OnUpload) Event<> Upload;
    BUTTON(OnSelect) Event<> Select;
    BUTTON(Dismiss) Event<> ViewClosed;
    void SetImage(engine::Texture& picture);
};
class COMPONENT() RejectedPermissionRequestView : public views::UIView {
public:
    BUTTON(GoToNativeSettings) Event<> GoToNativeSettingsClicked;
    BUTTON(Dismiss) Event<> ViewClosed;
};

// The picture that he wants to send; none if he doesn't.
Routine<std::shared_ptr<engine::Texture>> ChoosePicture(views::IViewPresentation& views);

// Puts a picture of the screen into the simulated gallery, since who asks for help may want to show what he sees.
Routine<> Photograph();

}  // namespace features::support
