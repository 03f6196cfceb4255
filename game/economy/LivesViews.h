#pragma once

// What the player sees of his lives: the views "Lives/HasLivesView" and "Lives/OutOfLivesView", and labels that any
// template may hold. They get their services by themselves; whoever wants a view just shows it:
//
//     co_await ShowLivesView(views, lives, freeLives);            // the one that fits, until it is closed
//
// Features may offer lives for free there, for a video or in place of the view as a gift: they register an IFreeLivesFlow.

#include "game/composition/ComponentLifecycle.h"
#include "game/economy/Lives.h"
#include "game/economy/Shop.h"
#include "game/economy/VisualInventory.h"
#include "game/views/Presentation.h"

namespace views {
class AnimatedButton;
class UIViewManager;
}  // namespace views

namespace economy {

// Sells a full set of lives.
class ILivesPurchaser {
public:
    virtual ~ILivesPurchaser() = default;
    virtual std::string GetFormattedPrice() const = 0;
    // False: not bought. He may have to get himself coins first, and lives may come meanwhile.
    virtual Routine<bool> TryBuyLives(std::function<bool()> areWanted) = 0;
};

class LivesPurchaser final : public ILivesPurchaser {
public:
    LivesPurchaser(IShop& shop, IShopCatalog& catalog) : shop(shop), catalog(catalog) {}
    std::string GetFormattedPrice() const override;
    Routine<bool> TryBuyLives(std::function<bool()> areWanted) override;

private:
    IShop& shop;
    IShopCatalog& catalog;
};

class IFreeLivesFlow {
public:
    virtual ~IFreeLivesFlow() = default;
    virtual std::string Id() = 0;
    virtual bool CouldBeShown() = 0;
    virtual std::string Offer() { return ""; }  // on its button, if that doesn't always say the same
    virtual Routine<bool> Run() = 0;            // true: the lives view closes afterwards
    virtual void LogLivesViewWithFreeLivesShown(bool /*wasPopupManuallyExecuted*/) {}
    virtual void LogLivesViewWithFreeLivesClicked(bool /*wasPopupManuallyExecuted*/) {}
};

class FreeLivesFlowRegistry {
public:
    void RegisterFreeLivesFlow(IFreeLivesFlow& flow) { flows.push_back(&flow); }
    IFreeLivesFlow* FindAvailable(const std::string& id) const;
    Event<> OffersChanged;

private:
    std::vector<IFreeLivesFlow*> flows;
};

// The player may have asked for it, or have been about to play.
Routine<> ShowLivesView(views::IViewPresentation& views, ILivesManager& lives, FreeLivesFlowRegistry& freeLives,
                        bool isAskedFor = false);

struct LivesViewServices {
    LivesManager& lives;
    VisualInventory& visualInventory;
    FreeLivesFlowRegistry& freeLives;
    ILivesPurchaser& purchaser;
    views::UIViewManager& views;
};

class COMPONENT() HasLivesView : public views::UIView {
public:
    FIELD() Handle<Object> nextLife;  // shown while one is coming
    BUTTON(CloseClicked) Event<> Closed;
    void Initialize(const LivesManager& from);

protected:
    void LateUpdate() override;  // a life that has come back in this frame is counted, and the next one is on its way

private:
    const LivesManager* lives = nullptr;
    On closes;
};

class COMPONENT() OutOfLivesView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> priceLabel;
    FIELD() Handle<Object> outOfLives;  // shown while there are none
    FIELD() Handle<Object> refilled;    // and once there are some
    FIELD() Handle<ui::UILabel> newLives;
    FIELD() Handle<Object> freeLivesAdsButton;
    FIELD(0) Handle<views::AnimatedButton> friends;  // in a team
    FIELD() Handle<Object> signIn;
    FIELD() Handle<Object> belowFilm;  // its place; while there is no film, nor a friend, it stands in theirs
    FIELD() Handle<Object> flyingCoinsDestinationWhenBuyingLives;
    BUTTON(BuyLives) Event<> BuyLivesClicked;
    BUTTON(FreeLives) Event<> FreeLivesClicked;
    BUTTON(AskFriends) Event<> FriendsClicked;
    BUTTON(CloseClicked) Event<> ShouldClose;

    void Initialize(const LivesViewServices& services);
    void TellOfOffers(bool isAskedFor);

private:
    void Refresh();
    void ShowFreeLives() const;
    void RunOnce(Routine<> routine);  // a press during another one's work is ignored
    Routine<> BuyLives();
    Routine<> ShowRefill(int lives);
    Routine<> RunFreeLives(std::string id);
    Routine<> AnimateAndLeave(std::shared_ptr<InventoryItemAnimator> animator);

    std::optional<LivesViewServices> services;
    bool isAskedFor = false;
    On buys, claims, asksFriends, closes, livesChanged, offersChanged, loggedIn;
    Fiber fiber;
};

// Whether he sees that his lives are unlimited: like all that he gets, once that has flown to its counter.
class SeenUnlimitedLives {
public:
    SeenUnlimitedLives(const LivesManager& lives, VisualInventory& visualInventory);
    bool Are() const;
    bool IsAnyOnItsWay() const;  // a life that he has, and that his counter does not show yet
    const LivesManager& Lives;

private:
    const VisualInventory& visualInventory;
    mutable bool wereSeen = false;
    On landed;
};

// The time to the next life, or that of unlimited lives: 29:59, 01:59:59, Full.
class COMPONENT() LifeTimerLabel : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> timeCounterLabel;  // none: the one beside it
    void Initialize(const SeenUnlimitedLives& from) { unlimited = &from; }
    static std::string TimeText(bool hasUnlimitedLives, int secondsLeftOfUnlimitedLives,
                                int secondsLeftForLifeRegeneration);

protected:
    void LateUpdate() override;  // as HasLivesView

private:
    const SeenUnlimitedLives* unlimited = nullptr;
};

// Another look while he sees that his lives are unlimited.
class COMPONENT() UnlimitedLivesDisplay : public engine::Component {
public:
    FIELD() Handle<Object> unlimitedPivot;
    FIELD() Handle<Object> normalPivot;
    void Initialize(const SeenUnlimitedLives& from) { unlimited = &from; }

protected:
    void LateUpdate() override;  // in the frame in which the last one has landed

private:
    const SeenUnlimitedLives* unlimited = nullptr;
};

struct LivesViewsSystem : composition::SystemComposer {
    struct Needs {
        LivesManager& lives;
        VisualInventory& visualInventory;
        ILivesPurchaser& purchaser;
        views::UIViewManager& views;
    } needs;
    PROVIDES FreeLivesFlowRegistry freeLives;
    On regenerated{needs.lives.LifeWasRegenerated, [this] {  // heard and seen where its counter is, and not in a level
                       const auto& shown = needs.visualInventory;
                       const bool isCounted = shown.GetVisualAmount(InventoryItem::Life) == needs.lives.GetLivesCount();
                       if (isCounted && shown.RewardAreaModel.GetTargetPosition(InventoryItem::Life))
                           needs.visualInventory.ItemLanded.Raise(InventoryItem::Life);
                   }};
    SeenUnlimitedLives unlimited{needs.lives, needs.visualInventory};
    template <class T> using Handler = composition::OnComponent<T>;
    Handler<LifeTimerLabel> timers{composition::Timing::Created, [this](auto& label) { label.Initialize(unlimited); }};
    Handler<UnlimitedLivesDisplay> displays{composition::Timing::Created,
                                            [this](auto& display) { display.Initialize(unlimited); }};
    Handler<HasLivesView> hasLives{composition::Timing::Created, [this](auto& view) { view.Initialize(needs.lives); }};
    Handler<OutOfLivesView> outOfLives{
        composition::Timing::Created, [this](auto& view) {
            view.Initialize({needs.lives, needs.visualInventory, freeLives, needs.purchaser, needs.views});
        }};
};

}  // namespace economy
