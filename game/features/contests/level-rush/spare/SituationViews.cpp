#include "game/features/contests/level-rush/spare/SituationViews.h"

#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::level_rush {

void LevelRushStartView::Initialize(Type type) {
    if (expiredLabel) expiredLabel->GetObject().SetActive(type == Type::Expired);
    const auto texts = std::ranges::find(textSetups, type, &TextSetup::type);
    if (texts == textSetups.end()) return;
    description1Label->SetText(texts->description1);
    description2Label->SetText(texts->description2);
    buttonLabel->SetText(L::Get(texts->button));
}

void LevelRushStartView::PlayClicked() {
    PlayButtonClicked.Raise();
    Close(0);
}

void LevelRushPresentInfoView::Initialize(LevelReward reward, int rewardIndex) {
    Reward = std::move(reward);
    RewardIndex = rewardIndex;
}

void LevelRushRewardView::Initialize(LevelReward reward, int rewardIndex) {
    using enum views::GiftRewardTier;
    Reward = std::move(reward);
    RewardIndex = rewardIndex;
    if (!present) return;
    present->Init(rewardIndex == 2 ? Gold : rewardIndex == 1 ? Silver : Regular);
    present->PlayReadyAnimation();
}

// It closes when both are over: the opening, and the time until the contents are given.
Routine<> LevelRushRewardView::Open() {
    if (present) {
        Fiber opening(present->AnimateOpen());
        co_await Wait{presentOpeningTime};
        ClaimClicked.Raise();
        while (!opening.IsTerminated()) co_await Frame{};
    }
    Close(0);
}

}  // namespace features::level_rush
