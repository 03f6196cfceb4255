/*
 * Shows the race as platforms in a pond and plays the leaps from the last platform to the current
 * one. Refresh stores the data that the rest reads, computes the leaps and shows them at their
 * start. Play sets them off if there is news; from then on Update moves the player by the crowd's
 * clock, and Landed counts the splashes that bring the number of players down. OpenGifts then
 * clears the gifts passed on the way, and clicks on platforms open the tooltips.
 */
#include "game/features/contests/battle-royale/Pond.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Random.h"
#include "game/ui/Label.h"

namespace features::battle_royale {

using audio::Sounds;

void CountDown(views::TimerWithLabel& timer, int seconds) {
    timer.Setup(static_cast<float>(seconds),
                {.TimesUpLocalizedString = "00:00:00", .TimeFormatOptions = DetailedDaysFormatting});
}

// ---- Platforms ----

static Vec2 PlaceIn(const Object& space, const Object& pivot) {
    // Through world space, so that pivots of different platforms can be compared within the one
    // object that the leaps are given in.
    return Vec2(space.transform.PointFromWorld(pivot.transform.Position()));
}

Vec2 BattleRoyalePlatform::GetPlayerPivotPosition(const Object& in) const { return PlaceIn(in, *playerPivot); }

// Evenly, from the middle to the rim, each a little beside his place. Few stay close together, and nobody hides the player.
Vec2 BattleRoyalePlatform::GetOpponentPivotPosition(const Object& in, int index, int count, Vec2 offset) const {
    constexpr float goldenAngle = 2.39996f, crowded = 40;
    const float all = static_cast<float>(std::max(count, 1)), part = (static_cast<float>(index) + 0.5f) / all;
    // The square root spreads them evenly over the area instead of crowding the middle. Up to 26
    // of them keep to a part of it: the first of 2 has part 0.25 and limit 0.4, so a reach of
    // about 0.32.
    const float reach = std::sqrt(part * std::min(1.f, 0.35f + all / crowded));
    const float turn = goldenAngle * static_cast<float>(index);
    Vec2 place = Vec2(std::cos(turn), std::sin(turn)) * reach * safeArea + offset * Vec2(5, 4);
    place.y += safeArea.y * 0.45f;
    // Within 56 to either side of the player they are kept at least 8 above his place, and so
    // behind him.
    if (std::abs(place.x) < 56) place.y = std::max(place.y, 8 + 6 * offset.y);
    return GetPlayerPivotPosition(in) + place;
}

float BattleRoyalePlatform::GetOpponentImageSize(int count) const {
    // The area of the platform for each of them: with a safeArea of 100 by 50, 50 players get 400
    // each and a size of 34, while 5 would get 107 and are held at 54.
    const float room = 4 * safeArea.x * safeArea.y / static_cast<float>(std::max(count, 1));
    return std::clamp(1.7f * std::sqrt(room), 32.f, 54.f);
}

Vec2 BattleRoyalePlatform::GetSinkPivotPosition(const Object& in, int index, Vec2 offset) const {
    if (drownPivots.empty()) return GetPlayerPivotPosition(in) - Vec2(0, 3 * safeArea.y);
    // More swimmers than pivots share them in turn, and the offset keeps them apart.
    const auto& pivot = drownPivots[static_cast<size_t>(index) % drownPivots.size()];
    return PlaceIn(in, *pivot) + offset * Vec2(18, 14);
}

void BattleRoyalePlatform::Update() {
    if (rocks == 0) return;
    rocks = std::max(0.f, rocks - engine::Clock::FrameTime());
    // The swing fades with the square of what is left. In the last frame rocks is 0, which sets
    // the scale back to exactly 1 before the return above takes over.
    const float dip = 0.04f * rocks * rocks * std::sin((1 - rocks) * 20);
    GetTransform().SetLocalScale({1 + dip / 2, 1 - dip, 1});
}

// ---- What is what ----

void BattleRoyaleTooltip::Open(Vec3 at, const std::string& text) {
    // It keeps within the screen; its arrow stays.
    constexpr float edge = 96;
    const auto& pond = GetObject().Parent()->transform;
    const Vec3 pointed = pond.PointFromWorld(at);
    // Pointing at x 130, the tooltip stops at 96 and its arrow moves the other 34.
    const float kept = std::clamp(pointed.x, -edge, edge);
    if (!MoveTo(pond.PointToWorld({kept, pointed.y, pointed.z}))) return;
    arrow->transform.SetLocalPosition({pointed.x - kept, 36, -1});
    description->SetText(text);
    Show();
}
void BattleRoyaleTooltip::OpenIslandTooltip(Vec3 at) {
    Open(at, L::Get("Win levels on your first try to advance to the next stone"));
}
void BattleRoyaleTooltip::OpenRewardTooltip(Vec3 at) {
    Open(at, L::Get("The Grand Prize will be shared between all winners"));
}

// ---- The pond ----

// A longer race has more steps than platforms: the chest is at its end, and before it some share the last one.
BattleRoyalePlatform& BattleRoyaleProgressWidget::GetPlatformForProgressStep(int step) const {
    const int last = static_cast<int>(platforms.size()) - 1;
    // With 5 platforms and 8 steps, step 8 is platform 4, step 3 is platform 3, and so are 4 to 7;
    // a step below 0 is platform 0. There has to be at least one platform.
    const int place = step >= shown.MaxProgress ? last : std::clamp(step, 0, std::max(0, last - 1));
    return *platforms[static_cast<size_t>(place)];
}

BattleRoyalePlatform& BattleRoyaleProgressWidget::GetLastPlatform() const {
    return GetPlatformForProgressStep(shown.CurrentProgress - (shown.IsNew() ? 1 : 0));
}

void BattleRoyaleProgressWidget::ShowPlayers(int count) const {
    playersLabel->SetText(fmt::format("{}/{}", count, shown.MaxPlayerCount));
}

// Those of later steps. The others are forgotten: a platform that several steps share tells of what is still to come.
void BattleRoyaleProgressWidget::ShowGifts(int reached) {
    std::erase_if(shown.gifts, [=](auto& gift) { return gift.first <= reached; });
    // All are switched off before any is switched on, since a platform passed by one step may
    // still hold the gift of a later one.
    for (auto& platform : platforms)
        if (platform->stageReward) platform->stageReward->SetActive(false);
    for (auto& [step, _] : shown.gifts)
        if (auto& gift = GetPlatformForProgressStep(step).stageReward) gift->SetActive(true);
}

void BattleRoyaleProgressWidget::Refresh(ProgressWidgetData data) {
    shown = std::move(data);
    CountDown(*timer, shown.FeatureTimeLeft);
    progressLabel->SetText(fmt::format("{}/{}", shown.CurrentProgress, shown.MaxProgress));
    // With news this is the old number, which Update then counts down.
    ShowPlayers(shown.IsNew() ? shown.PlayerCountOnLastDisplay : shown.CurrentPlayerCount);
    grandPrize->SetText(L::FormatNumber(shown.grandPrize));
    ShowGifts(shown.HighestAnimatedProgress);
    playerImage->portrait->Show(shown.PlayerAvatar);
    // Has to come before the next line, as it computes the leap that is shown there.
    PlaceAll();
    playerImage->Show(own.At(0));
    shine->SetActive(!shown.IsNew());
}

// Everybody has a way from the last platform to this one; without news it has been gone.
void BattleRoyaleProgressWidget::PlaceAll() {
    const int before = shown.IsNew() ? shown.PlayerCountOnLastDisplay : shown.CurrentPlayerCount;
    const auto images = playerImages->GetPlayerImagesCount(before, shown.CurrentPlayerCount, shown.MaxPlayerCount);
    // One less, because the player is among those counted but has an object of his own.
    const int wanted = images.TotalPlayersCount() - 1, known = static_cast<int>(shown.OpponentAvatars.size());
    if (wanted > known)  // the service has changed how many take part
        foundation::Log::Error("BattleRoyale",
                               "Trying to create {} opponent player images, but only {} avatars are available.", wanted,
                               known);
    const int opponents = std::clamp(wanted, 0, known);
    // If 60 were left and 55 are now, with an image for each, 59 opponents are shown and 5 of them
    // sink, or 4 if the player is the fifth. GetOpponentLeap reads this, so it is set before the
    // loop.
    sinking = std::clamp(images.SinkingPlayersCount - (shown.IsPlayerLoser ? 1 : 0), 0, opponents);
    sunk = 0;
    own = GetOwnLeap();
    std::vector<BattleRoyalePlayerImages::Opponent> all;
    for (int i = 0; i < opponents; ++i)
        all.push_back({shown.OpponentAvatars[static_cast<size_t>(i)], GetOpponentLeap(i, opponents)});
    playerImages->Show(all, own);
}

Leap BattleRoyaleProgressWidget::GetOwnLeap() const {
    const Object& space = playerImages->GetObject();
    auto& to = GetPlatformForProgressStep(shown.CurrentProgress);
    // Without news both ends are the same platform.
    return {.from = GetLastPlatform().GetPlayerPivotPosition(space),
            .to = shown.IsPlayerLoser ? to.GetSinkPivotPosition(space, 0, {0, 0}) : to.GetPlayerPivotPosition(space),
            .sinks = shown.IsPlayerLoser,
            .takeOffDelay = takeOffDelay,
            .height = jumpHeight,
            .rise = verticalMovementCurve,
            .duration = jumpDuration};
}

// The last of them are those who sink.
Leap BattleRoyaleProgressWidget::GetOpponentLeap(int index, int count) const {
    const Object& space = playerImages->GetObject();
    auto& from = GetLastPlatform();
    auto& to = GetPlatformForProgressStep(shown.CurrentProgress);
    // Each step has its own run of offsets, one for each avatar, and starts over when they run
    // out: with 99 avatars and 200 offsets, index 5 at step 2 is place 203, so 3. The offsets must
    // not be empty.
    const auto offsetAt = [&](int step) {
        const size_t place = static_cast<size_t>(step) * shown.OpponentAvatars.size() + static_cast<size_t>(index);
        return shown.offsets.at(place % shown.offsets.size());
    };
    const Vec2 offset = offsetAt(shown.CurrentProgress);
    const int left = count - sinking;
    // He starts with the offset of the step before, the one he landed with. Only the moment he
    // sets off is drawn anew at each call, so that they don't all jump at once.
    Leap leap{
        .from = from.GetOpponentPivotPosition(space, index, count,
                                              offsetAt(shown.CurrentProgress - (shown.IsNew() ? 1 : 0))),
        .sinks = index >= left,
        .begins = opponentJumpDelayAfterPlayerStartJump + foundation::EngineRandom().RangeFloat(0, jumpsTake),
        .takeOffDelay = takeOffDelay,
        .height = glm::mix(static_cast<float>(minJumpHeightOffset), static_cast<float>(maxJumpHeightOffset), offset.y),
        .rise = verticalMovementCurve,
        .duration = opponentJumpDuration,
        .sizeBefore = from.GetOpponentImageSize(count)};
    // The first pivot is the player's, so opponents count from the second. Those who stay are
    // spread as `left` players, not as `count`, and so fill the gaps of the others.
    leap.to = leap.sinks ? to.GetSinkPivotPosition(space, index + 1, offset)
                         : to.GetOpponentPivotPosition(space, index, left, offset);
    leap.sizeAfter = leap.sinks ? leap.sizeBefore : to.GetOpponentImageSize(left);
    return leap;
}

void BattleRoyaleProgressWidget::Play() {
    if (!shown.IsNew()) return;
    Sounds::Play("Squeak");
    sparks->Play();
    // Before Start, so that no landing is missed.
    landed = On(playerImages->Landed, [this](bool inWater) { SomebodyLanded(inWater); });
    GetLastPlatform().PlayAnimation();
    playerImages->Start();
}

void BattleRoyaleProgressWidget::SomebodyLanded(bool inWater) {
    Sounds::Play(inWater ? "Splashes" : "Pops");
    if (inWater)
        ++sunk;
    else
        GetPlatformForProgressStep(shown.CurrentProgress).PlayAnimation();
}

// The number falls with each splash.
void BattleRoyaleProgressWidget::Update() {
    if (!playerImages->HasStarted()) return;
    playerImage->Show(own.At(playerImages->Time()));
    if (playerImages->Time() > own.Lands()) sparks->Stop();
    const int before = shown.PlayerCountOnLastDisplay, now = shown.CurrentPlayerCount;
    // The player's own splash counts too. At least 1, as it divides below.
    const int all = std::max(1, sinking + (shown.IsPlayerLoser ? 1 : 0));
    // The loss is shared among the splashes, however few images stand for the players: from 1000
    // to 900 with 4 to sink, the first splash shows 975. At the end the true number is shown.
    ShowPlayers(IsAnimating() ? before - (before - now) * std::min(sunk, all) / all : now);
    shine->SetActive(!IsAnimating());
}

Routine<> BattleRoyaleProgressWidget::OpenGifts() {
    // A loser didn't reach the current step, so its gift stays closed.
    const int reached = shown.CurrentProgress - (shown.IsPlayerLoser ? 1 : 0);
    std::vector<Handle<Object>> gifts;
    for (auto& [step, _] : shown.gifts)
        if (step > shown.HighestAnimatedProgress && step <= reached)
            gifts.push_back(GetPlatformForProgressStep(step).stageReward);
    // The widget may be gone after a wait. Until `self` is checked, only the gifts copied here are
    // used, and each of them is checked as well.
    const Handle<BattleRoyaleProgressWidget> self = this;
    if (stageRewardGivingDelay > 0) co_await Wait{stageRewardGivingDelay};
    Sounds::Play("Chest");
    co_await FiberAnimation::Animate(0.45f, [gifts](float part) {
        // They swell to one and a half and return to their own size, as the sine ends at 0.
        for (auto& gift : gifts)
            if (gift) gift->transform.SetLocalScale(1 + 0.5f * std::sin(part * std::numbers::pi_v<float>));
    });
    if (self) ShowGifts(reached);
}

void BattleRoyaleProgressWidget::Created() {
    for (size_t i = 0; i < platforms.size(); ++i) clicks.emplace_back(platforms[i]->Clicked, [this, i] { Explain(i); });
}

// The chest, a gift on the way, or what a platform is.
void BattleRoyaleProgressWidget::Explain(size_t platform) {
    const auto& clicked = *platforms[platform];
    const Vec3 at = clicked.GetTransform().Position();
    if (platform + 1 == platforms.size()) return tooltip->OpenRewardTooltip(at);
    const auto isHere = [&](auto& gift) { return &GetPlatformForProgressStep(gift.first) == &clicked; };
    // If several gifts share the platform, the first in the list is explained. One whose picture
    // is switched off counts as no gift, and the platform itself is explained instead.
    const auto gift = std::ranges::find_if(shown.gifts, isHere);
    if (gift == shown.gifts.end() || !clicked.stageReward || !clicked.stageReward->IsActive())
        return tooltip->OpenIslandTooltip(at);
    if (!rewardsTooltip->MoveTo(clicked.stageReward->transform.Position())) return;
    rewardsTooltip->Initialize(gift->second);
    rewardsTooltip->Show();
}

}  // namespace features::battle_royale
