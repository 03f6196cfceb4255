#include "game/feature/FilmButton.h"

#include "engine/scene/Object.h"

namespace features {

FilmButton::FilmButton(Films& films, engine::Object& button, Options given)
    : films(films), button(&button), options(std::move(given)) {
    clicked = On(button.Get<ui::UIButton>()->Clicked, [this](auto&) {
        if (!IsWatching()) watching.Start(Watch());
    });
    Refresh();
}

void FilmButton::Refresh() {
    if (!button || IsWatching()) return;
    const bool stays = isOffered && button->IsActive();  // though the network may have none for a moment
    const bool isThere = (!options.isNeeded || options.isNeeded()) && (stays || films.MayOffer(options.offer.Place));
    button->SetActive(isThere);
    if (isThere && !std::exchange(isOffered, true)) films.Offered.Raise(options.offer);
}

Routine<> FilmButton::Watch() {
    const bool wasWatched = co_await (options.buy ? options.buy() : films.Watch(options.offer, options.earned));
    if (!wasWatched) co_return;  // he may try again
    if (button) button->SetActive(false);
    if (options.watched) co_await options.watched();
}

}  // namespace features
