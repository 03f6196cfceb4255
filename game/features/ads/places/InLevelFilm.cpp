/*
 * Lets a gift come up during a level and hands it over once it is earned. A finished tutorial
 * starts ComeUp as a fiber, which waits, draws the gift, shows the button and then looks for a
 * press frame by frame. Earn puts the gift among the pending ones, after a film or for free, and
 * Use takes it from there to the board or selects its booster. The end of play terminates the
 * fiber, wherever it is waiting.
 */
#include "game/features/ads/places/InLevelFilm.h"

#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/LocalStorage.h"
#include "game/levelplay/GameBoard.h"
#include "game/persistence/PlayersRecord.h"
#include "game/ui/Sprite.h"
#include "game/views/MaskOverlay.h"
#include "game/views/ViewManager.h"

namespace features::ads {

using levelplay::PlayLevelImplementation;

Routine<> InLevelFilmButton::Show(bool isFree) {
    const Handle<InLevelFilmButton> self = this;
    gift->SetActive(true);
    sign->SetActive(!isFree);
    audio::Sounds::Play("Present");
    co_await FiberAnimation::ScaleTransform(gift, Vec3(0), Vec3(1), popCurve, 0);
    if (self && isFree) Explain();
}

// All but the gift and its bubble gets dark. The press that closes the bubble is a move like any other.
void InLevelFilmButton::Explain() {
    darkness = std::make_shared<views::MaskOverlay>();
    darkness->SetAlpha(0.66f);
    darkness->SetDepthAboveView(*GetObject().FindAbove<views::UIView>());
    darkness->AddCutout().SetOvalFromSceneObject(*gift, Vec2(150));
    // The bubble is still hidden here, so the search has to include inactive objects.
    const auto& bubble = *hint->GetObject().FindBelow<ui::UISprite>(engine::Inactive::Include);
    darkness->AddCutout().SetRectFromSceneObject(bubble.GetObject(), bubble.Size());
    darkness->Enable();
    explained = On(hint->Hidden, [this] { darkness->Disable(); });
    hint->Show();
}

Routine<> InLevelFilmButton::PopOut() {
    // The curve falls from 1 to 0 within 0.2 seconds, so scaling "from 0 to 1" along it shrinks
    // the gift. The guard works on its own handle and needs nothing of the component.
    const Handle<Object> used = gift;
    OnExit gone([used] {
        if (used) used->SetActive(false);
    });
    co_await FiberAnimation::ScaleTransform(used, Vec3(0), Vec3(1), popOutCurve, 0);
}

constexpr auto anything = "RandomPGB", shuffle = "BoosterShuffle";

// There once it was given.
static std::shared_ptr<ILocalStorageString> FirstGift(const persistence::UserSettings& settings, ILocalStorage& storage,
                                                      const char* kind) {
    return storage.Signed("Ads", fmt::format("InLevelAdsCustomTutorial{}{}", kind, PlayerHere(settings)));
}
void ResetInLevelAdsTutorial(persistence::UserSettings& settings, ILocalStorage& storage) {
    for (const char* kind : {anything, shuffle}) FirstGift(settings, storage, kind)->Delete();
}

InLevelFilm::InLevelFilm(Services given) : services(given) {
    created = On(services.playLevels.NewGameStarted, [this](PlayLevelImplementation& game) {
        // Ends in the same frame: a tap just after a lesson would be lost in the next one.
        begun = game.TutorialCompleted.Register([this](this auto, PlayLevelImplementation& started) -> Routine<> {
            // The lambda takes itself by value, so the coroutine keeps its own copy of the
            // captured pointer.
            this->playing.Start(this->ComeUp(started));
            co_return;
        });
        // ComeUp holds a reference to the game across frames, so it has to stop with the play.
        ended = On(game.GamePlayEnded, [this] { playing.Terminate(); });
    });
}

Routine<> InLevelFilm::ComeUp(PlayLevelImplementation& game) {
    constexpr float untilItComes = 20;  // seconds
    const Handle<InLevelFilmButton> button = game.View()->GetObject().FindBelow<InLevelFilmButton>();
    if (!button || !services.pending.For(game.Context()).empty()) co_return;
    // From here on every way out hides the button, termination included.
    OnExit hide([button] {
        if (button) button->Hide();
    });
    co_await Wait{untilItComes};
    while (button && (!game.Board()->IsBoardInteractable() || game.Board()->MovesLeft() < 1)) co_await Frame{};
    // Much may have changed during the wait. If another view lies on top now, this attempt gets no
    // gift at all; it isn't tried again later.
    const bool isSeen = button && views::UIViewManager::Instance()->GetTopLayerView() == game.View();
    if (!isSeen || !services.gifts.MayOffer(Place)) co_return;
    const auto gift = services.gifts.Draw(Place);
    if (!gift) co_return;
    const auto choices = services.gifts.Choices(Place);
    const bool mayShuffle = Contains(choices, shuffle, &WeightedAdRewardData::ItemId), isKnown = choices.size() == 1;
    // The note is chosen by what could be drawn, not by what was. Someone who has had his free
    // gift under the other key gets one more as soon as the shuffle is among the choices. From the
    // next line on, a non-null first means that this gift is free.
    auto first = FirstGift(services.settings, services.storage, mayShuffle ? shuffle : anything);
    if (first->Exists()) first = nullptr;
    if (!first) services.films.Offered.Raise({Place, isKnown ? std::vector{*gift} : std::vector<ItemAmount>()});
    if (!services.pending.LiesOnBoard(gift->ItemId)) SetSpriteForItem(services.inventory, *button->box, gift->ItemId);
    bool isPressed = false;
    // Listens before the button pops up, so a press during the animation counts too.
    On pressed{button->Pressed, [&] { isPressed = true; }};
    co_await button->Show(first != nullptr);
    while (button) {  // a press waits until the pieces rest, and is heard only if the gift can then still help
        // Pressed with 3 moves left while pieces fall, it stays true until the board rests; with 0
        // moves left it is dropped. A press while a booster is aimed is used up without effect,
        // and a film that earns nothing leaves the button up for another press.
        isPressed &= game.Board()->MovesLeft() > 0;
        if (isPressed && game.Board()->IsBoardInteractable()) {
            isPressed = false;
            if (!IsAiming() && co_await Earn(*gift, first, game)) break;
        }
        co_await Frame{};
    }
    if (!button) co_return;
    const Fiber leaving(button->PopOut());  // a move that came before the gift would use it up
    co_await Use(*gift, game);
    while (!leaving.IsTerminated()) co_await Frame{};
}

// His from now on: what he could not use any more lies on the board of his next attempt.
Routine<bool> InLevelFilm::Earn(ItemAmount gift, std::shared_ptr<ILocalStorageString> first,
                                PlayLevelImplementation& game) {
    const Films::Earned earned = [&](auto&) { services.pending.Add(gift, game.Context(), Place); };
    if (!first) co_return co_await services.films.Watch({Place, {gift}}, earned);
    // The free way runs the same callback as a film. The note follows once the gift is pending.
    earned({gift});
    first->Save("1");
    co_return true;
}

Routine<> InLevelFilm::Use(ItemAmount gift, PlayLevelImplementation& game) {
    if (!services.pending.LiesOnBoard(gift.ItemId)) {
        if (const auto* button = services.boosters.ButtonOf(gift.ItemId)) button->Booster()->SetSelected(true);
        co_return;
    }
    // A refused push is built and tried again in the next frame, until it is taken or the board is
    // gone.
    while (game.Board() &&
           !game.PushLogic(services.pending.Place(game, {gift}, levelplay::ExtraMovesSource::InGameAds)))
        co_await Frame{};
}

bool InLevelFilm::IsAiming() const {
    return std::ranges::any_of(services.all.Boosters(), [this](auto& booster) {
        return booster->Selected() && services.boosters.ButtonOf(booster->Id());
    });
}

}  // namespace features::ads
