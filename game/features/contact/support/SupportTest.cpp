#include "game/feature/testing/WorldGame.h"
#include "game/features/contact/support/SupportSystem.h"
#include "service/Support.h"

namespace features::support {

namespace {

class SupportTest : public testing::Test {
protected:
    SupportTest() { Start(); }
    void Start() {
        game.Get<UserSupportSystem>();
        support = &game.Get<UserSupport>();
        game.Seconds(1);
    }
    void Kill() {
        game.Kill();
        Start();
    }
    template <class T> void Finish(Routine<T> routine) {
        Fiber fiber(
            [](this auto, Routine<T> routine) -> Routine<> { co_await std::move(routine); }(std::move(routine)));
        for (int i = 0; i < 300 && !fiber.IsTerminated(); ++i) game.Frames(1);
    }
    std::string AtDesk(const std::vector<std::string>& words) {
        return service::AtSupportDesk(game.world->file, static_cast<int64_t>(game.world->Now()), words);
    }
    std::vector<std::string> Words() const {
        std::vector<std::string> words;
        for (auto& message : support->messages) words.push_back(message.Body);
        return words;
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    WorldGame game;
    UserSupport* support;
};

}  // namespace

TEST_F(SupportTest, ALetterWithoutALineArrivesOnceAndSoDoesItsGift) {
    game.own.losesAnswers = true;
    support->Write("My boat is gone!");
    game.Seconds(1);
    Kill();
    EXPECT_EQ(support->Waiting().size(), 1u);
    game.own.losesAnswers = false;
    Kill();
    EXPECT_TRUE(support->Waiting().empty());
    ASSERT_EQ(support->messages.size(), 2u) << "his letter, and that somebody reads it";
    EXPECT_EQ(support->messages[0].Body, "My boat is gone!");
    EXPECT_NE(AtDesk({}).find("My boat is gone!"), std::string::npos);

    AtDesk({"next", "Here it is!", "Coin=50"});
    EXPECT_EQ(AtDesk({}), "Nobody waits for an answer.");
    Finish(support->AskForNews());
    EXPECT_EQ(support->CountNew(), 2);
    const int coins = Coins();
    game.own.losesAnswers = true;
    support->ClaimGifts();
    game.Seconds(1);
    EXPECT_EQ(Coins(), coins) << "nobody knows yet whether they are his";
    game.own.losesAnswers = false;
    Kill();
    Finish(support->Load());
    for (int again = 0; again < 2; ++again) {
        support->ClaimGifts();
        game.Seconds(1);
        EXPECT_EQ(Coins(), coins + 50);
        Kill();
        Finish(support->Load());
    }
    EXPECT_TRUE(support->messages.back().Attachments.at(0).Claimed);
}

}  // namespace features::support
