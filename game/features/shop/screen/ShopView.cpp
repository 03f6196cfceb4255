/*
 * Lays out the shop's items and animates the change from page to page. One fiber carries a change:
 * the old items shrink, the list is refilled through the caller's creator, and the new items are
 * hidden and then grow in by turns. Presses leave as events that carry the item's id. The gift and
 * the multiplier badge instead poll their callbacks at each update and touch their labels only as
 * needed. Handles are tested after waits, as an object may be gone by then.
 */
#include "game/features/shop/screen/ShopView.h"

#include "game/economy/GameItems.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/BoughtItems.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/ListPanels.h"
#include "game/views/Buttons.h"

namespace features::shop {

using engine::Object;

// ---- Items ----

void ShopViewItem::Hide() {
    // Must come first: a routine that is cut short still sets its target size on leaving, which
    // would undo the zero below.
    scaling.Terminate();
    GetTransform().SetLocalScale(Vec3(0));
}

// However it ends, the item has its size then.
Routine<> ShopViewItem::Scale(float scale, engine::Curve curve) {
    // A handle rather than a reference, since the exit code may run when the object is already
    // gone.
    const Handle<Object> object = &GetObject();
    OnExit done{[=] {
        if (object) object->transform.SetLocalScale(Vec3(scale));
    }};
    const Vec3 from = GetTransform().LocalScale();
    if (from.x == scale) co_return;  // such as one that has yet to come when the page changes
    // The time shrinks with the distance: at 0.22 seconds for the whole way, an item caught at
    // half its size needs 0.11.
    co_await FiberAnimation::ScaleTransform(object, from, Vec3(scale), std::move(curve),
                                            animationDuration * std::abs(scale - from.x));
}

static int CoinsIn(const std::vector<GameItem>& items) {
    // Only the first coin entry counts; a second one in the same list is not added.
    const auto found = std::ranges::find(items, InventoryItem::Coin, &GameItem::ItemId);
    return found == items.end() ? 0 : found->Amount;
}

static void ShowIf(const Handle<Object>& object, bool isShown) {
    if (object) object->SetActive(isShown);
}

static void MoveBy(engine::Transform& transform, Vec3 way) {
    transform.SetLocalPosition(transform.LocalPosition() + way);
}

// As wide as the number is its line.
static void ShowStruck(ui::UILabel& label, const std::string& number) {
    label.SetText(number);
    if (auto* line = label.GetObject().FindChild("strike")) {
        // Separators are left out of the count: "1,200" has four digits, so at a text height of 40
        // the line is 24 + 4 * 20 = 104 wide.
        const auto digits =
            static_cast<float>(std::ranges::count_if(number, [](char c) { return c >= '0' && c <= '9'; }));
        ui::GetElement(*line)->SetSize({24 + digits * label.textHeight / 2, ui::GetElementSize(*line).y});
    }
}

// As many as make the goods largest.
static void FitColumns(ui::UIGridLayout& area, int count) {
    const Vec2 size = area.Element().Size();
    float largest = 0;
    // Starts from the template's own number of columns, and a tie keeps the fewer. Three goods in
    // 300 by 200, from one column: one gives a side of 66, two give 100, three give 100 again, so
    // two stay. With fewer goods than the template has columns, nothing changes.
    for (int columns = area.numColums; columns <= count; ++columns) {
        const auto rows = static_cast<float>((count + columns - 1) / columns);
        const float side = std::min(size.x / static_cast<float>(columns), size.y / rows);
        if (side > largest) area.numColums = columns;
        largest = std::max(largest, side);
    }
}

void PurchasableShopViewItem::Initialize(const InventoryService& inventory, const Content& content) {
    for (int i = 0; i < std::ssize(images); ++i) images[i]->SetActive(i == content.image);
    if (title) title->SetText(content.title);
    const int coins = CoinsIn(content.items);
    auto others = BoughtItems::InInventory(content.items);
    // Coins have a label of their own, so they would otherwise appear twice.
    std::erase_if(others, [](auto& item) { return item.ItemId == InventoryItem::Coin || item.Amount <= 0; });
    if (coinAmountLabel) coinAmountLabel->SetText(L::FormatNumber(coins));
    if (oldCoinAmountLabel) {
        oldCoinAmountLabel->GetObject().SetActive(coins != content.usualCoins);
        ShowStruck(*oldCoinAmountLabel, L::FormatNumber(content.usualCoins));
    }
    buyButton->SetTitle(content.price);
    ShowIf(mostPopularBadge, content.isMostPopular);
    ShowIf(bestValueBadge, content.isBestValue);
    // Shown only when the coins are the usual number, so the bonus and the struck amount never
    // compete for their common place.
    ShowIf(bonusBadge, !content.bonus.empty() && coins == content.usualCoins);
    if (bonusLabel) bonusLabel->SetText(content.bonus);
    // Needs the badge's state from above, and must run before FitColumns, which measures the area
    // that this may narrow. It shifts things from where they stand, so a second Initialize on the
    // same item would shift them again.
    if (bonusBadge) ArrangeBelowAmount(coins != content.usualCoins, !others.empty());
    ShowExtra(inventory, content.extras);
    if (!rewardGrid) return;
    FitColumns(*rewardGrid->itemArea, static_cast<int>(others.size()));
    rewardGrid->Promise(inventory, others);
    constexpr float smallest = 0.62f;                // that one can read
    for (auto& slot : rewardGrid->GetSlotItems()) {  // the amount with its picture
        const float part = ui::GetElementSize(slot.RewardItem->GetObject()).x / rewardGrid->itemArea->maxElementSize.x;
        // The label shrinks with its slot, but not below 0.62: a slot at 0.8 of the largest size
        // gives 0.8, one at 0.5 gives 0.62.
        slot.RewardItem->label->GetTransform().SetLocalScale(std::clamp(part, smallest, 1.f));
    }
}

// In a coin pack the bonus, or what there is usually, shares a line with the goods. If there is neither, the amount takes
// its place as well.
void PurchasableShopViewItem::ArrangeBelowAmount(bool hasUsual, bool hasGoods) const {
    const bool hasWords = hasUsual || bonusBadge->IsActive();
    // With both, the goods keep 65% of their width and go left while the words go right. With only
    // one of them, the template's layout stands.
    if (hasWords && hasGoods) {
        auto& goods = rewardGrid->itemArea->Element();
        goods.SetSize({0.65f * goods.Size().x, goods.Size().y});
        MoveBy(rewardGrid->GetTransform(), {-52, 0, 0});
        // Both are moved although only one is visible, as they share the place.
        for (auto* words : {bonusBadge.Get(), &oldCoinAmountLabel->GetObject()}) MoveBy(words->transform, {38, 0, 0});
    } else if (!hasWords && !hasGoods) {
        // Half the gap between the two: with the amount at 40 and the badge at -20, the amount
        // goes down by 30 to 10.
        const float lower = coinAmountLabel->GetTransform().LocalPosition().y - bonusBadge->transform.LocalPosition().y;
        MoveBy(coinAmountLabel->GetTransform(), {0, -lower / 2, 0});
    }
}

void PurchasableShopViewItem::ShowExtra(const InventoryService& inventory,
                                        const std::vector<ItemAmount>& extras) const {
    if (!extraReward) return;
    extraReward->GetObject().SetActive(!extras.empty());
    if (extras.empty()) return;
    extraReward->Show(inventory, extras.front());
    const std::string amount = GetFormattedQuantity(inventory, extras.front());  // "x2", "1h"
    // The comparison yields 1 or 0 as the start, so "x2" becomes "+2" and "1h" becomes "+1h".
    extraReward->label->SetText("+" + amount.substr(amount.starts_with('x')));
}

void FreeRewardShopViewItem::Initialize(const InventoryService& from) {
    inventory = &from;
    // Fills the item at once, so Next and SecondsLeft must be set before Initialize is called.
    Update();
}

void FreeRewardShopViewItem::Update() {
    // Updates may come before Initialize; until then there is nothing to show.
    if (!inventory) return;
    const int seconds = SecondsLeft();
    if (seconds > 0) cooldownLabel->SetText(L::FormatSecondsAsColumnSeparated(seconds, ""));
    claimPivot->SetActive(seconds <= 0);
    cooldownPivot->SetActive(seconds > 0);
    const ItemAmount next = Next();  // his other phone may have taken the one before
    const std::pair now(next.ItemId, next.Amount);
    const bool isThere = next.Amount > 0;  // else there are none from now on
    // The reward is drawn again only when its id or amount differs from the last one. An empty one
    // is not remembered, so the last picture stays.
    if (isThere && std::exchange(shown, now) != now) rewardItem->Show(*inventory, next);
}

// ---- The screen ----

void CoinsMultiplierBadge::Update() {
    const int multiplier = Multiplier ? Multiplier() : 1;
    // The remembered value starts at -1, so the first update sets the pivot even for a multiplier
    // of 1.
    if (std::exchange(shownMultiplier, multiplier) != multiplier) {
        pivot->SetActive(multiplier > 1);
        multiplierLabel->SetText(fmt::format("x{}", multiplier));
    }
    if (multiplier == 1 || !timerText) return;
    const int seconds = SecondsLeft();
    // The text is rebuilt only when the second changes, not at each update.
    if (std::exchange(shownSeconds, seconds) == seconds) return;
    constexpr int tenYears = 10 * 365 * 86400;  // it has no end
    timerText->GetObject().Parent()->SetActive(seconds < tenYears);
    timerText->SetText(L::FormatSecondsAsColumnSeparated(seconds, L::Get("Ended"), DetailedDaysFormatting));
}

void ShopView::Show(Page page, Creator create) { changing.Start(Change(std::move(page), std::move(create))); }

static bool AreInOnePair(const Handle<ShopViewItem>& one, const Handle<ShopViewItem>& other) {
    const auto pairOf = [](auto& item) {
        return item ? item->GetObject().template FindAbove<ShopViewDualSmallSlotContainer>() : nullptr;
    };
    // Large items have no container above them; the first test keeps two of those from passing as
    // a pair.
    return pairOf(one) && pairOf(one) == pairOf(other);
}

Routine<> ShopView::Change(Page page, Creator create) {
    co_await ItemsOut();
    Fill(page, create);
    // No wait lies between filling and hiding, so the new items aren't seen at full size before
    // they grow.
    for (auto& item : items) item->Hide();
    for (size_t i = 0; i < items.size(); ++i) {
        if (items[i]) items[i]->AnimateIn();
        // The delay is skipped inside a pair, so both halves of a row grow together and the pause
        // follows the second.
        if (i + 1 < items.size() && AreInOnePair(items[i], items[i + 1])) continue;
        co_await Wait{delayBetweenSlotAnimations};
    }
}

// Starts all of them together, then looks each frame until none is moving. Items destroyed
// meanwhile no longer count.
Routine<> ShopView::ItemsOut() {
    for (auto& item : items)
        if (item) item->AnimateOut();
    while (std::ranges::any_of(items, [](auto& item) { return item && item->IsAnimating(); })) co_await Frame{};
}

void ShopView::Fill(const Page& page, const Creator& create) {
    items.clear();
    clicks.clear();
    list->BeginAdding();
    for (auto& id : page.big) {
        auto* item = create(id);
        if (!item) continue;
        list->AddToContent(*ui::GetElement(item->GetObject()));
        Add(*item, id);
    }
    // Rounded up: five small items make three rows, holding 0 and 3, 1 and 4, and 2 alone.
    const size_t rows = (page.small.size() + 1) / 2;  // filled column by column
    for (size_t row = 0; row < rows; ++row) {
        auto& pair = smallSlots->Create<ShopViewDualSmallSlotContainer>();
        for (size_t column = 0; column < 2 && row + column * rows < page.small.size(); ++column) {
            const std::string& id = page.small[row + column * rows];
            auto* item = create(id);
            // The creator may decline an id; its half of the row then stays empty, and the others
            // keep their places.
            if (!item) continue;
            item->GetObject().SetParent(pair.slotContainers[column].Get(), engine::Keep::Local);
            Add(*item, id);
        }
        list->AddToContent(*ui::GetElement(pair.GetObject()));
    }
    // A template that isn't set leaves the page without this last row.
    if (auto& last = page.isFront ? expandButton : collapseButton) {
        auto& more = last->Create<ShopViewItem>();
        list->AddToContent(*ui::GetElement(more.GetObject()));
        items.push_back(&more);
        clicks.emplace_back(more.Buy, [&clicked = page.isFront ? ExpandClicked : CollapseClicked] { clicked.Raise(); });
    }
    constexpr float belowAwning = 50, aboveEdge = 70;
    list->AutoContentSizePadding = {0, aboveEdge, 0, belowAwning};
    list->EndAdding();
    list->GetObject().SetLayerBelow(GetObject().layer);
}

void ShopView::Add(ShopViewItem& item, const std::string& id) {
    items.push_back(&item);
    // The id is captured by value, because the page it comes from is gone once the change has
    // ended.
    clicks.emplace_back(item.Buy, [this, id] { BuyClicked.Raise(id); });
}

Routine<> ShopView::AnimateOut() {
    // Stopped first, or a change still under way would go on growing items in while the view
    // leaves.
    changing.Terminate();
    std::vector<Routine<>> together;
    together.push_back(ItemsOut());
    together.push_back(UIView::AnimateOut());
    return FiberHelper::RunParallel(std::move(together));
}

}  // namespace features::shop
