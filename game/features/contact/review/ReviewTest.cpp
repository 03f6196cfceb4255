/*
 * Plays the review question through a simulated game. The fixture sets an interval of three levels
 * and a reward of 100 coins, answers the letter request itself and gathers what arrives in one
 * string. A test brings the player to the map at some level, taps through the views by script and
 * then looks at coins, letters or the view on screen. What an earlier visit has stored decides
 * about the next one, so the order of visits within a test matters.
 */
#include "game/features/contact/review/Review.h"

#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/UserSettings.h"
#include "game/rewards/RewardView.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"

using namespace features::review;
using engine::Json;
using features::TestGame;

namespace {

struct ReviewTest : testing::Test {
    ReviewTest() {
        game.storage.Signed("UserSupport", "_User")->Save(R"({"name": "Ann"})");  // as he signs his other letters
        game.Configure(R"({"ReviewConfig": {"AskForReviewEveryNthLevel": 3, "CoinsRewardAmount": 100},
            "Placements": {"MapIdle": {"Unskippable": [{"ID": "ReviewManager", "Enabled": true}]}}})");
        // Letters are appended with nothing between them, so one delivered twice would show as a
        // doubled text in the comparison.
        game.backend.answers[backend::UserSupportConversationsSubmit.path] = [this](const Json& asked) {
            const Json& letter = asked["message"];
            letters += letter["senderName"].Text() + ": " + letter["body"].Text() + "/" + letter["context"].Text();
            return Json(Json::Object{});
        };
    }
    // Comes to the map, and says whether he is asked.
    bool IsAskedAt(int level) {
        game.Away(60);
        // The manager is given the level before the one in question: to be asked at 3, it is set
        // to 2.
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level - 1);
        // Only the feature's existence matters here, not the result: its pop-up has to be
        // registered before the map is shown.
        game.Get<Review>();
        game.ShowMap();
        game.Seconds(2);
        return game.View<ReviewView>() != nullptr;
    }
    int Coins() { return game.Get<features::InventoryService>().Coins(); }
    TestGame game;
    std::string letters;
};

}  // namespace

TEST_F(ReviewTest, IsAskedOnceAtEachThirdLevelUntilHeGivesFiveStars) {
    // The reward is checked as a difference, so the tests don't depend on what a new player starts
    // with.
    const int coins = Coins();
    EXPECT_FALSE(IsAskedAt(2));
    EXPECT_TRUE(IsAskedAt(3));
    EXPECT_FALSE(IsAskedAt(3)) << "killed meanwhile: not again at this level";
    EXPECT_FALSE(IsAskedAt(5));
    EXPECT_TRUE(IsAskedAt(6));
    game.Play("tap yes\nwait 0.2");
    // The coins are in the inventory already, though the gift on screen hasn't been opened. That
    // is why closing the game before opening it loses nothing, and why the last line still expects
    // 100 and not 200.
    EXPECT_EQ(Coins(), coins + 100);
    game.Seconds(5);
    EXPECT_EQ(game.View<rewards::BasicRewardView>()->tapToContinue->Get<ui::UILabel>()->text, "Tap to open")
        << "the gift waits until he is back from the store";
    EXPECT_FALSE(IsAskedAt(9)) << "and the game was closed before he opened it";
    EXPECT_EQ(Coins(), coins + 100);
}

TEST_F(ReviewTest, WhoPlaysNextOnThisPhoneIsAskedToo) {
    const auto isAsked = [&](const char* player, int level) {
        game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = player});
        return IsAskedAt(level);
    };
    ASSERT_TRUE(isAsked("ann", 6));
    game.Play("tap yes\nwait 1");
    // Level 3 is below the 6 at which ann was asked: bob is asked only if her last level and her
    // answer don't count for him.
    EXPECT_TRUE(isAsked("bob", 3));
    EXPECT_FALSE(isAsked("ann", 9)) << "she has answered";
}

TEST_F(ReviewTest, WhoIsNotHappyMayWriteOrBeLeftAlone) {
    ASSERT_TRUE(IsAskedAt(3));
    game.Play("tap no\nuntil AskForFeedbackView\nwait 1\ntap now\nuntil FeedbackView\nwait 1\ntap close\nwait 1");
    EXPECT_EQ(letters, "");
    ASSERT_TRUE(IsAskedAt(6)) << "he has written nothing";
    game.Play("tap no\nuntil AskForFeedbackView\nwait 1\ntap now\nuntil FeedbackView\nwait 1");
    const auto isGray = [this] { return game.View<FeedbackView>()->send->IsButtonDisabled(); };
    EXPECT_TRUE(isGray());
    game.Play("tap message\nwait 0.5\ntype More hens\nwait 0.5");
    EXPECT_FALSE(isGray());
    game.Play("tap send\nwait 1");
    EXPECT_EQ(letters, "Ann: More hens/Review");
    EXPECT_FALSE(IsAskedAt(9));
}

TEST_F(ReviewTest, ALetterWaitsForAConnection) {
    std::set<std::string> ids;
    auto& answer = game.backend.answers[backend::UserSupportConversationsSubmit.path];
    // The init-capture copies the fixture's answer. This has to happen before the reference is
    // given the failing one below, or post would call the wrong handler.
    const auto post = [&ids, deliver = answer](const Json& asked) {
        ids.insert(asked["message"]["id"].Text());
        return deliver(asked);
    };
    answer = [&ids](const Json& asked) {  // it may have got there all the same
        ids.insert(asked["message"]["id"].Text());
        return Json(Json::Object{{"returnCode", -10000}});
    };
    ASSERT_TRUE(IsAskedAt(3));
    game.Play("tap no\nuntil AskForFeedbackView\nwait 1\ntap now\nuntil FeedbackView\nwait 1\ntap message\nwait 0.5");
    game.Play("type More hens\nwait 0.5\ntap send\nuntil ReviewThankYouView");
    game.backend.answers[backend::UserSupportConversationsSubmit.path] = post;
    // The first round delivers the letter, the second must add nothing, so the same text is
    // expected after both.
    for (int starts = 0; starts < 2; ++starts) {
        game.Away(3600);
        game.Get<Review>();
        game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
        game.Seconds(1);
        EXPECT_EQ(letters, "Ann: More hens/Review");
    }
    // Failed and successful attempts put their ids into one set: a single entry that isn't empty
    // means the letter kept its id when it was sent again.
    EXPECT_TRUE(ids.size() == 1 && !ids.contains("")) << "so that nobody reads it twice";
}

TEST_F(ReviewTest, ATickMeansNeverAgain) {
    ASSERT_TRUE(IsAskedAt(3));
    game.Play("wait 1\ntap box\ntap close\nwait 1");
    EXPECT_FALSE(IsAskedAt(6));
}
