#include "game/economy/LivesViews.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"
#include "game/views/ViewManager.h"

namespace economy {

constexpr const char* videoFlow = "FreeLivesAdsFlow";
constexpr const char* giftFlow = "FreeLivesTutorialFlow";
constexpr const char* friendsFlow = "FreeLivesFriendsFlow";

Routine<> ShowLivesView(views::IViewPresentation& views, ILivesManager& lives, FreeLivesFlowRegistry& freeLives,
                        bool isAskedFor) {
    if (auto* gift = freeLives.FindAvailable(giftFlow)) {
        co_await gift->Run();
        co_return;
    }
    auto look =
        engine::Resources::Load<engine::Template>(lives.IsOutOfLives() ? "Lives/OutOfLivesView" : "Lives/HasLivesView");
    auto& view = look->Create<views::UIView>();
    if (auto* offers = dynamic_cast<OutOfLivesView*>(&view)) offers->TellOfOffers(isAskedFor);
    co_await views.ShowViewAndWait(view);
}

std::string LivesPurchaser::GetFormattedPrice() const {
    auto* item = catalog.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
    return item ? L::FormatNumber(item->CoinPrice()) : "";
}

Routine<bool> LivesPurchaser::TryBuyLives(std::function<bool()> areWanted) {
    auto* item = catalog.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
    if (!item) co_return false;
    const auto purchase = item->Purchase->Clone();
    purchase->isStillOffered = std::move(areWanted);
    const PurchaseResult result = co_await shop.Purchase(purchase, "Lives");
    co_return result.Success;
}

IFreeLivesFlow* FreeLivesFlowRegistry::FindAvailable(const std::string& id) const {
    for (auto* flow : flows)
        if (flow->Id() == id) return flow->CouldBeShown() ? flow : nullptr;
    return nullptr;
}

void HasLivesView::Initialize(const LivesManager& from) {
    lives = &from;
    closes = On(Closed, [this] { Close(); });
    LateUpdate();
}

void HasLivesView::LateUpdate() {
    if (nextLife && lives) nextLife->SetActive(lives->GetRegenerationTimeLeft() > 0 && !lives->HasUnlimitedLives());
}

// ---- Out of lives ----

void OutOfLivesView::Initialize(const LivesViewServices& given) {
    services.emplace(given);
    buys = On(BuyLivesClicked, [this] { RunOnce(BuyLives()); });
    claims = On(FreeLivesClicked, [this] { RunOnce(RunFreeLives(videoFlow)); });
    asksFriends = On(FriendsClicked, [this] { RunOnce(RunFreeLives(friendsFlow)); });
    closes = On(ShouldClose, [this] {
        if (fiber.IsTerminated()) CloseClicked();
    });
    livesChanged = On(services->lives.LivesChanged, [this] { Refresh(); });
    offersChanged = On(services->freeLives.OffersChanged, [this] { Refresh(); });
    loggedIn = On(services->lives.LivesRefilled, [this](int lives) { RunOnce(ShowRefill(lives)); });
    Refresh();
}

void OutOfLivesView::TellOfOffers(bool asked) {
    isAskedFor = asked;
    auto* flow = services ? services->freeLives.FindAvailable(videoFlow) : nullptr;
    if (flow) flow->LogLivesViewWithFreeLivesShown(isAskedFor);
}

void OutOfLivesView::Refresh() {
    if (priceLabel) priceLabel->SetText(services->purchaser.GetFormattedPrice());
    const bool isOut = services->lives.IsOutOfLives();
    if (outOfLives) outOfLives->SetActive(isOut);
    if (refilled) refilled->SetActive(!isOut);
    if (newLives)
        newLives->SetText(services->lives.GetLivesCount() == 1 ? L::Get("A new life!") : L::Get("New lives!"));
    if (freeLivesAdsButton && friends) ShowFreeLives();
}

// A film and the friends stand side by side, one alone in the middle.
void OutOfLivesView::ShowFreeLives() const {
    const bool hasFilm = services->freeLives.FindAvailable(videoFlow);
    auto* ofFriends = services->freeLives.FindAvailable(friendsFlow);
    const float aside = hasFilm && ofFriends ? 154 : 0;
    const auto show = [](Object& button, bool isThere, float x) {
        button.SetActive(isThere);
        const Vec3 place = button.transform.LocalPosition();
        button.transform.SetLocalPosition({x, place.y, place.z});
    };
    show(*freeLivesAdsButton, hasFilm, -aside);
    show(friends->GetObject(), ofFriends, aside);
    if (ofFriends) friends->SetTitle(ofFriends->Offer());
    const auto& place = hasFilm || ofFriends ? belowFilm : freeLivesAdsButton;
    if (signIn && place) signIn->transform.SetLocalPosition(place->transform.LocalPosition());
}

void OutOfLivesView::RunOnce(Routine<> routine) {
    if (fiber.IsTerminated() && !IsClosing()) fiber.Start(std::move(routine));
}

// The counters follow what the purchase changes, once it has flown.
Routine<> OutOfLivesView::BuyLives() {
    if (!services->lives.IsOutOfLives()) co_return;
    if (priceLabel && priceLabel->text != services->purchaser.GetFormattedPrice()) co_return Refresh();  // it is new
    const bool isUnlimited = services->lives.HasUnlimitedLives();
    auto animator = services->visualInventory.CreateAnimator({.filter = [=](const std::string& item, int change) {
        return (item == InventoryItem::Life && change > 0 && !isUnlimited) || IsPaidInCoins(item, change);
    }});
    if (co_await services->purchaser.TryBuyLives([lives = &services->lives] { return lives->IsOutOfLives(); })) {
        co_await AnimateAndLeave(animator);
    } else {
        co_await FiberAnimation::ShakeDecreasingLocalPosition(outOfLives, 0.4f, 10, 40, 0);
    }
}

// By signing in, whose windows are still above this one. What else comes with his account meanwhile has nothing to do with it.
Routine<> OutOfLivesView::ShowRefill(int lives) {
    auto animator = services->visualInventory.CreateAnimator({.filter = [](auto&, int) { return false; }});
    animator->AddAnimatingItem(InventoryItem::Life, lives);
    while (services->views.GetTopLayerView() != this) co_await Frame{};
    co_await AnimateAndLeave(animator);
}

Routine<> OutOfLivesView::AnimateAndLeave(std::shared_ptr<InventoryItemAnimator> animator) {
    const Object& from = flyingCoinsDestinationWhenBuyingLives ? *flyingCoinsDestinationWhenBuyingLives : GetObject();
    const Vec3 place = from.transform.Position();
    co_await animator->Animate([place](auto&) { return place; });
    animator.reset();
    Close();
}

Routine<> OutOfLivesView::RunFreeLives(std::string id) {
    auto* flow = services->freeLives.FindAvailable(id);
    if (!flow) co_return Refresh();
    flow->LogLivesViewWithFreeLivesClicked(isAskedFor);
    if (co_await flow->Run()) {
        Close();
    } else {
        Refresh();
    }
}

// ---- Labels ----

SeenUnlimitedLives::SeenUnlimitedLives(const LivesManager& lives, VisualInventory& visualInventory)
    : Lives(lives),
      visualInventory(visualInventory),
      landed(visualInventory.ItemLanded, [this](const std::string& item) {
          if (item == InventoryItem::UnlimitedLives) wereSeen = true;
      }) {}

bool SeenUnlimitedLives::Are() const {
    const bool isAllSeen = visualInventory.AmountNotSeen(InventoryItem::UnlimitedLives) == 0;
    if (isAllSeen && !visualInventory.IsFrozen()) wereSeen = Lives.HasUnlimitedLives();
    return wereSeen && Lives.HasUnlimitedLives();
}

bool SeenUnlimitedLives::IsAnyOnItsWay() const {
    return visualInventory.GetVisualAmount(InventoryItem::Life) < Lives.GetLivesCount();
}

std::string LifeTimerLabel::TimeText(bool hasUnlimitedLives, int secondsLeftOfUnlimitedLives,
                                     int secondsLeftForLifeRegeneration) {
    const int left = hasUnlimitedLives ? secondsLeftOfUnlimitedLives : secondsLeftForLifeRegeneration;
    if (hasUnlimitedLives) return fmt::format("{:02}:{:02}:{:02}", left / 3600, left / 60 % 60, left % 60);
    return left < 1 ? L::Get("Full") : fmt::format("{:02}:{:02}", left / 60 % 60, left % 60);
}

void LifeTimerLabel::LateUpdate() {
    if (!timeCounterLabel) timeCounterLabel = GetObject().FindBelow<ui::UILabel>(engine::Inactive::Include);
    if (!unlimited || !timeCounterLabel) return;
    const auto& lives = unlimited->Lives;
    const bool isComing = unlimited->Are() || lives.GetRegenerationTimeLeft() > 0;
    if (!isComing && unlimited->IsAnyOnItsWay()) return;  // not "Full" beside a 0
    const std::string text =
        TimeText(unlimited->Are(), lives.GetTimeLeftForInfiniteLives(), lives.GetRegenerationTimeLeft());
    if (timeCounterLabel->text != text) timeCounterLabel->SetText(text);
}

void UnlimitedLivesDisplay::LateUpdate() {
    if (!unlimited) return;
    const bool isUnlimited = unlimited->Are();
    if (unlimitedPivot) unlimitedPivot->SetActive(isUnlimited);
    if (normalPivot) normalPivot->SetActive(!isUnlimited);
}

}  // namespace economy
