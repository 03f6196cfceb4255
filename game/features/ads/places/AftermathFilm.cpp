#include "game/features/ads/places/AftermathFilm.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/ui/UICamera.h"

namespace features::ads {

using levelplay::LevelCompletedView;

// ---- The dial ----

void AdsRewardWidget::Initialize(const std::vector<std::string>& multipliers) {
    isRunning = multipliers.size() > 1;
    dial->SetActive(isRunning);
    won->GetObject().SetActive(false);
    arriving.Start(FiberAnimation::ScaleTransform(&GetObject(), Vec3(0), Vec3(1), wonCurve, 0));
    if (!isRunning) return buttonLabel->SetText(multipliers.front());
    for (auto& field : fields)
        field.label->SetText(multipliers[std::min(static_cast<size_t>(field.tier), multipliers.size() - 1)]);
}

float AdsRewardWidget::PointerAt(float time) const {
    const float way = 4 * std::abs(std::fmod(time / loopDuration, 1.f) - 0.5f) - 1;
    const auto& last = *fields.back().area;
    return way * (last.GetTransform().LocalPosition().x + last.Size().x / 2);
}

const AdsRewardWidget::Field& AdsRewardWidget::FieldAt(float x) const {
    return *std::ranges::min_element(fields, {}, [x](const Field& field) {
        return std::abs(field.area->GetTransform().LocalPosition().x - x) - field.area->Size().x / 2;
    });
}

void AdsRewardWidget::Update() {
    if (!isRunning) return;
    const float x = PointerAt(shownFor);
    shownFor += engine::Clock::FrameTime();
    const float next = PointerAt(shownFor);
    pointer->transform.SetLocalPosition(
        {next, pointer->transform.LocalPosition().y, pointer->transform.LocalPosition().z});
    if (shownFor < ticksUntil && &FieldAt(x) != &FieldAt(next)) audio::Sounds::Play("WheelTick");
}

size_t AdsRewardWidget::Stop() {
    isRunning = false;
    ShowChosen();
    return static_cast<size_t>(FieldAt(pointer->transform.LocalPosition().x).tier);
}

Routine<> AdsRewardWidget::StopAt(int tier, std::string multiplier) {
    const Handle<AdsRewardWidget> self = this;
    tier = std::min(tier, std::ranges::max(fields, {}, &Field::tier).tier);
    for (auto& field : fields)
        if (field.tier == tier) field.label->SetText(multiplier);
    const float end = shownFor + 1;
    ticksUntil = std::numeric_limits<float>::max();
    while (self && (shownFor < end || FieldAt(PointerAt(shownFor)).tier != tier)) co_await Frame{};
    if (!self) co_return;
    isRunning = false;
    ShowChosen();
}

void AdsRewardWidget::ShowChosen() {
    Object& field = FieldAt(pointer->transform.LocalPosition().x).area->GetObject();
    audio::Sounds::Play("Clink");
    hop.Start(FiberAnimation::Hop(&field, 0.35f, 0.4f));
}

Routine<> AdsRewardWidget::ShowWon(const std::string& multiplier) {
    Hide();
    won->SetText(multiplier);
    won->GetObject().SetActive(true);
    audio::Sounds::Play("Star2");
    return FiberAnimation::ScaleTransform(&won->GetObject(), Vec3(0), Vec3(1), wonCurve, 0);
}

void AdsRewardWidget::Hide() const {
    dial->SetActive(false);
    button->SetActive(false);
}

// ---- The film ----

static std::string TextOf(int tenths) { return fmt::format("x{:g}", tenths / 10.0); }

AftermathFilm::AftermathFilm(Services given)
    : services(given),
      around(services.places, {.id = "AftermathFilm",
                               .result = {.look = "Advertising/AftermathFilm",
                                          .fill = [this](Object& made) { Offer(*made.Get<AdsRewardWidget>()); },
                                          .isThere = [this] { return IsThere(); },
                                          .play = [](Object&) { return FiberHelper::Wait(0); }}}) {
    decided = On(services.results.LevelDecided, [this](const levelplay::LevelResult& level) {
        const bool isForHim = services.gifts.HasPlace(Place);  // at this level, and not from the next one on
        coins = level.IsWon() && isForHim ? level.Coins : 0;
        isPrepared = false;
    });
}

// Asked first as the result comes up: a film may have arrived while the last moves burst.
bool AftermathFilm::IsThere() {
    if (!std::exchange(isPrepared, true)) Prepare();
    return !multipliers.empty();
}

void AftermathFilm::Prepare() {
    multipliers.clear();
    if (coins < 1 || !services.gifts.MayOffer(Place)) return;
    constexpr int once = 10, twice = 20;
    constexpr size_t onDial = 3;
    multipliers = services.gifts.Choices(Place);
    if (!IsLuck() && multipliers.size() != onDial) multipliers = {{{"AftermathSimpleMultiplier", twice}}};
    for (auto& one : multipliers)
        if (!one.ItemId.ends_with("Multiplier") || one.Amount < once)
            one.Amount = twice;  // so many coins, say, are no factor, and no film takes any away
    std::ranges::sort(multipliers, {}, &WeightedAdRewardData::Amount);
}

bool AftermathFilm::IsLuck() const {
    return Contains(multipliers, "AftermathNonSkilledMultiplier", &WeightedAdRewardData::ItemId);
}

void AftermathFilm::Offer(AdsRewardWidget& widget) {
    std::vector<std::string> texts;
    for (auto& multiplier : multipliers) texts.push_back(TextOf(multiplier.Amount));
    widget.Initialize(texts);
    offered = &widget;
    services.films.Offered.Raise({Place, {}, "Aftermath double coins"});
    pressed = On(widget.Pressed, [this, shown = Handle(&widget)] {
        if (claiming.IsTerminated()) claiming.Start(Watch(shown));
    });
    if (auto* view = widget.GetObject().FindAbove<LevelCompletedView>())
        wentOn = On(view->Clicked, [this] { pressed.End(); });
}

Routine<ItemAmount> AftermathFilm::Choose(AdsRewardWidget& widget) const {
    if (multipliers.size() == 1) co_return multipliers.front().AsItemAmount();
    if (!IsLuck()) co_return multipliers[std::min(widget.Stop(), multipliers.size() - 1)].AsItemAmount();
    const ItemAmount drawn = *SelectOneRewardRandomly(multipliers);
    const auto found = std::ranges::find(multipliers, drawn.Amount, &WeightedAdRewardData::Amount);
    co_await widget.StopAt(static_cast<int>(found - multipliers.begin()), TextOf(drawn.Amount));
    co_return drawn;
}

Routine<> AftermathFilm::Watch(Handle<AdsRewardWidget> widget) {
    std::optional<ui::InputLock> lock{std::in_place};  // a second tap would lead on
    const Handle<LevelCompletedView> view = widget->GetObject().FindAbove<LevelCompletedView>();
    const Handle<Object> tapToContinue = view ? view->GetObject().FindChild("hint") : nullptr;
    if (tapToContinue) tapToContinue->SetActive(false);  // from now on it goes on by itself
    const int tenths = (co_await Choose(*widget)).Amount;
    const int more = (coins * tenths + 9) / 10 - coins;
    co_await Wait{0.4f};  // he sees where it has stopped
    lock.reset();
    const bool wasWatched = co_await services.films.Watch({Place, {{"CoinMultiplier", tenths / 10}}}, [&](auto&) {
        services.inventory.Add(InventoryItem::Coin, more, "Aftermath ad");
    });
    if (!wasWatched && tapToContinue) tapToContinue->SetActive(true);
    if (!widget) co_return;
    if (!wasWatched) {
        co_await FiberAnimation::ScaleTransform(&widget->GetObject(), Vec3(1), Vec3(0), engine::Curve::EaseInOut(),
                                                0.3f);
        if (widget) widget->Hide();
        co_return;
    }
    co_await widget->ShowWon(TextOf(tenths));
    co_await FiberAnimation::Animate(0.5f, [&](float part) {
        if (view) view->ShowCoins(coins + static_cast<int>(part * static_cast<float>(more)));
    });
    co_await Wait{1};
    if (view && !view->IsClosing()) view->Clicked.Raise();  // as if he had tapped: there is nothing more to wait for
}

}  // namespace features::ads
