#pragma once

// Films on the whole screen, with subtitles in the player's language. Read this first; Film.h has what they are made of.
//
//     auto& view = Create<PlayVideoView>("VideoForVistel/PlayVideoView");
//     screen.ShowViewInstance(view);
//     co_await videos.Play("OldDays", view);        // the bundle Film_OldDays; the caller closes the view
//
// A film that does not come with the game should have been fetched before (BundleOf): nobody waits long for it in the dark. If
// it does not come, Play ends and the log says why. The player may tap, which shows the button to skip it.

#include "game/audio/AudioSettings.h"
#include "game/composition/SystemComposer.h"
#include "game/video/Film.h"
#include "game/views/ViewManager.h"

namespace content {
class DownloadRequestFactory;
class ExistenceQuerier;
}  // namespace content

namespace video {

inline std::string BundleOf(const std::string& film) { return "Film_" + film; }

struct Subtitle {
    FIELD() std::string text;  // in English; [L] begins a new line
    FIELD() float startPoint = 0;
    FIELD() float endPoint = 0;
};

class ASSET() Subtitles : public engine::DataAsset {
public:
    FIELD() std::vector<Subtitle> subtitles;  // by time
    // What is read at that moment, in the player's language; empty between two lines.
    std::string TextAt(float time) const;
    // Translators find a line by it: the asset's name and the line's number, such as "OldDaysSubtitles_03".
    std::string ContextOf(size_t line) const { return fmt::format("{}_{:02}", name, line); }
};

class COMPONENT() PlayVideoView : public views::UIView {
public:
    FIELD() Handle<ui::UIWidget> curtain;  // black before and after the film
    FIELD() Handle<Object> spinner;
    FIELD() Handle<Object> skipButton;
    FIELD() Handle<ui::UILabel> subtitlesLabel;
    FIELD() bool keepsSkipButton = false;  // once it is there; else a second tap hides it
    BUTTON(SkipButtonClicked) Event<> SkipClicked;
    BUTTON(ScreenButtonClicked) Event<> ScreenClicked;
};

class VideoPlayer {
public:
    struct Services {
        content::DownloadRequestFactory& requests;
        content::ExistenceQuerier& existence;
        views::UIViewManager& screen;
        audio::AudioSettings& settings;
    };
    explicit VideoPlayer(const Services& services) : on(services) {}

    Routine<> Play(std::string name, Handle<PlayVideoView> view);  // to its end, or until the player skips it
    float Time() const { return time; }                            // of the film, in seconds

private:
    struct Reel;
    Routine<> Fetch(Reel* reel, std::string name) const;
    Routine<> Run(Handle<Film> film, engine::AudioSource& music, Handle<PlayVideoView> view, const bool* isSkipped);

    const Services on;
    float time = 0;
};

struct VideoForVistelSystem : composition::SystemComposer {
    struct Needs {
        content::DownloadRequestFactory& requests;
        content::ExistenceQuerier& existence;
        views::UIViewManager& screen;
        audio::AudioSettings& settings;
    } needs;
    PROVIDES VideoPlayer videoPlayer{{needs.requests, needs.existence, needs.screen, needs.settings}};
};

}  // namespace video
