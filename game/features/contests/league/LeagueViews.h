#pragma once

// The screens of a league. They show what they are given; the leagues' templates differ, and share these.

#include "game/economy/Items.h"
#include "game/features/contests/league/League.h"
#include "game/views/Progress.h"

namespace features {
class LeaderboardList;
}
namespace views {
class RewardTooltip;
class TimerWithLabel;
}  // namespace views

namespace features::contests {

// What a tier looks like; the lowest is of stone. Also for one that is not there.
struct TierLook {
    const char *badge, *pedestal, *picture, *title, *shortTitle;
    static const TierLook& Of(int tier);
};

// The picture of what is collected, and how one is asked for it.
struct ObjectiveLook {
    std::string atlas, sprite, invitation = "Collect {0} to join!";
    void ShowOn(ui::UISprite& picture) const;
};

// A number of what is collected, with its picture.
class COMPONENT() LeaguePoints : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> objective;
    FIELD() Handle<ui::UILabel> amount;
    FIELD(0) Handle<ui::UILabel> title;  // of the contest
    void Show(const ObjectiveLook& look, const std::string& text);
};

// Below the start of a level: his points, his place, and how long it goes on.
class COMPONENT() LeagueStanding : public engine::Component {
public:
    FIELD() Handle<LeaguePoints> points;
    FIELD() Handle<ui::UILabel> rank;
    FIELD() Handle<views::TimerWithLabel> timer;
    BUTTON(InfoClicked) Event<> InfoPressed;
};

class COMPONENT() GroupGoalMarker : public views::ProgressBarGoal {
public:
    FIELD() Handle<ui::UISprite> present;
    FIELD() Handle<ui::UILabel> amount;
    FIELD() Handle<Object> taken;
    FIELD() Handle<views::RewardTooltip> rewards;
    void Show(const TournamentGroupGoalConfig& goal, int place, int count, int reached, bool isTaken,
              const InventoryService& inventory);
};

// What all have won together, and the presents on the way.
class COMPONENT() GroupGoalsDisplay : public engine::Component {
public:
    FIELD() Handle<views::AnimatedProgressBar> bar;
    FIELD() Handle<ui::UILabel> total;
    FIELD() Handle<ui::UISprite> objective;
    FIELD() Handle<engine::Template> marker;
    FIELD() float progressAnimateTime = 0.8f;

    // The bar begins at `points`, which they had when he last looked; the presents tell what they have `reached` by now.
    void Show(const std::vector<TournamentGroupGoalConfig>& goals, int points, int reached, int claimed,
              const ObjectiveLook& look, const InventoryService& inventory);
    Routine<> Animate(int from, int to);
    void MarkTaken(int goal);
    Event<int> RewardsShown;  // of which goal, from 1

private:
    int Length() const { return goals.empty() ? 1 : std::max(goals.back().Amount, 1); }
    std::vector<TournamentGroupGoalConfig> goals;
    std::vector<Handle<GroupGoalMarker>> markers;
    std::vector<On> bubbles;
};

// On the map, and at a level's start: how far he is on the way into it, until he is in.
class COMPONENT() LeagueMapButton : public engine::Component {
public:
    FIELD() Handle<Object> join;
    FIELD() Handle<ui::UIFillModifier> progressBarFill;
    FIELD() Handle<ui::UILabel> progress;  // "7/20"
    FIELD() Handle<ui::UISprite> objective;
    FIELD(0) Handle<ui::UILabel> points;  // that he has, once he is in
    void Show(bool isIn, int collected, int goal, const ObjectiveLook& look);
};

// By which support finds a contest, and the list that the player is in.
std::string IdentifiersOf(const std::string& id, const std::string& list);

// Between who moves up, or down, and the others: the league that is beyond.
class COMPONENT() LeagueZone : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> badge;
};

// Who is where: on the board, and at the end.
class COMPONENT() LeagueListView : public views::UIView {
public:
    FIELD() Handle<LeaderboardList> rows;
    FIELD() Handle<engine::Template> row, goingUp, goingDown;
    FIELD() float delayBeforeRankAnimation = 0.4f;

    Event<int> RewardsShown;      // for which rank
    Routine<> Climb(int toRank);  // his row

    struct Shown {
        const TournamentLeaderboard& board;
        int previousRank;
        TournamentLeagueTierConfig tier;
        int tierIndex, highestTier;
        std::function<LeagueSegment(int rank)> segmentOf;
        const TournamentRewards& rewards;
        ObjectiveLook objective;
        const InventoryService& inventory;
    };

protected:
    void ShowRows(const Shown& shown);

private:
    std::function<void()> arrive;  // it tells the new rank
    std::vector<On> bubbles;
};

// The board.
class COMPONENT() LeagueMapView : public LeagueListView {
public:
    FIELD() Handle<ui::UISprite> badge, pedestal;
    FIELD() Handle<ui::UILabel> league;
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<GroupGoalsDisplay> groupGoals;
    FIELD() Handle<Object> waiting;
    FIELD(0) Handle<Object> beside;      // comes with the list
    FIELD() Handle<ui::UILabel> status;  // why there is no list
    FIELD() Handle<Object> play;
    BUTTON(CloseClicked) Event<> Closed;
    FIELD() Handle<ui::UILabel> identifiers;      // by which support finds it
    FIELD() std::vector<Handle<Object>> waysOut;  // besides play
    FIELD() Vec3 badgeStart{0, 160, 0};           // from its place, to which it comes as the board opens
    FIELD() engine::Curve badgeAnimationCurve = engine::Curve::Smooth({{0, 0}, {0.7f, 1.08f}, {1, 1}});
    FIELD() float badgeAnimationTime = 0.6f;
    BUTTON(PlayButtonClicked) Event<> PlayPressed;
    BUTTON(InfoButtonClick) Event<> InfoPressed;

    void ShowTier(int tier, int highest, const std::string& nameWithoutTiers);
    void ShowWaiting();
    void ShowProblem(const std::string& text, const std::string& id, const std::string& list);
    void Hold(bool holds);  // he can't leave while it shows what he gets
    void ShowList(const Shown& shown);

private:
    Routine<> PlaceBadge();
    Fiber arriving;
    bool isHeld = false, offersPlay = false;
};

class COMPONENT() LeagueEndView : public LeagueListView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UITextureQuad> medal;  // of the first three
    FIELD() Handle<ui::UILabel> rank;
    FIELD() Handle<ui::UISprite> present;
    FIELD(0) Handle<ui::UISprite> badge;
    FIELD() Handle<ui::UILabel> note;  // points that came too late
    FIELD() Handle<GroupGoalsDisplay> groupGoals;
    FIELD() Handle<Object> claim;  // comes when all has been told
    FIELD() engine::Curve scaleClaimButtonCurve = engine::Curve::Smooth({{0, 0.1f}, {0.6f, 1.12f}, {1, 1}});
    BUTTON(ClaimButtonClicked) Event<> Claimed;

    virtual void Show(const League::Outcome& outcome, const ObjectiveLook& objective,
                      const InventoryService& inventory);
    virtual Routine<> Celebrate(int /*rank*/) { co_return; }  // once he takes what it gives
    void OfferClaim();

private:
    Fiber appearing;
};

// Before he is let in: how much he has yet to collect.
class COMPONENT() LeagueQualificationView : public views::UIView {
public:
    FIELD() Handle<views::AnimatedProgressBar> bar;
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<ui::UISprite> objective;
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<ui::UILabel> playLabel;
    FIELD() Handle<views::ProgressBarGoal> present;  // hops once the bar is full
    FIELD() Handle<views::RewardTooltip> rewards;
    FIELD() Handle<Object> qualified;  // is there once he has collected all
    FIELD() std::string qualifiedForGoalText = "Congratulations! You have qualified for the tournament!";
    // In seconds. The farther the bar fills, the longer it takes.
    FIELD() float delayBeforeAnimation = 0.4f, minimumAnimationTime = 0.5f, animationTimePerFractionProgress = 1.4f;
    BUTTON(PlayButtonClicked) Event<> PlayPressed;
    BUTTON(InfoButtonClick) Event<> InfoPressed;
    BUTTON(CloseClicked) Event<> Closed;
    virtual Routine<> Fill(int from, int to, int goal);  // with what he has collected since he last saw it
};

// How it goes, for who is not in yet.
class COMPONENT() LeagueQualificationInfoView : public views::UIView {
public:
    FIELD(0) Handle<ui::UISprite> piece;                    // of what is collected
    FIELD() std::vector<Handle<ui::UISprite>> largePieces;  // larger than anywhere else
    BUTTON(CloseClicked) Event<> Closed;
    void Show(const ObjectiveLook& look) const;
};

// All tiers, and the one that he is in.
class COMPONENT() LeagueInfoView : public views::UIView {
public:
    struct Item {
        FIELD() Handle<ui::UISprite> plate;
        FIELD() Handle<ui::UISprite> badge;
        FIELD() Handle<ui::UILabel> title;
    };
    FIELD() std::vector<Item> tiers;                     // the highest first
    FIELD() engine::Color inactiveColor{1, 1, 1, 0.6f};  // of those that he isn't in
    BUTTON(CloseClicked) Event<> Closed;
    void Show(int tier, int count);
};

// The tier that he is in now.
class COMPONENT() LeagueTierOutcomeView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> heading, league;
    FIELD() Handle<ui::UILabel> description;  // what that means for him
    FIELD() std::string promotionTitle = "You moved up!", remainTitle = "You're staying!";
    FIELD() std::string demotionTitle = "A step down";
    FIELD() std::string promotionText = "Bigger gifts wait here";  // also for who stays in the highest
    FIELD() std::string remainText = "Top players move up", demotionText = "Top players move up";
    FIELD() Handle<ui::UITextureQuad> badge, previousBadge;
    FIELD() Handle<ui::UISprite> pedestal;
    FIELD() std::vector<Handle<Object>> tiers;  // small, the lowest first
    FIELD() Handle<Object> celebration;
    FIELD() Handle<ui::UILabel> goLabel;
    FIELD() engine::Curve scaleCurve, celebrateBounceCurve, fadeCurve;
    FIELD() float scaleFactor = 1.2f, animationTime = 0.6f, bounceTime = 0.5f;
    BUTTON(DismissClick) Event<> Dismissed;

    void Show(LeagueSegment segment, int newTier, int highestTier);

private:
    Routine<> ChangeBadge(bool isPromoted);
    Fiber changing;
};

}  // namespace features::contests
