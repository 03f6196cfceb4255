#pragma once

// The album on the fair's board: a bar that fills with film, what it leads to next, and how much waits in the album behind it.

#include "game/features/fair/album/PhotoAlbum.h"
#include "game/views/Progress.h"

namespace features::album {

class COMPONENT() PhotoAlbumOpenerButton : public engine::Component {
public:
    FIELD() Handle<views::AnimatedProgressBar> bar;
    FIELD() Handle<ui::UISprite> next;
    FIELD() Handle<Object> lastCompletedStagesContainer;
    FIELD() Handle<ui::UILabel> lastCompletedStagesLabel;
    // In seconds: the farther it fills, the longer it takes.
    FIELD() float progressAnimationMinimumDuration = 0.4f, progressAnimationMaximumDuration = 1.2f;
    BUTTON(OnButtonClicked) Event<> Clicked;

    void Initialize(const PhotoAlbum& shown) {
        album = &shown;
        Refresh();
    }
    void Refresh();    // as it is now; hidden while there is no album
    Routine<> Fill();  // from what it has shown last

private:
    void ShowNews() const;
    const PhotoAlbum* album = nullptr;
    int shownFilm = 0;
};

}  // namespace features::album
