/*
 * Runs a whole game in a test world with two members of one team: the player, whose game it is,
 * and Ann, who speaks to the service directly. Gifts are shared by Ann's requests or by the season
 * ticket event, and taken by a tap in the chat or by ClaimTeamGift. The number of coins is the
 * main proof of what has been granted. Some tests kill the game and start it again in the same
 * world, to see what survives a restart.
 */
#include "game/features/teams/gifts/TeamGifts.h"

#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/WorldGame.h"
#include "game/foundation/LogTestTypes.h"
#include "game/rewards/RewardView.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"
#include "service/Players.h"

namespace features::teams {

namespace {

// Both profiles and the team have to exist before a test starts, and joining goes through the
// service rather than through the game's own views. The player starts with no coins, so what
// Coins() tells is what the gifts have brought.
class TeamGiftsTest : public testing::Test {
protected:
    TeamGiftsTest() {
        Start();
        game.own.Ask(backend::CreateProfile, {.UserName = "Me"});
        ann.Ask(backend::CreateProfile, {.UserName = "Ann"});
        const std::string team = ann.Ask(backend::CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).Team->Id;
        game.own.Ask(backend::JoinTeam, {team});
        game.world->Travel(1);
    }
    // Also starts the game again after Kill. The pointer to TeamGifts belongs to one run of the
    // game, so it is fetched anew here; the one from before must not be used after a restart.
    void Start() {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
        gifts = &game.Get<TeamGifts>();
        game.Seconds(1);
        game.ShowMap();
    }
    // The extra second lets the chat fill after its tab has appeared, so that the rows can be
    // tapped.
    void Open() { game.Play("tap TeamMapButton\nuntil ChatTabContent\nwait 1"); }
    int Coins() { return game.Get<economy::InventoryService>().Coins(); }

    WorldGame game;
    WorldGame::Phone ann{game, "ann"};
    TeamGifts* gifts;
};

}  // namespace

// The answer gets lost, and the game is closed before it could ask again.
TEST_F(TeamGiftsTest, AGiftIsTakenOnceWhateverIsLost) {
    ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    Open();
    // The claim gets to the service but its answer doesn't get back, so the service counts the
    // gift as taken while the game has granted nothing yet.
    game.own.losesAnswers = true;
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nwait 2");
    game.own.losesAnswers = false;
    EXPECT_EQ(Coins(), 0);
    game.Kill();
    Start();
    game.Play("tap TeamMapButton\nuntil TeamView");
    // Nobody taps now: the game has to finish the claim by itself after the restart. The loop ends
    // with the first coins, or after 60 seconds without any, when the next check fails.
    for (int i = 0; i < 60 && Coins() == 0; ++i) game.Seconds(1);
    const int won = Coins();
    EXPECT_GT(won, 0);
    // Time enough for a second grant to show, if the claim were repeated once more.
    game.Seconds(10);
    EXPECT_FALSE(game.View<TeamView>()->GetObject().FindBelow<TeamGiftEntry>()) << "it is taken";
    EXPECT_EQ(Coins(), won);
}

TEST_F(TeamGiftsTest, AGiftIsHisOnceThoughTheServiceGoesBackToAnOlderCopy) {
    const std::string id = ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"}).Gift->Id;
    Open();
    ClaimTeamGift(*gifts, id);
    game.Seconds(2);
    const int won = Coins();
    EXPECT_GT(won, 0);
    // The service forgets who has taken what, and would hand out the same gift again. What stops a
    // second grant then is what the game itself has kept across the restart.
    game.world->file.Do("DELETE FROM taken");
    game.Kill();
    Start();
    Open();
    // Claimed by its id, so the test doesn't depend on whether the chat still shows a row for it.
    ClaimTeamGift(*gifts, id);
    game.Seconds(2);
    EXPECT_EQ(Coins(), won);
}

TEST_F(TeamGiftsTest, WhoTakesAGiftOnHisOtherPhoneTooIsToldThatHeHasIt) {
    const std::string id = ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"}).Gift->Id;
    Open();
    // This claim goes past TeamGifts, as one from another phone would. The game grants nothing for
    // it and its row can still be tapped, which is why the coins are still 0 at the end.
    game.own.Ask(backend::GiftClaimRequest, {id});
    game.own.Ask(backend::SendTeamChatMessage, {"Thank you!"});  // so he has heard the answer
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nuntil BasicDialogView");
    EXPECT_EQ(game.View<views::BasicDialogView>()->description->text, "You already claimed these items.");
    EXPECT_EQ(Coins(), 0);
}

TEST_F(TeamGiftsTest, AGiftStaysUntilItHasBeenSeenToCome) {
    ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    Open();
    const Heard plop("Gathered");
    // 0.8 seconds is in the midst of the show: the coins are already counted and the sound was
    // heard, but the row must stay as the place from which they rise. A second later it has to be
    // gone.
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nwait 0.8");
    EXPECT_TRUE(plop.Was());
    EXPECT_GT(Coins(), 0);
    EXPECT_TRUE(game.View<TeamView>()->GetObject().FindBelow<TeamGiftEntry>()) << "they rise out of it";
    game.Seconds(1);
    EXPECT_FALSE(game.View<TeamView>()->GetObject().FindBelow<TeamGiftEntry>());
}

TEST_F(TeamGiftsTest, WhoComesAfterALongTalkSeesTheGiftAtOnce) {
    ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    // Thirty messages come after the gift and would push it far up in a chat sorted by time alone.
    // The tap below does no scrolling, so it works just if the gift is within reach.
    for (int i = 0; i < 30; ++i) {
        game.world->Travel(60);
        ann.Ask(backend::SendTeamChatMessage, {"Good morning!"});
    }
    Open();
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nwait 2");
    EXPECT_GT(Coins(), 0);
}

TEST_F(TeamGiftsTest, WhoLeavesIsToldOfGiftsThatHeHasNotTaken) {
    // Asks for the question anew at each call, as its text depends on the gifts that are open at
    // that moment.
    const auto warns = [&] { return gifts->needs.window.joining.LeaveQuestion().contains("gifts in the chat"); };
    Open();
    EXPECT_FALSE(warns());
    ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    // The player does nothing here; the open chat has to learn of Ann's gift by itself in this
    // time.
    game.Seconds(6);
    EXPECT_TRUE(warns());
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nwait 2");
    EXPECT_FALSE(warns());
}

TEST_F(TeamGiftsTest, MoreThanTwoThingsAreShownInAViewOfTheirOwn) {
    game.Configure(R"({"TeamGift": {"TeamGifts": [{"Source": "SeasonPassBought", "Enabled": true, "Rewards": {"items": [
        {"id": "Inventory|Coin", "amount": 5}, {"id": "Inventory|BoosterRocket", "amount": 1},
        {"id": "Inventory|BoosterBomb", "amount": 1}]}}], "ExpirationTimeInHours": 72}})");
    ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    Open();
    auto& entry = *game.View<TeamView>()->GetObject().FindBelow<TeamGiftEntry>();
    // An entry may have more places than there are rewards, so just the active ones are counted:
    // coin, rocket and bomb make 3, one more than is shown without a view of its own.
    EXPECT_EQ(std::ranges::count_if(entry.rewards, [](auto& one) { return one->GetObject().IsActive(); }), 3);
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nwait 1");
    EXPECT_TRUE(game.View<rewards::BasicRewardView>());
    EXPECT_EQ(Coins(), 5);
}

TEST_F(TeamGiftsTest, OneThingAloneIsCountedPlainly) {
    auto& entry = gifts->needs.assets.Create<TeamGiftEntry>("TeamGiftRequestsAssets/OtherTeamGiftRequestMessage");
    // Shows the items in the same entry again and again, so each call also has to replace the text
    // that the one before has left.
    const auto first = [&](const std::vector<economy::ItemAmount>& items) {
        entry.Show(gifts->needs.inventory, items);
        return entry.rewards[0]->label->text;
    };
    EXPECT_EQ(first({{"BoosterRocket", 2}}), "2");
    EXPECT_EQ(first({{"BoosterRocket", 2}, {"Coin", 5}}), "x2");
    // The amount is in seconds here: 900 / 60 gives 15 minutes.
    EXPECT_EQ(first({{"UnlimitedLives", 900}}), "15m");
}

TEST_F(TeamGiftsTest, APressOnAGiftTellsWhyItIsThere) {
    ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"});
    Open();
    auto& about = *game.View<TeamView>()->GetObject().FindBelow<TeamGiftEntry>()->about;
    // The first press opens the explanation, the second closes it again.
    for (const bool isShown : {true, false}) {
        game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/bubble\nwait 0.5");
        EXPECT_EQ(about.IsActive(), isShown);
    }
}

TEST_F(TeamGiftsTest, WhoeverBuysATicketGivesAllOthersSomething) {
    Open();
    game.Play("tap TeamView(Clone)/safe/close\ngone TeamView");
    // Takes out what answers the game's requests and keeps it, so that the gift can't be sent at
    // first. It is put back below, and the game then has to send the gift without a second event.
    const auto answers = std::exchange(game.backend.otherwise, nullptr);  // no line just then
    gifts->needs.season.TicketGiven.Raise();
    game.Seconds(2);
    game.backend.otherwise = answers;
    EXPECT_TRUE(ann.Ask(backend::GetTeamChat, {}).ClaimableGifts.empty());
    Open();
    game.Seconds(6);
    EXPECT_TRUE(game.View<TeamView>()->GetObject().FindBelow<TeamGiftEntry>()) << "he sees how many have had it";
    // Exactly one, so the attempts made without a line haven't added another gift.
    EXPECT_EQ(ann.Ask(backend::GetTeamChat, {}).ClaimableGifts.size(), 1u);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("teamActivity"))["ActivityType"].Text(),
              "TEAM_GIFT source:SeasonPassBought");
}

TEST_F(TeamGiftsTest, AGiftThatIsNotConfiguredIsNeitherGivenNorUsedUp) {
    // Three ways of not being on offer: enabled without any items, an item that this build doesn't
    // know, and a known item that is switched off.
    const std::string rules = R"({"TeamGifts": [
        {"Source": "SeasonPassBought", "Rewards": {"items": []}, "Enabled": true},
        {"Source": "New", "Rewards": {"items": [{"id": "Inventory|of a later version", "amount": 5}]}},
        {"Source": "Old", "Rewards": {"items": [{"id": "Inventory|Coin", "amount": 5}]}, "Enabled": false}],
        "ExpirationTimeInHours": 72})";
    game.Configure(fmt::format(R"({{"TeamGift": {}}})", rules));
    // The service has always known what there was to give, and of what comes later.
    game.world->records.Save("",
                             service::ChangedConfiguration{.Modules = Json::Object{{"TeamGift", Json::Parse(rules)}}});
    EXPECT_FALSE(gifts->IsEnabled("SeasonPassBought"));
    EXPECT_FALSE(gifts->IsEnabled("Old"));
    // Being switched off doesn't remove it from the configuration, so what is in such a gift can
    // still be looked up.
    EXPECT_TRUE(gifts->config->Find("Old"));
    game.Wait(game.Get<MyTeam>().Synchronize());
    gifts->needs.season.TicketGiven.Raise();
    game.Seconds(1);
    EXPECT_TRUE(ann.Ask(backend::GetTeamChat, {}).ClaimableGifts.empty());
    // Goes past the check that the ticket event makes, so this one does reach the service.
    RequestTeamGift(*gifts, "Old");  // who tries it, or gave it before it was switched off
    game.Seconds(1);
    EXPECT_EQ(ann.Ask(backend::GetTeamChat, {}).ClaimableGifts.size(), 1u);
    const std::string id = ann.Ask(backend::TeamGiftShareRequest, {"SeasonPassBought"}).Gift->Id;
    // Has to exist before the tap, to catch the line that is written then.
    const foundation::LogLines log;
    Open();
    game.Play("tap OtherSeasonPassBoughtTeamGiftRequestMessage(Clone)/take\nwait 2");
    // The service still hands the gift out, so the tap before can't have claimed it.
    EXPECT_TRUE(game.own.Ask(backend::GiftClaimRequest, {id}).Gift) << "it is still there";
    EXPECT_TRUE(gifts->ItemsOf("New").empty());
    EXPECT_TRUE(log.Text().contains("Gift source: SeasonPassBought is")) << "who sees it gets nothing, and we hear why";
}

}  // namespace features::teams
