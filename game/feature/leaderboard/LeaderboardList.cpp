/*
 * Fills a row from its entry, and lays rows and zone lines into a scrolling panel. The player's
 * own row lies on the list itself; an empty cell scrolls in its stead, and the row is put over
 * that cell each frame, or at the list's edge if the cell is out of sight. A climb therefore moves
 * the empty cell, and the row follows. Build has to come first, since it notes the lines and the
 * pending row's place by which a rank becomes an index among the cells.
 */
#include "game/feature/leaderboard/LeaderboardList.h"

#include "game/economy/RewardGrid.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features {

using ui::UIElement;

// ---- A row ----

void LeaderboardItem::Show(const TournamentLeaderboardEntry& entry, const TournamentRewards& rewards,
                           const economy::InventoryService& inventory) {
    static constexpr std::array badges{"Badge_Gold", "Badge_Silver", "Badge_Bronze"};
    static constexpr std::array presents{"IconPresent_Gold_Ribbon", "IconPresent_Silver_Ribbon",
                                         "IconPresent_Bronze_Ribbon", "IconPresent_Bronze_Ribbon"};
    // An index outside the names hides the sprite, so -1 and the INT32_MAX of NoReward need no
    // case of their own.
    const auto choose = [](auto& sprite, auto& names, int index) {
        if (!sprite) return;
        const bool isShown = index >= 0 && index < static_cast<int>(names.size());
        sprite->GetObject().SetActive(isShown);
        if (isShown) sprite->SetSprite(names[static_cast<size_t>(index)]);
    };
    const bool isPending = entry.Type == EntryType::LocalUserPending;
    if (rankLabel) rankLabel->SetText(isPending ? "" : std::to_string(entry.Rank));
    if (scoreLabel) scoreLabel->SetText(L::FormatNumber(entry.Score));
    if (nameLabel) accounts::ShowName(*nameLabel, entry.LeaderboardUser.Name);
    if (avatar) avatar->Show(entry.LeaderboardUser.Avatar);
    if (mine) {
        mine->GetObject().SetActive(entry.IsLocalUser());
        mine->SetAlpha(isPending ? 0.5f : 1);
    }
    const int place = entry.Score > 0 ? entry.Rank : 0;  // at the beginning all would be first
    if (background) {
        // Taken before the first tint, since a row may be shown again: one that goes from rank 2
        // to rank 5 gets its own colour back.
        if (!plain) plain = background->color;
        const bool hasMetal = !isPending && place >= 1 && place <= std::ssize(metals);
        background->SetColor(hasMetal ? metals[static_cast<size_t>(place - 1)] : *plain);
    }
    // Points that don't count yet win no badge, but the present below does show what their place
    // would bring.
    choose(rankSprite, badges, isPending ? -1 : place - 1);
    choose(rankRewardSprite, presents, place > 0 ? rewards.GetRankRewardIndex(place) : -1);
    if (rewardTooltip) rewardTooltip->Initialize(economy::TooltipItems(inventory, rewards.GetRankRewards(entry.Rank)));
}

void LeaderboardItem::ShowSegment(LeagueSegment segment) {
    if (!arrow) return;
    arrow->GetObject().SetActive(segment != LeagueSegment::Remain);
    arrow->SetSprite(segment == LeagueSegment::Promoted ? "Arrow_Green" : "Arrow_Red");
}

// ---- The list ----

void LeaderboardList::Build(const std::vector<TournamentLeaderboardEntry>& entries, const engine::Template& row,
                            const std::function<void(int, Object&)>& fill, std::vector<Insert> lines) {
    // The old row hangs on the list and not among the cells, so it is taken away here; otherwise a
    // second Build would leave two.
    if (auto old = std::exchange(pinned, nullptr)) old->Destroy();
    place = nullptr;
    inserts = std::move(lines);
    // The loop below passes the lines once, alongside the entries, and so needs them by rank.
    // Lines after the same rank keep their given order.
    std::ranges::stable_sort(inserts, {}, &Insert::InsertAfterRank);
    const auto unsaved = std::ranges::find(entries, EntryType::LocalUserPending, &TournamentLeaderboardEntry::Type);
    pendingAt = unsaved == entries.end() ? std::nullopt : std::optional(unsaved->SortingRank);

    auto& panel = Panel();
    panel.BeginAdding();
    auto line = inserts.begin();
    const Object* own = nullptr;  // that he sees first
    bool climbs = false;
    for (size_t i = 0; i < entries.size(); ++i) {
        Object& object = row.Create();
        const bool isPinned = entries[i].Type == EntryType::LocalUserSubmitted;
        const Object& cell = isPinned ? AddPinned(object) : object;
        panel.AddToContent(*ui::GetElement(cell));
        const bool isPending = entries[i].Type == EntryType::LocalUserPending;
        if (isPending) pending = &object;
        climbs |= isPinned && entries[i].SortingRank != entries[i].Rank;
        // Points that are not saved come first, since the other row is in sight anyhow; but a climb begins at that one.
        if (isPending ? !climbs : isPinned && (climbs || !own)) own = &cell;
        fill(static_cast<int>(i), object);
        // A line waits until the next row ranks below it: with ranks 1, 2, 2, 4 the line after 3
        // stands before the 4. INT32_MAX lets the remaining lines follow the last row.
        const int next = i + 1 < entries.size() ? entries[i + 1].SortingRank : INT32_MAX;
        for (; line != inserts.end() && line->InsertAfterRank < next; ++line) {
            Object& made = line->Line->Create();
            if (line->Fill) line->Fill(made);
            panel.AddToContent(*ui::GetElement(made));
        }
    }
    panel.EndAdding();
    // Lines are cells too, so the index is the cell's and not the entry's.
    if (own) panel.SetScrollToItem(own->SiblingIndex());
    KeepInSight();
}

// The row lies on the list, and not in what scrolls. Whatever else stands below the panel would become a cell of it.
Object& LeaderboardList::AddPinned(Object& row) {
    pinned = Object::Create("pinned", &GetObject());
    row.SetParent(pinned.Get(), engine::Keep::Local);
    row.SetLayerBelow(GetObject().layer);
    auto& element = *ui::GetElement(row);
    element.SetSizeAndDoLayout({Panel().Size().x, element.Size().y});
    place = Object::Create("place");
    place->Add<UIElement>().mSize = element.Size();
    return *place;
}

// How far from the middle a cell may be and still be seen whole.
float LeaderboardList::Reach(const Object& cell) const {
    // A list 400 high and a cell of 50 give 175 to either side. A cell taller than the list gives
    // 0, as std::clamp must not get a lower bound above the upper one.
    return std::max(0.f, (Panel().Size().y - ui::GetElementSize(cell).y) / 2);
}

// Works in the list's own coordinates, with y 0 in the middle, and limits y alone. The scale is
// copied too, so that the row grows with its cell during a climb.
void LeaderboardList::KeepInSight() {
    if (!pinned || !place) return;
    const Vec3 target = GetTransform().PointFromWorld(place->transform.Position());
    const float reach = Reach(*place);
    pinned->transform.SetLocalPosition({target.x, std::clamp(target.y, -reach, reach), target.z + movingItemZ});
    pinned->transform.SetLocalScale(place->transform.LocalScale());
}

// Counts the cells above: better ranks, the pending row if it stands at this rank or above, and
// lines after better ranks. With that row at 2 and a line after 3, rank 2 gives 1 + 1 + 0 = 2, and
// rank 5 gives 4 + 1 + 1 = 6.
int LeaderboardList::GetListIndexForRank(int rank) const {
    const auto before = [&](auto& insert) { return insert.InsertAfterRank < rank; };
    return rank - 1 + (pendingAt && *pendingAt <= rank) + static_cast<int>(std::ranges::count_if(inserts, before));
}

Routine<> LeaderboardList::AnimateEntryPosition(int toRank) { return Move(place, GetListIndexForRank(toRank)); }

Routine<> LeaderboardList::AnimatePendingEntry(int toPlace) {
    // Otherwise it would count itself: from place 2 to 3 it would get index 3 and not 2.
    pendingAt = std::nullopt;  // while it looks for its place
    const int to = GetListIndexForRank(toPlace);
    pendingAt = toPlace;
    return Move(pending, to);
}

// A rank beyond the list ends at the last cell. An empty handle, an empty list or a cell that is
// already there ends the climb at once.
Routine<> LeaderboardList::Move(Handle<Object> moved, int index) {
    const int last = static_cast<int>(Panel().ScrollRoot->Children().size()) - 1;
    const int from = moved ? moved->SiblingIndex() : -1, to = std::min(index, last);
    if (from < 0 || to < 0 || from == to) co_return;
    co_await Panel().AnimateCellToPosition(from, to,
                                           {.ScaleMovingItem = scaleMovingItem,
                                            .ScaleAnimationDuration = scaleDuration,
                                            .TranslateAnimationDuration = translateDuration,
                                            .AutoScrollDuration = autoScrollDuration,
                                            .PauseDuration = scrollPauseDuration,
                                            .MovingItemZ = movingItemZ,
                                            .ScaleCurve = scaleCurve,
                                            .TranslateCurve = translateCurve,
                                            .AutoScrollCurve = autoScrollCurve,
                                            .ListContentTranslateCurve = listTranslateCurve});
    if (!moved) co_return;
    moved->SetSiblingIndex(to);
    // In a low list it has come to rest at the edge, over its neighbour.
    const float distance = std::abs(GetTransform().PointFromWorld(moved->transform.Position()).y);
    if (distance > Reach(*moved) + 1) co_await Panel().AnimateScrollToItem(to, autoScrollDuration, autoScrollCurve);
}

}  // namespace features
