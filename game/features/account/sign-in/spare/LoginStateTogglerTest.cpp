#include "game/features/account/sign-in/spare/LoginStateToggler.h"

#include "game/accounts/AccountSystems.h"
#include "game/accounts/AccountTestTypes.h"
#include "game/feature/testing/TestGame.h"

namespace features::account {

TEST(LoginStateTogglerTest, FollowsThePlayerAndMovesOnce) {
    TestGame game;
    accounts::AnswerSignIn(game.backend);
    game.Configure(R"({"AccountTypes": {"AccountTypeConfigurations": [{"AccountType": "google", "Enabled": true}]}})");
    game.Get<accounts::GoogleSynchronizationSystem>();
    game.Get<FacebookLoginStateTogglers>();
    game.Frames(1);
    auto& out = Object::Create("out");
    auto& in = Object::Create("in");
    auto& sign = Object::Create("sign");
    auto& place = Object::Create("place");
    place.transform.SetPosition({5, 6, 7});
    auto& toggler = Object::Create("toggler").Add<FacebookLoginStateToggler>();
    toggler.loggedOutPivot = out;
    toggler.loggedInToApplePivot = in;
    toggler.parent = sign;
    toggler.parentPivotForAppleLogin = place;
    game.Frames(2);
    EXPECT_TRUE(out.IsActive());
    EXPECT_FALSE(in.IsActive());

    auto& account = game.Get<accounts::Account>();
    const auto run = [&](this auto, bool isIn) -> Routine<> {
        if (isIn) {
            co_await account.DoLogin("google");
        } else {
            co_await account.DoLogout();
        }
    };
    for (const bool isIn : {true, false}) {
        Fiber fiber(run(isIn));
        game.Seconds(3);
        EXPECT_EQ(out.IsActive(), !isIn);
        EXPECT_EQ(in.IsActive(), isIn);
        EXPECT_EQ(sign.transform.Position().x, 5);
    }
}

}  // namespace features::account
