#pragma once

// What the simulated network shows: a film about this very game. The player may close it once its time is over.

#include "engine/device/Simulators.h"
#include "game/composition/SystemComposer.h"
#include "game/views/Presentation.h"

namespace features::ads {

class COMPONENT() FilmView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> left;  // seconds
    FIELD() Handle<Object> clock;      // has them, until the cross comes
    FIELD() Handle<Object> cross;
    BUTTON(CloseClicked) Event<> CloseClicked;
    BUTTON(PlayClicked) Event<> PlayClicked;  // he wants what it is about
};

struct SimulatedFilms : composition::SystemComposer {
    struct Needs {
        views::IViewPresentation& views;
    } needs;
    Fiber showing;
    composition::Step draws{[this] {
        engine::DrawFilm = [this](int seconds, engine::TellOfFilm tell) {
            showing.Start(Show(seconds, std::move(tell)));
        };
    }};
    ~SimulatedFilms() { engine::DrawFilm = {}; }

private:
    Routine<> Show(int seconds, engine::TellOfFilm tell) const;
};

}  // namespace features::ads
