#include "game/backend/spare/OtherVersions.h"

#include "game/backend/spare/OtherContests.h"
#include "game/foundation/JsonSerializer.h"

using namespace backend;

template <class P, class R> static R Answer(Endpoint<P, R>, const char* text) {
    return JsonSerializer::FromJson<R>(Json::Parse(text));
}

TEST(OtherVersionsTest, AnswersAreReadAsTheServiceWritesThem) {
    const auto end =
        Answer(GenericTournamentV4Present,
               R"({"featureId": "f1", "presentResult": 1, "entry": {"team": "t1", "createdAt": "2026-01-05T12:00:00Z"},
        "competitors": {"entries": [{"profile": "p1", "score": {"points": 7}}], "profiles": [{"_id": "p1"}]},
        "teamCompetitors": {"leaderboard": [{"team": "t1"}], "teams": [{"_id": "t1", "membersCount": 3}]}})");
    EXPECT_EQ(end.FeatureId, "f1");
    EXPECT_EQ(end.Entry.value().Team, "t1");
    EXPECT_EQ(end.PresentResult, PresentResponseResult::Presented);
    EXPECT_EQ(end.Competitors.value().Entries.at(0).Score["points"].Int(), 7);
    EXPECT_EQ(end.TeamCompetitors.value().Teams.at(0).MembersCount, 3);
    EXPECT_EQ(end.Entry->CreatedAt, DateTime(2026, 1, 5, 12, 0, 0));

    const auto letters =
        Answer(UserSupportCheckUnreadV1, R"({"unread": 2, "messages": [{"_id": "m", "bulkMessage": true}]})");
    EXPECT_EQ(letters.Unread, 2);
    EXPECT_EQ(letters.Messages.at(0).IsForMany, true);
    EXPECT_EQ(letters.Messages.at(0).Id, "m");

    const auto chat = Answer(GetWholeTeamChat, R"({"messages": [{"_id": "m"}], "helpRequests": [{"amount": 3}],
        "partyInvites": [{"_id": "i", "fromProfile": {"userName": "Ann"}}]})");
    EXPECT_EQ(chat.Messages.at(0).Id, "m");
    EXPECT_EQ(chat.HelpRequests.at(0).Amount, 3);
    EXPECT_EQ(chat.PartyInvites.at(0).FromProfile.value().UserName, "Ann");

    const auto settings = Answer(ConfigurationGetV3, R"({"metaData": {"abTests": [{"resource": "LivesConfig"}]}})");
    EXPECT_EQ(settings.MetaData.value().AbTests.at(0).Resource, "LivesConfig");

    // What a later service says in a word of its own is not taken for "it goes on".
    EXPECT_EQ(Answer(LevelDashStatus, R"({"rewardStatus": "Paused"})").RewardStatus, LevelDashReward::Unknown);
    EXPECT_EQ(Answer(TournamentPresent, R"({"presentResult": "Paused"})").PresentResult,
              PresentResponseResult::Unknown);
}
