#pragma once

// A feature's button on the map, or on any screen that has an area of its category:
//
//     MapButton button{needs.buttons, {.area = ButtonAreaCategory::MapLeft, .look = "DailyGift/DailyGiftButton",
//                                      .isThere = [this] { return needs.day.Today() > state->LastDay; },
//                                      .clicked = [this] { return Show(); }}};
//
// `look` is a template with a ButtonAreaButton on its root; the kind `feature` has the plate, the press, a badge and a
// timer. `isThere` is asked again every second: nobody needs to tell of a change. `clicked` runs as a flow: no pop-up
// comes up meanwhile, and a second press does nothing.
//
// The button of a LiveFeature is there while that is on, and shows how long; only then is all the rest asked:
//
//     {.area = …, .look = …, .event = &event, .badge = {.greenNumber = [this] { return event.Data()->Acorns; }}}

#include "game/feature/FeatureBundle.h"
#include "game/liveops/ButtonRegistration.h"
#include "game/views/Presentation.h"

namespace foundation {
class IFlow;
}

namespace liveops {
class LiveFeatureBase;
}

namespace features {

using namespace liveops;

class MapButton {
public:
    // Takes the button, or any component below it, which needn't be active yet: [this](AcornsButton& made) { … }
    struct Filler {
        Filler() = default;
        template <class F>
            requires std::is_invocable_v<F&, ButtonAreaButton&>
        Filler(F fill) : fill(std::move(fill)) {}
        template <class F>
            requires(!std::is_invocable_v<F&, ButtonAreaButton&>)
        Filler(F fill) : Filler(fill, &F::operator()) {}
        std::function<void(ButtonAreaButton&)> fill;

    private:
        template <class F, class T>
        Filler(F found, void (F::*)(T&) const)
            : fill([found = std::move(found)](ButtonAreaButton& button) {
                  if (auto* part = button.GetObject().FindBelow<T>(engine::Inactive::Include)) found(*part);
              }) {}
    };
    struct Options {
        std::string area;
        std::string look;
        const FeatureBundle* assets = nullptr;  // where the look lies, if it is not packed with the game
        const LiveFeatureBase* event = nullptr;
        std::function<bool()> isThere = [] { return true; };
        std::function<Routine<>()> clicked;
        Filler created;                        // a new instance is on screen, to be filled
        std::function<int64_t()> secondsLeft;  // for its timer
        std::string timeUp;                    // what that says then; "Ended" if nothing else is said
        std::function<bool()> hasNews;         // it jumps when the player comes to the map; asked once each time
        NotificationBadges::Sources badge;
    };
    MapButton(ButtonAreaRegistration& registration, Options options);
    MapButton(const MapButton&) = delete;

    ButtonAreaButton* Live() const { return live.Get(); }  // none while it is not on screen
    void Refresh() { condition.Evaluate(); }               // now, and not within a second
    NotificationBadge& Badge() { return badge; }
    void ShowTimeLeft();  // anew: it has changed

private:
    struct Controller;
    static Options Guarded(Options given);
    bool IsThere() const { return (!options.assets || options.assets->AreAssetsReady()) && options.isThere(); }
    Handle<Template> Look() const;
    void Created(ButtonAreaButton& button);
    Routine<> Jump();
    void Clicked();

    ButtonAreaRegistration& registration;
    const Options options;
    ButtonCondition condition{[this] { return IsThere(); }};
    NotificationBadge badge{registration.Badges(), options.badge};
    Handle<ButtonAreaButton> live;
    std::weak_ptr<IFlow> flow;  // the latest, while it runs
    On newsRequested, returned, asked;
    std::unique_ptr<ButtonAreaRegistrar> registrar;
};

}  // namespace features
