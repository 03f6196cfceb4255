#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/feature/FeatureTestTypes.h"
#include "game/feature/SkinnedBundle.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/ui/UICamera.h"

namespace features {
namespace {

[[noreturn]] void Fail() { throw std::runtime_error("a view lacks its button"); }

// Two features with a pop-up and a button each. One of them fails somewhere.
class FeatureGuardTest : public testing::Test {
protected:
    FeatureGuardTest() {
        game.GuardFeatures();
        game.Configure(R"({"Notification Badges": {"e": true, "pob": [{"bt": "Red Numbered"}]}})");
    }
    struct Feature {
        Feature(FeatureGuardTest& test, const std::string& name, const std::string& failing) {
            const FeatureGuard::Building building("game/features/" + name);
            const auto act = [&test, name, failing](const std::string& where) {
                if (where == failing) Fail();
                test.heard += name + "." + where + " ";
            };
            popUp.emplace(test.game.Get<Placements>(), name, [act](this auto, auto&) -> Routine<> {
                act("popUp");
                co_return;
            });
            button.emplace(test.game.Get<ButtonAreaRegistration>(),
                           MapButton::Options{.area = ButtonAreaCategory::MapLeft,
                                              .look = "Settings/SettingsButton",
                                              .isThere = [act] { return act("isThere"), true; },
                                              .clicked = [act](this auto) -> Routine<> {
                                                  act("clicked");
                                                  co_return;
                                              },
                                              .created = [act](auto&) { act("created"); },
                                              .badge = {.redNumber = [act] { return act("badge"), 2; }}});
            event = On(test.game.Get<composition::ApplicationLifeCycleEvents>().BootCompleted, [act] { act("event"); });
            hook = test.game.Get<FullScreenManager>().MidChange.Register([act](this auto, ChangeInfo) -> Routine<> {
                act("hook");
                co_return;
            });
            decided = On(test.game.Get<levelplay::LevelResults>().LevelDecided, [act] { act("decided"); });
            test.game.Get<levelplay::LevelPlaces>().AddAfterwards([act](this auto) -> Routine<> {
                act("afterwards");
                co_return;
            });
        }
        std::optional<NoBreakPopUp> popUp;
        std::optional<MapButton> button;
        On event, hook, decided;
    };

    TestGame game;
    std::string heard;
};

}  // namespace

TEST_F(FeatureGuardTest, AFeatureThatFailsIsOffAndTheGameGoesOn) {
    for (const std::string failing : {"popUp", "isThere", "created", "clicked", "badge", "event", "hook"}) {
        game.Kill();
        heard.clear();
        Feature broken(*this, "broken", failing), sound(*this, "sound", "");
        game.ShowMap();
        game.Seconds(2);
        for (auto* feature : {&broken, &sound})
            if (auto* live = feature->button->Live()) live->ButtonClicked();
        game.Seconds(2);
        EXPECT_EQ(FeatureGuard::AllOff(), std::vector<std::string>{"game/features/broken"}) << failing;
        EXPECT_FALSE(broken.button->Live()) << failing;
        for (const char* all : {"popUp", "isThere", "created", "clicked", "badge", "event", "hook"})
            EXPECT_TRUE(heard.contains(fmt::format("sound.{} ", all))) << failing << " / " << all;
    }
}

TEST_F(FeatureGuardTest, AWonLevelCountsForAllOthers) {
    for (const std::string failing : {"decided", "afterwards"}) {
        game.Kill();
        heard.clear();
        Feature broken(*this, "broken", failing), sound(*this, "sound", "");
        auto& levels = game.Get<levelplay::MainLevelsManager>();
        const int before = levels.CurrentLevel(), coins = game.Get<InventoryService>().Coins();
        game.WinLevel();
        EXPECT_EQ(FeatureGuard::AllOff(), std::vector<std::string>{"game/features/broken"}) << failing;
        for (const char* all : {"sound.decided ", "sound.afterwards "}) EXPECT_TRUE(heard.contains(all)) << failing;
        EXPECT_EQ(levels.CurrentLevel(), before + 1);
        EXPECT_GT(game.Get<InventoryService>().Coins(), coins);
    }
}

TEST_F(FeatureGuardTest, WhoCanNotSayWhatItNeedsLeavesTheOthersTheirs) {
    struct NeverOn {
        struct MetaData {
            std::string Skin;
        };
        std::shared_ptr<const MetaData> Meta() const { return nullptr; }
        std::vector<std::shared_ptr<const MetaData>> AllMetaData() const { return {}; }
    };
    const NeverOn feature;
    auto& prerequisites = game.Get<composition::Prerequisites>();
    const SkinnedBundle::Services services{game.Get<content::DownloadRequestFactory>(),
                                           game.Get<composition::ApplicationLifeCycleEvents>(), prerequisites};
    std::optional<SkinnedBundle> look;
    {
        const FeatureGuard::Building building("game/features/broken");
        look.emplace(services, "Broken", feature, []() -> bool { Fail(); });
    }
    int asked = 0;
    prerequisites.RegisterProvider([&] {
        ++asked;
        return composition::PrerequisiteList();
    });
    const Fiber fetching(prerequisites.ResolveAllProviders());
    game.Seconds(0.1f);
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(FeatureGuard::AllOff(), std::vector<std::string>{"game/features/broken"});
}

TEST_F(FeatureGuardTest, WhatItHasOpenClosesAndNothingStaysLocked) {
    std::optional<NoBreakPopUp> popUp;
    {
        const FeatureGuard::Building building("game/features/broken");
        popUp.emplace(game.Get<Placements>(), "Broken", [](this auto, auto& views) -> Routine<> {
            const ui::InputLock lock;
            auto& object = engine::Object::Create("Broken");
            object.SetActive(false);
            object.Add<ui::UIElement>();
            views.ShowView(object.Add<test_gift::GiftView>());
            co_await Wait{1};
            Fail();
        });
    }
    auto& map = game.ShowMap();
    game.Seconds(0.8f);
    EXPECT_TRUE(game.View<test_gift::GiftView>());
    game.Seconds(2);
    EXPECT_FALSE(game.View<test_gift::GiftView>());
    EXPECT_FALSE(ui::UICamera::InputDisabled());
    EXPECT_TRUE(map.IsMapIdle());
}

}  // namespace features
