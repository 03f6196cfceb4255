#include "game/features/account/consent/Consent.h"

#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/account/consent/AppTracking.h"
#include "game/foundation/Constants.h"
#include "game/platform/SystemInfo.h"
#include "game/ui/Label.h"

using namespace features::consent;
using features::TestGame;
using foundation::Fiber;

namespace {

struct ConsentTest : testing::Test {
    void Configure(bool isActive, const std::string& country, bool requiresAge) {
        game.Configure(fmt::format(
            R"({{"AgeInfoConfig": {{"isActive": {}, "termsOfServiceURL": "https://rules", "countryFilter": {{"CountryConsentRequirements": [
            {{"CountryCode": "{}", "RequireAge": {}, "AgeThreshold": 16}}]}}}}}})",
            isActive, country, requiresAge));
    }
    void Ask() {
        asking.Start(game.Get<PlayerConsents>().Show());
        game.Seconds(1);
    }
    TestGame game;
    const std::string here = platform::SystemInfo::GetLocaleCountryCode();
    Fiber asking;
};

}  // namespace

TEST_F(ConsentTest, TheTermsAreAskedWhereTheyMustBeUntilThePlayerAgrees) {
    for (auto& [isActive, country] : {std::pair(false, here), {true, std::string("XX")}}) {
        Configure(isActive, country, false);
        Ask();
        EXPECT_TRUE(asking.IsTerminated());
    }
    Configure(true, here, false);
    Ask();
    EXPECT_TRUE(game.View<UserConsentView>()->terms->IsActive());
    EXPECT_EQ(game.View<UserConsentView>()->privacy->IsActive(), !foundation::Constants::LEGAL_PAGES_URL.empty())
        << "it would lead nowhere";
    game.View<UserConsentView>()->Close();  // by code: that is no consent
    game.Seconds(1);
    EXPECT_TRUE(asking.IsTerminated());
    Ask();
    game.View<UserConsentView>()->Confirmed.Raise();
    game.Seconds(1);
    Ask();
    EXPECT_TRUE(asking.IsTerminated());
    game.Away(60);
    Ask();
    EXPECT_TRUE(asking.IsTerminated());
}

TEST_F(ConsentTest, WhoGoesBackTwiceIsStillThere) {
    Configure(true, here, false);
    Ask();
    game.Play("key escape\nuntil QuitGameFromMapView\nwait 1\nkey escape\ngone QuitGameFromMapView");
    EXPECT_FALSE(engine::Application::IsQuitting());
    EXPECT_TRUE(game.View<UserConsentView>());
}

TEST_F(ConsentTest, APhoneThatNamesNoCountryIsInNoneOfTheList) {
    auto& locale = engine::Phone::Get().locale;
    const std::string usual = std::exchange(locale, "de");
    for (auto& country : {here, std::string()}) {  // an entry may lack it, too
        Configure(true, country, true);
        Ask();
        EXPECT_TRUE(asking.IsTerminated());
        EXPECT_FALSE(game.View<UserConsentView>());
    }
    locale = usual;
}

TEST_F(ConsentTest, WhoIsTooYoungStaysOutside) {
    Configure(true, here, true);
    Ask();
    auto view = game.View<AgeInfoView>();
    const auto& more = *view->buttonIncrement->GetObject().Get<ui::UIButton>();
    const auto hold = [&](float seconds) {
        more.PressedDown.Raise(const_cast<ui::UIButton&>(more));
        game.Seconds(seconds);
        more.ButtonReleased.Raise(const_cast<ui::UIButton&>(more));
        game.Seconds(1);
    };
    hold(1.95f);
    EXPECT_EQ(view->labelAge->text, "15");
    view->Confirmed.Raise();
    game.Seconds(1);
    EXPECT_FALSE(asking.IsTerminated());
    EXPECT_EQ(view->question->text, "You can play from the age of 16.");
    hold(0.1f);
    view->Confirmed.Raise();
    game.Seconds(1);
    EXPECT_TRUE(asking.IsTerminated());
}

TEST_F(ConsentTest, AHeldButtonStepsFasterAndFaster) {
    Configure(true, here, true);
    Ask();
    auto view = game.View<AgeInfoView>();
    auto& more = *view->buttonIncrement->GetObject().Get<ui::UIButton>();
    more.PressedDown.Raise(more);
    std::string seen = view->labelAge->text;
    int frames = 0;
    for (int next : {39, 153, 159, 273, 327, 333, 540}) {  // 0.65 s, 2.55 s …
        game.Frames(next - std::exchange(frames, next));
        seen += " " + view->labelAge->text;
    }
    EXPECT_EQ(seen, "1 2 21 23 61 97 100+ 100+");
}

TEST_F(ConsentTest, ATapIsOneYear) {
    Configure(true, here, true);
    Ask();
    std::string seen;
    for (const char* button : {"more", "more", "more", "less"}) {
        game.Play(fmt::format("tap {}\nwait 0.2", button));
        seen += game.View<AgeInfoView>()->labelAge->text + " ";
    }
    EXPECT_EQ(seen, "1 2 3 2 ");
}

TEST_F(ConsentTest, OnlyOneKindOfPhoneAsksWhetherAdvertisementsMayFollow) {
    auto& tracking = game.Get<AppTracking>();
    const platform::VersionName before("14.4"), since("14.5"), later("15");
    EXPECT_FALSE(tracking.IsDue("Android", later));
    EXPECT_FALSE(tracking.IsDue("iOS", before));
    EXPECT_TRUE(tracking.IsDue("iOS", since));
    EXPECT_TRUE(tracking.IsDue("iOS", later));
    Fiber(tracking.Ask(), foundation::FiberBucket::Manual).Step();
    EXPECT_TRUE(tracking.IsDue("iOS", later)) << "the phone has no answer yet";
    tracking.stored.Save({.IsRequestAllowed = false});
    EXPECT_FALSE(tracking.IsDue("iOS", later)) << "only once";
}
