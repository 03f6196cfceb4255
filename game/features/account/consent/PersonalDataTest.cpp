#include "game/features/account/consent/PersonalData.h"

#include "game/accounts/AccountSystems.h"
#include "game/analytics/Analytics.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"

namespace features::consent {

TEST(PersonalDataTest, IsToldOnceAndAgainWhenItHasChanged) {
    TestGame game;
    std::vector<Json> told;
    On logged{game.Get<analytics::IAnalytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                  if (event.Name == "personalData") told.push_back(event.Parameters);
              }};
    game.Get<PersonalData>();
    game.Seconds(1);
    ASSERT_EQ(told.size(), 1u);
    EXPECT_FALSE(told[0]["DeviceId"].Text().empty());
    EXPECT_TRUE(told[0]["Email"].IsNull());
    const auto comeBack = [&] { game.Get<composition::ILifeCycle>().ApplicationWillEnterForeground.Raise(); };
    comeBack();
    EXPECT_EQ(told.size(), 1u);

    game.storage.Signed("FacebookSyncronization", "PersistedStateKey")
        ->Save(R"({"cachedMe": {"id": "f1", "first_name": "Ann", "email": "ann@example.com"}})");
    game.Get<accounts::DetachedFacebookAccountSystem>();
    comeBack();
    ASSERT_EQ(told.size(), 2u);
    EXPECT_EQ(told[1]["FirstName"].Text() + " " + told[1]["Email"].Text(), "Ann ann@example.com");
}

}  // namespace features::consent
