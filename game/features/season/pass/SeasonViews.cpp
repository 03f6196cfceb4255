/*
 * Moves and fills the parts of the season's screens: the bar, badge and comet of the main view,
 * the story, the ticket buttons, and the points shown on the board. The longer movements are
 * coroutines that can outlast the objects they move, so they take handles before their first wait
 * and look at them again after it. On the board, Show has to come before Multiply, because it
 * prepares the text that Multiply uses up.
 */
#include "game/features/season/pass/SeasonViews.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Sprite.h"
#include "game/views/SkeletalRoutines.h"

namespace features::season {

using foundation::L;

void SeasonPassMainView::ShowStage(const RewardTrack::Way& way) {
    ShowBadge(stageBadge->GetObject(), scrollList->BadgeOf(way.Step + 1));
    stageNumber->SetText(NameOfStage(way.Step + 1));
    progressBar->SetValue(static_cast<float>(way.From), way.Length);
    // A bar of length 0 counts as full too. The word is set after SetValue, so that it is the last
    // text the label gets here.
    if (way.From >= way.Length) progressBar->progressLabel->SetText(L::Get("Completed"));
}

void SeasonPassMainView::ShowBadge(Object& sprite, SeasonPassStageBadge badge) const {
    // Either list may be shorter than the enum. A badge beyond its end keeps the look it had
    // before.
    const auto look = static_cast<size_t>(badge);
    if (look < badges.size()) sprite.Get<ui::UISprite>()->SetSprite(badges[look]);
    if (look < numbers.size()) sprite.FindBelow<ui::UILabel>()->SetFontStyle(numbers[look]);
}

float SeasonPassMainView::SpotlightSize(SeasonPassSpotlightDisplayMode mode) const {
    using enum SeasonPassSpotlightDisplayMode;
    // A value outside the four named ones gets the extra large size.
    return mode == ExtraSmall ? spotlightSizeExtraSmall
           : mode == Small    ? spotlightSizeSmall
           : mode == Medium   ? spotlightSizeMedium
           : mode == Large    ? spotlightSizeLarge
                              : spotlightSizeExtraLarge;
}

// On a tablet it would leave no more of the picture than its top.
void SeasonPassMainView::MakeRoomForTakeAll() const {
    if (!picture) return;
    // The picture goes once the button takes more than half of its height: a button of 100 hides a
    // picture of less than 200. It is just made transparent, so a later call can bring it back.
    const bool isCovered = takeAll->IsActive() && picture->Size().y < 2 * ui::GetElementSize(*takeAll).y;
    picture->SetAlpha(isCovered ? 0 : 1);
}

Routine<> SeasonPassMainView::FillBar(RewardTrack::Way way) const {
    // The time follows the share of the bar that is filled: from 2 to 6 of 10, with 0.8 seconds
    // for the whole bar, takes 0.32 seconds. Length must not be 0, as it divides here.
    const float part = static_cast<float>(way.To - way.From) / static_cast<float>(way.Length);
    return progressBar->Animate(way.From, way.To, way.Length, part * progressBarAnimationDuration);
}

Routine<> SeasonPassMainView::HopBadge(float growth) const {
    return foundation::FiberAnimation::Hop(stageNumber->GetObject().Parent(), growth, 0.35f);
}

// On its way up the badge becomes that of the next stage.
Routine<> SeasonPassMainView::ShowNextStage(RewardTrack::Way way) {
    const Handle<SeasonPassMainView> self = this;
    // The hop runs beside this routine, and the new stage appears 0.12 seconds into it. The view
    // may be gone by then, hence the handle. The loop below keeps the routine going until the hop
    // has ended.
    const Fiber hop(HopBadge(0.35f));
    co_await foundation::Wait{0.12f};
    if (self) ShowStage(way);
    while (!hop.IsTerminated()) co_await foundation::Frame{};
}

Routine<> SeasonPassMainView::FlyTo(Vec3 gate) const {
    const Handle<Object> flying = comet;
    const Handle<engine::ParticleSystem> end = burst;
    const Vec3 from = stageNumber->GetTransform().Position();
    // Hides the comet however the routine ends, also when it is destroyed in the middle of the
    // flight.
    OnExit gone{[flying] {
        if (flying) flying->SetActive(false);
    }};
    flying->SetActive(true);
    co_await foundation::FiberAnimation::Animate(trailAnimationDuration, trailAnimationCurve, [=](float part) {
        // Just x and y move towards the gate. The depth stays one less than that of the stage
        // number, whatever depth the gate has.
        if (flying) flying->transform.SetPosition({glm::mix(Vec2(from), Vec2(gate), part), from.z - 1});
    });
    if (!end) co_return;
    end->GetTransform().SetPosition({gate.x, gate.y, from.z - 1});
    end->Play();
    audio::Sounds::Play("Magic");
}

bool SeasonPassMainView::Explain(const SeasonPassCardVisual& card,
                                 const std::function<void(views::RewardTooltip&)>& fill) const {
    const Vec3 top = card.GetTransform().Position() + Vec3(0, ui::GetElementSize(card.GetObject()).y / 2, 0);
    // If the bubble refuses to move, it is neither filled nor shown.
    if (!bubble->MoveTo(top)) return false;
    fill(*bubble);
    bubble->Show();
    return true;
}

void SeasonPassPopUp::StoryClicked() {
    // The tap that cuts the story short doesn't also continue; that takes another tap, when
    // nothing is left to finish.
    if (!views::FinishAnimations(story)) OnContinue.Raise();
}

void SeasonPassTickets::ShowAlone() {
    extraStagesButton->GetObject().SetActive(false);
    auto& buy = buyButton->GetTransform();
    buy.SetLocalPosition({0, buy.LocalPosition().y, buy.LocalPosition().z});
}

void SeasonPassGameBoardWidget::Show(const std::string& before, int usual, int multiplier) {
    points->SetText(before + std::to_string(usual));
    doubleTokensTag->SetActive(false);
    doubleTokensLabel->SetText(fmt::format("x{}", multiplier));
    // With "+", 10 and 2 the label starts at "+10" and "+20" is kept for Multiply. A multiplier of
    // 1 or less leaves the text empty, and Multiply then does nothing.
    multiplied = multiplier > 1 ? before + std::to_string(usual * multiplier) : "";
}

void SeasonPassGameBoardWidget::Multiply() {
    // Taking the text out leaves it empty, so a second call doesn't start the animation again
    // until Show has set a new one.
    if (!multiplied.empty()) multiplying.Start(Grow(std::exchange(multiplied, "")));
}

// The text is taken by value, because the coroutine needs it long after the caller's string is
// gone.
Routine<> SeasonPassGameBoardWidget::Grow(std::string text) {
    constexpr float comingTime = 0.25f;
    static const engine::Curve pop({{0, 0, 0, 3}, {0.7f, 1.15f, 0, 0}, {1, 1, 0, 0}});
    const Handle<SeasonPassGameBoardWidget> widget = this;
    const Handle<Object> tag = doubleTokensTag;
    co_await foundation::FiberHelper::WaitForRealtime(waitTimeAfterLevelStart);
    if (!widget) co_return;
    tag->SetActive(true);
    co_await foundation::FiberAnimation::ScaleTransform(tag, Vec3(0), Vec3(1), pop, comingTime);
    if (!widget) co_return;
    co_await PulseIcon();
    if (!widget) co_return;
    points->SetText(text);
    co_await foundation::FiberHelper::WaitForRealtime(waitTimeBeforeAnimateOut);
    // From here on only locals are used, so the tag is checked and no longer the widget.
    co_await foundation::FiberAnimation::ScaleTransform(tag, Vec3(1), Vec3(0), {}, comingTime);
    if (tag) tag->SetActive(false);
}

// It grows and shrinks while the number is still the usual one.
Routine<> SeasonPassGameBoardWidget::PulseIcon() const {
    const Handle<Object> pulsing = icon;
    // Both numbers are read before the first wait, so the loop doesn't touch the widget. With a
    // factor of 1.25 and one second, the scale is 1.125 after a quarter, 1.25 at the half, and
    // back near 1 at the end.
    const float added = iconScaleFactor - 1, length = timeToIncrementNumber;
    for (float time = 0; pulsing && time < length; time += engine::Clock::UnscaledFrameTime()) {
        const float scale = 1 + added * (1 - std::abs(2 * time / length - 1));
        pulsing->transform.SetLocalScale({scale, scale, 1});
        co_await foundation::Frame{};
    }
    // The last frame seldom falls exactly on the end, so the size is put right here.
    if (pulsing) pulsing->transform.SetLocalScale(1);
}

}  // namespace features::season
