#include "game/app/BootPresentation.h"

#include "engine/graphics/PictureFile.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"

namespace app {

namespace {

struct QuitGameFromBootController : IFlow {
    explicit QuitGameFromBootController(views::IViewPresentation& views) : views(views) {}
    Routine<> Run() override {
        auto& view = Create<QuitGameFromBootView>("BootPresentation/QuitGameFromBootView");
        if (co_await views::Ask<bool>(views, view, {{view.OnQuitGame, true}, {view.Dismissed, false}}))
            engine::Application::Quit();
    }
    views::IViewPresentation& views;
};

}  // namespace

void BootPresentationView::Show(bool canStart) {
    if (startButton) startButton->SetActive(canStart);
    if (facebookPivot) facebookPivot->SetActive(canStart);
    if (loading) loading->SetActive(!canStart);
}

Routine<> BootAnimator::AnimateOut() {
    for (auto& part : {logo, startButton, authenticationButton})
        if (part && part->IsActive()) hidden.push_back(part);
    for (auto& part : hidden) part->SetActive(false);
    co_return;
}

Routine<> BootAnimator::AnimateIn() {
    for (auto& part : std::exchange(hidden, {}))
        if (part) part->SetActive(true);
    co_return;
}

void BootPresentationStartButton::Started() {
    if (socialPivot) placeFromLogin = GetTransform().Position() - socialPivot->transform.Position();
    Update();
}

void BootPresentationStartButton::Update() {
    if (!socialPivot || !pivotForNonActiveSocialPivot) return;
    const bool offersLogin =
        std::ranges::any_of(socialPivot->Children(), [](auto& child) { return child->IsActive(); });
    GetTransform().SetPosition(offersLogin ? socialPivot->transform.Position() + placeFromLogin
                                           : pivotForNonActiveSocialPivot->transform.Position());
}

Routine<> BootPresentationFlow::Run() {
    on.screens.PushInstantly(shared_from_this());
    co_await (introFilm.empty() ? AwaitStart() : ShowIntro());
    finished();
}

// The garden has been read by now, and stays there: else who has not started for a while would wait for it in the dark.
Routine<> BootPresentationFlow::AwaitStart() {
    std::vector<Handle<engine::Texture>> garden;
    for (auto& [picture, file] : engine::PictureFile::All())
        if (!file.isAway) garden.emplace_back(picture);
    bool started = false;
    Handle<BootPresentationView> shown;
    for (On clicked; !started; co_await Frame{}) {
        engine::ExpectPictures(garden);
        if (!view || view == shown) continue;
        shown = view;  // another one, if the screen has changed to itself
        clicked = On(view->StartClicked, [&] { started = true; });
        view->ShowStartButton();
    }
    back.End();  // he goes in, not out
}

Routine<> BootPresentationFlow::ShowIntro() {
    intro = &Create<video::PlayVideoView>("VideoForVistel/PlayVideoView");
    intro->keepsSkipButton = true;
    on.views.ShowView(*intro);
    On skipped{intro->SkipClicked,
               [this] { on.analytics.LogEvent(IntroSkippedEvent{.SecondsWatched = on.videos.Time()}); }};
    On tapped{intro->ScreenClicked,
              [this] { on.analytics.LogEvent(IntroTappedEvent{.SecondsWatched = on.videos.Time()}); }};
    boot.OnIntroViewStart.Raise();
    co_await on.videos.Play(introFilm, intro);
    boot.OnIntroViewEnded.Raise();
}

Routine<> BootPresentationFlow::ScreenAcquired() {
    if (!introFilm.empty()) co_return;
    view = &Create<BootPresentationView>("BootPresentation/BootPresentationView");
    on.views.ShowView(*view);
    view->Initialize();  // the login has found its place by now
    back = On(on.backButton.OnBackButtonDown, [this] { OnBackButtonDown(); });
}

void BootPresentationFlow::ScreenLost() {
    back.End();
    if (view) on.views.CloseAndDestroyView(*view);
    if (intro) on.views.CloseAndDestroyView(*intro);
}

void BootPresentationFlow::OnBackButtonDown() {
    if (view && on.backButton.IsViewOnTop(*view)) on.flows.Push(std::make_shared<QuitGameFromBootController>(on.views));
}

Routine<> BootPresentation::Run(std::string introFilm) {
    bool isDone = false;
    needs.flows.Push(std::make_shared<BootPresentationFlow>(*this, std::move(introFilm), [&] {
        needs.flows.TerminateAll();
        isDone = true;
    }));
    while (!isDone) co_await Frame{};
}

}  // namespace app
