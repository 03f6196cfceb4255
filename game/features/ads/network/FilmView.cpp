#include "game/features/ads/network/FilmView.h"

#include "engine/scene/Template.h"
#include "game/platform/Activity.h"
#include "game/ui/Label.h"

namespace features::ads {

Routine<> SimulatedFilms::Show(int seconds, engine::TellOfFilm tell) const {
    auto& view = Create<FilmView>("Advertising/FilmView");
    auto state = needs.views.ShowView(view);
    views::ScopedView closed(&view);
    OnExit end([tell] { tell("dismissed"); });
    On played{view.PlayClicked, [tell] { tell("clicked"); }};
    bool isOver = false;
    // Brings the game to the front.
    On linked{platform::ActivityManager::onNewIntentEvent, [&isOver] { isOver = true; }};
    const auto isOpen = [&] { return !isOver && !state->ClosingResult.has_value(); };
    for (int left = seconds; left > 0 && isOpen(); --left) {
        view.left->SetText(std::to_string(left));
        co_await Wait{1};
    }
    if (!isOpen()) co_return;
    tell("earnedReward");
    view.clock->SetActive(false);
    view.cross->SetActive(true);
    On clicked{view.CloseClicked, [&isOver] { isOver = true; }};
    while (isOpen()) co_await Frame{};
}

}  // namespace features::ads
