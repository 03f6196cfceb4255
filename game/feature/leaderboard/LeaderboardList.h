#pragma once

// A leaderboard on screen: a row for each entry, lines between zones, and the player's own row. That one stays in sight at the
// list's edge while its place is scrolled away, and climbs to a new place. It stands beside a `list`:
//
//     list rows 0,-112,5 584x460 +LeaderboardList
//
//     auto fill = [&](int index, LeaderboardItem& row) { row.Show(board.Entries[index], rewards, inventory); };
//     rows->BuildList<LeaderboardItem>(board.WithUserAt(previousRank).Entries, *rowTemplate, fill, {{10, *goingUp}});
//     co_await rows->AnimateEntryPosition(board.GetUserRank());

#include "game/accounts/Portraits.h"
#include "game/economy/Inventory.h"
#include "game/feature/leaderboard/Leaderboard.h"
#include "game/ui/ListPanels.h"
#include "game/views/Tooltips.h"

namespace features {

using engine::Object;

// A row as all contests have it; what a template lacks is left out.
class COMPONENT() REQUIRES(ui::UIElement) LeaderboardItem : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> rankLabel, nameLabel, scoreLabel;
    FIELD() Handle<accounts::UserImageWidget> avatar;
    FIELD() Handle<ui::UISprite> rankSprite;        // the first three
    FIELD() Handle<ui::UISprite> rankRewardSprite;  // the present for this rank
    FIELD() Handle<views::RewardTooltip> rewardTooltip;
    FIELD() Handle<ui::UISprite> background;
    FIELD() std::vector<engine::Color> metals;     // that it has in the first places
    FIELD() Handle<ui::UISprite> arrow;            // who moves up or down
    FIELD() Handle<ui::UISprite> league;           // that this place leads to; the contest's own, as well
    FIELD() Handle<ui::UISprite> objectiveSprite;  // what the points are; the contest's own
    FIELD() Handle<ui::UISprite> mine;             // sets the player's own row off; pale: these points don't count yet

    void Show(const TournamentLeaderboardEntry& entry, const TournamentRewards& rewards,
              const economy::InventoryService& inventory);
    void ShowSegment(LeagueSegment segment);

private:
    std::optional<engine::Color> plain;  // the background, in all other places
};

class COMPONENT() REQUIRES(ui::UIElement) LeaderboardList : public engine::Component {
public:
    FIELD() bool scaleMovingItem = false;
    FIELD() float scaleDuration = 0.5f;
    FIELD() float translateDuration = 0.5f;
    FIELD() float autoScrollDuration = 0.8f;
    FIELD() float scrollPauseDuration = 0.05f;
    FIELD() float movingItemZ = -5;
    FIELD() engine::Curve scaleCurve, translateCurve, autoScrollCurve, listTranslateCurve;

    // A line between zones. It stands there also if nobody has that rank.
    struct Insert {
        int InsertAfterRank;
        Handle<const engine::Template> Line;
        std::function<void(Object& line)> Fill = {};
    };

    template <class Row>
    void BuildList(const std::vector<TournamentLeaderboardEntry>& entries, const engine::Template& row,
                   std::function<void(int index, Row& row)> fill, std::vector<Insert> inserts = {}) {
        Build(entries, row, [&](int index, Object& object) { fill(index, *object.Get<Row>()); }, std::move(inserts));
    }
    Routine<> AnimateEntryPosition(int toRank);  // of the player's row
    Routine<> AnimatePendingEntry(int toPlace);  // of that for points that don't count yet

protected:
    void LateUpdate() override { KeepInSight(); }

private:
    ui::UIListPanelBase& Panel() const { return *GetObject().Get<ui::UIListPanelBase>(); }
    void Build(const std::vector<TournamentLeaderboardEntry>& entries, const engine::Template& row,
               const std::function<void(int, Object&)>& fill, std::vector<Insert> inserts);
    Object& AddPinned(Object& row);
    Routine<> Move(Handle<Object> cell, int to);
    int GetListIndexForRank(int rank) const;
    float Reach(const Object& cell) const;
    void KeepInSight();

    std::vector<Insert> inserts;
    std::optional<int> pendingAt;  // the place of the row for points that don't count yet: it has one, but no rank
    Handle<Object> pending;
    Handle<Object> pinned, place;  // the player's row, and the empty cell that it follows
};

}  // namespace features
