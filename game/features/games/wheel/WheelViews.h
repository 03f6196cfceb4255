#pragma once

// The booth with the wheel. It shows what it is told; what was tapped is its `wish`, until somebody takes it.

#include "engine/scene/Curve.h"
#include "game/economy/Inventory.h"
#include "game/features/games/wheel/Wheel.h"
#include "game/ui/Modifiers.h"
#include "game/ui/Sprite.h"
#include "game/views/Tooltips.h"

namespace features::wheel {

using engine::Object;

// A slice of the wheel, or the chest on the tower. A tap on a chest says what is in it.
class COMPONENT() WheelOfFortuneVisualReward : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> icon;
    FIELD(0) Handle<ui::UILabel> amount;
    FIELD(0) Handle<ui::UIAtlas> chestAtlas;        // has its picture as a chest; none: it looks as its template does
    FIELD(0) Handle<views::RewardTooltip> tooltip;  // one for all, upright wherever the wheel stands
    void Initialize(const InventoryService& inventory, const WheelOfFortuneReward& reward);
    Routine<> Hop();  // it was won
    HANDLER void OnRewardClicked();

private:
    std::vector<views::RewardTooltip::Item> content;  // of a chest
};

class COMPONENT() WheelOfFortuneWheel : public engine::Component {
public:
    // From the top to the left. Fewer prizes fill them more than once; what has no slot takes one while the wheel turns.
    FIELD() std::vector<Handle<WheelOfFortuneVisualReward>> rewards;
    FIELD() Handle<Object> pointer;  // swings at each spoke
    FIELD() int minimumFullSpins = 4;
    FIELD() float spinDuration = 4.2f;
    FIELD() engine::Curve rotationAnimationCurve =  // it draws back a little first
        engine::Curve({{0, 0, 0, -0.1f}, {0.12f, -0.0075f, 0, 3.43f}, {1, 1}});
    FIELD() std::string wheelSpinSoundDefinition = "WheelTick";  // at each spoke
    FIELD() std::string rewardSoundDefinition = "GoalDone";
    FIELD() float rewardSoundEffectProgressTimestamp = 0;  // so many seconds of it sound before the tower fills

    void Initialize(const InventoryService& inventory, std::vector<WheelOfFortuneReward> prizes);
    Routine<> Rock();  // he may touch it
    Routine<> AnimateSpin(int prize);
    bool HasRewardSounded() const;  // so long that the tower may fill
    int SlotAtPointer() const;

protected:
    void Update() override;

private:
    void TurnTo(float degrees);
    float Slice() const { return 360.f / static_cast<float>(rewards.size()); }
    void Show(size_t prize, size_t slot) const { rewards[slot]->Initialize(*inventory, prizes[prize]); }
    const InventoryService* inventory = nullptr;
    std::vector<WheelOfFortuneReward> prizes;
    float angle = 0;      // backwards, as it turns
    double kicked = -10;  // when the last spoke came by
    double rewarded = 0;  // when the sound of the prize began
};

class COMPONENT() WheelOfFortuneGoalStand : public engine::Component {
public:
    FIELD() Handle<ui::UIFillModifier> progressBar;
    FIELD() Handle<ui::UIElement> steps;  // where their numbers stand, as high as the bar
    FIELD() Handle<engine::Template> labelTemplate;
    FIELD(0) Handle<engine::Template> dividerElementTemplate;  // between two of them
    FIELD() engine::Color reached;                             // the numbers of steps
    FIELD() engine::Color unreached;
    FIELD() float progressAnimationDuration = 0.6f;
    FIELD() engine::Curve progressAnimationCurve = engine::Curve::EaseInOut();
    FIELD() std::string progressSoundDefinition = "Gathered";

    void Initialize(int totalSteps);
    void Refresh(int progress);
    Routine<> AnimateProgress(int progress);

private:
    void Place(engine::Object& part, Vec3 at) const;
    std::vector<Handle<ui::UILabel>> labels;
    int shown = 0;
};

class COMPONENT() WheelOfFortuneIntroView : public views::UIView {
public:
    BUTTON(ContinueClicked) Event<> OnContinueButtonClicked;
};

enum class Wish { None, FreeSpin, CoinsSpin, FilmSpin, Info, Close };

class COMPONENT() WheelOfFortuneMainView : public views::UIView {
public:
    FIELD() Handle<WheelOfFortuneWheel> wheel;
    FIELD() Handle<WheelOfFortuneVisualReward> goalReward;
    FIELD() Handle<WheelOfFortuneGoalStand> goalStand;
    FIELD() Handle<Object> curtains;
    FIELD() Vec2 initialSize{748, 836};   // of both curtains
    FIELD() float curtainsBottom = -208;  // they stay on the counter
    FIELD() std::string curtainSoundDefinition = "Curtain";
    FIELD() Handle<Object> controls;  // gone while the wheel turns
    FIELD() Handle<Object> free;
    FIELD() Handle<Object> coins;
    FIELD() Handle<Object> film;
    FIELD() Handle<Object> wait;
    FIELD() Handle<ui::UILabel> timeLeft;

    Wish wish = Wish::None;

    void Initialize(const InventoryService& inventory, const Wheel& rules);
    void ShowPrizes(const InventoryService& inventory, const Wheel& rules);  // if the service has changed them
    void Refresh(const Wheel& rules, std::optional<int> secondsToFilm);
    Routine<> OpenCurtains();
    void Play(Routine<> show) { shows.Start(std::move(show)); }  // ends with the view
    bool IsPlaying() const { return !shows.IsTerminated(); }

    HANDLER void FreeSpinButtonClicked() { wish = Wish::FreeSpin; }
    HANDLER void CoinsButtonClicked() { wish = Wish::CoinsSpin; }
    HANDLER void AdsButtonClicked() { wish = Wish::FilmSpin; }
    HANDLER void InfoButtonClicked() { wish = Wish::Info; }
    HANDLER void CloseButtonClicked() { wish = Wish::Close; }

protected:
    void Destroyed() override { shows.Terminate(); }

private:
    std::shared_ptr<const WheelOfFortuneMetadata> shown;
    Fiber shows;
};

}  // namespace features::wheel
