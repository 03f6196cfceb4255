#include "game/settings/Settings.h"

#include "engine/device/Phone.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Label.h"

using namespace settings;

namespace {

ToggleButton& Line(SettingsView& view, const std::string& name) {
    for (auto* line : view.GetObject().FindAllBelow<ToggleButton>())
        if (line->GetObject().name.starts_with(name)) return *line;
    throw std::runtime_error("no line " + name);
}

}  // namespace

TEST(SettingsTest, SwitchesShowWhatHoldsAndLinesWithoutOneAreNotThere) {
    features::TestGame game;
    game.Get<SettingsSystem>();
    game.ShowMap();
    game.Play("tap SettingsButton");
    auto& view = game.Await<SettingsView>();
    game.Frames(30);
    EXPECT_EQ(view.GetObject().FindAllBelow<ToggleButton>().size(), 2u);
    EXPECT_FALSE(view.GetObject().FindChild("dialog/lines/5-haptics")->IsActive()) << "nothing here can vibrate";
    const auto& phone = engine::Phone::Get();
    EXPECT_EQ(view.versionLabel->text, "Version " + phone.versionName);
    EXPECT_FALSE(view.details->IsActive());
    game.Play("tap SettingsView(Clone)/dialog/version");
    EXPECT_TRUE(view.details->IsActive()) << "for who is asked for them";
    EXPECT_EQ(view.configAndVersionCombinedLabel->text,
              fmt::format("Version {}-{}    Config v{}", phone.versionName, phone.versionCode,
                          game.Get<ConfigurationService>().GetVersion()));
    const std::string& content = view.databaseAndManifestCombinedLabel->text;
    EXPECT_TRUE(content.starts_with(fmt::format("LevelDatabase {}    ", phone.versionCode))) << content;

    auto& audio = game.Get<audio::AudioToggle>();
    auto& sound = Line(view, "Sound");
    EXPECT_TRUE(sound.toggle->isOn);
    game.Play("tap SoundSwitch");
    EXPECT_FALSE(audio.Sound() || sound.toggle->isOn);
    game.Play("tap SoundToggleButton(Clone)/icon");
    EXPECT_TRUE(audio.Sound()) << "all of the line can be tapped";
    audio.SetSound(false);
    audio.SetSound(true);
    EXPECT_TRUE(sound.toggle->isOn) << "changed elsewhere";

    game.Get<SettingsFlowFactory>().ForcedClose.Raise();
    game.Seconds(1);
    EXPECT_FALSE(game.View<SettingsView>());
}
