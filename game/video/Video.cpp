#include "game/video/Video.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/render/Camera.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/map/Lighting.h"
#include "game/ui/Label.h"

namespace video {

std::string Subtitles::TextAt(float time) const {
    const auto line = std::ranges::find_if(subtitles, [=](auto& one) { return time < one.endPoint; });
    if (line == subtitles.end() || time < line->startPoint) return {};
    std::string text = L::Get(line->text, ContextOf(line - subtitles.begin()));
    for (size_t at; (at = text.find("[L]")) != text.npos;) text.replace(at, 3, "\n");
    return text;
}

// A film in the player: it goes before the bundle from which it comes.
struct VideoPlayer::Reel {
    std::shared_ptr<engine::Bundle> bundle;
    Handle<Film> film;
    ~Reel() {
        if (film) film->GetObject().DestroyNow();
        if (bundle) bundle->Unload(true);
    }
};

Routine<> VideoPlayer::Fetch(Reel* reel, std::string name) const {
    const content::AssetIdentifier id{BundleOf(name), {}};
    if (!on.existence.DoesAssetBundleExist(id)) co_return Log::Warning("Video", "There is no film '{}'", name);
    const auto request = on.requests.CreateRequest(id);
    const auto result = co_await request.Download();
    if (!result.Success()) co_return Log::Warning("Video", "The film '{}' did not come: {}", name, result.error);
    reel->bundle = result.assetBundle;
    for (auto& path : reel->bundle->List())  // the large pictures first and in the background
        if (!path.contains('/')) co_await reel->bundle->LoadAsync<engine::Texture>(path);
    const auto made = reel->bundle->Load<engine::Template>("Scenes/" + name);
    if (made) reel->film = made->Create<Film>();
}

Routine<> VideoPlayer::Play(std::string name, Handle<PlayVideoView> view) {
    constexpr float unnoticed = 0.5f, patience = 12;  // seconds until it has come
    time = 0;
    view->curtain->color.a = 1;
    Reel reel;
    engine::AudioSource music;       // of the reel
    engine::Audio::SetSolo(&music);  // nothing else is heard, and the player's switches stay as they are
    OnExit others{[] { engine::Audio::SetSolo(nullptr); }};
    view->skipButton->SetActive(false);
    bool isSkipped = false;
    const auto showSkip = [&](bool isShown) { view->skipButton->SetActive(isShown && !isSkipped); };
    On skip{view->SkipClicked, [&] {
                isSkipped = true;
                showSkip(false);
            }};
    On tap{view->ScreenClicked, [&] { showSkip(view->keepsSkipButton || !view->skipButton->IsActive()); }};

    Fiber fetching(Fetch(&reel, name), FiberBucket::Manual);
    for (float waited = 0; fetching.Step() && view && !isSkipped; co_await Frame{}) {
        if ((waited += engine::Clock::FrameTime()) > patience)
            co_return Log::Warning("Video", "The film '{}' takes too long to come", name);
        view->spinner->SetActive(waited > unnoticed);
    }
    if (view) view->spinner->SetActive(false);
    if (view && reel.film && !isSkipped) co_await Run(reel.film, music, view, &isSkipped);
}

Routine<> VideoPlayer::Run(Handle<Film> film, engine::AudioSource& music, Handle<PlayVideoView> view,
                           const bool* isSkipped) {
    constexpr float opening = 1.2f;  // seconds
    const auto* layer = on.screen.GetViewLayerWithView(*view);
    if (!layer) co_return;  // it came just as something else covered the map
    const float darkness = map::MapLighting::Darkness();
    OnExit done{[&] {
        map::MapLighting::SetDarkness(darkness);
        if (!view) return;
        view->subtitlesLabel->SetText("");
        view->skipButton->SetActive(false);
        view->curtain->SetAlpha(1);
    }};
    film->Open(layer->ViewCamera->depth - 0.5f);
    music.sound = film->music;
    if (on.settings.IsAllowedToPlayMusic()) music.Play();
    float light = 0;
    const auto shine = [&](float now) {
        music.SetVolume(now * 0.5f);
        if (view) view->curtain->SetAlpha(1 - now);
    };
    for (; view && time < film->length && !*isSkipped; time += engine::Clock::FrameTime()) {
        light = std::clamp(std::min(time, film->length - time) / opening, 0.f, 1.f);
        film->Show(time);
        shine(light);
        if (film->subtitles) view->subtitlesLabel->SetText(film->subtitles->TextAt(time));
        co_await Frame{};
    }
    if (*isSkipped) co_await foundation::FiberAnimation::Animate(0.3f, [&](float part) { shine(light * (1 - part)); });
}

}  // namespace video
