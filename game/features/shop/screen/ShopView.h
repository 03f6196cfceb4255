#pragma once

// How the shop looks: a list of items under an awning. It knows nothing of money: it shows what it is given, and tells
// which item's button was pressed.

#include "engine/scene/Curve.h"
#include "game/views/View.h"

namespace economy {
class InventoryService;
class RewardGrid;
class RewardItem;
struct GameItem;
struct ItemAmount;
}  // namespace economy
namespace engine {
class Template;
}
namespace ui {
class UIListPanel;
}
namespace views {
class AnimatedButton;
}

namespace features::shop {

using namespace economy;

// One thing in the shop; a feature may derive its own. It grows in, and shrinks away.
class COMPONENT() REQUIRES(ui::UIElement) ShopViewItem : public engine::Component {
public:
    FIELD() float animationDuration = 0.22f;
    FIELD() engine::Curve animationCurveIn =  // a little over its size, and back
        engine::Curve({{0, 0, 0, 2}, {0.7f, 1.06f}, {1, 1}});
    FIELD() engine::Curve animationCurveOut = engine::Curve::Linear();
    BUTTON(OnBuyPressed) Event<> Buy;

    void Hide();
    void AnimateIn() { scaling.Start(Scale(1, animationCurveIn)); }
    void AnimateOut() { scaling.Start(Scale(0, animationCurveOut)); }
    bool IsAnimating() const { return !scaling.IsTerminated(); }

protected:
    void Destroyed() override { scaling.Terminate(); }

private:
    Routine<> Scale(float scale, engine::Curve curve);
    Fiber scaling;
};

// A bundle or a coin pack. What a template leaves out is not shown.
class COMPONENT() PurchasableShopViewItem : public ShopViewItem {
public:
    FIELD() std::vector<Handle<engine::Object>> images;  // one of them is shown
    FIELD(0) Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> coinAmountLabel;
    FIELD() Handle<ui::UILabel> oldCoinAmountLabel;  // while there are more than usual
    FIELD() Handle<views::AnimatedButton> buyButton;
    FIELD(0) Handle<RewardGrid> rewardGrid;  // all but the coins
    FIELD(0) Handle<engine::Object> mostPopularBadge;
    FIELD(0) Handle<engine::Object> bestValueBadge;
    FIELD(0) Handle<engine::Object> bonusBadge;  // "+20%"
    FIELD(0) Handle<ui::UILabel> bonusLabel;
    FIELD(0) Handle<RewardItem> extraReward;  // "+1"

    struct Content {
        int image = 0;
        std::string title;
        std::string price;
        std::vector<GameItem> items;     // as he will get them
        std::vector<ItemAmount> extras;  // on top
        int usualCoins = 0;
        std::string bonus;
        bool isMostPopular = false, isBestValue = false;
    };
    void Initialize(const InventoryService& inventory, const Content& content);

private:
    void ArrangeBelowAmount(bool hasUsual, bool hasGoods) const;
    void ShowExtra(const InventoryService& inventory, const std::vector<ItemAmount>& extras) const;
};

// A gift now and then.
class COMPONENT() FreeRewardShopViewItem : public ShopViewItem {
public:
    FIELD() Handle<RewardItem> rewardItem;
    FIELD() Handle<engine::Object> claimPivot;
    FIELD() Handle<engine::Object> cooldownPivot;
    FIELD() Handle<ui::UILabel> cooldownLabel;
    std::function<ItemAmount()> Next;
    std::function<int()> SecondsLeft;
    void Initialize(const InventoryService& inventory);

protected:
    void Update() override;

private:
    const InventoryService* inventory = nullptr;
    std::pair<std::string, int> shown;
};

// Two small items side by side.
class COMPONENT() REQUIRES(ui::UIElement) ShopViewDualSmallSlotContainer : public engine::Component {
public:
    FIELD() std::vector<Handle<engine::Object>> slotContainers;
};

// While purchases bring more coins than usual: "x2", and how long that lasts. Whoever decides on it fills it.
class COMPONENT() CoinsMultiplierBadge : public engine::Component {
public:
    FIELD() Handle<engine::Object> pivot;
    FIELD() Handle<ui::UILabel> multiplierLabel;
    FIELD(0) Handle<ui::UILabel> timerText;
    HANDLER void OnClicked() {
        if (Tell) Tell();
    }

    std::function<int()> Multiplier;  // 1: it isn't on
    std::function<int()> SecondsLeft;
    std::function<void()> Tell;

protected:
    void Update() override;

private:
    int shownMultiplier = -1, shownSeconds = -1;
};

class COMPONENT() ShopView : public views::UIView {
public:
    FIELD() Handle<ui::UIListPanel> list;
    FIELD() Handle<engine::Template> smallSlots;      // a ShopViewDualSmallSlotContainer
    FIELD() Handle<engine::Template> expandButton;    // the last row of the front page
    FIELD() Handle<engine::Template> collapseButton;  // and that of the complete one
    FIELD() float delayBetweenSlotAnimations = 0.06f;

    Event<const std::string&> BuyClicked;
    Event<> ExpandClicked, CollapseClicked;
    BUTTON(OnDismissClicked) Event<> CloseClicked;

    struct Page {
        std::vector<std::string> big, small;
        bool isFront = true;
    };
    using Creator = std::function<ShopViewItem*(const std::string& id)>;
    void Show(Page page, Creator create);  // in place of the present one
    Routine<> AnimateOut() override;

protected:
    void Destroyed() override { changing.Terminate(); }

private:
    Routine<> Change(Page page, Creator create);
    Routine<> ItemsOut();
    void Fill(const Page& page, const Creator& create);
    void Add(ShopViewItem& item, const std::string& id);

    std::vector<Handle<ShopViewItem>> items;
    std::vector<On> clicks;
    Fiber changing;
};

}  // namespace features::shop
