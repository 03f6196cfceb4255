#include "game/accounts/Portraits.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/StableHash.h"
#include "engine/base/Text.h"
#include "engine/scene/Template.h"
#include "game/accounts/FrameTemplates.h"
#include "game/accounts/PlainText.h"
#include "game/accounts/Profile.h"
#include "game/foundation/Texts.h"
#include "game/ui/Element.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/SpriteVariants.h"

namespace accounts {

constexpr std::string_view facePrefix = "Face", framePrefix = "Frame", usualFrame = "Default";
constexpr float pictureInFrame = 0.8f;

static const ui::UIAtlas* Atlas() {
    static Handle<ui::UIAtlas> atlas;
    if (!atlas) atlas = engine::Resources::Load<ui::UIAtlas>("Atlases/Profile");
    return atlas.Get();
}

static std::vector<std::string> SpritesOf(std::string_view prefix) {
    std::vector<std::string> names;
    if (auto* atlas = Atlas())
        for (auto& sprite : atlas->sprites)
            if (sprite.name.starts_with(prefix)) names.push_back(sprite.name);
    std::ranges::sort(names);
    return names;
}

std::vector<std::string> AllAvatarSprites() { return SpritesOf(facePrefix); }

static Handle<AvatarFrameContainer> FrameTemplates() {
    return engine::Resources::Load<AvatarFrameContainer>("AvatarFrameContainer");
}

std::vector<std::string> AllAvatarFrames() {
    std::vector<std::string> frames = SpritesOf(framePrefix);
    for (auto& name : frames) name.erase(0, framePrefix.size());
    if (const auto made = FrameTemplates())
        for (auto& one : made->avatarFrames)
            if (!Contains(frames, one.id)) frames.push_back(one.id);
    return frames;
}

static std::map<std::string, UserImageWidget::WebPicture> webPictures;  // by the avatar's type

WebPictureSource::WebPictureSource(std::string type, UserImageWidget::WebPicture get) : avatarType(std::move(type)) {
    webPictures[avatarType] = std::move(get);
}
WebPictureSource::~WebPictureSource() { webPictures.erase(avatarType); }

// Who has a picture elsewhere looks like one of the game's faces until it has arrived, always the same one.
static std::string FaceInPlaceOf(const Avatar& avatar) {
    const auto faces = AllAvatarSprites();
    if (avatar.Id.empty() || !webPictures.contains(avatar.Type) || faces.empty()) return std::string(facePrefix) + "01";
    return faces[engine::StableHash(std::string_view(avatar.Id)) % faces.size()];
}

static bool IsThere(const std::string& sprite) { return Atlas() && Atlas()->GetSprite(sprite); }

// ---- Frames that are templates: below the widget's frame, which has no picture of its own then ----

static void FitMade(const Object& frame, Vec2 size) {
    for (auto& made : frame.Children())
        for (auto* part : made->FindAllBelow<ui::UIElement>(engine::Inactive::Include)) part->SetSizeAndDoLayout(size);
}

static Handle<engine::Template> FindFrame(const std::string& id) {
    const auto all = FrameTemplates();
    if (!all) return nullptr;
    const auto found = std::ranges::find(all->avatarFrames, id, &AvatarFrameContainer::AvatarFrame::id);
    return found == all->avatarFrames.end() ? nullptr : found->frameObject;
}

static void ShowFrame(ui::UISprite& frame, const std::string& id) {
    const std::string picture = std::string(framePrefix) + id;
    const auto made = id.empty() || IsThere(picture) ? nullptr : FindFrame(id);
    Object& object = frame.GetObject();
    object.DestroyChildren();
    frame.SetSprite(made ? "" : IsThere(picture) ? picture : std::string(framePrefix) + std::string(usualFrame));
    if (!made) return;
    made->Create(&object).SetLayerBelow(object.layer);
    FitMade(object, ui::GetElementSize(object));
}

void UserImageWidget::Show(const Avatar& avatar) {
    download.Terminate();
    const bool isKnown = avatar.Id.starts_with(facePrefix) && IsThere(avatar.Id);
    if (picture) {
        picture->GetObject().SetActive(true);
        picture->SetSprite(isKnown ? avatar.Id : FaceInPlaceOf(avatar));
    }
    if (texture) texture->GetObject().SetActive(false);
    if (frame) ShowFrame(*frame, avatar.GetAvatarFeatures().Frame);
    const auto web = webPictures.find(avatar.Type);
    if (texture && web != webPictures.end() && !avatar.Id.empty()) download.Start(ShowFromWeb(web->second, avatar.Id));
}

Routine<> UserImageWidget::ShowFromWeb(WebPicture get, std::string url) {
    const Handle<engine::Texture> arrived = co_await get(std::move(url));
    if (!arrived) co_return;
    texture->SetTexture(arrived);
    texture->GetObject().SetActive(true);
    if (picture) picture->GetObject().SetActive(false);
}

void UserImageWidget::Started() {
    Fit();
    if (auto* element = ui::GetElement(GetObject())) resized = On(element->SizeHasChanged, [this] { Fit(); });
}

void UserImageWidget::Fit() {
    const Vec2 size = ui::GetElementSize(GetObject());
    auto fit = [](const auto& part, Vec2 size) {
        if (part)
            if (auto* element = ui::GetElement(part->GetObject())) element->SetSize(size);
    };
    fit(frame, size);
    if (frame) FitMade(frame->GetObject(), size);
    fit(picture, size * pictureInFrame);
    fit(texture, size * pictureInFrame);
}

// Signs that turn the direction of all that follows, and others that nobody sees, would spoil the line around the name.
std::string LineToShow(std::string_view words, int mostCharacters) {
    std::u16string shown;
    for (const char16_t unit : engine::ToUtf16(words)) {
        const bool turnsText = (unit >= 0x202A && unit <= 0x202E) || (unit >= 0x2066 && unit <= 0x2069);
        if (turnsText || unit == 0xFEFF || (unit > 0x7E && unit < 0xA0)) continue;
        shown += unit < 0x20 || unit == 0x2028 || unit == 0x2029 ? u' ' : unit;
    }
    const std::string line = engine::ToUtf8(shown), text(Trim(line));
    std::string first = engine::FirstCharacters(text, mostCharacters);
    return first.size() < text.size() ? first + "…" : first;
}

std::string NameToShow(std::string_view name) { return LineToShow(name, 24); }

void ShowName(ui::UILabel& label, std::string_view name) {
    label.supportEncoding = false;
    label.dontLocalize = true;
    label.SetText(NameToShow(name));
}

}  // namespace accounts
