// Any event may end while the player looks at one of its windows: he has ended it on his other phone, and that arrives as soon as
// he comes back to the game. Here this happens to each window of each event, on a day on which the packaged schedule has it; then
// he presses all that the window still shows, closes it, and plays on.
//
// Whoever has an event adds a line for each of its windows: its type in the schedule, the window's name, and the way there from the
// map, in the language of Script.h.

#include <regex>

#include "engine/assets/Resources.h"
#include "engine/base/Durations.h"
#include "game/app/OnScreen.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/WorldGame.h"
#include "game/levelplay/BoosterUnlocks.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/FeatureManager.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Button.h"
#include "game/ui/UICamera.h"
#include "game/views/View.h"
#include "service/Schedule.h"

namespace app {

using engine::Handle;
using engine::Json;
using features::WorldGame;

struct Window {
    const char *event, *name, *way;
};
constexpr Window windows[] = {
    {"level-calendar", "LevelCalendarPopupInfoView", "tap LevelCalendarSideButton"},
    {"level-calendar", "LevelCalendarInfoView", "tap LevelCalendarSideButton\ntap start"},
    {"level-calendar", "LevelCalendarView", "tap LevelCalendarSideButton\ntap start\ntap ok"},
    {"level-calendar", "VisualGift",
     "tap LevelCalendarSideButton\ntap start\ntap ok\ncalm\nadvance 1\ntap LevelCalendarSideButton"},
    {"beginners-luck", "BeginnersLuckMainMapView",
     "tap BeginnersLuckMapButton\ntap BeginnersLuckInfoView(Clone)/panel/ok"},
    {"beginners-luck", "BeginnersLuckInfoView", "tap BeginnersLuckMapButton"},
    {"special-offer", "SpecialOfferView_EveningGold", "tap SpecialOfferButton"},
    {"consecutive-offer", "ConsecutiveOfferView_NewFriend", "tap SpecialOfferButton"},
    {"endless-offer", "EndlessOfferView", "tap EndlessOfferButton"},
    {"shop-coins-multiplier", "ShopCoinsMultiplierEventStartedView", "popups ShopCoinsMultiplier\nadvance 1"},
    {"shop-coins-multiplier", "HollowmereShopView", "tap CoinButton"},
    {"season-pass", "SeasonPassIntroView", "popups SeasonPassMainView\nadvance 1"},
    {"season-pass", "SeasonPassMainView", "tap SeasonPassMapButton"},
    {"season-pass", "SeasonPassInfoView", "tap SeasonPassMapButton\ntap info"},
    {"season-pass", "SeasonPassBuyPassView", "tap SeasonPassMapButton\ntap ticket/buy"},
    {"wheel-of-fortune", "WheelOfFortuneIntroView", "popups WheelOfFortune\nadvance 1"},
    {"wheel-of-fortune", "WheelOfFortuneMainView", "tap WheelOfFortuneMapButton"},
    {"wheel-of-fortune", "WheelOfFortuneInfoView", "tap WheelOfFortuneMapButton\ntap info"},
    {"find-the-difference", "FindTheDifferenceStartGameView", "tap FindTheDifferenceMapButton"},
    {"find-the-difference", "FindTheDifferenceGameView", "tap FindTheDifferenceMapButton\ntap event/play"},
    {"merge-board", "MergeGameView", "tap MergeBoardButton"},
    {"merge-board", "MergeShopView", "tap MergeBoardButton\nuntil MergeGameView\nwait 2\ntap shop"},
    {"merge-board", "MergeEnergyShopView", "tap MergeBoardButton\nuntil MergeGameView\nwait 2\ntap plus"},
    {"merge-board", "PhotoAlbumView", "tap MergeBoardButton\nuntil MergeGameView\nwait 2\ntap album"},
    {"survey", "SurveyIntroductionView", "popups SurveyPlacement\nadvance 1"},
    {"survey", "SurveyPageView", "popups SurveyPlacement\nadvance 1\ntap ok"},
    {"survey", "SurveyInfoView", "popups SurveyPlacement\nadvance 1\ntap ok\ntap info"},
    {"collection-league", "LeagueQualificationView", "tap CollectionLeagueMapButton"},
    {"collection-league", "LeagueQualificationInfoView", "tap CollectionLeagueMapButton\ntap info"},
    {"one-life-league", "OneLifeLeagueQualificationView", "tap OneLifeLeagueMapButton"},
    {"attempts-tournament", "AttemptsTournamentQualificationView", "tap AttemptsTournamentMPMapButton"},
    {"battle-royale", "BattleRoyaleIntroView", "tap BattleRoyaleMapButton"},
    {"battle-royale", "BattleRoyaleInfoView", "tap BattleRoyaleMapButton\ntap info"},
    {"battle-royale", "BattleRoyaleFindingPlayersView", "tap BattleRoyaleMapButton\ntap start"},
    {"battle-royale", "BattleRoyaleMainView",
     "tap BattleRoyaleMapButton\ntap start\ntap dismiss\ntap continueOverlay\ntap dismissOverlay"},
    {"level-rush", "LevelRushInfoView", "tap LevelRushInfoButton"},
    {"hard-levels-vistel", "HardLevelsInfoPopup", "tap HardLevelsMapButton"},
};
void PrintTo(const Window& window, std::ostream* out) { *out << window.event << ", " << window.name; }

class EndedElsewhereTest : public testing::TestWithParam<Window> {
protected:
    // Gives the first turn of the event that the schedule has for a new player.
    static backend::FeatureDTO TurnOf(const std::string& type, int64_t now) {
        const service::Schedule schedule(Json::Parse(*engine::Resources::ReadFile("Schedule/schedule", ".json")));
        for (int64_t day = 0; day < 366; ++day)
            for (auto& feature : schedule.List(now, now + day * oneDay, {.AcceptedVersions = {{type, 1}}}).Available)
                if (feature.Type == type) {  // pictures from the web would have to be there first
                    const std::string meta = feature.Meta.Write();
                    feature.Meta = Json::Parse(std::regex_replace(meta, std::regex("/pictures/[^\"]*"), ""));
                    return feature;
                }
        throw std::runtime_error("The schedule has no " + type);
    }
    void Open(const Window& window) {
        auto turn = TurnOf(window.event, game.Now());
        game.AwayInWorld(std::max<int64_t>(turn.StartAt - game.Now(), 0) + 3600);
        game.GetAll();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(22);
        auto& manager = game.Get<liveops::FeatureManager>();
        turn.MetaVersion = manager.FindHandler(window.event)->facts.metaVersion;
        game.Schedule({turn});
        game.Play("tutorials false\npopups none");
        game.ShowMap();
        if (!IsOn(window.event)) game.Play(fmt::format("begin {}\nwait 3", window.event));
        if (std::string_view(window.way).contains("advance")) MeetBoosters();
        game.Play(fmt::format("{}\nuntil {}", window.way, window.name));
    }
    // Who begins at such a level is shown all of them at its start.
    void MeetBoosters() {
        game.Play("tap MainMapButtonsView(Clone)/Play\nuntil LevelStartView\nwait 2");
        while (game.View<levelplay::BoosterUnlockedView>())
            game.Play("dismiss BoosterUnlockedView(Clone)/panel/take\nwait 2");
        game.Play("calm");
    }
    bool IsOn(const std::string& type) {
        auto& manager = game.Get<liveops::FeatureManager>();
        return manager.HasActiveFeature(*manager.FindHandler(type));
    }
    void EndOnOtherPhone(const std::string& type) {
        auto& settings = game.Get<persistence::UserSettings>();
        auto& manager = game.Get<liveops::FeatureManager>();
        persistence::CloudUserSettings both;
        settings.UserSettingsToHashTable(both.Private, both.Public);
        auto there = both;
        Json& state = there.Private["fmps"];
        Json::Array ended = state["df"].Items();
        for (auto* running : manager.GetActivatedFeatures(*manager.FindHandler(type))) ended.push_back(running->Id());
        state["df"] = std::move(ended);
        state["fid"][type]["afid"] = Json::Array{};
        settings.MergeFromCloud(there, &both);
        settings.SettingsSynced.Raise();
        ASSERT_FALSE(IsOn(type));
    }
    // Those that close it last.
    void PressAll(engine::Object& window) {
        std::vector<Handle<ui::UIButton>> buttons;
        for (auto* button : window.FindAllBelow<ui::UIButton>()) buttons.emplace_back(button);
        std::ranges::stable_partition(buttons, [](auto& button) { return !button->clickOnEscapeKey; });
        for (auto& button : buttons) {
            if (!button || !button->GetObject().IsActiveInHierarchy() || ui::UICamera::InputDisabled()) continue;
            if (auto* view = button->GetObject().FindAbove<views::UIView>(); view && view->IsClosing()) continue;
            button->OnClick();
            game.Seconds(0.7f);
        }
    }
    WorldGame game;
};

TEST_P(EndedElsewhereTest, HeGoesOnWhateverHePresses) {
    const Window& window = GetParam();
    Open(window);
    game.Seconds(1);  // else what takes coins would count no press yet
    EndOnOtherPhone(window.event);
    if (auto* open = FindActive(window.name)) PressAll(*open);
    game.Seconds(3);
    game.Play("calm\ntap MainMapButtonsView(Clone)/Play\nuntil LevelStartView");
}

TEST_P(EndedElsewhereTest, AlsoWhileTheWindowIsStillOpening) {
    const Window& window = GetParam();
    Open(window);
    game.Seconds(1.4f);
    EndOnOtherPhone(window.event);
    game.Seconds(6);
    game.Play("calm\ntap MainMapButtonsView(Clone)/Play\nuntil LevelStartView");
}

INSTANTIATE_TEST_SUITE_P(Windows, EndedElsewhereTest, testing::ValuesIn(windows),
                         [](auto& window) { return fmt::format("{}_{}", window.index, window.param.name); });

}  // namespace app
