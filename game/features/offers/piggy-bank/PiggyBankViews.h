#pragma once

// The vault as the player sees it: how much is in it, and what it costs; and what it is about.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/features/offers/piggy-bank/PiggyBank.h"
#include "game/views/Buttons.h"
#include "game/views/Progress.h"
#include "game/views/Tooltips.h"

namespace features::piggy_bank {

constexpr auto coinsGoIn = "Coins_go_Into_Vault";  // a clip of the pig

class COMPONENT() PiggyBankView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> descriptionLabel;
    FIELD() Handle<ui::UILabel> collectedCoinsLabel;
    FIELD() Handle<ui::UILabel> minCoinsLabel;
    FIELD() Handle<ui::UILabel> maxCoinsLabel;
    FIELD() Handle<views::AnimatedProgressBar> progressBar;
    FIELD() engine::Curve progressBarAnimationCurve = engine::Curve::EaseInOut(0, 0, 0.8f, 1);  // as it fills
    FIELD() Handle<engine::SkeletalAnimation> safebox;
    // Its clips.
    FIELD() std::string emptyAnimation = "Empty";
    FIELD() std::string notAvailableAnimation = "NotAvailable";
    FIELD() std::string availableAnimation = "Available";
    FIELD() std::string fullAnimation = "Full";
    FIELD() std::string coinsInAnimation = coinsGoIn;
    FIELD() std::string openAnimation = "Open";
    FIELD() Handle<views::HideableTooltip> notAvailableSpeechBubble;
    FIELD() Handle<ui::UILabel> notAvailableLabel;
    FIELD() Handle<views::AnimatedButton> purchaseButton;
    FIELD() Handle<engine::Object> dismissButton;  // in its place, for who sees the vault for the first time

    BUTTON(DissmisButtonClick) Event<> DismissClicked;
    BUTTON(PurchaseButtonClick) Event<> PurchaseClicked;
    BUTTON(InfoButtonClick) Event<> InfoClicked;

    void Show(const PiggyBank& bank, const std::string& price);
    void ShowPrice(const std::string& price);  // empty while the store has not told it
    void ShowClaimRequirements();
    Routine<> AnimateContentClaimed();  // it opens

    static float FillOf(int coins, int minimum, int capacity);  // the minimum is at half of the bar

protected:
    void Destroyed() override { progression.Terminate(); }

private:
    Routine<> ShowProgression(int coins, int minimum, int capacity);
    Fiber progression;
    static inline int previousCoinAmount = 0;  // as he saw it last, in this run of the game
};

class COMPONENT() PiggyBankTutorialView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> descriptionLabel;
    BUTTON(DissmisButtonClick) Event<> DismissClicked;
    void Initialize(const PiggyBankConfig& config);
};

class COMPONENT() PiggyBankMapButton : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> coinsLabel;
    void SetCoins(int coins) const;
};

// "+120", in the view of a won level.
class COMPONENT() PiggyBankAftermathBanner : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> coinsLabel;
    FIELD() Handle<engine::SkeletalAnimation> pig;
    FIELD() std::string coinsInAnimation = coinsGoIn;
    void Show(int coins) const;
};

}  // namespace features::piggy_bank
