#include "game/features/ads/places/LevelStartFilm.h"

#include "engine/base/Clock.h"
#include "game/economy/Inventory.h"
#include "game/ui/Sprite.h"

namespace features::ads {

void LevelStartViewAdComponent::ShowChoices(std::vector<std::string> icons) {
    choices = std::move(icons);
    possibleGift->SetSprite(choices.front());
    filmGift->SetActive(true);
}

void LevelStartViewAdComponent::ShowWon(const std::string& icon) {
    filmGift->SetActive(true);
    adButton->SetActive(false);
    won->SetActive(true);
    wonGift->SetSprite(icon);
}

void LevelStartViewAdComponent::Update() {
    constexpr float each = 0.9f;  // seconds
    if (choices.size() < 2) return;
    shownFor += engine::Clock::FrameTime();
    possibleGift->SetSprite(choices[static_cast<size_t>(shownFor / each) % choices.size()]);
}

LevelStartFilm::LevelStartFilm(Services services)
    : services(services),
      components(
          composition::Timing::Created, [this](auto& component) { Offer(component); },
          [this](auto&) { claiming.Terminate(); }) {
    created = On(services.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& made) {
        flow = &made;
        ended = On(made.PlayFlowEnded, [this] { flow = nullptr; });
    });
}

std::string LevelStartFilm::IconOf(const std::string& item) const {
    const auto* known = services.inventory.GetItemMetaData(item);
    return known ? known->IconSpriteName : "";
}

void LevelStartFilm::Offer(LevelStartViewAdComponent& component) {
    if (!flow) return component.Hide();
    const auto waiting = services.pending.For(*flow->PlayFlowContext);
    if (!waiting.empty()) return component.ShowWon(IconOf(waiting.front().ItemId));
    if (!services.gifts.MayOffer(Place)) return component.Hide();
    std::vector<std::string> icons;
    for (auto& choice : services.gifts.Choices(Place)) icons.push_back(IconOf(choice.ItemId));
    component.ShowChoices(std::move(icons));
    services.films.Offered.Raise({Place, {}});  // what he gets is seen afterwards
    clicked = On(component.OnWatchAdButtonClicked, [this, shown = Handle(&component)] {
        if (claiming.IsTerminated()) claiming.Start(Watch(shown));
    });
}

Routine<> LevelStartFilm::Watch(Handle<LevelStartViewAdComponent> component) {
    constexpr int mostFilms = 2;
    const auto play = flow->PlayFlowContext;
    const auto gift = services.gifts.Draw(Place);
    if (!gift) co_return;
    const auto won = co_await services.next.WatchInARow(Place, *gift, mostFilms,
                                                        [&](auto& earned) { services.pending.Add(earned, *play); });
    if (component) won.empty() ? component->Hide() : component->ShowWon(IconOf(won.back().ItemId));
}

}  // namespace features::ads
