#pragma once

// The cabinet with its three shelves, and a single shelf before and after a level. They show what they are given.

#include "engine/scene/Curve.h"
#include "game/economy/RewardGrid.h"

namespace engine {
class ParticleSystem;
class SkeletalAnimation;
}  // namespace engine

namespace features::beginners_luck {

struct Shelf;

// One medal, or two for a hard level.
class COMPONENT() BeginnersLuckTokens : public engine::Component {
public:
    FIELD() Handle<Object> oneTokenPivot;
    FIELD() Handle<Object> twoTokensPivot;
    FIELD(0) Handle<ui::UILabel> count, name;
    void Initialize(int medals);
};

// A shelf with hooks for five medals and a chest. Its animation takes two seconds for each medal.
class COMPONENT() BeginnersLuckCabinet : public engine::Component {
public:
    static constexpr int hooks = 5;
    FIELD() Handle<engine::SkeletalAnimation> cabinet;
    void Pose(int tier, float medals);  // 2.5: the third is about to hang
    Vec3 PlaceOf(int medal) const;      // of its hook, in the world; from 0
};

class COMPONENT() BeginnersLuckProgressWidget : public engine::Component {
public:
    FIELD() Handle<BeginnersLuckCabinet> cabinet;
    FIELD() Handle<views::RewardTooltip> rewards;    // a tap on the chest
    FIELD() Handle<Object> unavailable;              // this level can't bring a medal any more
    FIELD() Handle<Object> lock;                     // on it
    FIELD(0) Handle<BeginnersLuckTokens> tokens;     // fly to the shelf
    FIELD(0) Handle<engine::ParticleSystem> sparks;  // where one ends
    FIELD() float duration = 1.05f;                  // of all medals together, until they hang
    // Of a medal on its way: how far it is, how much higher, and how large; none: in a bow, and smaller and smaller.
    FIELD() engine::Curve movementCurve = engine::Curve::EaseInOut();
    FIELD() engine::Curve downwardsMovementCurve, scaleCurve;
    // And how large one gets that has no hook, until it is gone.
    FIELD() engine::Curve fadeOutCurve = engine::Curve({{0, 1, 0, 0}, {0.6f, 1.5f, 0, 0}, {1, 0, -4, 0}});
    FIELD() float shakeDuration = 0.5f, flyDuration = 0.5f;  // of the lock
    FIELD() float rotationAngle = -200;                      // degrees, while that flies
    // Of the lock: how it shakes, how far it is on its way, and how high; none: to and fro, evenly, and up and down.
    FIELD() engine::Curve shakeCurve, lockMovementCurve, lockDownwardsMovementCurve;
    BUTTON(ClickedButton) Event<> InfoClicked;

    void Setup(Shelf shelf, bool canEarn, const std::vector<views::RewardTooltip::Item>& inChest);
    // Of each medal: a hard level's second may be the first of the next shelf.
    Routine<> HangUp(std::vector<Shelf> places);
    Routine<> Unlock();  // the next level can bring one again

private:
    Routine<> FlyTo(Handle<Object> token, Vec3 hook, float seconds);
    void Sparkle() const;
    Routine<> Burst(Handle<Object> token, float seconds) const;  // there is no hook for it
};

class COMPONENT() BeginnersLuckMapButton : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> fill;
    FIELD() Handle<ui::UILabel> amountLabel;
    FIELD() float fillWidth = 130;
    void Setup(Shelf shelf);
};

// In the cabinet: a shelf that is filled, or will be.
class COMPONENT() BeginnersLuckShelf : public engine::Component {
public:
    FIELD() std::vector<Handle<ui::UISprite>> medals;
    FIELD() Handle<engine::SkeletalAnimation> chest;
    FIELD() int tier = 1;
    FIELD() Handle<Object> taken;  // a tick
    FIELD() Handle<Object> glow;
    FIELD(0) Handle<Object> hand;  // points at the chest until he has looked into one
    FIELD() Handle<ui::UILabel> count;
    FIELD() Handle<views::RewardTooltip> rewards;
    void Setup(int medals, int required, bool isCurrent, const std::vector<views::RewardTooltip::Item>& inChest);
};
class COMPONENT() BeginnersLuckMainMapView : public views::UIView {
public:
    FIELD() std::vector<Handle<BeginnersLuckShelf>> shelves;
    FIELD() Handle<ui::UILabel> playLabel;
    FIELD() Handle<Object> timer;
    BUTTON(CloseClicked) Event<> OnCloseClicked;
    BUTTON(StartClicked) Event<> StartClicked;
    BUTTON(InfoClicked) Event<> InfoClicked;
};

// How many medals open a chest, and what is in it.
class COMPONENT() BeginnersLuckInfoRow : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> medals;
    FIELD() Handle<economy::RewardGrid> items;
    void Show(const economy::InventoryService& inventory, int required,
              const std::vector<economy::ItemAmount>& inChest);
};
class COMPONENT() BeginnersLuckInfoView : public views::UIView {
public:
    FIELD() std::vector<Handle<BeginnersLuckInfoRow>> chests;
};

// A shelf opens its chest: it is full, or there are no more levels.
class COMPONENT() BeginnersLuckRewardView : public views::UIView {
public:
    FIELD() Handle<engine::SkeletalAnimation> chest;
    FIELD() std::vector<Handle<Object>> medals;
    Routine<> Open(int tier, int filled);
};

}  // namespace features::beginners_luck
