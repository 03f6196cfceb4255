#pragma once

// The pond of a race: platforms, who stands on them, how many are left, and for how long. All screens of a running race
// have one (kind `pond`).
//
//     pond->Refresh(data);        // as the player saw it last, with what has happened since still to come
//     pond->Play();               // all leap, and the number counts down as others fall in
//     while (pond && pond->IsAnimating()) co_await Frame{};

#include "game/features/contests/battle-royale/Crowd.h"
#include "game/views/TimerLabel.h"
#include "game/views/Tooltips.h"

namespace engine {
class ParticleSystem;
}

namespace features::battle_royale {

// A time that is left, as all screens of the race say it.
void CountDown(views::TimerWithLabel& timer, int seconds);

struct ProgressWidgetData {
    int CurrentProgress = 0;
    int HighestAnimatedProgress = 0;  // that he has seen
    int MaxProgress = 1;
    int CurrentPlayerCount = 0, PlayerCountOnLastDisplay = 0, MaxPlayerCount = 0;
    bool IsPlayerLoser = false;  // he misses the platform of CurrentProgress
    int FeatureTimeLeft = 0;
    int grandPrize = 0;  // that all share who arrive
    accounts::Avatar PlayerAvatar;
    std::vector<accounts::Avatar> OpponentAvatars;
    std::vector<Vec2> offsets;  // of all opponents on the first platform, then on the second …
    std::map<int, std::vector<views::RewardTooltip::Item>> gifts = {};  // on the way, by their step

    bool IsNew() const { return HighestAnimatedProgress < CurrentProgress; }
};

class COMPONENT() BattleRoyalePlatform : public engine::Component {
public:
    FIELD() Handle<Object> playerPivot;
    FIELD() std::vector<Handle<Object>> drownPivots;  // where those land who miss it, in turn
    FIELD() Vec2 safeArea{130, 40};                   // half of what others may stand on, around the player
    FIELD(0) Handle<Object> stageReward;              // a gift, if this step has one
    BUTTON(PlatformClicked) Event<> Clicked;
    void PlayAnimation() { rocks = rocks < 0.5f ? 1 : rocks; }  // somebody leaps from it, or onto it

    Vec2 GetPlayerPivotPosition(const Object& in) const;
    Vec2 GetOpponentPivotPosition(const Object& in, int index, int count, Vec2 offset) const;
    float GetOpponentImageSize(int count) const;
    Vec2 GetSinkPivotPosition(const Object& in, int index, Vec2 offset) const;

protected:
    void Update() override;

private:
    float rocks = 0;  // 1 at first, then less and less
};

// Says what a platform or the great prize is for.
class COMPONENT() BattleRoyaleTooltip : public views::HideableTooltip {
public:
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<Object> arrow;
    void OpenIslandTooltip(Vec3 at);
    void OpenRewardTooltip(Vec3 at);

private:
    void Open(Vec3 at, const std::string& text);
};

class COMPONENT() BattleRoyaleProgressWidget : public engine::Component {
public:
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<ui::UILabel> progressLabel;
    FIELD() Handle<ui::UILabel> playersLabel;
    FIELD() Handle<ui::UILabel> grandPrize;
    FIELD() std::vector<Handle<BattleRoyalePlatform>> platforms;  // in their order; the last one has the chest
    FIELD() Handle<BattleRoyalePlayerImages> playerImages;
    FIELD() Handle<BattleRoyalePlayerImage> playerImage;
    FIELD() Handle<BattleRoyaleTooltip> tooltip;
    FIELD() Handle<views::RewardTooltip> rewardsTooltip;
    FIELD() Handle<Object> shine;                   // of the chest, while nobody jumps
    FIELD() Handle<engine::ParticleSystem> sparks;  // behind the player as he leaps
    FIELD() float opponentJumpDelayAfterPlayerStartJump = 0.45f;
    FIELD() float jumpsTake = 2.6f;                                   // all of them, from the first to the last
    FIELD() float jumpDuration = 0.65f, opponentJumpDuration = 0.5f;  // of one
    FIELD() float jumpHeight = 130;
    FIELD() int minJumpHeightOffset = 70, maxJumpHeightOffset = 120;  // the others' heights
    FIELD() engine::Curve verticalMovementCurve;                      // of all these, on the way; none: an arc
    FIELD() float takeOffDelay = 0.1f;
    FIELD() float stageRewardGivingDelay = 0;  // before the gifts of steps that are reached

    void Refresh(ProgressWidgetData data);
    void Play();
    bool IsAnimating() const { return playerImages->IsAnimating(); }
    Routine<> OpenGifts();  // of the steps that he has reached since he last looked

protected:
    void Created() override;
    void Update() override;

private:
    BattleRoyalePlatform& GetPlatformForProgressStep(int step) const;
    BattleRoyalePlatform& GetLastPlatform() const;  // on which all stand when this is opened
    void ShowGifts(int reached);
    void Explain(size_t platform);
    void SomebodyLanded(bool inWater);
    void ShowPlayers(int count) const;
    void PlaceAll();
    Leap GetOwnLeap() const;
    Leap GetOpponentLeap(int index, int count) const;

    ProgressWidgetData shown;
    Leap own;
    std::vector<On> clicks;
    On landed;
    int sinking = 0, sunk = 0;
};

}  // namespace features::battle_royale
