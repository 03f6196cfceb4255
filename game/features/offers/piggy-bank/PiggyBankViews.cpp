#include "game/features/offers/piggy-bank/PiggyBankViews.h"

#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"

namespace features::piggy_bank {

float PiggyBankView::FillOf(int coins, int minimum, int capacity) {
    if (capacity < 1) return 0;
    const auto part = [](int of, int whole) {
        return std::clamp(static_cast<float>(of) / static_cast<float>(whole), 0.f, 1.f);
    };
    if (minimum == capacity / 2 || minimum < 1 || minimum >= capacity) return part(coins, capacity);
    return coins > minimum ? 0.5f + 0.5f * part(coins - minimum, capacity - minimum) : 0.5f * part(coins, minimum);
}

void PiggyBankView::Show(const PiggyBank& bank, const std::string& price) {
    const auto& config = *bank.config;
    const int minimum = bank.LeastToOpen();
    const bool isTutorial = !bank.state->TutorialShown;
    dismissButton->SetActive(isTutorial);
    purchaseButton->GetObject().SetActive(!isTutorial);
    ShowPrice(price);
    purchaseButton->GetObject().Get<ui::UISprite>()->SetSprite(bank.IsReadyToOpen() ? "ButtonGreen" : "ButtonGrey");
    const std::string needed = L::FormatNumber(minimum);
    minCoinsLabel->SetText(needed);
    maxCoinsLabel->SetText(L::FormatNumber(config.MaxCoinCapacity));
    descriptionLabel->SetText(
        bank.IsFull() ? L::Get("It is full! Open it, and fill it again.")
        : bank.IsReadyToOpen()
            ? L::Get("You can now get Thimble Hoard and start saving up your money!")
            : L::Format("Beat levels and save {0} coins to be able to purchase Thimble Hoard!", needed));
    notAvailableLabel->SetText(L::Format("Get at least {0} coins to purchase Thimble Hoard", needed));
    notAvailableSpeechBubble->HideInstantly();
    progression.Start(ShowProgression(bank.Coins(), minimum, config.MaxCoinCapacity));
}

void PiggyBankView::ShowPrice(const std::string& price) {
    purchaseButton->SetTitle(price.empty() ? L::Get("Purchase") : L::Format("Purchase {0}", price));
}

Routine<> PiggyBankView::ShowProgression(int coins, int minimum, int capacity) {
    constexpr float untilTheFirstIsIn = 0.4f, counting = 1;
    const int before = std::exchange(previousCoinAmount, coins);
    const float fill = FillOf(coins, minimum, capacity), start = FillOf(std::min(before, coins), minimum, capacity);
    const auto show = [&](int shown, float bar) {
        collectedCoinsLabel->SetText(L::FormatNumber(shown));
        progressBar->SetFillAmount(bar);
    };
    if (before < coins) {
        show(before, start);
        safebox->GetTracks().Set(0, coinsInAnimation, false);
        co_await Wait{untilTheFirstIsIn};
        audio::Sounds::Play("Coins");
        co_await FiberAnimation::Animate(counting, [&](float part) {
            show(before + static_cast<int>(part * static_cast<float>(coins - before)), start + part * (fill - start));
        });
    }
    show(coins, fill);
    if (coins >= capacity) collectedCoinsLabel->SetText(L::Get("FULL"));
    const auto& status = coins >= capacity ? fullAnimation
                         : coins == 0      ? emptyAnimation
                         : coins < minimum ? notAvailableAnimation
                                           : availableAnimation;
    safebox->GetTracks().Set(0, status, true);
    if (before < coins) co_return;
    co_await FiberAnimation::Animate(0, progressBarAnimationCurve,
                                     [&](float part) { progressBar->SetFillAmount(fill * part); });
}

void PiggyBankView::ShowClaimRequirements() { notAvailableSpeechBubble->OnClicked({}); }

Routine<> PiggyBankView::AnimateContentClaimed() {
    ui::InputLock lock;
    progression.Terminate();
    audio::Sounds::Play("Chest");
    safebox->GetTracks().Set(0, openAnimation, false);
    purchaseButton->GetObject().SetActive(false);  // it is paid
    const auto coins = static_cast<float>(std::exchange(previousCoinAmount, 0));
    const float fill = progressBar->fillAmount;
    const Handle<PiggyBankView> self = this;
    co_await FiberAnimation::Animate(2, [=, this](float part) {
        if (!self) return;
        collectedCoinsLabel->SetText(L::FormatNumber(static_cast<int>(coins * (1 - part))));
        progressBar->SetFillAmount(fill * (1 - part));
    });
}

void PiggyBankTutorialView::Initialize(const PiggyBankConfig& config) {
    descriptionLabel->SetText(
        L::Format("Beat regular levels to get extra coins. The coins you earn are multiplied by {0}! Get between {1} "
                  "and {2} coins to "
                  "be able to purchase Thimble Hoard at a good price.",
                  config.CoinsMultiplier, L::FormatNumber(config.MinCoinsRequiredForPaidOpening),
                  L::FormatNumber(config.MaxCoinCapacity)));
}

void PiggyBankMapButton::SetCoins(int coins) const {
    if (coinsLabel) coinsLabel->SetText(L::FormatNumber(coins));
}

void PiggyBankAftermathBanner::Show(int coins) const {
    coinsLabel->SetText("+" + L::FormatNumber(coins));
    if (pig) pig->GetTracks().Set(0, coinsInAnimation, false);
}

}  // namespace features::piggy_bank
