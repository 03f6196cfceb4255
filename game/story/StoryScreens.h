#pragma once

// What a task shows on the whole screen: a button to skip it; black bars as in a film; a picture or a template in place of the
// map; a picture that comes off another one; one that shares the screen with the map, along a slanted line. All of it has gone
// when the task ends.
//
//     ShowImage image=Story/Letter
//     HideImage
//     ImageReveal imageBefore=Story/LetterWet imageAfter=Story/Letter prompt="Tap to dry"
//     PlayVideo video=OldDays

#include "game/content/StreamingAsset.h"
#include "game/story/ActionLogic.h"
#include "game/story/Dialogs.h"
#include "game/ui/Modifiers.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/ViewManager.h"

namespace foundation {
class ILocalStorage;
}
namespace persistence {
class UserSettings;
}
namespace video {
class VideoPlayer;
}

namespace story {

class DayContent;

class MapActionOnce : public MapAction {  // done at its first step, also while skipping
public:
    bool IsAllowedWhenSkipping() const override { return true; }
};

// ---- Bars, and the button to skip ----

class COMPONENT() MapActionShowBars : public MapActionHeld {};
class COMPONENT() MapActionHideBars : public MapActionHeld {};
class COMPONENT() MapActionShowSkip : public MapActionOnce {};
class COMPONENT() MapActionHideSkip : public MapActionOnce {};
class COMPONENT() MapActionInterruptSkip : public MapActionOnce {  // who skips sees what comes now
public:
    bool ResetsSkipping() const override { return true; }
};

// There for the whole of a task, over all that it shows, while the player may skip.
class COMPONENT() SkipView : public views::UIView {
public:
    FIELD() Handle<Object> buttons;
    BUTTON(Skip) Event<> SkipClicked;
};

class COMPONENT() BarsView : public views::UIView {
public:
    FIELD() Handle<ui::UIElement> topBarWidget;
    FIELD() Handle<ui::UIElement> bottomBarWidget;
    FIELD() float showDuration = 0.3f;
    FIELD() float hideDuration = 0.3f;
    Routine<> Slide(bool in);
    void Snap(float part);  // 1: both are in
    HANDLER void UIElementSizeChanged() { Snap(shown); }

private:
    float shown = 0;
    bool isIn = false;  // or on their way there
};

// ---- In place of the map ----

// A picture that may still have to be fetched: black until then.
class COMPONENT() StoryPicture : public ui::UITextureQuad {
public:
    void Show(const content::StreamingAsset& picture, Handle<engine::Texture> found);  // none: it has to be fetched

private:
    void SetPicture(Handle<engine::Texture> picture);
    content::StreamingAsset asset;
};

class COMPONENT() MapActionShowImage : public MapActionOnce {
public:
    FIELD() content::StreamingAsset image;
    FIELD() bool preserveBlackBars = false;
    FIELD() bool doInitialFade = true;
    FIELD() bool useShadedMesh = false;  // on another surface than the flat one:
    FIELD() std::string shaderName;      // the one of this name
};
class COMPONENT() MapActionHideImage : public MapActionOnce {
public:
    FIELD() bool doFade = true;
};
class COMPONENT() MapActionHideImageWithoutFading : public MapActionOnce {};
class COMPONENT() StoryImageView : public views::UIView {
public:
    FIELD() Handle<StoryPicture> image;
    FIELD() std::vector<Handle<StoryPicture>> shadedMeshes;  // further surfaces, by their objects' names
    StoryPicture& Select(const std::string& shaderName);     // it alone is shown; none of that name: the flat one
};

class COMPONENT() MapActionShowTemplate : public MapAction {
public:
    FIELD("template") content::StreamingAsset shown;  // of a view
    FIELD() std::string animatorTemplateName;         // of the view around it that brings it in; empty: Default, if any
    FIELD() bool preserveBlackBars = false;
    FIELD() float delay = 0;
};
class COMPONENT() MapActionHideTemplate : public MapActionOnce {
public:
    FIELD() bool tapToContinue = false;
    FIELD() float autoContinueAfter = 0;  // then also without a tap; 0: never
};
class COMPONENT() MapActionTemplateView : public views::UIView {
public:
    FIELD() Handle<Object> tapToContinue;  // says that a tap goes on
    BUTTON(OnSkipClicked) Event<> DismissClicked;
};

class COMPONENT() MapActionPlayVideo : public MapActionOnce {  // see video/Video.h; who skips stops at it
public:
    FIELD() std::string video;
    bool ResetsSkipping() const override { return true; }
    bool IsSetUp() const override { return true; }  // it would have ended the black before it
};

// ---- One picture comes off another ----

enum class ImageRevealSpeedSetting { Standard, Explosive, Instantaneous };
class COMPONENT() MapActionImageReveal : public MapActionOnce {
public:
    enum class ImageRevealMode { TapToReveal, ControlledByMapActions };
    FIELD() content::StreamingAsset imageBefore;
    FIELD() content::StreamingAsset imageAfter;
    FIELD() std::string prompt = "Tap to reveal";
    FIELD() bool doInitialFade = true;
    FIELD("speed") ImageRevealSpeedSetting speedSetting = ImageRevealSpeedSetting::Standard;
    FIELD() MapActionImageReveal::ImageRevealMode mode = ImageRevealMode::TapToReveal;
    bool ResetsSkipping() const override { return true; }
    std::vector<std::string> Texts() const override { return {prompt}; }
};
class COMPONENT() MapActionImageRevealSetProgress : public MapAction {
public:
    FIELD() float percentage = 0;
    FIELD("duration") float animationDuration = 0;  // at once
};
class COMPONENT() MapActionHideImageReveal : public MapActionOnce {
public:
    FIELD() bool doFade = true;
};

// Of a picture only what lies on one side of a slanted line.
class COMPONENT() UISlantModifier : public ui::UIWidgetModifier {
public:
    FIELD() float place = 1;    // of the line at middle height, from the left
    FIELD() float lean = 0.3f;  // so much further right it is at the top than at the bottom
    FIELD() bool keepsRight = false;
    void SetPlace(float to);
    float Start() const { return -lean / 2; }   // from here on something lies to the left of it
    float End() const { return 1 + lean / 2; }  // and here everything
    void Modify(ui::MeshData& mesh) override;
};

class COMPONENT() ImageRevealView : public views::UIView {
public:
    FIELD() Handle<StoryPicture> beforeQuad;
    FIELD() Handle<StoryPicture> afterQuad;
    FIELD() Handle<UISlantModifier> edge;  // of the one before
    FIELD() Handle<Object> prompt;
    FIELD() Handle<ui::UILabel> promptLabel;
    FIELD() Handle<Object> tapAnimationParent;  // shows how, the first times
    FIELD() int seenCountToDisableTutorial = 3;
    BUTTON(Tapped) Event<> Tapped;
    Routine<> Wipe(float targetNormalizedProgress, float duration);

private:
    float progress = 0;
};

// ---- A picture beside the map ----

class COMPONENT() MapActionSplit : public MapActionHeld {
public:
    enum class SplitImagePosition { ImageOnTheLeft, ImageOnTheRight };
    FIELD() content::StreamingAsset image;
    FIELD() bool flipImageHorizontally = false;
    FIELD() float percentage = 50;  // of the screen's width, where the line is
    FIELD("side") MapActionSplit::SplitImagePosition imagePosition = SplitImagePosition::ImageOnTheLeft;
    FIELD("speed") ImageRevealSpeedSetting speedSetting = ImageRevealSpeedSetting::Standard;
    FIELD() bool moveBlackBarsOnTop = false;
};
class COMPONENT() MapActionCloseSplit : public MapActionOnce {};
class COMPONENT() SplitView : public views::UIView {
public:
    FIELD() Handle<StoryPicture> imageQuad;
    FIELD() Handle<UISlantModifier> edge;
    FIELD() Handle<ui::UIElement> splittingQuad;  // lies along the line
    void Initialize(const MapActionSplit& action, Handle<engine::Texture> picture);
    Routine<> Slide(bool opens);

private:
    void Place(float to);
    float Hidden() const;           // where the line has left the screen
    float line = 0, target = 0.5f;  // in parts of the screen's width
    float duration = 1;
    On resized;
};

// ---- What they do ----

class StoryScreens {
public:
    struct Services {
        MapActionLogicRegistry& logics;
        views::UIViewManager& screen;
        DialogPlayer& dialogs;
        TaskRunEvents& runs;
        SkipController& skipping;
        const persistence::UserSettings& settings;
        ILocalStorage& storage;
        video::VideoPlayer& videos;
        DayContent& days;
    };
    explicit StoryScreens(const Services& services);

    Routine<> ShowBars();
    Routine<> HideBars();
    // Nothing else is on the screen while the player is asked, and the camera rests.
    Routine<> EndTalk(const TaskRunContext* run, bool hidesBars = true);
    Routine<> ShowMap() { return cover ? Uncover(true) : Routine<>(); }  // if a picture lies over it
    void End();                                                          // all of it goes at once

private:
    void OfferToSkip();
    void Clear();
    void RefreshBars();
    bool HasBarsAbove(const views::UIView& view) const;
    Routine<> Cover(Handle<views::UIView> view, map::IMapController* map, bool fades, bool keepsBars = false);
    Routine<> Uncover(bool fades);
    void RemoveCover();
    Routine<> ShowImage(const MapActionShowImage* action, TaskRunContext* run);
    Routine<> ShowTemplate(const MapActionShowTemplate* action, TaskRunContext* run);
    Routine<> HideTemplate(const MapActionHideTemplate* action, const TaskRunContext* run);
    Routine<> PlayVideo(const MapActionPlayVideo* action, TaskRunContext* run);
    Routine<> Reveal(const MapActionImageReveal* action, TaskRunContext* run);
    int CountReveal() const;
    Routine<> AwaitTap(Handle<ImageRevealView> view, ImageRevealSpeedSetting speed);
    Routine<> Split(const MapActionSplit* action, TaskRunContext* run);
    template <class T> Handle<T> Find(const content::StreamingAsset& shown, const TaskRunContext& run) const;

    const Services on;
    Handle<SkipView> skip;
    On started, skippability, skipped;
    Handle<BarsView> bars;
    Handle<views::UIView> cover;
    map::IMapController* covered = nullptr;
    content::StreamingAsset shownTemplate;
};

}  // namespace story
