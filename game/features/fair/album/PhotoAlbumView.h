#pragma once

// What the album shows: two pages of one book, and what comes near over them. PhotoAlbumFlow.h fills it.

#include "game/features/fair/album/PhotoAlbum.h"
#include "game/ui/ListPanels.h"
#include "game/views/Progress.h"

namespace engine {
class Texture;
}

namespace features::album {

using engine::Object;
using engine::Texture;

// A photo that has been won, or who will be on it.
class COMPONENT() PhotoAlbumPhotoDisplay : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> picture;
    FIELD() Handle<ui::UISprite> hint;
    FIELD(0) Handle<ui::UILabel> caption;
    FIELD(0) Handle<Object> tape;
    void Show(Handle<Texture> photo, const std::string& text);
    void ShowHint(const std::string& photoId, const std::string& text);
    Routine<> Reveal(Handle<Texture> photo, std::string text);  // comes near, turns over, and goes back to its place
};

// A step of the bar.
class COMPONENT() StageDisplay : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UILabel> amountLabel;
    FIELD() Handle<ui::UILabel> totalCurrencyRequiredLabel;
    FIELD() Handle<Object> lockedIcon;
    FIELD() Handle<Object> claimedIcon;
    FIELD() Handle<ui::UIButton> claimButton;
    void Show(bool isUnlocked, bool wasClaimed);
    Routine<> Unlock(bool wasClaimed);  // the lock drops
};

// A group in the collection: its photos, or what they have become.
class COMPONENT() PhotoAlbumCollectionDisplay : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> caption;
    FIELD(0) Handle<ui::UILabel> count;
    FIELD(0) std::vector<Handle<PhotoAlbumPhotoDisplay>> photos;
    FIELD(0) Handle<ui::UITextureQuad> groupPhoto;
};

class COMPONENT() PhotoAlbumView : public views::UIView {
public:
    FIELD() Handle<Object> rewards;
    FIELD() Handle<ui::UILabel> title;
    FIELD() std::vector<Handle<PhotoAlbumPhotoDisplay>> photos;
    FIELD() Handle<Object> shine;  // behind a new one
    FIELD() Handle<ui::UIListPanel> stages;
    FIELD() Handle<Object> infoOverlay;
    FIELD() Handle<Object> collection;
    FIELD() Handle<ui::UIListPanel> collections;
    FIELD() Handle<ui::UISprite> shade;  // behind all that comes near
    FIELD() Handle<Object> tapToContinue;
    FIELD() Handle<Object> fusion;
    FIELD() std::vector<Handle<PhotoAlbumPhotoDisplay>> fusedPhotos;
    FIELD() Handle<ui::UISprite> flash;
    FIELD() Handle<ui::UITextureQuad> widePhoto;
    FIELD() Handle<ui::UILabel> widePhotoCaptionLabel;
    FIELD() Handle<ui::UITextureQuad> simplePhoto;

    enum class Page { Rewards, Collection, None };
    std::optional<Page> Wanted;

    HANDLER void HandlePlayButtonClicked() { Wanted = Page::None; }
    HANDLER void HandleCollectionTabOpenerButtonClicked() { Wanted = Page::Collection; }
    HANDLER void HandleRewardsTabOpenerButtonClicked() { Wanted = Page::Rewards; }
    HANDLER void HandleInfoButtonClicked() { infoOverlay->SetActive(true); }
    HANDLER void HandleOverlayClicked() { infoOverlay->SetActive(false); }
    BUTTON(HandleTapToContinueClicked) Event<> TappedToContinue;

    Routine<> Magnify(Handle<Texture> photo, std::string caption);  // a group photo has a caption; until a tap
    Routine<> Fuse(std::vector<Handle<Texture>> parts);             // four photos slide together, and flash
    void ShowShade(bool shown, bool canTap = true);

private:
    Routine<> SlideTogether();
};

}  // namespace features::album
