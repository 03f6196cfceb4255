/*
 * Shows boards of ten players in a real panel, lets game time pass, and checks where the cells
 * have come to lie. The order is read from their positions on screen and not from the order of
 * children, so that a climb counts only if it can be seen. Climbs run in a Fiber while the test
 * moves the clock on. In the names read back, "place" is the player's empty cell and "me" the row
 * for points that don't count yet.
 */
#include "game/feature/leaderboard/LeaderboardList.h"

#include "engine/scene/Scene.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features {

namespace {

class LeaderboardListTest : public testing::Test {
protected:
    // Cells of 50 in a list 400 high: eight fit, while ten players and two lines make twelve, so
    // there is something to scroll.
    LeaderboardListTest() {
        Object& object = Object::Create("list");
        object.Add<ui::UIElement>().mSize = {300, 400};
        panel = object.Add<ui::UIListPanel>();
        panel->scrollAxis = ui::UIScrollablePanel::ScrollAxis::Vertical;
        panel->startFromTop = true;
        list = object.Add<LeaderboardList>();
        for (auto* part : {&row, &line}) (*part)->Root().Add<ui::UIElement>().mSize = {300, 50};
    }
    // The lines are given with 40 before 3, so the list has to sort them; nobody has rank 40, and
    // that line still stands at the end. The lambda may refer to the local board, as rows are
    // filled before BuildList returns.
    void Show(const TournamentLeaderboard& board, int previousRank) {
        const auto shown = board.WithUserAt(previousRank).Entries;
        list->BuildList<ui::UIElement>(
            shown, *row, [&](int index, ui::UIElement& one) { one.GetObject().name = shown[index].ProfileId; },
            {{40, line.get()}, {3, line.get()}});
        game.Frames(2);
    }
    // A name is cut at its first bracket; without one, find gives npos and the whole name stays.
    std::string FromTheTop() const {  // what scrolls, with the player's empty cell
        std::vector<Object*> cells;
        for (auto& cell : panel->ScrollRoot->Children()) cells.push_back(cell.get());
        std::ranges::sort(cells, std::greater{}, [](auto* cell) { return cell->transform.Position().y; });
        std::string names;
        for (auto* cell : cells) names += cell->name.substr(0, cell->name.find('(')) + " ";
        return names;
    }
    float Own() const { return list->GetObject().FindChild("pinned")->transform.LocalPosition().y; }

    // Declared first, so that it is there before the templates are made and goes after them.
    TestGame game;
    std::unique_ptr<engine::Template> row = engine::Template::Make("row"), line = engine::Template::Make("line");
    Handle<ui::UIListPanel> panel;
    Handle<LeaderboardList> list;
};

TournamentLeaderboard TenPlayers(int ownScore) {
    std::vector<TournamentLeaderboardEntry> entries;
    for (int i = 0; i < 9; ++i) entries.push_back({.ProfileId = std::string(1, char('a' + i)), .Score = 100 - 10 * i});
    entries.push_back({.ProfileId = "me", .Score = ownScore, .Type = EntryType::LocalUserSubmitted});
    return TournamentLeaderboard(std::move(entries));
}

}  // namespace

TEST_F(LeaderboardListTest, ThePlayerClimbsFromWhereHeWas) {
    const auto board = TenPlayers(90);
    ASSERT_EQ(board.GetUserRank(), 2) << "first among equals";
    Show(board, 8);
    EXPECT_EQ(FromTheTop(), "a b line c d e f g place h i line ");

    // Six seconds are ample: each default duration of the list is below one second.
    Fiber climbing(list->AnimateEntryPosition(2));
    game.Seconds(6);
    ASSERT_TRUE(climbing.IsTerminated());
    EXPECT_EQ(FromTheTop(), "a place b line c d e f g h i line ");
    const float step = panel->ScrollRoot->Children()[0]->transform.LocalPosition().y -
                       panel->ScrollRoot->Children()[1]->transform.LocalPosition().y;
    EXPECT_NEAR(step, 50, 0.1f);
}

TEST_F(LeaderboardListTest, PointsAreWrittenAsTheGoalsAboveThem) {
    auto& one = Object::Create("row").Add<LeaderboardItem>();
    // The other parts stay empty, and Show has to leave them out.
    one.scoreLabel = one.GetObject().Add<ui::UILabel>();
    one.Show({.Score = 12345}, {}, game.Get<economy::InventoryService>());
    EXPECT_EQ(one.scoreLabel->text, "12,345");
}

TEST_F(LeaderboardListTest, WhoFallsOutOfTheFirstPlacesKeepsNoneOfTheirColour) {
    auto& row = Object::Create("row").Add<LeaderboardItem>();
    row.background = row.GetObject().Add<ui::UISprite>();
    row.metals = {{1, 0, 0}, {0, 1, 0}};
    const engine::Color plain = row.background->color;
    // The same row is shown three times. Rank 5 lies beyond the two metals and must bring back the
    // plain colour after rank 2 has tinted the row.
    for (auto& [rank, colour] : {std::pair(2, row.metals[1]), {5, plain}, {1, row.metals[0]}}) {
        row.Show({.Score = 10, .Rank = rank}, {}, game.Get<economy::InventoryService>());
        EXPECT_EQ(row.background->color, colour) << rank;
    }
}

TEST_F(LeaderboardListTest, HisRowStaysInSight) {
    Show(TenPlayers(5), 10);
    panel->SetScrollToItem(0);
    game.Frames(1);
    EXPECT_EQ(Own(), -175) << "at the lower edge";
    // The empty cell is the eleventh of twelve, at 175 - 500 = -325 unscrolled. The content of 600
    // can scroll by 200 at most, which leaves it at -125.
    panel->SetScrollToItem(10);
    game.Frames(1);
    EXPECT_EQ(Own(), -125) << "in its place, above the last line";
    Show(TenPlayers(500), 1);
    EXPECT_EQ(Own(), 175) << "and there is one of it";
}

TEST_F(LeaderboardListTest, InALowListHisRowCoversNoOther) {
    list->GetObject().Get<ui::UIElement>()->SetSizeAndDoLayout({300, 120});
    for (auto [before, now, points] : {std::tuple(8, 1, 500), {2, 10, 5}}) {
        Show(TenPlayers(points), before);
        Fiber climbing(list->AnimateEntryPosition(now));
        game.Seconds(8);
        // The first place can't come lower than the upper edge, (120 - 50) / 2 = 35. The tenth is
        // far enough down to be scrolled to the middle, 0.
        EXPECT_NEAR(std::abs(Own()), now == 1 ? 35 : 0, 1) << now;
        const Vec3 cell = list->GetObject().FindChild("pinned")->transform.Position() -
                          panel->ScrollRoot->FindChild("place")->transform.Position();
        EXPECT_NEAR(cell.y, 0, 1) << now;
    }
}

TEST_F(LeaderboardListTest, AListMayCloseWhileARowClimbs) {
    Show(TenPlayers(90), 8);
    Fiber climbing(list->AnimateEntryPosition(2));
    game.Seconds(1);
    // The climb is still waiting in the panel's animation at this point, or has just ended; either
    // way its fiber must not outlive the list.
    list->GetObject().Destroy();
    game.Seconds(1);
    EXPECT_TRUE(climbing.IsTerminated());
}

// The row for points that don't count yet takes a place, but no rank.
TEST_F(LeaderboardListTest, HeClimbsPastPointsThatAreNotSaved) {
    const auto board = TenPlayers(90);
    Show(board.WithPending(95, {.Name = "Not saved"}), 8);
    EXPECT_EQ(FromTheTop(), "a me b line c d e f g place h i line ");
    Fiber climbing(list->AnimateEntryPosition(2));
    game.Seconds(6);
    EXPECT_EQ(FromTheTop(), "a me place b line c d e f g h i line ");
}

TEST_F(LeaderboardListTest, HeSeesPointsThatAreNotSavedFirst) {
    Show(TenPlayers(5).WithPending(95, {.Name = "Not saved"}), 10);  // the row of those that are is always in sight
    EXPECT_TRUE(panel->ElementIsVisible(*ui::GetElement(*panel->ScrollRoot->Children()[1])));
}

TEST_F(LeaderboardListTest, PointsThatAreNotSavedClimb) {
    // With 0 points his own row is left out, and 85 stands between b with 90 and c with 80. So
    // there is no row to pin, and the -1 below moves none.
    const auto board = TenPlayers(0).WithPending(85, {.Name = "Not saved"});  // he has no others
    ASSERT_EQ(board.PendingPlace(), 3);
    Show(board.WithPendingAt(7), -1);
    EXPECT_EQ(FromTheTop(), "a b c line d e f me g h i line ");
    Fiber climbing(list->AnimatePendingEntry(3));
    game.Seconds(6);
    EXPECT_EQ(FromTheTop(), "a b me c line d e f g h i line ");
}

}  // namespace features
