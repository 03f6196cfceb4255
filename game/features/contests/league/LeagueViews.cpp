/*
 * Turns league data into what the league's windows show: the map button, the board, the
 * qualification, the end and the change of tier. A tier's number becomes pictures and titles
 * through TierLook::Of, and ObjectiveLook puts the collected piece on a sprite. The board and the
 * end both build their list with ShowRows, which opens the player's row at his former rank and
 * leaves a closure in arrive; Climb moves the row and then runs it. A view can go away while a
 * routine waits, so the list, goal and qualification animations test a Handle before they touch it
 * again.
 */
#include "game/features/contests/league/LeagueViews.h"

#include "engine/assets/Resources.h"
#include "game/audio/Sounds.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/leaderboard/LeaderboardList.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Modifiers.h"
#include "game/ui/Sprite.h"
#include "game/ui/SpriteVariants.h"

namespace features::contests {

// Callers may pass a tier one above or below the present one without checking it. Anything outside
// the table falls back to the first entry: Of(4) is Diamond, while Of(5) and Of(-1) are both
// Stone. The table is static, so the reference stays valid after the call.
const TierLook& TierLook::Of(int tier) {
    static constexpr std::array looks{
        TierLook{"LeagueBadge_Stone", "Pedistal_Stone", "PromotionStone", "Stone League", "Stone"},
        TierLook{"LeagueBadge_Bronze", "Pedistal_Bronze", "PromotionBronze", "Bronze League", "Bronze"},
        TierLook{"LeagueBadge_Silver", "Pedistal_Silver", "PromotionSilver", "Silver League", "Silver"},
        TierLook{"LeagueBadge_Gold", "Pedistal_Gold", "PromotionGold", "Golden League", "Golden"},
        TierLook{"LeagueBadge_Diamond", "Pedistal_Platinum", "PromotionDiamond", "Diamond League", "Diamond"}};
    return looks[tier > 0 && tier < std::ssize(looks) ? static_cast<size_t>(tier) : 0];
}

void ObjectiveLook::ShowOn(ui::UISprite& picture) const {
    picture.SetAtlas(engine::Resources::Load<ui::UIAtlas>(atlas));
    picture.SetSprite(sprite);
}

void LeagueQualificationInfoView::Show(const ObjectiveLook& look) const {
    if (piece) look.ShowOn(*piece);
    const auto copies = engine::Resources::Load<ui::UIAtlas>("Atlases/Heroes");
    for (auto& large : largePieces) {
        look.ShowOn(*large);
        // The piece already shows from its own atlas. Only the atlas is exchanged here, under the
        // same sprite name, and only if the other atlas has that name; otherwise the picture would
        // be lost.
        if (copies->GetSprite(look.sprite)) large->SetAtlas(copies);
    }
}

void LeaguePoints::Show(const ObjectiveLook& look, const std::string& text) {
    look.ShowOn(*objective);
    amount->SetText(text);
}

// ---- What all win together ----

void GroupGoalMarker::Show(const TournamentGroupGoalConfig& goal, int place, int count, int reached, bool isTaken,
                           const InventoryService& inventory) {
    static constexpr std::array looks{"IconPresent_Gold_Ribbon", "IconPresent_Silver_Ribbon",
                                      "IconPresent_Bronze_Ribbon"};
    // Goals are ranked from the last one back, so the last is gold whatever their number. With
    // four goals, places 0 to 3 give the indices 2, 2, 1, 0: bronze, bronze, silver, gold. The
    // place must be below the count, or the index turns negative.
    present->SetSprite(looks[static_cast<size_t>(std::min(count - 1 - place, 2))]);
    amount->SetText(L::FormatNumber(goal.Amount));
    amount->GetObject().SetActive(!isTaken);
    taken->SetActive(isTaken);
    if (!isTaken) rewards->Initialize(TooltipItems(inventory, goal.Rewards), reached, goal.Amount);
}

// Call it once for a display: markers and bubbles are only added to, and MarkTaken finds a marker
// by its position in that order.
void GroupGoalsDisplay::Show(const std::vector<TournamentGroupGoalConfig>& given, int points, int reached, int claimed,
                             const ObjectiveLook& look, const InventoryService& inventory) {
    goals = given;
    look.ShowOn(*objective);
    GetObject().SetActive(!goals.empty());
    for (int i = 0; i < std::ssize(goals); ++i) {
        auto& goal = marker->Create<GroupGoalMarker>(&GetObject());
        goal.GetObject().SetLayerBelow(GetObject().layer);
        // The claimed value is the index of the last goal taken, not a count: -1 leaves all open,
        // and 1 marks the first two as taken.
        goal.Show(goals[static_cast<size_t>(i)], i, static_cast<int>(goals.size()), reached, i <= claimed, inventory);
        bar->PlaceGoal(goals[static_cast<size_t>(i)].Amount, Length(), goal, i);
        markers.push_back(&goal);
        // Listeners get the goal counted from one, whereas MarkTaken counts from zero.
        bubbles.emplace_back(goal.rewards->Shown, [this, i] { RewardsShown.Raise(i + 1); });
    }
    // The bar stops at full, but the number below it is not capped: 1200 points on a length of
    // 1000 fill the bar and still read as 1200.
    bar->SetFillAmount(std::min(1.f, static_cast<float>(points) / static_cast<float>(Length())));
    total->SetText(L::FormatNumber(points));
}

// The number and the bar run side by side for the same time. From 200 to 500, the number stands at
// 350 when half the time is over. Only the bar is limited to its length.
Routine<> GroupGoalsDisplay::Animate(int from, int to) {
    if (from == to || goals.empty()) co_return;
    const Handle<GroupGoalsDisplay> self = this;
    const Fiber counting(FiberAnimation::Animate(progressAnimateTime, [=](float part) {
        const auto more = static_cast<int>(part * static_cast<float>(to - from));
        if (self) self->total->SetText(L::FormatNumber(from + more));
    }));
    co_await bar->Animate(std::min(from, Length()), std::min(to, Length()), Length(), progressAnimateTime);
    // Sets the exact end figure, whatever step the counting had reached when the bar was done.
    if (self) total->SetText(L::FormatNumber(to));
}

void GroupGoalsDisplay::MarkTaken(int goal) {
    // Throws if there is no marker for this goal, so Show must have run with it.
    auto& marker = *markers.at(static_cast<size_t>(goal));
    marker.taken->SetActive(true);
    marker.amount->GetObject().SetActive(false);
}

// ---- The list ----

static void AddZone(std::vector<LeaderboardList::Insert>& zones, int afterRank, const Handle<engine::Template>& line,
                    int tierBeyond) {
    // A rank of 0 or less means that nobody is on the far side of the line, so none is drawn. The
    // badge on it is that of the tier one gets to by crossing it.
    if (afterRank > 0)
        zones.push_back({afterRank, line, [=](Object& made) {
                             made.Get<LeagueZone>()->badge->SetSprite(TierLook::Of(tierBeyond).badge);
                         }});
}

void LeagueListView::ShowRows(const Shown& shown) {
    // The player is put at his former rank first, so that Climb has a way to go.
    const auto entries = shown.board.WithUserAt(shown.previousRank).Entries;
    std::vector<LeaderboardList::Insert> zones;
    // The highest tier has no line for going up and the lowest none for going down. The promotion
    // threshold is the last rank that rises, the demotion threshold the first that falls, hence
    // the -1 there: with 10 and 41, the lines stand after ranks 10 and 40.
    if (shown.tierIndex < shown.highestTier)
        AddZone(zones, shown.tier.ThresholdForPromotion, goingUp, shown.tierIndex + 1);
    if (shown.tierIndex > 0) AddZone(zones, shown.tier.ThresholdForDemotion - 1, goingDown, shown.tierIndex - 1);
    rows->BuildList<LeaderboardItem>(
        entries, *row,
        [&](int index, LeaderboardItem& item) {
            const auto& entry = entries[static_cast<size_t>(index)];
            // This also runs from arrive, long after the caller's Shown may be gone, so rewards
            // and tier are copied. The item and the inventory are held by reference and must
            // outlive the climb.
            const auto show = [&item, &inventory = shown.inventory, rewards = shown.rewards, tier = shown.tierIndex](
                                  const TournamentLeaderboardEntry& as, LeagueSegment segment) {
                item.Show(as, rewards, inventory);
                item.ShowSegment(segment);
                // The badge tells where the row's rank leads: in tier 2, a promoted row gets 3, a
                // demoted one 1 and the others 2.
                const int next = tier + (segment == LeagueSegment::Promoted) - (segment == LeagueSegment::Demoted);
                item.league->SetSprite(TierLook::Of(next).badge);
            };
            item.league->GetObject().SetActive(shown.highestTier > 0);
            auto before = entry;  // his own row tells his former rank until it has climbed
            if (entry.Type == EntryType::LocalUserSubmitted) {
                before.Rank = entry.SortingRank;
                // The segment is worked out now, as segmentOf may refer to data that is gone by
                // the time of the climb. With a SortingRank of 12 and a Rank of 7, the row opens
                // as 12 with that rank's segment and becomes 7 on arrival.
                arrive = [=, segment = shown.segmentOf(entry.Rank)] { show(entry, segment); };
            }
            show(before, shown.segmentOf(before.Rank));
            shown.objective.ShowOn(*item.objectiveSprite);
            if (item.rewardTooltip)
                bubbles.emplace_back(item.rewardTooltip->Shown, [this, rank = entry.Rank, former = before.Rank] {
                    // Until the climb is over, the rank reported is the one the row displays. For
                    // other players' rows both values are the same.
                    RewardsShown.Raise(arrive ? former : rank);
                });
        },
        std::move(zones));
}

Routine<> LeagueListView::Climb(int toRank) {
    const Handle<LeagueListView> self = this;
    co_await rows->AnimateEntryPosition(toRank);
    // Emptying arrive makes the change happen once, and also switches the tooltip's report to the
    // new rank. If the player has no row, it is empty and nothing happens.
    if (self && self->arrive) std::exchange(self->arrive, nullptr)();
}

// ---- The board ----

void LeagueMapButton::Show(bool isIn, int collected, int goal, const ObjectiveLook& look) {
    join->SetActive(!isIn && goal > 0);
    look.ShowOn(*objective);
    const int counted = std::min(collected, goal);
    // A goal of 0 gives an empty bar instead of a division by zero. Points beyond the goal are cut
    // off: 130 of 100 shows as 100/100.
    progressBarFill->SetFillAmount(static_cast<float>(counted) / static_cast<float>(std::max(goal, 1)));
    progress->SetText(fmt::format("{}/{}", counted, goal));
}

void LeagueMapView::ShowTier(int tier, int highest, const std::string& nameWithoutTiers) {
    const TierLook& look = TierLook::Of(tier);
    badge->SetSprite(look.badge);
    pedestal->SetSprite(look.pedestal);
    // A highest tier of 0 means a league without tiers, which goes by its own name.
    league->SetText(L::Get(highest > 0 ? look.title : nameWithoutTiers));
    arriving.Start(PlaceBadge());
}

Routine<> LeagueMapView::PlaceBadge() {
    // The badge has to be at rest when this starts, since the place it ends at is read from where
    // it stands.
    const Vec3 place = badge->GetTransform().LocalPosition();
    co_await FiberAnimation::MoveLocalTransform(&badge->GetObject(), place + badgeStart, place, badgeAnimationCurve,
                                                badgeAnimationTime);
}

void LeagueMapView::ShowWaiting() {
    waiting->SetActive(true);
    status->GetObject().SetActive(false);
    rows->GetObject().SetActive(false);
    if (beside) beside->SetActive(false);
    // ShowList does not bring the goals back; their own Show does, if there are some.
    groupGoals->GetObject().SetActive(false);
}

std::string IdentifiersOf(const std::string& id, const std::string& list) {
    return fmt::format("ID: {} - B: {}", id, list);
}

// Leaves the rows as they are, so it relies on ShowWaiting having hidden them before.
void LeagueMapView::ShowProblem(const std::string& text, const std::string& id, const std::string& list) {
    waiting->SetActive(false);
    status->GetObject().SetActive(true);
    status->SetText(text);
    identifiers->GetObject().SetActive(true);
    identifiers->SetText(IdentifiersOf(id, list));
}

void LeagueMapView::Hold(bool holds) {
    // Only the first hold looks at the play button. A second one would find it hidden and forget
    // that it was on offer, and letting go would not bring it back.
    if (holds && !isHeld) offersPlay = play->IsActive();
    isHeld = holds;
    play->SetActive(offersPlay && !holds);
    for (auto& way : waysOut) way->SetActive(!holds);
}

void LeagueMapView::ShowList(const Shown& shown) {
    waiting->SetActive(false);
    status->GetObject().SetActive(false);
    identifiers->GetObject().SetActive(false);
    rows->GetObject().SetActive(true);
    if (beside) beside->SetActive(true);
    ShowRows(shown);
}

Routine<> LeagueQualificationView::Fill(int from, int to, int goal) {
    // The bar is kept apart from the view, because after the wait the view may be gone and none of
    // its members may be read.
    const Handle<views::AnimatedProgressBar> shown = bar;
    const float part = static_cast<float>(to - from) / static_cast<float>(std::max(goal, 1));
    // The time grows with the share of the goal that is gained: from 20 to 70 of 100 takes half of
    // animationTimePerFractionProgress, but never less than the minimum.
    const float seconds = std::max(minimumAnimationTime, animationTimePerFractionProgress * part);
    bar->AddGoal(goal, *present, 0);
    co_await Wait{delayBeforeAnimation};  // until the window stands
    if (shown) co_await shown->Animate(from, to, goal, seconds);
}

// ---- The end ----

void LeagueEndView::Show(const League::Outcome& outcome, const ObjectiveLook& objective,
                         const InventoryService& inventory) {
    static constexpr std::array medals{"PlaceGold", "PlaceSilver", "PlaceBronze"};
    static constexpr std::array chests{"ChestGold", "ChestSilver", "ChestBronze"};
    const auto board = outcome.Board();
    const auto prizes = outcome.Prizes();
    const int place = board.GetUserRank();
    // A rank below 1 means he is not on the list: no medal, an empty rank and the plain title.
    // Place 2 gets the silver medal and chest; place 4 has no medal and a wooden chest, yet is
    // still praised, as are all up to 10.
    const bool isListed = place >= 1, hasMedal = isListed && place <= std::ssize(medals);
    title->SetText(isListed && place <= 10 ? L::Get("Well done!") : L::Get("It's over!"));
    medal->GetObject().SetActive(hasMedal);
    if (hasMedal)
        medal->SetTexture(engine::Resources::Load<engine::Texture>(
            fmt::format("Backgrounds/{}", medals[static_cast<size_t>(place - 1)])));
    rank->SetText(isListed ? std::to_string(place) : "");
    present->GetObject().SetActive(!outcome.rewards.empty());
    present->SetSprite(hasMedal ? chests[static_cast<size_t>(place - 1)] : "ChestWood");
    if (badge) {
        badge->GetObject().SetActive(outcome.highestTier > 0);
        badge->SetSprite(TierLook::Of(outcome.tier).badge);
    }
    note->GetObject().SetActive(outcome.pointsTooLate > 0);
    note->SetText(L::Format("Too late to count: {0}", L::FormatNumber(outcome.pointsTooLate)));

    // segmentOf may hold the outcome by reference, since ShowRows asks it only while the list is
    // being built.
    ShowRows({.board = board,
              .previousRank = outcome.PreviousRank,
              .tier = {.ThresholdForPromotion = outcome.lastToGoUp, .ThresholdForDemotion = outcome.firstToGoDown},
              .tierIndex = outcome.tier,
              .highestTier = outcome.highestTier,
              .segmentOf = [&outcome](int at) { return outcome.SegmentOf(at); },
              .rewards = prizes,
              .objective = objective,
              .inventory = inventory});
    // The bar opens at GroupProgress, while the markers' tooltips measure by the board's total
    // score, so the two may differ until Animate moves the bar.
    groupGoals->Show(outcome.GroupGoals, outcome.GroupProgress, board.GetTotalScore(), outcome.GroupClaimed, objective,
                     inventory);
    if (outcome.rewards.empty()) claim->FindBelow<ui::UILabel>(engine::Inactive::Include)->SetText(L::Get("Continue"));
    // Stays hidden until OfferClaim, which lets it grow from nothing.
    claim->SetActive(false);
}

void LeagueEndView::OfferClaim() {
    claim->SetActive(true);
    appearing.Start(FiberAnimation::ScaleTransform(claim, Vec3(0), Vec3(1), scaleClaimButtonCurve, 0.6f));
}

// ---- Tiers ----

void LeagueInfoView::Show(int tier, int count) {
    constexpr float distance = 122;
    // Plates are ordered from the highest tier down, so the surplus ones come first. With five
    // plates and three tiers, two are hidden and each row moves up by 122 * 2 / 2 = 122. The shift
    // adds to the present position and the tint multiplies the title's colour, so show a window
    // only once.
    const int all = static_cast<int>(tiers.size()), missing = std::max(0, all - count);
    for (int i = 0; i < all; ++i) {
        const Item& item = tiers[static_cast<size_t>(i)];
        const int shown = all - 1 - i;
        auto& row = item.plate->GetTransform();  // moves up, so that those that are there stand in the middle
        row.SetLocalPosition(row.LocalPosition() + Vec3(0, distance * static_cast<float>(missing) / 2, 0));
        item.plate->GetObject().SetActive(shown < count);
        item.plate->SetSprite(shown == tier ? "ListRowActive" : "ListRow");
        const engine::Color tint = shown == tier ? engine::Color() : inactiveColor;
        item.badge->SetColor(tint);
        item.title->SetColor(item.title->color * tint);
        item.badge->SetSprite(TierLook::Of(shown).badge);
        item.title->SetText(L::Get(TierLook::Of(shown).shortTitle));
    }
}

void LeagueTierOutcomeView::Show(LeagueSegment segment, int newTier, int highestTier) {
    const auto picture = [](int tier) {
        return engine::Resources::Load<engine::Texture>(fmt::format("CollectionLeague/{}", TierLook::Of(tier).picture));
    };
    const bool isPromoted = segment == LeagueSegment::Promoted, isSame = segment == LeagueSegment::Remain;
    heading->SetText(L::Get(isPromoted ? promotionTitle : isSame ? remainTitle : demotionTitle));
    goLabel->SetText(isPromoted ? L::Get("Wonderful!") : L::Get("Continue"));
    league->SetText(L::Get(TierLook::Of(newTier).title));
    const bool isHighest = newTier == highestTier;
    // Who stays in the highest tier reads the promotion text too, though under the title for
    // remaining.
    description->SetText(L::Get(isPromoted || isHighest ? promotionText : isSame ? remainText : demotionText));
    pedestal->SetSprite(TierLook::Of(newTier).pedestal);
    badge->SetTexture(picture(newTier));
    constexpr float distance = 96;
    for (int i = 0; i < std::ssize(tiers); ++i) {
        Object& small = *tiers[static_cast<size_t>(i)];
        small.SetActive(i <= highestTier);
        // Centres the row of small badges on 0: with a highest tier of 4 they stand at -192, -96,
        // 0, 96 and 192.
        small.transform.SetLocalPosition(
            {distance * (static_cast<float>(i) - static_cast<float>(highestTier) / 2), 0, -1});
        small.transform.SetLocalScale(i == newTier ? 1.3f : 1.f);
    }
    celebration->SetActive(false);
    previousBadge->GetObject().SetActive(!isSame);
    if (isSame) return;
    // Only the new tier is handed in, so the old one is derived: promoted to 3 means from 2,
    // demoted to 3 means from 4.
    previousBadge->SetTexture(picture(isPromoted ? newTier - 1 : newTier + 1));
    changing.Start(ChangeBadge(isPromoted));
}

Routine<> LeagueTierOutcomeView::ChangeBadge(bool isPromoted) {
    const Vec3 size = badge->GetTransform().LocalScale();
    // The new badge is invisible during the pause, so that the old one is seen alone before they
    // cross over.
    badge->SetAlpha(0);
    co_await Wait{0.5f};
    co_await FiberAnimation::Animate(animationTime, {}, [&](float part) {
        badge->SetAlpha(fadeCurve.Evaluate(part));
        previousBadge->SetAlpha(1 - fadeCurve.Evaluate(part));
        // Shrinks from scaleFactor times the size to the size itself as the curve goes from 0 to
        // 1: with a factor of 2, a curve value of 0.5 gives 1.5 times.
        badge->GetTransform().SetLocalScale(size * (1 + (scaleFactor - 1) * (1 - scaleCurve.Evaluate(part))));
    });
    previousBadge->GetObject().SetActive(false);
    // Going down ends with the crossing; the sound and the celebration are for going up.
    if (!isPromoted) co_return;
    audio::Sounds::Play("Win");
    celebration->SetActive(true);
    co_await FiberAnimation::Animate(bounceTime, {}, [&](float part) {
        celebration->transform.SetLocalScale(1 + celebrateBounceCurve.Evaluate(part));
    });
}

}  // namespace features::contests
