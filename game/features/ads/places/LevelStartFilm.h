#pragma once

// Whoever has failed at a level may watch a film before he tries again, and finds a gift on the board: a booster or some moves.

#include "game/features/ads/films/FilmGifts.h"
#include "game/features/ads/places/NextFilm.h"
#include "game/features/ads/places/PendingGifts.h"

namespace features::ads {

class COMPONENT() LevelStartViewAdComponent : public engine::Component {
public:
    FIELD() Handle<Object> filmGift;
    FIELD() Handle<Object> adButton;
    FIELD() Handle<ui::UISprite> possibleGift;           // one after the other
    FIELD() Handle<Object> won;                          // in its place, once there is something
    FIELD() std::vector<Handle<ui::UISprite>> wonGifts;  // side by side
    FIELD() std::vector<Handle<ui::UILabel>> amounts;    // on each of them
    FIELD() Handle<Object> tick;                         // they lie there
    // How what he has won pops up, waits and flies there.
    FIELD() float scaleDuration = 0.4f;
    FIELD() engine::Curve scaleCurve;  // empty: a little too large on its way
    FIELD() float delayBeforeMovement = 0.35f;
    FIELD() float movementDuration = 0.45f;
    FIELD() engine::Curve movementAnimationCurve = engine::Curve::EaseInOut();
    FIELD() float offsetFromCenterStartingPoint = 115;  // of each of two, to its side
    FIELD() Vec3 bezierPivot{0, 160, 0};                // by which the way there bends
    // How each of the possible gifts turns into the next: its width.
    FIELD() float scaleAnimationDuration = 1.1f;
    FIELD() engine::Curve scaleAnimationCurve = engine::Curve({{0, 1}, {0.35f, 1}, {0.5f, 0}, {0.65f, 1}, {1, 1}});
    BUTTON(OnWatchFilm) Event<> OnWatchAdButtonClicked;

    struct Choice {
        std::string icon, amount;
    };
    void ShowChoices(const std::vector<Choice>& choices);
    void ShowWon(const InventoryService& inventory, const std::vector<ItemAmount>& gifts);
    Routine<> Present();  // what he has just won: it pops up in the middle, and flies there
    void Hide() const { filmGift->SetActive(false); }

private:
    Routine<> Present(Handle<Object> gift, float aside) const;
    Fiber cycling;
};

class LevelStartFilm {
public:
    struct Services {
        Films& films;
        FilmGifts& gifts;
        PendingGifts& pending;
        const NextFilm& next;
        const InventoryService& inventory;
        levelplay::PlayFlowEvents& flows;
    };
    explicit LevelStartFilm(Services services);
    static constexpr auto Place = "LevelStart";
    Event<> Presented;  // what he has won lies there now
    bool IsOffered() const { return offered && offered->adButton->IsActive(); }
    bool WasOfferedMore() const { return wasOfferedMore; }  // after a film before the level that he is about to play

private:
    void Offer(LevelStartViewAdComponent& component);
    Routine<> Watch(Handle<LevelStartViewAdComponent> component);

    const Services services;
    levelplay::CorePlayFlow* flow = nullptr;  // that is being played
    On created, ended, clicked;
    composition::OnComponent<LevelStartViewAdComponent> components;
    Handle<LevelStartViewAdComponent> offered;
    bool wasOfferedMore = false;
    Fiber claiming;
};

}  // namespace features::ads
