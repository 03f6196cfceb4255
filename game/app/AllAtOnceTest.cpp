#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/progress/beginners-luck/BeginnersLuckSystem.h"
#include "game/features/progress/double-stars/DoubleStars.h"
#include "game/features/progress/level-calendar/LevelCalendarSystem.h"
#include "game/features/progress/win-streak/WinStreak.h"
#include "game/liveops/ButtonAreas.h"

namespace features {

using economy::InventoryItem;
using economy::InventoryService;

// All that makes a won level count for more has something to show, and nobody is kept from the next one.
TEST(AllAtOnceTest, PlayIsThereSixSecondsAfterAWin) {
    TestGame game;
    game.Configure(R"({"NewToday": {"Things": []}, "LevelCalendar": {"Enabled": true},
        "WinStreak": {"Enabled": true, "LevelRequired": 1, "Tiers": [
            {"Boosters": [{"Type": "BoosterRocket", "Amount": 1}]}]},
        "BeginnersLuck": {"Enabled": true, "LevelRequired": 1, "MedalsRequiredPerTier": [3, 5, 7]}})");
    auto& calendar = game.Get<level_calendar::LevelCalendarSystem>();
    auto& luck = game.Get<beginners_luck::BeginnersLuckSystem>().luck;
    auto& streak = game.Get<win_streak::WinStreak>();
    game.Get<double_stars::DoubleStars>();
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(4);
    game.Schedule({{.Id = "luck-1", .Type = "beginners-luck", .EndAt = game.Now() + oneDay},
                   {.Id = "month-1",
                    .Type = "level-calendar",
                    .EndAt = game.Now() + oneDay,
                    .Meta = engine::Json::Parse(R"({"Id": "Winter", "Days": [
                        {"Date": "2026-01-01", "requiredCompletedLevels": 2}]})"),
                    .MetaVersion = 3}});
    game.Get<InventoryService>().Add("DoubleStars", 3600, {});
    streak.state->HasSeenInfoView = true;
    game.ShowMap();
    game.Play("calm");
    game.Play(
        "tap MainMapButtonsView(Clone)/Play\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 3\nwin\n"
        "until LevelCompletedView");
    const double won = engine::Clock::Time();
    game.Play("tap LevelCompletedView(Clone)/touch\ntap MainMapButtonsView(Clone)/Play\nuntil LevelStartView");
    EXPECT_LE(engine::Clock::Time() - won, 6);
    EXPECT_EQ(luck.Medals(), 1);
    EXPECT_EQ(streak.state->CurrentTier, 1);
    EXPECT_EQ(calendar.latest.completed, 1);
    EXPECT_EQ(game.Get<InventoryService>().GetAmount(InventoryItem::Star), 2);
}

// The pictures of some come later than those of others, and not always.
TEST(AllAtOnceTest, ButtonsStandInTheSameOrderEachDay) {
    TestGame game;
    game.Get<liveops::ButtonAreaController>();
    game.ShowMap();
    std::map<std::string, Handle<liveops::ButtonAreaButton>> live;
    for (const char* look :
         {"Teams/TeamMapButton", "CollectionLeague/CollectionLeagueMapButton", "MergeBoard/MergeBoardButton"})
        game.Get<liveops::ButtonAreaModel>().RegisterButton(
            liveops::ButtonAreaCategory::MapLeft, engine::Resources::Load<engine::Template>(look),
            {.Created = [&, look](auto& button) { live[look] = &button; }});
    game.Frames(2);
    ASSERT_EQ(live.size(), 3u);
    EXPECT_LT(live["MergeBoard/MergeBoardButton"]->Place, live["CollectionLeague/CollectionLeagueMapButton"]->Place);
    EXPECT_LT(live["CollectionLeague/CollectionLeagueMapButton"]->Place, live["Teams/TeamMapButton"]->Place);
}

}  // namespace features
