/*
 * Turns a number of won levels into poses: the pots, the fox, the meter and the bee's height all
 * follow from one Standing. Show() sets them at once; Grow() shows the standing of one level
 * before, plays the step, and comes back to Show() however it ends. On the tower, track 0 holds
 * the pots and track 1 the fox; on the bee, track 0 is the height and track 1 the buzzing. The
 * windows reuse the same tower and presents.
 */
#include "game/features/contests/level-rush/LevelRushViews.h"

#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/Fading.h"

namespace features::level_rush {

constexpr int highestTower = 20, lanterns = 4;

// ---- Poses ----

static void Freeze(engine::SkeletalAnimation& figure, const std::string& animation, float time) {
    auto entry = figure.GetTracks().Set(0, animation, false);
    if (!entry) return;
    entry->timeScale = 0;
    // Held just before the clip's end at the latest, so a time of 10 means the final pose of any
    // shorter clip.
    entry->SetTime(std::min(time, entry->Duration() - 0.001f));
    // Clears what an earlier clip has posed; the step of 0 then applies the held one at once.
    figure.GetSkeleton().SetToSetupPose();
    figure.Step(0);
}

// The fox looks over the row that is being built.
static LevelRushProgressDisplay::CatAnimation FoxAt(int pots) {
    constexpr std::array rows{5, 10, 14, 17, 19};  // the pots with which each is full
    // Finds the first row that can hold the pots: 5 give Fox1, 6 give Fox2, and 20 lie past the
    // last row, so FoxTop.
    const auto row = std::ranges::lower_bound(rows, pots) - rows.begin();
    const std::string fox = row < std::ssize(rows) ? fmt::format("Fox{}", row + 1) : "FoxTop";
    return {.fadeIn = fox + "_In", .idle = fox + "_Idle", .fadeOut = fox + "_Out"};
}

static void ShowTower(engine::SkeletalAnimation& tower, int pots, const std::string& cat) {
    Freeze(tower, fmt::format("{:02}", pots), 10);
    if (pots == highestTower) tower.GetTracks().Set(0, "20_Loop", true);
    tower.GetTracks().Set(1, cat, true);
}

void PresentSprite::Show(int index) const {
    // Raised to 0 before the cast, which would make a negative index huge. With three looks, index
    // 5 shows the third.
    if (!looks.empty()) picture->SetSprite(looks[std::min(static_cast<size_t>(std::max(index, 0)), looks.size() - 1)]);
}

Routine<> PresentSprite::Hop() {
    static const engine::Curve hop({{0, 1, 0, 0}, {0.14f, 1.3f, 0, 0}, {0.28f, 0.94f, 0, 0}, {0.36f, 1, 0, 0}});
    audio::Sounds::Play("Gathered");
    const Handle<Object> self = &GetObject();
    const float size = self->transform.LocalScale().x;
    co_await FiberAnimation::Animate(0, hop, [=](float part) {
        if (self) self->transform.SetLocalScale(size * part);
    });
}

// ---- The tower ----

int LevelRushProgressDisplay::Standing::CountReached() const {
    // Needs the levels in rising order. A present at exactly this level is reached: of 1, 3 and 3,
    // two levels won reach one and three reach all.
    return static_cast<int>(std::ranges::upper_bound(presents, levelsWon) - presents.begin());
}

float LevelRushProgressDisplay::Standing::Height() const {
    const int reached = CountReached(), count = static_cast<int>(presents.size());
    if (reached >= count) return 1;
    // Each present takes an equal part of the rod, however many levels lie between. With presents
    // at 4 and 8, six levels won are one present and half the way to the next: 1.5 / 2 = 0.75. The
    // return above also keeps an empty list from a division by zero.
    const int from = reached > 0 ? presents[static_cast<size_t>(reached) - 1] : 0;
    const float way =
        static_cast<float>(levelsWon - from) / static_cast<float>(presents[static_cast<size_t>(reached)] - from);
    return (static_cast<float>(reached) + way) / static_cast<float>(count);
}

template <class T> static T At(const std::vector<T>& ranges, int levelsWon) {
    const auto found = std::ranges::find_if(
        ranges, [=](auto& one) { return levelsWon >= one.startLevel && levelsWon <= one.endLevel; });
    return found == ranges.end() ? T() : *found;
}

LevelRushProgressDisplay::CatAnimation LevelRushProgressDisplay::CatAt(int levelsWon) const {
    return catAnimations.empty() ? FoxAt(std::clamp(levelsWon, 0, highestTower)) : At(catAnimations, levelsWon);
}

std::string LevelRushProgressDisplay::MeterAt(const Standing& now) const {
    if (!meterAnimations.empty()) return At(meterAnimations, now.levelsWon).animation;
    constexpr std::array clips{"Start", "Low", "Half", "High", "Full"};
    const int count = std::max(static_cast<int>(now.presents.size()), 1);
    // Whole-number division rounds down: of three presents, one lights 4 / 3 = 1 lantern, two
    // light 2 and all light 4. No more can be reached than there are, so the index ends at Full.
    return clips[static_cast<size_t>(now.CountReached() * lanterns / count)];
}

void LevelRushProgressDisplay::SetSpeed(float speed) {
    tower->GetTracks().timeScale = meter->GetTracks().timeScale = speed;
}

void LevelRushProgressDisplay::ShowBee(float height) { Freeze(*bee, cursorAnimationName, height); }

void LevelRushProgressDisplay::Show(const Standing& now) {
    ShowTower(*tower, std::clamp(now.levelsWon, 0, highestTower), CatAt(now.levelsWon).idle);
    Freeze(*meter, MeterAt(now), 10);
    ShowBee(now.Height());
    bee->GetTracks().Set(1, "Buzz", true);
}

void LevelRushProgressDisplay::ShowPresent(int index, int level, const std::vector<views::RewardTooltip::Item>& items) {
    present->Show(index);
    levelLabel->SetText(std::to_string(level));
    inPresent->Initialize(items);
}

// The pot falls, and all shake; then the bee is on its way, and lights a lantern where a present is reached.
Routine<> LevelRushProgressDisplay::Grow(Standing now) {
    const float untilItLands = 0.32f / animationTimeScale, flight = 0.5f / animationTimeScale;
    const Handle<LevelRushProgressDisplay> self = this;
    // Runs also when the routine is stopped halfway, so the tower is left at normal speed and in
    // its final pose. The display may be gone by then, hence the handle.
    OnExit end([self, now] {
        if (!self) return;
        self->SetSpeed(1);
        self->Show(now);
    });
    const Fiber appearing(views::PopIn(&GetObject()));
    Standing before = now;
    --before.levelsWon;
    const int pots = std::clamp(now.levelsWon, 0, highestTower);
    Show(before);
    SetSpeed(animationTimeScale);
    if (now.levelsWon <= highestTower) tower->GetTracks().Set(0, fmt::format("{:02}", pots), false);
    // With the built-in foxes, going from 5 to 6 pots fades Fox1 out and then Fox2 in; within a
    // row the fox idles on undisturbed.
    if (const CatAnimation cat = CatAt(now.levelsWon), was = CatAt(before.levelsWon); cat.idle != was.idle) {
        tower->GetTracks().Set(1, was.fadeOut, false);
        tower->GetTracks().Add(1, cat.fadeIn, false);
        tower->GetTracks().Add(1, cat.idle, true);
    }
    co_await Wait{untilItLands};
    if (!self) co_return;
    audio::Sounds::Play("Land");
    const bool isReached = now.CountReached() > before.CountReached();
    // With more than four presents one can be reached without a new clip: 1 of 7 gives 4 / 7 = 0,
    // still Start, and that clip is then played again.
    if (isReached || MeterAt(now) != MeterAt(before))
        meter->GetTracks().Set(0, MeterAt(now), false);  // it flares up as the bee arrives
    co_await FiberAnimation::Animate(flight, cursorAnimation,
                                     [self, from = before.Height(), to = now.Height()](float part) {
                                         if (self) self->ShowBee(from + (to - from) * part);
                                     });
    // Waited for because leaving here runs the final Show(), which would cut the meter's flare
    // short.
    if (self && isReached) co_await present->Hop();
}

// ---- What it promises ----

void LevelRushInfoView::Initialize(const InventoryService& inventory, const LevelRewards& rewards, int countTaken) {
    const int all = static_cast<int>(rewards.size()), rows = static_cast<int>(rewardLayouts.size());
    // If there are more than rows: those that come next, and below them the great one at the top of the tower.
    const int first = std::clamp(countTaken, 0, std::max(all - rows, 0));
    for (int at = 0; at < rows; ++at) {
        LevelRushRewardRow& row = *rewardLayouts[static_cast<size_t>(at)];
        row.GetObject().SetActive(at < all);
        if (at >= all) continue;
        const auto i = static_cast<size_t>(at == rows - 1 ? all - 1 : first + at);
        row.level->SetText(std::to_string(rewards[i].LevelIndex));
        row.present->Show(static_cast<int>(i));
        row.items->Promise(inventory, rewards[i].Items, true);
        // A single item is shown without a number.
        for (auto& slot : row.items->GetSlotItems())
            if (slot.Item.Amount < 2) slot.RewardItem->label->SetText("");
        row.taken->SetActive(static_cast<int>(i) < countTaken);
    }
}

void LevelRushEndedView::Initialize(int pots) {
    const int shown = std::clamp(pots, 0, highestTower);
    ShowTower(*tower, shown, FoxAt(shown).idle);
}

}  // namespace features::level_rush
