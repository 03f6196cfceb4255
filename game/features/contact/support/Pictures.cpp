#include "game/features/contact/support/Pictures.h"

#include <pugixml.hpp>

#include "engine/base/Files.h"
#include "engine/base/Threads.h"
#include "engine/device/Simulators.h"
#include "engine/device/WebRequest.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Scaling.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "game/backend/Backend.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/SharedViews.h"

namespace features::support {

using engine::Texture;

static const Category category = "UserSupport";

// ---- To the service ----

// The store of pictures answers in XML: nothing, or what is wrong.
static std::string ErrorIn(const std::string& answer) {
    if (answer.empty()) return "";
    pugi::xml_document document;
    if (!document.load_string(answer.c_str())) return "The answer can't be read";
    return document.document_element().child_value("Code");
}

Routine<UploadResult> Upload(backend::Backend& backend, std::string png, std::string name) {
    const auto place = co_await backend.Call(backend::UserSupportConversationsGeneratePartialUploadRequest);
    if (!place.WasSuccessful()) {
        Log::Warning(category, "[USS] Failed to submit image: {}", place.errorInfo);
        co_return UploadResult{FateOf(place)};
    }
    const auto& [form, url] = place.result.Result;
    const std::string file = fmt::format("{}_{}.png", form.Key, name);
    auto request = std::make_shared<engine::WebRequest>(url, "POST");
    request->form = {{.name = "AWSAccessKeyId", .content = form.AWSAccessKeyId},
                     {.name = "policy", .content = form.Policy},
                     {.name = "signature", .content = form.Signature},
                     {.name = "acl", .content = form.Acl},
                     {.name = "Cache-Control", .content = form.CacheControl},
                     {.name = "key", .content = file},
                     {.name = "fileName", .content = file},
                     {.name = "Content-Type", .content = "image/png"},
                     {.name = "file", .content = std::move(png), .fileName = file, .type = "image/png"}};
    request->Send();
    while (!request->IsDone()) co_await Frame{};
    const std::string error = request->Error().empty() ? ErrorIn(request->Body()) : request->Error();
    if (!error.empty()) Log::Error(category, "[USS] Failed to submit image: {}", error);
    const auto status = request->Status();
    const Sent fate = status == 0 ? Sent::NoLine : status < 500 ? Sent::Settled : Sent::Unanswered;
    co_return UploadResult{fate, error.empty() ? url + file : ""};
}

// ---- From the gallery ----

ImageSelector::ImageSelector()
    : gallery(engine::Plugin::Find("Gallery")), told(gallery->Told, [this](const std::string& what, const Json& file) {
          if (what == "refused") Refused.Raise();
          if (what == "picked" && !file.Text().empty()) Load(file.Text());
      }) {}

void ImageSelector::Select() const { gallery->Call("pick", std::string("Select Image")); }

void ImageSelector::Load(const std::string& file) {
    const auto bytes = engine::Files::Read(file);
    engine::Files::Delete(file);                 // the gallery's copy
    constexpr int64_t mostPixels = 8192 * 8192;  // a panorama is long, and has no more than others
    const auto [width, height] = bytes ? engine::SidesOf(*bytes) : std::pair(0, 0);
    const int64_t pixels = static_cast<int64_t>(width) * height;
    auto picture = pixels > 0 && pixels <= mostPixels ? Texture::Decode(*bytes) : nullptr;
    if (!picture) return Unreadable.Raise();
    const int side = std::max(width, height);
    const float factor = std::min(1.f, static_cast<float>(largestSide) / static_cast<float>(side));
    const auto scaled = [&](int length) {
        return std::max(1, static_cast<int>(std::lround(static_cast<float>(length) * factor)));
    };
    if (factor < 1)
        picture = Scaled(*picture, scaled(picture->width), scaled(picture->height), engine::Scaling::Bilinear);
    Chosen.Raise(std::shared_ptr<Texture>(std::move(picture)));
}

// ---- On screen ----

void ImageUploadPreviewView::SetImage(Texture& picture) {
    imageIcon->SetActive(false);
    selectButton->SetActive(false);
    uploadButton->SetActive(true);
    imagePreview->GetObject().SetActive(true);
    imagePreview->SetTexture(picture);
}

static Routine<> ExplainRefusal(views::IViewPresentation& views) {
    auto& view = Create<RejectedPermissionRequestView>("UserSupport/RejectedPermissionRequestView");
    On settings{view.GoToNativeSettingsClicked, [] { engine::Plugin::Find("Gallery")->Call("openSettings"); }};
    co_await views::Ask<bool>(views, view, {{view.ViewClosed, true}});  // he may come back without having changed them
}

Routine<std::shared_ptr<Texture>> ChoosePicture(views::IViewPresentation& views) {
    Handle<ImageUploadPreviewView> view = &Create<ImageUploadPreviewView>("UserSupport/ImageUploadPreviewView");
    std::shared_ptr<Texture> picture;
    Fiber explaining;
    ImageSelector selector;
    On chosen{selector.Chosen, [&](const std::shared_ptr<Texture>& one) {
                  picture = one;
                  if (view) view->SetImage(*one);
              }};
    On refused{selector.Refused, [&] { explaining.Start(ExplainRefusal(views)); }};
    On unreadable{selector.Unreadable, [&] {
                      explaining.Start(views::Tell(views, L::Get("Oh no!"),
                                                   L::Get("This picture can't be read. Please choose another one.")));
                  }};
    On select{view->Select, [&] { selector.Select(); }};
    const bool sends = co_await views::Ask<bool>(views, *view, {{view->Upload, true}, {view->ViewClosed, false}});
    co_return sends ? picture : nullptr;
}

Routine<> Photograph() {
    std::shared_ptr<Texture> screen;
    engine::Device::IsScreenSeen = true;
    bool isDrawn = false;
    On drawn{engine::Application::FrameEnded, [&] {
                 screen = engine::Device::Current()->ReadScreen();
                 isDrawn = true;
             }};
    while (!isDrawn) co_await Frame{};
    if (!screen) co_return;
    const std::string file = engine::Files::CacheFolder() + "/screen.png";
    FiberCtrl::Pool.Run(
        [](this auto, std::shared_ptr<Texture> screen, std::string file) -> Routine<> {
            auto writing = engine::Background::Run([=] { engine::Files::Write(file, screen->EncodePng()); });
            while (!writing->IsDone()) co_await Frame{};
            if (!writing->Failure()) engine::NewestPicture = file;
        }(screen, file),
        false);
}

}  // namespace features::support
