// A week of a player who watches each film that he is offered, and of one who never does.

#include "engine/base/Durations.h"
#include "engine/scene/Scene.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/ads/interstitials/Interstitials.h"
#include "game/features/ads/places/FilmPlaces.h"
#include "game/levelplay/BoosterUnlocks.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/StartView.h"

namespace features::ads {
namespace {

class Week {
public:
    explicit Week(bool accepts) : accepts(accepts) {
        for (int level : {8, 10, 14, 18, 23, 31, 37}) {
            Begin(level);
            Fail();
            Win();
            game.Away(oneDay);
        }
    }
    struct Sum {
        int offered = 0, watched = 0, interstitials = 0;
    };
    std::map<int, Sum> days;  // by the level at which they began

private:
    void Begin(int level) {
        game.Get<FilmPlacesSystem>();
        game.Get<tutorials::Tutorials>().SetCompletedTutorial("FilmBeforeLevel", true);
        game.Get<InterstitialPresenter>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level - 1);
        today = &days[level];
        auto& films = game.Get<Films>();
        offered = On(films.Offered, [this](auto&) { ++today->offered; });
        watched = On(films.Watched, [this](auto&) { ++today->watched; });
        shown = On(game.Get<AdNetwork>().Happened, [this](AdEvent event, const AdInfo& ad) {
            today->interstitials += event == AdEvent::Opened && ad.Format == AdFormat::Interstitial;
        });
        game.ShowMap();
        game.Seconds(3);
    }
    void Start() {
        for (game.Seconds(2); game.View<levelplay::BoosterUnlockedView>(); game.Seconds(2))
            game.Play("tap BoosterUnlockedView(Clone)/panel/take");
        game.Play("dismiss ChooseCharacterPowerView(Clone)/panel/close\nwait 1");
        if (accepts && game.Await<levelplay::LevelStartView>()
                           .GetObject()
                           .Get<LevelStartViewAdComponent>()
                           ->adButton->IsActiveInHierarchy())
            game.Play("tap LevelStartView(Clone)/below/film/button\nuntil LevelStartView(Clone)/below/film/won");
        game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 8\nmove\nwait 3\nmove\nwait 3");
    }
    void Fail() {
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        Start();
        game.Play("lose\nuntil OutOfMovesView\nwait 1");
        const auto* film = game.Await<levelplay::OutOfMovesView>().GetObject().Get<OutOfMovesRewardedAdHandler>();
        if (accepts && film->watchAdButton->IsActive())
            game.Play("tap film\ngone OutOfMovesView\nwait 1\nmove\nwait 2\nlose\nuntil OutOfMovesView\nwait 1");
        game.Play("tap OutOfMovesView(Clone)/panel/close\nuntil LevelStartView");
        EXPECT_EQ(today->interstitials, 0);
    }
    void Win() {
        Start();
        game.Play("win\nuntil LevelCompletedView\nwait 2");
        const auto* more = game.Await<levelplay::LevelCompletedView>().GetObject().FindBelow<AdsRewardWidget>();
        game.Play(accepts && more ? "tap dial\nwait 12"
                                  : "tap LevelCompletedView(Clone)/touch\ngone GameView\nwait 10");
    }

    TestGame game;
    const bool accepts;
    Sum* today = nullptr;
    On offered, watched, shown;
};

TEST(FilmsWeekTest, FilmsAreOfferedWhereTheyHelpAndOnceForEachNeed) {
    const Week yes(true), no(false);
    for (auto& [level, sum] : yes.days) {
        const bool knowsTheGame = level >= 11;
        EXPECT_EQ(sum.offered, knowsTheGame ? 3 : 0) << level;  // out of moves, before the next attempt, and for a win
        EXPECT_EQ(sum.watched, sum.offered) << level;
        EXPECT_EQ(sum.interstitials, 0) << "he has just watched a film";
    }
    for (auto& [level, sum] : no.days) {
        EXPECT_EQ(sum.offered > 0, level >= 11) << level;
        EXPECT_LE(sum.offered, 3) << level;
        EXPECT_EQ(sum.watched, 0) << level;
        EXPECT_EQ(sum.interstitials, level >= 30 ? 1 : 0) << level;
    }
}

}  // namespace
}  // namespace features::ads
