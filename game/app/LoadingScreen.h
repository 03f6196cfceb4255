#pragma once

// An animated picture over everything while the screen changes its owner, for as long as something has to finish behind
// it. It has a camera and a layer of its own, and two parts: the background, and a foreground drawn by lot.
//
//     auto screen = std::make_shared<LoadingScreen>(foregrounds);
//     co_await screen->InitializeLoadingScreen();               // covers the display
//     screen->AddLoadingBlock([&] { return areas.AreLoaded(); });
//     co_await screen->RunLoadingScreen();                      // waits, uncovers it and is gone

#include "engine/render/Camera.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/views/View.h"

namespace app {

// What moves a part of the screen: a component beside it.
class ILoadingScreenElementExtension {
public:
    virtual ~ILoadingScreenElementExtension() = default;
    virtual void Initialize(bool isSlowDevice) = 0;
    virtual Routine<> ShowInitialVisuals() = 0;
    virtual Routine<> ShowEndVisuals() = 0;
    virtual void StartVisualMiddleLoop() {}  // between the two
    virtual void StopVisualMiddleLoop() {}
};

class LoadingScreenElement : public views::ExtensibleVisual<ILoadingScreenElementExtension> {
public:
    void Initialize(bool isSlowDevice, Object& parent);
    Routine<> ShowInitialVisuals();
    Routine<> ShowEndVisuals();

protected:
    virtual float Depth() const = 0;

private:
    Routine<> Fade(float from, float to);  // what nobody moves
};
class COMPONENT() LoadingScreenBackground : public LoadingScreenElement {
    float Depth() const override { return -1; }
};
class COMPONENT() LoadingScreenForeground : public LoadingScreenElement {
    float Depth() const override { return -2; }
};

// What else a template of the screen does while it covers the display: a component beside the container.
class ILoadingScreenContentContainerExtension {
public:
    virtual ~ILoadingScreenContentContainerExtension() = default;
    virtual void Initialize() = 0;
    virtual void Close() = 0;
};

class COMPONENT() LoadingScreenContentContainer
    : public views::ExtensibleVisual<ILoadingScreenContentContainerExtension> {
public:
    static constexpr int TOP_LAYER = 30;
    FIELD() Handle<ui::UIElement> parentElement;  // grows to the screen's shape
    FIELD() Handle<engine::Camera> loadingScreenCamera;
    void Initialize();
    void DestroyContainer();

protected:
    void Update() override;

private:
    void FillScreen();
    Vec2 designSize{0, 0}, filled{0, 0};
};

// The foregrounds to choose from: the built-in one, and those that have been fetched (LoadingScreenRules.h).
class LoadingScreenForegrounds {
public:
    using Maker = std::function<LoadingScreenElement*()>;  // none: it can't be read
    bool IsSlowDevice = false;                             // few things move
    std::function<std::vector<Maker>()> Fetched = [] {
        return std::vector<Maker>();
    };  // those that suit the player now
    LoadingScreenElement& Get() const;
};

class LoadingScreen {
public:
    explicit LoadingScreen(const LoadingScreenForegrounds& foregrounds) : foregrounds(foregrounds) {}
    LoadingScreen(const LoadingScreen&) = delete;
    ~LoadingScreen();  // also uncovers the display, if nobody has run it

    void AddLoadingBlock(std::function<bool()> completed) { loadingBlocks.push_back(std::move(completed)); }
    Routine<> InitializeLoadingScreen();
    Routine<> RunLoadingScreen();

private:
    const LoadingScreenForegrounds& foregrounds;
    std::deque<std::function<bool()>> loadingBlocks;  // waited for in this order
    Handle<LoadingScreenContentContainer> container;
    Handle<LoadingScreenElement> background, foreground;
};

// A figure on the background.
class COMPONENT() LoadingScreenBackgroundSkeletal : public engine::Component {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletonAnimation;
    FIELD() std::string initialAnimation;
    FIELD() std::string endAnimation;
    FIELD() std::string loopingAnimation;  // from the end of the first one on
    FIELD() std::string firstFrameAnimation;
    void Play(const std::string& animation);
    void GoOn();
    void SetFirstFrameAnimation();
};

// The built-in background: a picture that fades in, figures, and for whoever waits long a text that counts dots, on a
// tint.
class COMPONENT() BasicLoadingScreenBackgroundExtension : public engine::Component,
                                                          public ILoadingScreenElementExtension {
public:
    FIELD() Handle<ui::UILabel> loadingLabel;
    FIELD() Handle<ui::UIWidget> backgroundImage;
    FIELD() Handle<ui::UIWidget> backgroundMask;
    FIELD() Handle<Object> figures;

    void Initialize(bool isSlowDevice) override;
    Routine<> ShowInitialVisuals() override;
    Routine<> ShowEndVisuals() override;
    void StartVisualMiddleLoop() override;

protected:
    void Update() override;

private:
    void SetLoadingText();
    void SetBackgroundImagesAlpha(float alpha);
    void SetTextAlpha(float alpha);
    Routine<> ShowLoadingText();
    void PlayFigures(std::string LoadingScreenBackgroundSkeletal::* animation) const;

    std::vector<LoadingScreenBackgroundSkeletal*> skeletons;
    float loadingTimer = 0, maskBaseAlpha = 1;
    int dots = 1;
    Fiber text;
};

// A part that is one figure: it comes, moves on the spot, and goes.
class COMPONENT() LoadingScreenSkeletalAnimator : public engine::Component, public ILoadingScreenElementExtension {
public:
    FIELD() Handle<engine::SkeletalAnimation> skeletonAnimation;
    FIELD() std::string initialAnimationName;
    FIELD() std::string endAnimationName;
    FIELD() std::string loopingAnimation;

    void Initialize(bool) override {}
    Routine<> ShowInitialVisuals() override;
    Routine<> ShowEndVisuals() override;
    void StartVisualMiddleLoop() override;
    void StopVisualMiddleLoop() override;
};

}  // namespace app
