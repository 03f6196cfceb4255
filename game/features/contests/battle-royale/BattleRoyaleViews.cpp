/*
 * Fills the screens shown before and after a race and runs their small animations. A Refresh sets
 * texts and portraits at once and, where something should move, hands a routine to Play, which
 * runs it in the view's one fiber until Destroyed ends it. Those routines build on the visibility
 * and numbers that Refresh leaves behind, so it has to come first. The clock and the map button
 * are separate components, without that fiber.
 */
#include "game/features/contests/battle-royale/BattleRoyaleViews.h"

#include "engine/base/Clock.h"
#include "game/audio/Sounds.h"
#include "game/features/contests/battle-royale/Pond.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Random.h"
#include "game/ui/Label.h"
#include "game/ui/Modifiers.h"
#include "game/views/Buttons.h"

namespace features::battle_royale {

using accounts::Avatar;
using audio::Sounds;

Routine<> BattleRoyaleView::PopIn(Handle<Object> who) const {
    // Read before the animation touches the scale, since each step multiplies this full size.
    const Vec3 size = who->transform.LocalScale();
    who->SetActive(true);
    Sounds::Play("Pop1");
    co_await FiberAnimation::Animate(tooltipTime, [who, size, &curve = tooltipCurve](float part) {
        const float over = 1 + 0.25f * std::sin(part * std::numbers::pi_v<float>);
        // The value passed beside the curve runs ahead of time and lands on 1: at half time it is
        // 0.5 * 1.25 = 0.625.
        const float grown = FiberAnimation::EvaluateNormalized(curve, part, part * over);
        // The object may be gone by a later frame, hence the check; the floor of 0.01 keeps the
        // scale above zero.
        if (who) who->transform.SetLocalScale(size * std::max(0.01f, grown));
    });
}

// ---- Before it ----

void BattleRoyaleIntroView::Refresh(int levels, int prize, int secondsLeft, const Avatar& avatar) {
    CountDown(*timer, secondsLeft);
    grandPrize->SetText(L::FormatNumber(prize));
    words->SetText(L::Format("Win {0} levels in a row and share the chest!", levels));
    player->Show(avatar);
}

void BattleRoyaleFindingPlayersView::Refresh(int maxPlayers, const Avatar& player, const std::vector<Avatar>& others) {
    dismiss->SetActive(false);
    for (size_t place = 0; auto* portrait : Portraits()) {
        portrait->GetObject().SetActive(place == 0);
        // Each portrait gets a face, even one that stays hidden, so others needs at least
        // CountOthers() entries or at() throws.
        portrait->Show(place == 0 ? player : others.at(place - 1));
        ++place;
    }
    // Must follow the loop: Find takes the portraits that are inactive as those still to come.
    Play(Find(maxPlayers));
}

// The number runs ahead. The faces follow in their order, now several at once, now none for a moment.
Routine<> BattleRoyaleFindingPlayersView::Find(int maxPlayers) {
    std::vector<Handle<Object>> waiting;
    // The + 1 counts the player, who is already visible: with maxPlayers 5, at most 4 portraits
    // wait.
    for (auto* portrait : Portraits())
        if (!portrait->GetObject().IsActive() && std::ssize(waiting) + 1 < maxPlayers)
            waiting.emplace_back(&portrait->GetObject());
    const auto show = [&](int found) {
        numberOfPlayers->SetText(fmt::format("{}/{}", found, maxPlayers));
        progressBar->SetFillAmount(static_cast<float>(found) / static_cast<float>(std::max(1, maxPlayers)));
    };
    show(1);
    co_await Wait{animationDelay};
    std::vector<Fiber> comers(waiting.size());
    std::vector<float> comesAt(waiting.size());
    // Keeps the last half second free of new arrivals: of 2.6 seconds, the first 2.1 are used.
    const float latest = std::max(0.f, animationDuration - 0.5f);
    std::ranges::generate(comesAt, [latest] { return foundation::EngineRandom().RangeFloat(0, latest); });
    // In ascending order, a single index is enough to find who is due next.
    std::ranges::sort(comesAt);
    size_t next = 0;
    for (float passed = 0; passed < animationDuration; passed += engine::Clock::FrameTime()) {
        const float part = animationCurve.Evaluate(passed / animationDuration);
        // The cast rounds down, so early frames would give 0; the player is there from the start,
        // hence at least 1.
        show(std::max(1, static_cast<int>(static_cast<float>(maxPlayers) * part)));
        // At most one face starts per frame; others already due follow in the next frames.
        const bool isDue = next < waiting.size() && passed > comesAt[next];
        if (isDue) comers[next].Start(PopIn(waiting[next]));
        next += isDue ? 1 : 0;
        co_await Frame{};
    }
    for (; next < waiting.size(); ++next) comers[next].Start(PopIn(waiting[next]));  // on a slow phone
    show(maxPlayers);
    Sounds::Play("Gathered");
    // Can be tapped while the last faces still grow; the wait below keeps their fibers, locals of
    // this routine, alive until they finish.
    dismiss->SetActive(true);
    while (std::ranges::any_of(comers, [](auto& one) { return !one.IsTerminated(); })) co_await Frame{};
}

void BattleRoyaleInfoView::Refresh(const Avatar& player) {
    for (auto& portrait : playerAvatars) portrait->Show(player);
    for (auto& tooltip : tooltips) tooltip->HideInstantly();
    Play(ShowTooltips());
}

Routine<> BattleRoyaleInfoView::ShowTooltips() {
    for (auto& tooltip : tooltips) {
        // The wait comes before each bubble, so by default they start at about 0.6, 1.2 and 1.8
        // seconds.
        co_await Wait{std::max(0.f, tooltipShowDelay)};
        tooltip->Show();
    }
}

void BattleRoyaleInfoView::ContinueClicked() {
    continueOverlay->SetActive(false);
    dismissOverlay->SetActive(true);
    // Puts an empty routine in place of ShowTooltips, as all bubbles are now shown at once.
    Play({});
    for (auto& tooltip : tooltips) tooltip->ShowInstantly();
}

// ---- After it ----

void BattleRoyalePurchaseView::Refresh(int secondsLeft, int price, const Avatar& avatar) {
    CountDown(*timer, secondsLeft);
    ShowPrice(price);
    player->Show(avatar);
}

void BattleRoyalePurchaseView::ShowPrice(int price) const { go->Get<views::AnimatedButton>()->SetPrice(price); }

// Exactly one of the two buttons is visible after this.
void BattleRoyaleCooldownView::ShowPurchase(bool isOffered) const {
    go->SetActive(isOffered);
    later->GetObject().SetActive(!isOffered);
}

void BattleRoyaleCooldownView::SayThatItWasTheLast() const {
    words->SetText(L::Get("The races end in"));
    later->SetTitle(L::Get("OK"));
}

void BattleRoyaleRewardView::Refresh(int others, int prize, const Avatar& avatar,
                                     const std::vector<Avatar>& finishers) {
    infoLabel->SetText(others > 0 ? L::Format(sharingPrizeText, others) : L::Get(grandPrizeText));
    finalPrize = prize;
    prizeLabel->SetText(L::FormatNumber(prize));
    player->Show(avatar);
    // Limited by portraits and known finishers too: 40 others, 5 portraits and 3 finishers give 3
    // faces, while the text still says 40.
    const int count = std::min({others, static_cast<int>(opponents.size()), static_cast<int>(finishers.size())});
    for (size_t i = 0; i < opponents.size(); ++i) {
        opponents[i]->GetObject().SetActive(false);
        if (static_cast<int>(i) < count) opponents[i]->Show(finishers[i]);
    }
    Play(ShowOpponents(count));
}

Routine<> BattleRoyaleRewardView::ShowOpponents(int count) {
    for (int i = 0; i < count; ++i) {
        co_await Wait{std::max(0.f, tooltipShowDelay)};
        // Waits for each pop-in to end, so with the defaults a new face starts every 0.45 seconds.
        co_await PopIn(&opponents[static_cast<size_t>(i)]->GetObject());
    }
}

// Goes to the caller instead of Play, and counts from the prize stored by Refresh: 1000 shows 750
// after a quarter of the time and 0 at the end.
Routine<> BattleRoyaleRewardView::CountDownPrize() {
    return FiberAnimation::Animate(coinsAnimationDuration, [label = prizeLabel, all = finalPrize](float part) {
        if (label) label->SetText(L::FormatNumber(static_cast<int>(static_cast<float>(all) * (1 - part))));
    });
}

// ---- On the map, and everywhere ----

void TimerIcon::Update() {
    constexpr float hourStep = 7.5f, minuteStep = 90, takes = 1, rests = 0.5f;
    shownFor += engine::Clock::FrameTime();
    const float steps = std::floor(shownFor / (takes + rests));
    // Seconds into the current step, held at 1 during the rest; this equals the fraction of the
    // turn only because takes is 1. At 3.2 seconds, steps is 2 and part 0.2.
    const float part = std::min(1.f, shownFor - steps * (takes + rests));
    // The curve should run from 0 to 1, or the hands jump when steps goes up by one.
    const float turned = steps + handAnimationCurve.Evaluate(part);
    hourHand->transform.SetLocalAngles({0, 0, -hourStep * turned});
    minuteHand->transform.SetLocalAngles({0, 0, -minuteStep * turned});
}

void BattleRoyaleMapButton::Refresh(BattleRoyaleProgressionState state, int progress, int maxProgress) const {
    const bool isWon = state == BattleRoyaleProgressionState::Completed;
    timer->GetObject().SetActive(!isWon);
    successLabel->SetActive(isWon);
    // In a state that is neither InProgress nor Completed, just the timer remains visible.
    progressIndicator->SetActive(state == BattleRoyaleProgressionState::InProgress);
    progressLabel->SetText(fmt::format("{}/{}", progress, maxProgress));
}

}  // namespace features::battle_royale
