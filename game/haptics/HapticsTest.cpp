#include "game/haptics/HapticsSystem.h"

#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LogTestTypes.h"
#include "game/haptics/Commands.h"
#include "game/haptics/spare/FeltParts.h"
#include "game/levelplay/LevelFlows.h"
#include "game/persistence/UserSettings.h"

namespace haptics {
namespace {

TEST(HapticsTest, PatternsAreFeltByWhoeverSwitchedThemOn) {
    features::TestGame game;
    std::string felt;
    engine::Phone::Get().Vibrate = [&](float strength, float) { felt += fmt::format("{} ", strength); };
    foundation::OnExit still([] { engine::Phone::Get().Vibrate = nullptr; });
    auto& haptics = game.Get<HapticFeedback>();
    game.Get<settings::SettingsSystem>();
    haptics.Play("Magic2MagicEffect");
    game.Seconds(1);
    EXPECT_EQ(felt, "") << "off for a new player";
    {
        const foundation::LogLines log;
        SetLoggerState(haptics, true);
        haptics.Play("Magic2MagicEffect");
        SetLoggerState(haptics, false);
        EXPECT_EQ(log.Text(), "HapticFeedback: PlayingSequence: Magic2MagicEffect\n") << "for who has no phone at hand";
        game.Seconds(1);
        EXPECT_EQ(felt, "");
    }

    game.ShowMap();
    game.Play("tap SettingsButton\nuntil SettingsView\nwait 0.5\ntap HapticsSwitch");
    EXPECT_TRUE(haptics.IsEnabled());
    EXPECT_TRUE(game.Get<analytics::Analytics>().Last("hapticFeedbackEnabled"));
    const auto looksOn = [&] {
        const auto lines = game.View<settings::SettingsView>()->GetObject().FindAllBelow<settings::ToggleButton>();
        return std::ranges::any_of(
            lines, [](auto* line) { return line->GetObject().name.contains("Haptics") && line->toggle->isOn; });
    };
    EXPECT_TRUE(looksOn());
    TurnOff(haptics);
    EXPECT_FALSE(looksOn()) << "by another hand";
    TurnOn(haptics);
    haptics.Play("Magic2MagicEffect");
    EXPECT_EQ(felt, "1 ");
    game.Seconds(0.2f);
    EXPECT_EQ(felt, "1 1 ");
    haptics.Play("no such sequence");
    EXPECT_THROW(PlaySequence(haptics, "no such sequence"), std::invalid_argument) << "for who has misspelt it";
    haptics.BlockForSeconds(1);
    haptics.BlockForSeconds(9);
    haptics.Play("Magic2MagicEffect");
    game.Seconds(0.5f);
    EXPECT_EQ(felt, "1 1 ") << "blocked for a while";
    game.Seconds(0.6f);
    felt.clear();
    SetLoopedDelay(0.1f);
    StartVibrationLoop(haptics);
    game.Seconds(2.5f);
    EXPECT_EQ(felt.size(), 20 * std::string("0.25 ").size()) << felt;
    felt.clear();
    game.Get<FeltParts>();
    auto& lever = engine::Object::Create("Lever").Add<FeltPart>();
    lever.whenPressed = "BombEffect";
    lever.PressFelt();
    EXPECT_EQ(felt, "0.5 ");
    game.Get<persistence::UserSettings>().GetSettings<PersistableHapticFeedbackSettings>()->IsEnabled = false;
    EXPECT_TRUE(haptics.IsEnabled()) << "another phone's choice has come";
    game.Away(1);
    EXPECT_FALSE(game.Get<HapticFeedback>().IsEnabled());
}

TEST(HapticsTest, WhoFeelsThemInALevelSwitchesThemOffThere) {
    features::TestGame game;
    engine::Phone::Get().Vibrate = [](float, float) {};
    foundation::OnExit still([] { engine::Phone::Get().Vibrate = nullptr; });
    auto& haptics = game.Get<HapticFeedback>();
    haptics.SetEnabled(true);
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\ntap pause\ntap HapticsSwitch");
    EXPECT_FALSE(haptics.IsEnabled());
}

}  // namespace
}  // namespace haptics
