#pragma once

// The buttons that the home screen itself has: play, lives, and the way back to it.

#include "engine/scene/Component.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace economy {
class FreeLivesFlowRegistry;
class ILivesManager;
}  // namespace economy
namespace liveops {
class ButtonAreaModel;
}
namespace map {
class IMapLoader;
class MainMapLocationSwitch;
}  // namespace map
namespace views {
class IViewPresentation;
}

namespace home {

struct NextLevel {
    int number = 1;
    std::string difficulty = "Normal";
    bool allLevelsCompleted = false;
};

// The look of the play button: the number of the next level, and a visual for its difficulty.
class COMPONENT() PlayLevelButtonAnimations : public engine::Component {
public:
    struct LevelDifficultyVisuals {
        FIELD() std::string difficulty;
        FIELD() Handle<Object> visuals;
    };
    FIELD() Handle<ui::UILabel> levelLabel;
    FIELD() std::vector<LevelDifficultyVisuals> difficultyVisuals;  // the first one for all that are not named
    FIELD() Handle<Object> endOfContentVisuals;
    FIELD() Handle<Object> hlcVisuals;  // while the hard levels are an event

    void Initialize(const NextLevel& next, bool hardLevels);
};

// What the play button starts; filled in by whoever plays levels.
class PlayButton {
public:
    Event<> Pressed;
    std::function<NextLevel()> Next = [] { return NextLevel(); };
    std::function<bool()> HardLevels = [] { return false; };
    // Each time the button comes: itself, and what it was to start before; none: it is the first time.
    Event<Object&, const std::optional<NextLevel>&> Presented;
    void Refresh();  // one of them has changed

    explicit PlayButton(liveops::ButtonAreaModel& areas);

private:
    void Clicked();
    double lastPress = 0;
    std::optional<NextLevel> presented;
    Handle<PlayLevelButtonAnimations> look;
};

struct LevelFlowPlayButtonSystem : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
    } needs;
    PROVIDES PlayButton playButton{needs.areas};
};

// The count of lives. Pressed, it opens the view of lives.
class LivesButton {
public:
    LivesButton(liveops::ButtonAreaModel& areas, views::IViewPresentation& views, economy::ILivesManager& lives,
                economy::FreeLivesFlowRegistry& freeLives);
    Event<> Clicked;

private:
    Fiber fiber;
};

// Back to the garden, from any other map: also from one to which the story has led.
struct BackToGardenButtonSystem : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
        map::MainMapLocationSwitch& locations;
        map::IMapLoader& loader;
    } needs;
    Handle<Object> live{};
    On arrived{};
    composition::Step button{[this] { Register(); }};

private:
    void Register();
    void Refresh() const;
};

struct LivesButtonSystem : composition::SystemComposer {
    struct Needs {
        liveops::ButtonAreaModel& areas;
        views::IViewPresentation& views;
        economy::ILivesManager& lives;
        economy::FreeLivesFlowRegistry& freeLives;
    } needs;
    PROVIDES LivesButton button{needs.areas, needs.views, needs.lives, needs.freeLives};
};

}  // namespace home
