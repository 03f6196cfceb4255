#include "game/features/season/pass/SeasonCards.h"

#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/SkeletalRoutines.h"

namespace features::season {

using foundation::L;
using foundation::SceneObjectPool;

bool CardState::IsDoubled() const {
    return group.IsDoubleUp() && !gift.empty() && gift.front().Amount > group.Items().front().Amount;
}

std::string WordsForExpired(const Group& group) {
    return group.IsDoubleUp() ? L::Get("The Doubled reward has expired") : L::Get("You missed the Last Call reward!");
}

std::string WordsFor(const CardState& card, const CardServices& services) {
    if (card.isOver && card.group.IsLastCall()) return WordsForExpired(card.group);
    if (card.group.IsPreview()) return L::Get("The golden ticket opens all of these!");
    if (card.group.RewardItems.size() != 1) return {};
    if (card.secondsLeft > 0 && card.group.IsDoubleUp()) return L::Get("Twice as much if you are here in time!");
    if (card.secondsLeft > 0) return L::Get("Only for those who are here in time!");
    const std::string& id = card.group.RewardItems.front().Item();
    if (const auto prize = services.prizes.Find(id)) return prize->name;  // what it promises is said of offers
    const auto* item = services.inventory.GetItemMetaData(id);
    return item && !item->Description.empty() ? L::Get(item->Title) + ": " + L::Get(item->Description) : "";
}

std::string KindOfWords(const Group& group, const CardServices& services) {
    if (group.RewardItems.size() != 1) return group.RewardItems.empty() ? "" : "Other";
    const std::string& id = group.RewardItems.front().Item();
    if (services.prizes.Find(id)) return "Pet";
    const auto* item = services.inventory.GetItemMetaData(id);
    return group.IsPreview() || (item && !item->Description.empty()) ? "CustomItem" : "";
}

std::string NameOfStage(int stage) { return stage == 1 ? L::Get("Free") : std::to_string(stage - 1); }

static Routine<> ShowPrizeLater(const Prizes& prizes, Handle<ui::UISprite> picture, std::string id, PrizeMoves moves,
                                int retries) {
    bool hasCome = false;
    On came{prizes.Came, [&] { hasCome = true; }};
    for (int retry = 0;; ++retry) {
        if (retry < retries)
            co_await foundation::FiberHelper::WaitForFrames((retry + 1) % 5 + 1);
        else
            while (picture && picture->IsEnabled() && !hasCome) co_await Frame{};
        hasCome = false;
        if (!picture || !picture->IsEnabled()) co_return;  // gone, or another prize has come there
        if (prizes.Find(id)) co_return ShowPrizeIn(*picture, prizes, id, moves);
    }
}

void ShowPrizeIn(ui::UISprite& picture, const Prizes& prizes, const std::string& id, PrizeMoves moves, int retries) {
    const auto prize = id.empty() ? std::nullopt : prizes.Find(id);
    picture.SetEnabled(!prize);
    picture.GetObject().DestroyChildren();
    if (prize) {
        ShowPrize(*prize, picture.GetObject(), moves);
    } else if (!id.empty() && retries >= 0) {
        foundation::FiberCtrl::Pool.Run(ShowPrizeLater(prizes, &picture, id, moves, retries), true);
    }
}

// ---- The parts of a card ----

static bool IsGone(const CardState& card) { return card.isTaken || (card.isOver && card.group.IsLastCall()); }

float SeasonPassCardFadingVisual::AlphaOf(const CardState& card) const {
    return IsGone(card) ? transparencyAnimValue : 1;
}
void SeasonPassCardFadingVisual::SetAlpha(float alpha) { GetObject().Get<ui::UIWidget>()->SetAlpha(alpha); }
Routine<> SeasonPassCardFadingVisual::Fade() {
    const Handle<SeasonPassCardFadingVisual> self = this;
    co_await Wait{animationDelay};
    if (!self) co_return;
    co_await foundation::FiberAnimation::Animate(transparencyAnimDuration, transparencyAnimCurve, [self](float part) {
        if (self) self->SetAlpha(1 + (self->transparencyAnimValue - 1) * part);
    });
}

static SeasonPassRewardCardAppearanceData::SeasonPassRewardCardAppearance AppearanceOf(const CardState& card,
                                                                                       const CardServices& services) {
    if (services.appearances && !card.group.RewardItems.empty())
        for (auto& one : services.appearances->rewardCardAppearances)
            if (one.inventoryItem == card.group.RewardItems.front().ItemId) return one;
    return {};
}

void SeasonPassCardFrameVisual::Show(const CardState& card, const CardServices& services) {
    const auto own = AppearanceOf(card, services);
    const std::string& ownFrame = card.side == Side::Free ? own.customFreeCardSprite : own.customPremiumCardSprite;
    const std::string look = IsGone(card)                              ? "CardTaken"
                             : !ownFrame.empty()                       ? ownFrame
                             : card.group.IsDoubleUp() && !card.isOver ? "CardDouble"
                             : card.group.IsLastCall()                 ? "CardLast"
                             : card.side == Side::Free                 ? "CardFree"
                                                                       : "CardGold";
    auto& frame = *GetObject().Get<ui::UISprite>();
    frame.SetSprite(look);
    frame.SetAlpha(1);
}

void SeasonPassCardItemDisplayVisual::Show(const CardState& card, const CardServices& services) {
    auto& icon = *GetObject().Get<ui::UISprite>();
    SetSpriteForItem(services.inventory, icon, card.group.RewardItems.front().Item());
    icon.SetAlpha(AlphaOf(card));
}

void SeasonPassCardGameItemGraphicVisual::Show(const CardState& card, const CardServices& services) {
    auto& icon = *GetObject().Get<ui::UISprite>();
    SetSpriteForItem(services.inventory, icon, card.group.RewardItems.front().Item());
    ShowPrizeIn(icon, services.prizes, card.group.RewardItems.front().Item(),
                card.isLocked || services.isWeak ? PrizeMoves::Still : PrizeMoves::Idle);
}

void SeasonPassCardQuantityLabelVisual::Show(const CardState& card, const CardServices& services) {
    const auto amounts = card.gift.empty() ? card.group.Items() : card.gift;
    auto& label = *GetObject().Get<ui::UILabel>();
    label.SetText(amounts.empty() ? ""
                  : AppearanceOf(card, services).useUnformattedItemCount
                      ? std::to_string(amounts.front().Amount)
                      : GetFormattedQuantity(services.inventory, amounts.front()));
    label.SetColor(card.IsDoubled() ? specialColor : defaultColor);
    label.SetAlpha(AlphaOf(card));
}

void SeasonPassCardChestVisual::Show(const CardState& card, const CardServices&) {
    auto& chest = *GetObject().Get<views::ChestVisual>();
    chest.Init(card.group.ChestTier);
    SetAlpha(card.isTaken ? 1 : AlphaOf(card));
    if (card.isTaken) return chest.PlayStillOpenAnimation();
    chest.Appear(card.canClaim);
}

void SeasonPassCardChestVisual::SetAlpha(float alpha) {
    auto* figure = GetObject().Get<engine::SkeletalAnimation>();
    if (figure && figure->IsValid()) figure->GetSkeleton().color.a = alpha;
}

void SeasonPassCardShimmerVisual::Show(const CardState& card, const CardServices& services) {
    GetObject().SetActive(!IsGone(card) && !services.isWeak);
}

Routine<> SeasonPassCardLockVisual::Unlock() {
    audio::Sounds::Play("Key");
    return views::PlayUntilEnd(GetObject().Get<engine::SkeletalAnimation>(), animationName);
}
void SeasonPassCardLockVisual::Refuse() {
    audio::Sounds::Play("Denied");
    GetObject().Get<engine::SkeletalAnimation>()->GetTracks().Set(0, "Refuse", false);
}

void SeasonPassCardTimerVisual::Show(const CardState& card, const CardServices&) {
    const bool isShown = (card.secondsLeft > 0 || card.hasJustEnded) && !card.isOver && !card.isTaken;
    GetObject().SetActive(isShown);
    if (isShown)
        GetObject().Get<views::TimerWithLabel>()->Setup(static_cast<float>(card.secondsLeft),
                                                        {.TimeFormatOptions = DetailedDaysFormatting});
}

void SeasonPassCardVisual::Show(const CardState& card, const CardServices& services) {
    for (auto* part : GetObject().FindAllBelow<CardPart>(engine::Inactive::Include)) part->Show(card, services);
}

static Routine<> Shrink(std::vector<Handle<Object>> leaving) {
    OnExit end{[&] {
        for (auto& part : leaving)
            if (part) part->SetActive(false), part->transform.SetLocalScale(1);  // for the next card that it is on
    }};
    co_await foundation::FiberAnimation::Animate(0.6f, [&](float done) {
        for (auto& part : leaving)
            if (part) part->transform.SetLocalScale(1 - done);
    });
}

Routine<> SeasonPassCardVisual::DropRibbon() const {
    auto* ribbon = Find<SeasonPassCardRibbonVisual>();
    return Shrink({ribbon ? &ribbon->GetObject() : nullptr});
}

Routine<> SeasonPassCardVisual::Expire() const {
    auto* ribbon = Find<SeasonPassCardRibbonVisual>();
    auto* clock = Find<SeasonPassCardTimerVisual>();
    const bool isStillThere = ribbon && ribbon->GetObject().IsActive() && ribbon->twice->IsActive();
    std::vector<Routine<>> together;
    together.push_back(Shrink({ribbon ? &ribbon->GetObject() : nullptr, clock ? &clock->GetObject() : nullptr}));
    if (!isStillThere) {
        for (auto* part : GetObject().FindAllBelow<SeasonPassCardFadingVisual>()) together.push_back(part->Fade());
        if (auto* shimmer = Find<SeasonPassCardShimmerVisual>()) shimmer->GetObject().SetActive(false);
    }
    co_await foundation::FiberHelper::RunParallel(std::move(together));
}

// ---- The columns ----

void SeasonPassMainViewRewardColumnVisual::ShowBadge(SeasonPassStageBadge badge) {
    const auto look = static_cast<size_t>(badge);
    if (look < badges.size()) stageIcon->SetSprite(badges[look]);
    if (look < numbers.size()) stageLabel->SetFontStyle(numbers[look]);
    darkStage->SetActive(badge == SeasonPassStageBadge::BRONZE);
}

Routine<> SeasonPassMainViewRewardColumnVisual::AnimateLockDivider(bool isLocking) {
    Handle<engine::SkeletalAnimation> gate = lockDivider;
    gate->GetObject().SetActive(true);
    audio::Sounds::Play(isLocking ? "Wood" : "GoalDone");
    co_await views::PlayUntilEnd(gate, isLocking ? lockAnimationName : unlockAnimationName);
    if (gate) gate->GetObject().SetActive(isLocking);
}

void SeasonPassColumnPlace::SetElementIsVisible(bool visible) {
    if (std::exchange(isVisible, visible) == visible || !list) return;
    visible ? list->Appear(stage, GetObject()) : list->Disappear(stage);
}

void SeasonPassMainViewScrollList::Initialize(Content given) {
    shown.clear();
    content.emplace(std::move(given));
    content->services.appearances = appearances;
    auto& panel = Panel();
    panel.BeginAdding();
    panel.AddToContent(*ui::GetElement(categoryColumn->Create()));
    for (int stage = 1; stage <= CountStages(); ++stage) {
        Object& place = Object::Create(fmt::format("Stage{}", stage));
        place.Add<ui::UIElement>().mSize = ui::GetElementSize(rewardColumn->Root());
        place.Add<SeasonPassColumnPlace>().Initialize(*this, stage);
        panel.AddToContent(*ui::GetElement(place));
    }
    panel.EndAdding();
}

SceneObjectPool& SeasonPassMainViewScrollList::PoolOf(const Handle<engine::Template>& look) {
    auto& pool = pools[look.Get()];
    if (!pool) pool = std::make_unique<SceneObjectPool>(&look->Root(), 1);
    return *pool;
}

void SeasonPassMainViewScrollList::Appear(int stage, Object& place) {
    auto& column =
        shown.try_emplace(stage, Shown{stage, PoolOf(rewardColumn).InstantiateScopedObject(), {}}).first->second;
    Object& object = *column.column.Instance();
    object.SetParent(&place, engine::Keep::Local);
    object.transform.SetLocalPosition({0, 0, 0});
    Fill(column);
    object.SetLayerBelow(GetObject().layer);
}

void SeasonPassMainViewScrollList::Fill(Shown& shownColumn) {
    const int stage = shownColumn.stage;
    auto& column = *shownColumn.column.Instance()->Get<SeasonPassMainViewRewardColumnVisual>();
    const bool isReached = content->isReached(stage);
    column.stageLabel->SetText(stage == 1 ? "" : NameOfStage(stage));
    column.stageGiftIcon->SetActive(stage == 1);
    column.ShowBadge(content->stages[static_cast<size_t>(stage - 1)]);
    column.scrim->SetActive(!isReached);
    column.lockDivider->GetObject().SetActive(!isReached && !isGateHidden &&
                                              (stage == 1 || content->isReached(stage - 1)));
    shownColumn.cards.clear();
    for (auto side : {Side::Premium, Side::Free}) {
        const CardState state = content->card(side, stage);
        const auto look = std::ranges::find_if(cardTypes->cardPooledObjects, [&](auto& card) {
            return card->Root().template Get<SeasonPassPooledObjectBase>()->Fits(state.group, content->services);
        });
        if (look == cardTypes->cardPooledObjects.end()) continue;
        auto& card = shownColumn.cards.emplace_back(ShownCard{PoolOf(*look).InstantiateScopedObject(), {}, {}, {}});
        Object& object = *card.instance.Instance();
        object.SetParent(&column.Pivot(side), engine::Keep::Local);
        object.transform.SetLocalPosition({0, 0, 0});
        if (auto* visual = object.Get<SeasonPassCardVisual>()) {
            visual->Show(state, content->services);
            card.claimed = On(visual->Claimed, [this, side, stage] { Claimed.Raise(side, stage); });
            card.tapped = On(visual->Tapped, [this, side, stage] { Tapped.Raise(side, stage); });
            card.timerTapped = On(visual->TimerTapped, [this, side, stage] { TimerTapped.Raise(side, stage); });
        }
    }
}

void SeasonPassMainViewScrollList::Refresh(bool hidesGate) {
    isGateHidden = hidesGate;
    for (auto& [stage, column] : shown) {
        Fill(column);
        column.column.Instance()->SetLayerBelow(GetObject().layer);
    }
}

template <class Part>
Routine<> SeasonPassMainViewScrollList::PopIn(const std::vector<int>& stages, const std::vector<Side>& sides) const {
    static const engine::Curve pop({{0, 0, 0, 3}, {0.2f, 1.15f, 0, 0}, {0.3f, 1, 0, 0}});
    std::vector<Routine<>> parts;
    for (int stage : stages)
        for (auto side : sides)
            if (auto* card = Card(side, stage))
                if (auto* part = card->Find<Part>())
                    parts.push_back(
                        foundation::FiberAnimation::ScaleTransform(&part->GetObject(), Vec3(0), Vec3(1), pop, 0));
    return foundation::FiberHelper::RunParallel(std::move(parts));
}

Routine<> SeasonPassMainViewScrollList::PopInButtons(const std::vector<int>& stages, Side side) const {
    return PopIn<SeasonPassCardClaimButtonVisual>(stages, {side});
}
Routine<> SeasonPassMainViewScrollList::PopInClocks(int stage) const {
    return PopIn<SeasonPassCardTimerVisual>({stage}, {Side::Premium, Side::Free});
}

void SeasonPassMainViewScrollList::SetScrollToStage(int stage) {
    focused = std::clamp(stage, 0, CountStages());
    Panel().SetScrollToItem(focused);
}

Routine<> SeasonPassMainViewScrollList::AnimateScrollToStage(int stage, std::optional<float> seconds) {
    const float duration = seconds.value_or(ScrollDurationTo(stage));
    focused = std::clamp(stage, 0, CountStages());
    return Panel().AnimateScrollToItem(focused, duration, rewardScrollCurve);
}

float SeasonPassMainViewScrollList::ScrollDurationTo(int stage) const {
    constexpr int seenFromTheStart = 2;
    constexpr float far = 5;  // stages; farther ones take no longer
    if (!useDynamicScrollDuration) return rewardScrollDuration;
    if (stage <= seenFromTheStart) return 0;
    const float part = std::min(static_cast<float>(std::abs(stage - focused)) / far, 1.0f);
    return std::max(part, rewardScrollDuration / 2) * rewardScrollDuration;
}

SeasonPassMainViewRewardColumnVisual* SeasonPassMainViewScrollList::Column(int stage) const {
    const auto found = shown.find(stage);
    return found == shown.end() ? nullptr
                                : found->second.column.Instance()->Get<SeasonPassMainViewRewardColumnVisual>();
}

SeasonPassCardVisual* SeasonPassMainViewScrollList::Card(Side side, int stage) const {
    auto* column = Column(stage);
    return column ? column->Pivot(side).FindBelow<SeasonPassCardVisual>() : nullptr;
}

std::vector<int> SeasonPassMainViewScrollList::InSight() const {
    std::vector<int> stages;
    for (auto& [stage, column] : shown) stages.push_back(stage);
    return stages;
}

}  // namespace features::season
