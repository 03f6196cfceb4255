#pragma once

// What the album shows: two pages of one book, and what comes near over them. PhotoAlbumFlow.h fills it.

#include "game/features/fair/album/PhotoAlbum.h"
#include "game/ui/ListPanels.h"
#include "game/views/Progress.h"

namespace engine {
class ParticleSystem;
class Texture;
}  // namespace engine

namespace features::album {

using engine::Object;
using engine::Texture;

// It may have been hidden. A curve gives its size in place of these two.
Routine<> Resize(Handle<Object> object, float from, float to, float seconds = 0.2f, engine::Curve size = {});

// A photo that has been won, or who will be on it.
class COMPONENT() PhotoAlbumPhotoDisplay : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> picture;
    FIELD() Handle<ui::UISprite> hint;
    FIELD(0) Handle<ui::UILabel> caption;
    FIELD(0) Handle<Object> tape;
    // A new one comes near, turns over in so many half turns, grows on, and goes back. Times in seconds; 1 is its usual size.
    FIELD() float transitionDuration = 0.35f;  // of its way, there and back
    FIELD() engine::Curve transitionCurve = engine::Curve::EaseInOut();
    FIELD() float transitionEndSize = 1.8f;
    FIELD() int numberOfRotations = 3;
    FIELD() float singleRotationDuration = 0.3f;
    FIELD() engine::Curve rotationsAnimationCurve = engine::Curve::Linear();
    FIELD() std::string unlockSoundId = "Magic";  // as its picture comes round
    FIELD() float duration = 0.4f;                // in which it grows on
    FIELD() engine::Curve animationCurve = engine::Curve::EaseInOut();
    FIELD() float maxSize = 2.1f;
    FIELD() std::string firstTimeSoundId = "Land";  // as it pops in
    void Show(Handle<Texture> photo, const std::string& text);
    void ShowHint(const std::string& photoId, const std::string& text);
    Routine<> Reveal(Handle<Texture> photo, std::string text);  // comes near, turns over, and goes back to its place
    Routine<> PopIn(Handle<Texture> photo);                     // the first time that it is among the others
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
    FIELD() Handle<engine::ParticleSystem> rewardClaimedParticles;
    // Without a curve things grow a little too far, and back.
    FIELD() float sizeChangeDuration = 0.45f;  // while its lock drops
    FIELD() float changedSize = 1.12f;         // its largest then
    FIELD() engine::Curve animationCurve;
    FIELD() float claimButtonFadeInDuration = 0.3f;
    FIELD() engine::Curve claimButtonFadeInCurve;
    FIELD() float claimedIconFadeInDuration = 0.4f;  // while the button leaves
    FIELD() engine::Curve claimedIconFadeInAnimationCurve;
    FIELD() engine::Curve claimButtonFadeOutCurve = engine::Curve::Linear();
    FIELD() std::string stageCompletedSoundId = "Key";
    FIELD() std::string stageClaimedSoundId = "Present";
    void Show(bool isUnlocked, bool wasClaimed);
    Routine<> Unlock(bool wasClaimed);  // the lock drops, and the button comes
    Routine<> Claim();                  // the check mark comes; a photo flies off into the album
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
    FIELD() Handle<Object> shine;       // behind a new one
    FIELD() Handle<ui::UISprite> dusk;  // over the page while one comes near
    FIELD() float fadeDuration = 0.3f, fadeOutDuration = 0.3f, fadeFinalAlpha = 0.8f;  // of that
    FIELD() engine::Curve fadeOutAnimationCurve = engine::Curve::Linear();
    FIELD() Handle<ui::UIListPanel> stages;
    FIELD() engine::Curve scrollAnimationCurve = engine::Curve::EaseInOut();  // to the next gift
    FIELD() Handle<Object> infoOverlay;
    FIELD() Handle<Object> collection;
    FIELD() Handle<ui::UIListPanel> collections;
    FIELD() Handle<ui::UISprite> shade;  // behind all that comes near
    FIELD() Handle<Object> tapToContinue;
    FIELD() Handle<Object> fusion;
    FIELD() std::vector<Handle<PhotoAlbumPhotoDisplay>> fusedPhotos;
    FIELD() Handle<ui::UISprite> flash;  // out of it comes the group photo
    FIELD() Handle<ui::UITextureQuad> widePhoto;
    FIELD() Handle<ui::UILabel> widePhotoCaptionLabel;
    FIELD() Handle<ui::UITextureQuad> simplePhoto;
    FIELD() std::string viewShownSoundId = "ViewOpen", viewHiddenSoundId = "ViewClose";  // of a photo that is near
    // New film drops onto the bar's end, which gives way.
    FIELD() int numberOfTokens = 5;  // at most
    FIELD() float delayBetweenTokens = 0.13f;
    FIELD() float tokenMovementDuration = 0.45f;
    FIELD() engine::Curve tokenMovementCurve = engine::Curve::Linear();
    FIELD() engine::Curve tokenScalingCurve = engine::Curve::Linear(0, 1.6f, 1, 1);
    FIELD() std::string tokenHitSoundId = "Clink";
    FIELD() float receiverScalingDuration = 0.15f;
    FIELD() engine::Curve receiverScalingCurve;  // how far it has given way; none: there and back
    // Photos that become one: they lie on the page, come near, slide together, and flash.
    FIELD() float delayAfterRotation = 0.5f;
    FIELD() std::string transitionInSoundId = "ViewOpen";
    FIELD() float movePhotoDuration = 0.45f;
    FIELD() engine::Curve movePhotoAnimationCurve = engine::Curve::EaseInOut();
    FIELD() float initialElementRotationDuration = 0.5f;  // they rest before they slide
    FIELD() float movementFromHalfwayPivotDuration = 0.6f;
    FIELD() engine::Curve movementFromHalfwayPivotCurve = engine::Curve({{0, 0, 0, 0}, {1, 1, 2, 0}});  // ever faster
    FIELD() float groupPhotoScalingDuration = 0.3f;
    FIELD() engine::Curve groupPhotoScalingCurve = engine::Curve::Linear();
    FIELD() float animateInDuration = 0.2f, animateOutDuration = 0.2f;  // of the sign that he may tap
    FIELD() engine::Curve animateInCurve, animateOutCurve;              // its size: up to 1, and down to 0
    // The one that they have become, on its way to the page.
    FIELD() float movementDuration = 0.5f;
    FIELD() engine::Curve movementCurve = engine::Curve::EaseInOut();
    FIELD() std::string transitionOutSoundId = "Land";

    enum class Page { Rewards, Collection, None };
    std::optional<Page> Wanted;

    HANDLER void HandlePlayButtonClicked();  // or the phone's back key: that first leads back from what is near
    HANDLER void HandleCollectionTabOpenerButtonClicked() { Wanted = Page::Collection; }
    HANDLER void HandleRewardsTabOpenerButtonClicked() { Wanted = Page::Rewards; }
    HANDLER void HandleOutsideClicked() { Wanted = collection->IsActive() ? Page::Rewards : Page::None; }
    HANDLER void HandleInfoButtonClicked() { explaining.Start(Explain()); }
    BUTTON(HandleOverlayClicked) Event<> OverlayClicked;
    Routine<> Explain();        // until a tap, and half a second at least
    bool WasExplained = false;  // since it opened
    BUTTON(HandleTapToContinueClicked) Event<> TappedToContinue;

    using Photos = std::vector<Handle<PhotoAlbumPhotoDisplay>>;
    // Until a tap. A group photo has a caption, and a new one flies to its place in the collection.
    Routine<> Magnify(Handle<Texture> photo, std::string caption, Handle<Object> place = {});
    Routine<> Fuse(Photos parts);  // four photos come from the page, slide together, and flash
    void ShowShade(bool shown, bool canTap = true);
    Routine<> FadeDusk(bool isComing, float seconds);
    Routine<> AnimateOut() override;  // whoever leaves while the page is dark sees it grow light

private:
    Routine<> FlyTo(Handle<Object> frame, Handle<Object> place);
    Routine<> SlideTogether(Photos parts);
    Fiber explaining;
};

}  // namespace features::album
