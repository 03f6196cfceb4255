/*
 * Tells stories of teams to the real service: phones call its endpoints as games do, the clock is
 * moved by Travel, and then replies or tables are checked. Player makes a phone with a profile and
 * notes its id, Found and OpenTeams give it a team, and later calls name people by those ids.
 * Where phones would take too long, or can't bring about a case, tests write through
 * service->teams or into service->file. Members called other-... are those whom nobody plays, and
 * they act while time passes. So most tests first do something, then travel, then look, and the
 * lengths of the journeys decide what is expected.
 */
#include "engine/base/Durations.h"
#include "service/Teams.h"

#include "service/Others.h"
#include "service/ServiceTestTypes.h"
#include "service/TeamLife.h"

using namespace service;
namespace refusals = backend::team_refusals;

namespace {

// What the tests share: phones with named players, one usual team, and the ids of the profiles.
// The service comes from ServiceTest.
class TeamsTest : public ServiceTest {
protected:
    // A phone whose player has a name, and has won so many levels.
    std::unique_ptr<TestPhone> Player(const std::string& name, int level = 20) {
        // The phone goes by the player's name too. A test that needs the same player on a second
        // phone makes a TestPhone by itself, as BoostersAreClaimedOnce does.
        auto phone = std::make_unique<TestPhone>(*service, name);
        const Json progress = Json::Object{{"userProgression", Json::Object{{"progress", level}}}};
        // The profile is used without asking whether there is one, so the name must be one that
        // the service accepts. A name used twice in a test would overwrite the first id, which is
        // why loops number their players, such as "Phone 1" and "Phone 2".
        ids[name] = phone->Call(CreateProfile, {.UserName = name, .PublicData = progress}).result.Profile->Id;
        return phone;
    }
    // Each such team is called "Night Owls" with the banner "Moon", whoever founds it. An owner
    // who calls this again gets the id of the team that he has, which
    // WhoIsWhereHeWantsToBeIsToldSo relies on.
    std::string Found(TestPhone& owner, const std::string& type = "open", int level = 0) {
        const auto reply =
            owner.Call(CreateTeam, {{.Name = "Night Owls", .Type = type, .Banner = "Moon", .RequiredLevel = level}});
        EXPECT_TRUE(reply.WasSuccessful()) << reply.errorInfo;
        // If nothing was founded, the check above has noted it already; the id of an empty DTO
        // then lets the test go on instead of reading a team that isn't there.
        return reply.result.Team.value_or(CreatedDTO()).Id;
    }
    // Open teams with room that ask for level 20 at most, which is just what Player gives by
    // default, so such a player may enter whichever is returned. Callers take the first by its
    // index and so count on a world that has some.
    std::vector<TeamDTO> OpenTeams(TestPhone& phone) {
        return phone.Call(SearchTeam, {{.MaxRequiredLevel = 20, .Full = false, .Type = "open"}}).result.Teams;
    }
    // One line for each message, as "Ann: Hello". What the system says has its trigger in place of
    // a text, so that tests need not know the wording. Each message must have a sender here.
    static std::vector<std::string> Words(const GetTeamChatResult& chat) {
        std::vector<std::string> words;
        for (auto& message : chat.Messages)
            words.push_back(message.Sender->UserName + ": " +
                            (message.Type == "system" ? message.Meta["trigger"].Text() : message.Text));
        return words;
    }
    // The profile's id by the player's name. Asking for an unknown name adds an empty id rather
    // than failing, and ThirtyFriendsHaveAGoodFirstDay lets in whoever is listed here.
    std::map<std::string, std::string> ids;
};

}  // namespace

// The service keeps a ranking between searches and notes which teams have changed since. No time
// passes between the steps here, so a search that answered from the old ranking would miss the
// founding, the second member or the new banner.
TEST_F(TeamsTest, ATeamIsFoundAsSoonAsItIsThere) {
    auto ann = Player("Ann"), bob = Player("Bob");
    // Searches anew at each use; a result kept from before would prove nothing.
    const auto find = [&] { return bob->Call(SearchTeam, {{.Name = "Night Owls"}}).result.Teams; };
    EXPECT_TRUE(find().empty());
    const std::string team = Found(*ann);
    ASSERT_EQ(find().size(), 1u);
    bob->Call(JoinTeam, {team});
    EXPECT_EQ(find()[0].MembersCount, 2);
    ann->Call(UpdateTeam, {{.Name = "Night Owls", .Type = "closed", .Banner = "Bee"}});
    EXPECT_EQ(find()[0].Banner, "Bee");
    // These are founded through the service, by owners who need no phone. Their names all begin
    // with the wanted one, and there are more of them than the 100 results that other tests ask
    // for. Only if the exact name goes before the better teams does hers stay first.
    for (int i = 0; i < 120; ++i)
        service->teams->Found(fmt::format("other-{}", 100'000 + i),
                              {.Name = fmt::format("Night Owls {}", i), .Banner = "Moon"}, "GB", service->Now());
    EXPECT_EQ(find()[0].Banner, "Bee") << "others are better, and nearly called so";
}

// A team's place comes from its members, but those who have been in it for less than a day count
// for nothing at first. Without that, anybody could lead the list within minutes by letting new
// phones with high levels join.
TEST_F(TeamsTest, ManyNewPhonesAreNotTheBestTeam) {
    auto ann = Player("Ann", 20);
    const std::string team = Found(*ann);
    // Begins at 1 because Ann has the first place; the phones take all that remain. Level 10,000
    // is far above what others have, so that they would surely lead if they counted.
    for (int i = 1; i < mostTeamMembers; ++i)
        EXPECT_TRUE(Player(fmt::format("Phone {}", i), 10'000)->Call(JoinTeam, {team}).WasSuccessful()) << i;
    const auto best = [&] { return ann->Call(GetTeamLeaderboard).result.Teams.at(0); };
    const auto arePhonesBest = [&] {
        return std::ranges::any_of(ann->Call(GetTeamUserLeaderboard).result.Profiles,
                                   [](auto& one) { return one.Profile->UserName.starts_with("Phone"); });
    };
    // Right after joining, neither the team nor a phone may be at the top. The score of 200 is
    // what Ann alone brings with her level 20, though the team is full.
    EXPECT_NE(best().Id, team);
    EXPECT_FALSE(arePhonesBest());
    EXPECT_EQ(ann->Call(GetTeam).result.Team->Score, 200) << "his own counts";
    // Exactly one day is enough: whoever has been in for a whole day is no longer new. Nothing
    // else changes before the team and its phones are at the top.
    service->Travel(oneDay);
    EXPECT_EQ(best().Id, team) << "those who stay are a team";
    EXPECT_TRUE(arePhonesBest());
}

// All wait while a team lives on.
TEST_F(TeamsTest, WhoHasAskedAndIsForgottenIsNotLetInLater) {
    // Takes whichever closed team the fresh world has; there must be one, as the result is used
    // without a check.
    const std::string team = *service->file.Find("SELECT id FROM team WHERE isClosed LIMIT 1");
    // The database gives its count as text, hence the comparison with "501" and not with a number.
    const auto plans = [&] { return *service->file.Find("SELECT count(*) FROM deed WHERE what = 'admit'"); };
    const auto now = static_cast<int64_t>(service->Now());
    for (int i = 0; i < 600; ++i) {
        const std::string who = fmt::format("eve-{}", i);
        // No inviter makes it a request, and a sender who began to play just now makes it one of a
        // stranger. Of those only 500 are kept for a team, so the later ones push out earlier
        // ones.
        service->teams->Keep({team, who, "", now, now});
        service->file.Do("INSERT INTO deed (team, time, what, about) VALUES (?, ?, 'admit', ?)", team, service->Now(),
                         who);
    }
    // If plans outlived the requests they belong to, at least 600 would be left. Whoever was
    // pushed out would then be let in, although his request is gone.
    EXPECT_EQ(plans(), "501");
}

// A second patch adds to the settings and doesn't replace them: "cake" is still 3 after "bread"
// has come. They are told to who asks for the team itself, with its id or without, while a search
// leaves them out.
TEST_F(TeamsTest, WhatATeamKeepsBesidesComesWithItAlone) {
    auto ann = Player("Ann");
    const std::string team = Found(*ann);
    EXPECT_TRUE(ann->Call(PatchTeamSettings, {Json::Object{{"cake", 3}}, {}}).WasSuccessful());
    ann->Call(PatchTeamSettings, {Json::Object{{"bread", 1}}, {}});
    EXPECT_EQ(ann->Call(GetTeam).result.Team->Settings["cake"].Int(), 3);
    EXPECT_EQ(ann->Call(GetTeam, {.TeamId = team}).result.Team->Settings["bread"].Int(), 1);
    EXPECT_FALSE(ann->Call(SearchTeam, {{.Name = "Night Owls"}}).result.Teams.at(0).Settings.Has("cake"));
}

// Names and searched words are both brought to a plain form before they are compared, and the
// words may stand anywhere in the name. The count of one also shows that no other team of the
// world matches by accident.
TEST_F(TeamsTest, ATeamIsFoundHoweverAPhoneWritesItsName) {
    auto ann = Player("Ann");
    ann->Call(CreateTeam, {{.Name = "Österreich Élan", .Banner = "Bee"}});
    // In turn: another case, the middle of a word with a blank after it, a blank before, a single
    // sign, and no accents with two blanks between the words.
    for (const char* words : {"österr", "REICH ", " élan", "Ö", "osterreich  elan"})
        EXPECT_EQ(ann->Call(SearchTeam, {{.Name = words}}).result.Teams.size(), 1u) << words;
    auto can = Player("Can");
    // Turkish has an i with a dot and one without, each with its own capital, so usual lowering of
    // letters would keep "ISIRGAN" apart from "Isırgan". The last word shows that Cyrillic letters
    // lose their case too.
    can->Call(CreateTeam, {{.Name = "Isırgan ŞEKERİ Сад", .Banner = "Bee"}});
    for (const char* words : {"ısır", "ISIRGAN", "şeker", "ŞEKERI", "şekeri", "сад"})
        EXPECT_EQ(ann->Call(SearchTeam, {{.Name = words}}).result.Teams.size(), 1u) << words;
    auto dan = Player("Dan");
    // The name has a curly apostrophe and a full-width exclamation mark, as many phones write
    // them. Straight and accent-like apostrophes and the plain "!" must find it as well.
    dan->Call(CreateTeam, {{.Name = "Dan’s 佐々木！", .Banner = "Bee"}});
    for (const char* words : {"dan's", "DAN’S", "Dan´s", "木!"})
        EXPECT_EQ(ann->Call(SearchTeam, {{.Name = words}}).result.Teams.size(), 1u) << words;
}

// A phone makes a profile by itself when he looks at the teams.
TEST_F(TeamsTest, WhoSignsInWhereHeHasAlwaysPlayedKeepsHisTeam) {
    auto finn = Player("Finn");
    ASSERT_TRUE(finn->Call(CreateTeam, {{.Name = "Old Friends", .Banner = "Bee"}}).WasSuccessful());
    // Not made by Player, because here the order matters: the tablet logs in first and then makes
    // the profile "Clover", while Finn's first phone still plays without an account.
    TestPhone tablet(*service, "his tablet");
    tablet.LogIn("finn");
    tablet.Call(UserSettingsCreate);
    tablet.Call(CreateProfile, {.UserName = "Clover"});
    // Now the account has two profiles to choose from: "Clover", which came with the tablet, and
    // "Finn", who has a team. After this both phones must be Finn.
    finn->LogIn("finn");
    finn->Call(UserSettingsPatch, {1, Json::Object{{"publicSettings.level", 3}}, Json::Object{}});
    for (auto* phone : {finn.get(), &tablet}) {
        EXPECT_EQ(phone->Call(GetProfile).result.Profile->UserName, "Finn");
        // Whoever is in no team is refused here, so this shows on both phones that the membership
        // has come along with the profile.
        EXPECT_TRUE(phone->Call(SendTeamChatMessage, {"Good morning!"}).WasSuccessful());
    }
}

// First some people are made to wait at Ann's team, then the whole world is closed, and then
// searches must bring back open teams. Those teams get their places from people who move, and
// these may be the very ones who still wait.
TEST_F(TeamsTest, ThereIsAlwaysRoomForWhoIsNew) {
    auto ann = Player("Ann"), bob = Player("Bob");
    const std::string hers = Found(*ann);
    // She looks each hour, so that her team lives on step by step and people have come to it by
    // the end.
    for (int hour = 0; hour < 12; ++hour) {  // others come to her
        service->Travel(3600);
        ann->Call(GetTeamChat);
    }
    // Shows that the people with these numbers are the ones who come to new teams; the requests
    // below are made in the names of those of them who are still without a team.
    ASSERT_TRUE(service->file.Find("SELECT 1 FROM member WHERE profile BETWEEN 'other-1800' AND 'other-1829'"));
    for (int i = 1800; i < 1830; ++i)
        if (const std::string who = fmt::format("other-{}", i); !service->teams->TeamOf(who))
            service->teams->Keep({hers, who, "", static_cast<int64_t>(service->Now())});
    // Without a waiting request the later check that none belongs to a member would hold for
    // nothing.
    ASSERT_TRUE(service->file.Find("SELECT 1 FROM knock WHERE inviter = ''"));
    // Closes every team at once, behind the service's back, so that no room is left at the start.
    service->file.Do("UPDATE team SET isClosed = 1");
    service->Travel(60);
    const auto open = [&] { return ann->Call(SearchTeam, {{.Full = false, .Type = "open"}}).result.Teams; };
    // Searches once a minute for twenty minutes, as room is made little by little. It has to be at
    // least 8 teams in the end, but not more than 16, so that closed teams don't vanish from the
    // world.
    for (int minute = 0; minute < 20; ++minute) {
        open();
        service->Travel(60);
    }
    ASSERT_GE(open().size(), 8u);
    EXPECT_LE(open().size(), 16u);
    // Joins requests to members by profile: whoever has come into a team must have lost his
    // requests elsewhere, also if nobody saw him come. Otherwise another owner could still let him
    // in.
    EXPECT_FALSE(service->file.Find("SELECT 1 FROM knock JOIN member USING (profile) WHERE inviter = ''"))
        << "who has found a team asks at no other";
    EXPECT_TRUE(bob->Call(JoinTeam, {open().front().Id}).WasSuccessful());
}

// In worlds that are older, somebody may still ask to be let in who has come into another team.
TEST_F(TeamsTest, WhoHasFoundAnotherTeamIsNotLetIn) {
    // The state is built by hand, as AddMember would have dropped the request: the last member of
    // the second team asks at the first, and its owner plans to admit him.
    auto ann = Player("Ann");
    const auto teams = OpenTeams(*ann);
    const Team asked = *service->teams->Find(teams.at(0).Id);
    const std::string who = service->teams->MembersOf(teams.at(1).Id).back().profile;
    service->teams->Keep({asked.id, who, "", static_cast<int64_t>(service->Now())});
    // Due in one second and therefore long past after the 60 below. The plan must come to nothing
    // once it is seen that he has a team.
    service->file.Do("INSERT INTO deed (team, time, what, who, about) VALUES (?, ?, 'admit', ?, ?)", asked.id,
                     service->Now() + 1, asked.owner, who);
    service->Travel(60);
    EXPECT_TRUE(ann->Call(JoinTeam, {asked.id}).WasSuccessful());
    EXPECT_EQ(service->teams->TeamOf(who)->id, teams.at(1).Id);
}

// The list and the card of a team must show the same score, though a list is made for many teams
// at once and a card for one. A player who taps on a team would notice a difference.
TEST_F(TeamsTest, ACardSaysWhatTheListSaid) {
    auto ann = Player("Ann");
    OpenTeams(*ann);
    service->Travel(oneDay / 2);
    int helps = 0;
    // Looks three times, 70 seconds apart, so that the second and third list can't merely be the
    // first one again. In each round no time passes between the list and its cards.
    for (int look = 0; look < 3; ++look, service->Travel(70))
        for (auto& listed : ann->Call(GetTeamLeaderboard).result.Teams) {
            EXPECT_EQ(ann->Call(GetTeam, {.TeamId = listed.Id}).result.Team->Score, listed.Score) << listed.Name;
            helps += listed.Helps;
        }
    // Teams without a single help would agree too easily; this makes sure that the scores come
    // from lives that go on.
    EXPECT_GT(helps, 0);  // others' lives go on as well
}

// Else the one that a player looks at each day would soon be the best of the world.
TEST_F(TeamsTest, AllTeamsHelpAsMuchAsThatWhichOneLooksAt) {
    auto ann = Player("Ann");
    // Ann joins one of the world's teams and looks at its chat each day, while nobody looks at the
    // others except through the list.
    const std::string own = OpenTeams(*ann)[0].Id;
    ann->Call(JoinTeam, {own});
    double here = 0, elsewhere = 0;
    for (int day = 0; day < 7; ++day) {
        service->Travel(oneDay);
        ann->Call(GetTeamChat);
        const auto teams = ann->Call(GetTeamLeaderboard).result.Teams;
        for (auto& team : teams) {
            // Helps for each member, since a team of 30 gives more than one of 10 without being
            // livelier.
            const double ofEach = static_cast<double>(team.Helps) / team.MembersCount;
            // The sum for the others is divided by their number, so both sums are for one average
            // team. If her team has 30 helps among 10 members, here grows by 3; if each of the
            // others has as much, elsewhere grows by 3 too, however many they are.
            if (team.Id == own)
                here += ofEach;
            else
                elsewhere += ofEach / static_cast<double>(teams.size() - 1);
        }
    }
    // Chance plays a part, so each may be up to twice the other. A team that only caught up when
    // looked at would fall far outside.
    EXPECT_GT(elsewhere, here / 2);
    EXPECT_LT(elsewhere, here * 2);
}

// A search without words prefers teams from the player's country but keeps places for others. The
// first 50 of 100 are from "GB", and of the rest more than 40 must be from elsewhere, although 120
// new teams from "GB" would fill the whole list.
TEST_F(TeamsTest, TeamsFoundedNextDoorHideNoneElsewhere) {
    auto ann = Player("Ann");
    for (int i = 0; i < 120; ++i)
        service->teams->Found(fmt::format("eve-{}", i), {.Name = "Gold here", .Banner = "Moon"}, "GB", service->Now());
    const auto teams = ann->Call(SearchTeam, {.MaxResults = 100}).result.Teams;
    ASSERT_EQ(teams.size(), 100u);
    EXPECT_EQ(std::ranges::count(teams | std::views::take(50), "GB", &TeamDTO::Country), 50);
    EXPECT_GT(std::ranges::count_if(teams, [](auto& team) { return team.Country != "GB"; }), 40);
}

// Members whom nobody plays are chosen to fit their team, so each of them has at least its
// required level. That more than five of these teams ask for a level at all keeps the loop below
// from passing for nothing.
TEST_F(TeamsTest, WhoIsInATeamHasTheLevelThatItAsksFor) {
    auto ann = Player("Ann");
    const auto teams = ann->Call(SearchTeam, {.MaxResults = 100}).result.Teams;
    EXPECT_GT(std::ranges::count_if(teams, [](auto& team) { return team.RequiredLevel > 0; }), 5);
    for (auto& found : teams)
        for (auto& member : ann->Call(GetTeam, {.TeamId = found.Id}).result.Team->Members)
            EXPECT_GE(LevelOf(member), found.RequiredLevel) << found.Name;
}

// The same for people who come later to a player's team. Ann has level 70 because she is checked
// with the others, and the usual 20 would be less than the 60 she asks for.
TEST_F(TeamsTest, WhoComesToANewTeamHasTheLevelThatItAsksFor) {
    auto ann = Player("Ann", 70);
    Found(*ann, "open", 60);
    service->Travel(6 * 3600);
    const auto team = ann->Call(GetTeam).result.Team.value();
    EXPECT_GT(team.MembersCount, 5);
    for (auto& member : team.Members) EXPECT_GE(LevelOf(member), 60) << member.UserName;
}

// The first visit of a lonely player from end to end: he finds teams with room, joins one, is
// greeted, talks, is answered, and leaves again.
TEST_F(TeamsTest, WhoeverComesAloneIsInATeamThatAnswers) {
    auto ann = Player("Ann");
    const auto teams = OpenTeams(*ann);
    ASSERT_GT(teams.size(), 10u);
    for (auto& team : teams) EXPECT_LT(team.MembersCount, mostTeamMembers);
    EXPECT_TRUE(ann->Call(JoinTeam, {teams[0].Id}).WasSuccessful());
    EXPECT_EQ(ann->Call(JoinTeam, {teams[1].Id}).errorInfo, refusals::inTeam);

    // Without the id of a last message the whole chat comes, marked as a full refresh. With it,
    // below, only what is newer comes, so the game must add to what it has.
    const auto before = ann->Call(GetTeamChat).result;
    EXPECT_TRUE(before.FullRefresh);
    EXPECT_GT(before.OnlineMembersCount, 0);
    // Blanks at the ends are cut off and the tab becomes a blank, so the others read "Hello, can
    // anybody hear me?".
    EXPECT_TRUE(ann->Call(SendTeamChatMessage, {" Hello,\tcan anybody hear me? "}).WasSuccessful());
    service->Travel(60);
    const auto after = ann->Call(GetTeamChat, {.LastReceivedMessageId = before.Messages.back().Id}).result;
    EXPECT_FALSE(after.FullRefresh);
    const auto words = Words(after);
    EXPECT_EQ(std::ranges::count(words, "Ann: Hello, can anybody hear me?"), 1);
    // Her own line and at least two more within a minute.
    EXPECT_GE(words.size(), 3u) << "others say something too";
    const auto members = ann->Call(GetTeam).result.Team->Members;
    const auto who = std::ranges::find(members, after.Messages.back().Sender->Id, &TeamUserDTO::Id);
    ASSERT_NE(who, members.end());
    // Times are compared as text, which works because they are written from year to second; the
    // first 19 characters end with the seconds. Whoever speaks must not look as if he had last
    // been there before he spoke.
    EXPECT_GE(who->LastActiveAt, after.Messages.back().CreatedAt.substr(0, 19)) << "whoever talks is there";
    EXPECT_TRUE(ann->Call(LeaveTeam).WasSuccessful());
    // Two kinds of no: the chat refuses who is in no team, while asking for one's own team is
    // allowed and simply finds none.
    EXPECT_EQ(ann->Call(GetTeamChat).code, ReturnCode::NotAllowedOperation);
    EXPECT_FALSE(ann->Call(GetTeam).result.Team);
}

// A text takes its direction from its first letter with one, so a welcome that begins with a
// Hebrew name would be shown from right to left. An invisible mark, U+200E, has to go before the
// name.
TEST_F(TeamsTest, AHebrewNameDoesNotTurnTheWelcomeRound) {
    const std::string name = "ליאור", fromTheLeft = "\u200E";
    auto lior = Player(name);
    int begun = 0;
    // Welcomes differ, and not each begins with the name, so he visits every open team in turn. He
    // has to leave each one, as nobody can join a second.
    for (auto& team : OpenTeams(*lior)) {
        lior->Call(JoinTeam, {team.Id});
        service->Travel(300);
        for (auto& message : lior->Call(GetTeamChat).result.Messages) {
            EXPECT_FALSE(message.Text.starts_with(name)) << message.Text;
            begun += message.Text.starts_with(fromTheLeft + name);
        }
        lior->Call(LeaveTeam);
    }
    // At least one welcome must have begun with his name, or the check above has tested nothing.
    EXPECT_GT(begun, 0);
}

// A name at the end of a sentence brings its own full stop: "the garden, Lara M." is followed by "
// Tea?" and not by another stop. The check needs this very welcome to be said in one of the open
// teams, so it depends on the packaged lines.
TEST_F(TeamsTest, ANameThatEndsWithAFullStopNeedsNoOther) {
    auto lara = Player("Lara M.");
    std::string all;
    for (auto& team : OpenTeams(*lara)) {
        lara->Call(JoinTeam, {team.Id});
        service->Travel(300);
        for (auto& message : lara->Call(GetTeamChat).result.Messages) all += message.Text + "\n";
        lara->Call(LeaveTeam);
    }
    EXPECT_TRUE(all.contains("the garden, Lara M. Tea?")) << all;
    EXPECT_FALSE(all.contains("..")) << all;
}

TEST_F(TeamsTest, WhoeverIsAloneWithAPlayerDoesNotTalkAllDay) {
    auto ann = Player("Ann");
    // Closed, so that the two stay alone and whatever Ann hears is Tilda's.
    const std::string team = Found(*ann, "closed"), tilda = "other-9031";
    service->teams->Enter(team, tilda, service->Now());
    const auto wordsOfTilda = [&] {
        const auto all = ann->Call(GetTeamChat).result.Messages;
        // Only real texts count, not what the system reports of her, such as that she has come.
        return std::ranges::count_if(all, [&](auto& one) { return one.Type == "text" && one.Sender->Id == tilda; });
    };
    // Four lines with no time between them, as people write who send each half sentence. Tilda has
    // to take them as one, not plan an answer to each.
    for (const char* words : {"Hello!", "How are you?", "I have won ten levels,", "and the fountain is clean."})
        ann->Call(SendTeamChatMessage, {words});
    service->Travel(20);
    EXPECT_EQ(wordsOfTilda(), 1) << "one answer to all of it";
    service->Travel(oneDay);
    // Counts the whole chat, with the first answer. Nobody has spoken to her since, so this limits
    // what she says by herself in a day.
    EXPECT_LT(wordsOfTilda(), 40);
}

// A question is known by its mark, and Japanese keyboards write a wide one. The plan to answer
// must be there as soon as the question is asked.
TEST_F(TeamsTest, AQuestionIsAnsweredHoweverAPhoneWritesIt) {
    auto ann = Player("Ann");
    const std::string team = OpenTeams(*ann)[0].Id;
    ann->Call(JoinTeam, {team});
    for (const char* words : {"How are you?", "お元気ですか？"}) {
        ann->Call(SendTeamChatMessage, {words});
        EXPECT_TRUE(service->file.Find("SELECT id FROM deed WHERE team = ? AND about = 'Answer:Ann'", team)) << words;
        // Lets the first answer be given before the second question. If its plan were still
        // waiting, the next check would find that one and pass whatever became of the Japanese
        // question.
        service->Travel(60);
        ann->Call(GetTeamChat);
    }
}

TEST_F(TeamsTest, ATeamThatHasSaidALotStillHasSomethingNewToSay) {
    auto ann = Player("Ann");
    const std::string team = OpenTeams(*ann)[0].Id;
    ann->Call(JoinTeam, {team});
    // Fills the chat with 1000 lines, "0" to "999", which are all different and so can't spoil the
    // count of repeated texts below.
    for (int i = 0; i < 1000; ++i) service->teams->Say(team, "other-1", "text", std::to_string(i), service->Now());
    for (int i = 0; i < 4; ++i) {
        ann->Call(SendTeamChatMessage, {fmt::format("Hello {}!", i)});
        service->Travel(30);
    }
    std::map<std::string, int> times;
    // Counts before it compares: the first time gives 1, a second time 2 and a failure. People
    // must choose their lines by what has been said, however long that is.
    for (auto& message : ann->Call(GetTeamChat).result.Messages)
        if (message.Type == "text") EXPECT_EQ(++times[message.Text], 1) << message.Text;
}

// Each endpoint must find out for itself who is asking. Ben is a member but not the owner, Eve is
// a stranger, and neither may do what only Ann may.
TEST_F(TeamsTest, NobodyActsForAnother) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve");
    const std::string team = Found(*ann);
    ASSERT_TRUE(ben->Call(JoinTeam, {team}).WasSuccessful());
    const auto refuses = [](const auto& reply) { return reply.code == ReturnCode::NotAllowedOperation; };

    for (auto* other : {ben.get(), eve.get()}) {
        EXPECT_TRUE(refuses(other->Call(UpdateTeam, {{.Name = "Mine Now", .Banner = "Bee"}})));
        EXPECT_TRUE(refuses(other->Call(RemoveTeamMember, {ids["Ann"]})));
        // Here Ben asks for himself, and Eve for him; being named as the heir gives no right to
        // the team.
        EXPECT_TRUE(refuses(other->Call(ChangeTeamOwner, {ids["Ben"]})));
        EXPECT_TRUE(refuses(other->Call(PatchTeamSettings, {Json::Object{{"a", 1}}, {}})));
    }
    // Talking, reading, asking and inviting need a team, and Eve has none.
    EXPECT_TRUE(refuses(eve->Call(SendTeamChatMessage, {"I was never here"})));
    EXPECT_TRUE(refuses(eve->Call(GetTeamChat)));
    EXPECT_TRUE(refuses(eve->Call(RequestLivesInTeam, {.Amount = 5})));
    EXPECT_TRUE(refuses(eve->Call(CreateInviteToTeam, {ids["Eve"]})));

    // Whoever is sent away can do nothing from then on, whatever his game still believes.
    EXPECT_TRUE(ann->Call(RemoveTeamMember, {ids["Ben"]}).WasSuccessful());
    EXPECT_TRUE(refuses(ben->Call(SendTeamChatMessage, {"And yet I speak"})));
    EXPECT_TRUE(refuses(ben->Call(GetTeamChat)));
    // Nobody without a profile is anywhere.
    TestPhone nobody(*service, "nobody");
    // A phone without a profile gets a code of its own, so the game can tell it from a lack of
    // rights.
    EXPECT_EQ(nobody.Call(JoinTeam, {team}).code, ReturnCode::ProfileMissing);
}

// The ways into a closed team: joining is refused, asking needs the level and the owner's yes, and
// an invitation leads past the asking. Ben's level 3 is below the 10 that is wanted, so he may not
// even ask.
TEST_F(TeamsTest, ATeamLetsInWhomItWants) {
    auto ann = Player("Ann"), ben = Player("Ben", 3), eve = Player("Eve");
    const std::string team = Found(*ann, "closed", 10);
    EXPECT_EQ(ben->Call(AskToJoinTeam, {team}).errorInfo, refusals::levelTooLow);
    EXPECT_EQ(eve->Call(JoinTeam, {team}).code, ReturnCode::NotAllowedOperation) << "she must ask";
    EXPECT_TRUE(eve->Call(AskToJoinTeam, {team}).WasSuccessful());
    service->Travel(10);
    EXPECT_EQ(eve->Call(AskToJoinTeam, {team}).errorInfo, refusals::askedBefore);

    // Taken right before the list, as the badge and the list must agree even if people whom nobody
    // plays have asked meanwhile.
    const int count = ann->Call(GetInboxNewItemsCount, {}).result.JoinRequests;
    const auto requests = ann->Call(GetJoinTeamRequests).result.JoinRequests;
    ASSERT_FALSE(requests.empty());
    EXPECT_EQ(std::ssize(requests), count) << "others may have asked after her";
    // The oldest request comes first, and Eve was there before others could ask. She can't say yes
    // to it herself, though she knows its id.
    EXPECT_EQ(requests[0].Profile->UserName, "Eve");
    EXPECT_TRUE(eve->Call(AcceptTeamJoinRequest, {requests[0].Id}).code == ReturnCode::NotAllowedOperation);
    EXPECT_TRUE(ann->Call(AcceptTeamJoinRequest, {requests[0].Id}).WasSuccessful());
    EXPECT_EQ(eve->Call(GetTeam).result.Team->Id, team);

    // Whoever is invited need not ask.
    auto kim = Player("Kim");
    // Any member may invite, not only the owner: Eve has just come in and does so.
    EXPECT_TRUE(eve->Call(CreateInviteToTeam, {ids["Kim"]}).WasSuccessful());
    const auto invites = kim->Call(GetInvitesToTeam).result.Invites;
    // New players are also invited by teams of the world, so the right invitation is looked for by
    // its team and not taken from the front.
    const auto invite = std::ranges::find(invites, team, [](auto& one) { return one.Team->Id; });
    ASSERT_NE(invite, invites.end());
    EXPECT_EQ(invite->Inviter->UserName, "Eve");
    EXPECT_TRUE(kim->Call(AcceptInviteToTeam, {invite->Id}).WasSuccessful());
    EXPECT_EQ(kim->Call(GetTeam).result.Team->Id, team);
}

// A removal closes every way back for seven days: joining, asking and being invited by a member.
// It also takes away the invitations that the removed one has sent, or he could bring people in
// after he is gone.
TEST_F(TeamsTest, WhoeverIsRemovedStaysAwayForAWeek) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve"), kim = Player("Kim");
    const std::string team = Found(*ann);
    ASSERT_TRUE(ben->Call(JoinTeam, {team}).WasSuccessful());
    ASSERT_TRUE(kim->Call(JoinTeam, {team}).WasSuccessful());
    // Gives the id of the team's invitation, or an empty text if there is none, since the phone
    // may have some from other teams.
    const auto invitation = [&](TestPhone& phone) {
        for (auto& invite : phone.Call(GetInvitesToTeam).result.Invites)
            if (invite.Team->Id == team) return invite.Id;
        return std::string();
    };
    EXPECT_TRUE(ben->Call(CreateInviteToTeam, {ids["Eve"]}).WasSuccessful());
    ASSERT_FALSE(invitation(*eve).empty());
    EXPECT_TRUE(ann->Call(RemoveTeamMember, {ids["Ben"]}).WasSuccessful());
    EXPECT_TRUE(invitation(*eve).empty()) << "it was his";

    EXPECT_EQ(ben->Call(JoinTeam, {team}).errorInfo, refusals::removedBefore);
    EXPECT_EQ(ben->Call(AskToJoinTeam, {team}).errorInfo, refusals::removedBefore);
    EXPECT_EQ(kim->Call(CreateInviteToTeam, {ids["Ben"]}).errorInfo, refusals::removedBefore);
    // One second more than the week, after which he may simply join again.
    service->Travel(7 * oneDay + 1);
    EXPECT_TRUE(ben->Call(JoinTeam, {team}).WasSuccessful());
}

// Teams invite newcomers in the name of a member. It must never be somebody who plays, as he would
// seem to have written what he knows nothing of.
TEST_F(TeamsTest, NobodyIsInvitedInTheNameOfWhoPlays) {
    auto ann = Player("Ann");
    Found(*ann);
    int invited = 0;
    // Two days for each of 62 rounds, each with a fresh player, who hasn't declined or joined
    // anything yet. More than 50 invitations in all show that Ann's team and the others really had
    // their turn.
    for (int i = 0; i < 62; ++i) {  // once round all teams
        service->Travel(2 * oneDay);
        const auto newcomer = Player(fmt::format("Newcomer {}", i), 100);
        for (auto& invite : newcomer->Call(GetInvitesToTeam).result.Invites) {
            ++invited;
            EXPECT_NE(invite.Inviter->UserName, "Ann");
        }
    }
    EXPECT_GT(invited, 50);
}

// A refused invitation doesn't come back at once, nor does the next team step in; both the list
// and the badge stay empty. After three days there is one again.
TEST_F(TeamsTest, WhoDeclinesAnInvitationIsLeftAloneForAWhile) {
    auto ann = Player("Ann");
    const auto invited = [&] { return ann->Call(GetInvitesToTeam).result.Invites; };
    ASSERT_EQ(invited().size(), 1u) << "there are teams that like to have him";
    EXPECT_TRUE(ann->Call(RejectInviteToTeam, {invited()[0].Id}).WasSuccessful());
    EXPECT_TRUE(invited().empty());
    EXPECT_EQ(ann->Call(GetInboxNewItemsCount).result.Invites, 0);
    service->Travel(3 * oneDay);
    EXPECT_EQ(invited().size(), 1u);
}

// People whom nobody plays think about an invitation: none comes at once, and after an hour some
// have come, but not all. Ann's team is closed, so that none of them gets in without being
// invited.
TEST_F(TeamsTest, SomeWhoAreInvitedComeLater) {
    auto ann = Player("Ann");
    const std::string team = Found(*ann, "closed");
    std::vector<std::string> invited;
    for (auto& one : ann->Call(GetTeamUserLeaderboard).result.Profiles)
        if (one.Team->Owner != one.Profile->Id && invited.size() < 12) invited.push_back(one.Profile->Id);
    for (auto& id : invited) EXPECT_TRUE(ann->Call(CreateInviteToTeam, {id}).WasSuccessful());
    const auto count = [&] {
        size_t here = 0;
        // Each member adds 1 if he is among the invited and 0 otherwise; others in the team don't
        // count.
        for (auto& member : ann->Call(GetTeam).result.Team->Members) here += std::ranges::count(invited, member.Id);
        return here;
    };
    EXPECT_EQ(count(), 0u);
    service->Travel(3600);
    EXPECT_GT(count(), 2u);
    EXPECT_LT(count(), invited.size());
}

// In contrast to the test before, these people have a player in their team, and so nobody follows
// Ben. Otherwise one player could empty the team of another by inviting all in it.
TEST_F(TeamsTest, NobodyIsInvitedAwayFromAFriend) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = OpenTeams(*ann)[0].Id;
    ann->Call(JoinTeam, {team});
    Found(*ben, "closed");
    const int before = ann->Call(GetTeam).result.Team->MembersCount;
    // Ann is among them and is invited as well, but she doesn't answer.
    for (auto& member : ann->Call(GetTeam).result.Team->Members) ben->Call(CreateInviteToTeam, {member.Id});
    service->Travel(3600);
    // Ben is still alone and her team has neither lost nor gained anybody.
    EXPECT_EQ(ben->Call(GetTeam).result.Team->MembersCount, 1);
    EXPECT_EQ(ann->Call(GetTeam).result.Team->MembersCount, before);
}

TEST_F(TeamsTest, WhoeverHasWonAllLevelsTalksOfTheGarden) {
    auto ann = Player("Ann");
    const std::string team = OpenTeams(*ann)[0].Id;
    ann->Call(JoinTeam, {team});
    ann->Call(GetTeamChat);
    // Long enough that many members have no level left to win, and that the team has to work out
    // years at once when she looks.
    service->Travel(1000 * oneDay);  // by then many have
    int said = 0;
    std::deque<std::string> last;
    for (auto& message : ann->Call(GetTeamChat).result.Messages) {
        if (message.Type == "text") {
            // Remembers the last four texts. The same line may come again, but only with at least
            // four others in between.
            EXPECT_FALSE(Contains(last, message.Text)) << message.Text << ", once more";
            last.push_back(message.Text);
            if (last.size() > 4) last.pop_front();
        }
        // From here on only those who have won all levels. They must not name the last level as if
        // they had just won it.
        if (LevelOf(*message.Sender) < NumberOfLevels()) continue;
        ++said;
        EXPECT_FALSE(message.Text.contains(std::to_string(NumberOfLevels()))) << message.Text;
    }
    EXPECT_GT(said, 30);
}

// The last member takes the team with him: asking for it by its id then finds nothing, though it
// was there while Ben led it.
TEST_F(TeamsTest, ATeamOutlivesItsOwnerButNotItsLastMember) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann);
    ben->Call(JoinTeam, {team});
    EXPECT_TRUE(ann->Call(LeaveTeam).WasSuccessful());
    EXPECT_EQ(ben->Call(GetTeam).result.Team->Owner, ids["Ben"]);
    EXPECT_TRUE(ben->Call(LeaveTeam).WasSuccessful());
    EXPECT_FALSE(ben->Call(GetTeam, {.TeamId = team}).result.Team);
}

// Whoever leads next is chosen by how he belongs to the team and then by who came first. People
// whom nobody plays come after friends who do, and helps don't count.
TEST_F(TeamsTest, AnOwnerLeavesHisTeamToAFriend) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve"), kim = Player("Kim");
    const std::string team = Found(*ann);
    for (auto* friendly : {ben.get(), eve.get()}) {
        // One second between them, so that Ben has clearly come before Eve.
        service->Travel(1);
        ASSERT_TRUE(friendly->Call(JoinTeam, {team}).WasSuccessful());
    }
    // After a day neither Ben nor Eve is new any more, and new ones would have a weaker claim.
    service->Travel(oneDay);  // others have come, and have helped more than anybody who plays
    EXPECT_GT(ann->Call(GetTeam).result.Team->MembersCount, 10);
    const auto plea = ann->Call(RequestLivesInTeam, {.Amount = 5}).result.LivesRequest;
    EXPECT_TRUE(eve->Call(SendLifeInTeam, {plea->Id}).WasSuccessful());
    EXPECT_TRUE(ann->Call(LeaveTeam).WasSuccessful());
    EXPECT_EQ(eve->Call(GetTeam).result.Team->Owner, ids["Ben"]) << "he came first, however much she has helped";
    // Shows that he really leads it: he may change it, and the closed door holds for Kim.
    EXPECT_TRUE(ben->Call(UpdateTeam, {{.Name = "Ben's Owls", .Type = "closed", .Banner = "Bee"}}).WasSuccessful());
    EXPECT_FALSE(kim->Call(JoinTeam, {team}).WasSuccessful());
}

// Goes through each rank of claims from the strongest to the weakest by letting the owner leave
// again and again. At the end Eve and Kim were seen 7 days ago, Dan 27 and Ben 87, Tom has just
// come, and nobody plays Tilda. So it goes to Eve, Kim, Dan, Tom, Tilda and, last of all, Ben.
TEST_F(TeamsTest, AnOwnerLeavesHisTeamToWhoIsStillThere) {
    auto ann = Player("Ann"), ben = Player("Ben"), dan = Player("Dan"), eve = Player("Eve"), kim = Player("Kim"),
         tom = Player("Tom");
    const std::string team = Found(*ann, "closed"), tilda = "other-9031";
    // They enter in this order, one second apart, which decides between equals. Ben comes first of
    // all, so if only the order counted he would be the heir each time.
    for (const std::string& who : {ids["Ben"], ids["Dan"], ids["Eve"], tilda, ids["Kim"]}) {
        service->Travel(1);
        service->teams->Enter(team, who, service->Now());
    }
    service->Travel(60 * oneDay);
    dan->Call(UpdateProfile);  // he plays, and doesn't look at his team
    service->Travel(20 * oneDay);
    // Marks them as there, without calls that could set off anything else in the team.
    for (const char* name : {"Eve", "Kim"}) service->teams->NoteSeen(ids[name], service->Now());
    service->Travel(7 * oneDay);
    service->teams->Enter(team, ids["Tom"], service->Now());
    const auto leaves = [&](TestPhone& phone) {
        EXPECT_TRUE(phone.Call(LeaveTeam).WasSuccessful());
        // Read after he has left; the team must still be there, so this is for owners who leave
        // others behind.
        return service->teams->Find(team)->owner;
    };
    EXPECT_EQ(leaves(*ann), ids["Eve"]) << "she came before Kim";
    EXPECT_EQ(leaves(*eve), ids["Kim"]);
    EXPECT_EQ(leaves(*kim), ids["Dan"]) << "not long ago";
    EXPECT_EQ(leaves(*dan), ids["Tom"]) << "he has just come";
    EXPECT_EQ(leaves(*tom), tilda) << "Ben has given up the game";
    // No phone belongs to her, so she leaves through the service.
    service->teams->Leave(tilda, service->Now());
    EXPECT_EQ(service->teams->Find(team)->owner, ids["Ben"]) << "there is nobody else";
}

// A team whose owner stays away for three weeks goes to a friend who is there. It needs both: in
// the first 30 days nobody was there, and so Ann has kept it when she comes back.
TEST_F(TeamsTest, AFriendGoesOnWithTheTeamOfWhoIsGoneForWeeks) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve"), kim = Player("Kim");
    const std::string team = Found(*ann, "closed");
    for (const char* name : {"Ben", "Eve"}) {
        service->Travel(1);
        service->teams->Enter(team, ids[name], service->Now());
    }
    const auto owner = [&] { return service->teams->Find(team)->owner; };
    service->Travel(30 * oneDay);
    ann->Call(GetInboxNewItemsCount);
    EXPECT_EQ(owner(), ids["Ann"]) << "she was on holiday, and so were the others";
    // Day 0 is when Ann was last there, and Eve looks on each day from then on. Up to day 20 it is
    // Ann's, on day 21 it is Eve's. Ben came before Eve, but he hasn't been seen since he entered.
    for (int day = 0; day < 22; ++day, service->Travel(oneDay)) {
        // Kim asks while Ann still leads. The request must pass to Eve with the team, who finds it
        // below and says yes.
        if (day == 20) EXPECT_TRUE(kim->Call(AskToJoinTeam, {team}).WasSuccessful());
        eve->Call(GetTeamChat);
        EXPECT_EQ(owner(), ids[day < 21 ? "Ann" : "Eve"]) << day;
    }
    const auto requests = eve->Call(GetJoinTeamRequests).result.JoinRequests;
    const auto hers = std::ranges::find(requests, ids["Kim"], [](auto& one) { return one.Profile->Id; });
    ASSERT_NE(hers, requests.end());
    EXPECT_TRUE(eve->Call(AcceptTeamJoinRequest, {hers->Id}).WasSuccessful());
}

// Whoever comes while the owner is away has to be a member for two weeks before the team is his.
// Ann has been gone for 22 days when Eve joins, which would be enough for a friend of old.
TEST_F(TeamsTest, WhoHasJustComeTakesNoTeamFromWhoIsAway) {
    auto ann = Player("Ann"), eve = Player("Eve");
    const std::string team = Found(*ann);
    service->Travel(22 * oneDay);
    ASSERT_TRUE(eve->Call(JoinTeam, {team}).WasSuccessful());
    // Includes day 14, the first on which Eve leads; on day 13 it is still Ann's.
    for (int day = 0; day <= 14; ++day, service->Travel(oneDay)) {
        eve->Call(GetTeamChat);
        EXPECT_EQ(service->teams->Find(team)->owner, ids[day < 14 ? "Ann" : "Eve"]) << day;
    }
}

// People whom nobody plays fill a player's new team only up to 15, Ann included. Fifteen friends
// then still find a place, each of whom joins the open team by himself.
TEST_F(TeamsTest, ANewTeamLeavesRoomForFriends) {
    auto ann = Player("Ann");
    const std::string team = Found(*ann);
    service->Travel(2 * oneDay);
    EXPECT_EQ(ann->Call(GetTeam).result.Team->MembersCount, 15);
    for (int i = 0; i < 15; ++i)
        EXPECT_TRUE(Player(fmt::format("Friend {}", i))->Call(JoinTeam, {team}).WasSuccessful()) << i;
}

// Two ways can lead somebody into the same team at about the same time. The later one must then
// say yes and not that he is in a team already, and he must not come in twice.
TEST_F(TeamsTest, WhoComesComesOnceAlsoIfHeIsBeingLetIn) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string open = OpenTeams(*ann)[0].Id, closed = Found(*ben, "closed");
    EXPECT_TRUE(ann->Call(AskToJoinTeam, {open}).WasSuccessful());
    // The others may let her in during these seconds. Whether they have or not, joining has to
    // succeed.
    service->Travel(100);
    EXPECT_TRUE(ann->Call(JoinTeam, {open}).WasSuccessful());
    EXPECT_EQ(ann->Call(GetTeam).result.Team->Id, open);

    ann->Call(LeaveTeam);
    service->teams->Enter(closed, "other-9031", service->Now());
    ben->Call(CreateInviteToTeam, {ids["Ann"]});
    const std::string invitation = ann->Call(GetInvitesToTeam).result.Invites.at(0).Id;
    EXPECT_TRUE(ann->Call(AskToJoinTeam, {closed}).WasSuccessful());
    // From now on Tilda decides, whom nobody plays, and she may grant Ann's request by herself.
    // Ann accepts the invitation all the same, and does so twice.
    ben->Call(ChangeTeamOwner, {"other-9031"});
    for (int i = 0; i < 2; ++i) {
        service->Travel(700);
        EXPECT_TRUE(ann->Call(AcceptInviteToTeam, {invitation}).WasSuccessful()) << i;
    }
    EXPECT_EQ(ann->Call(GetTeam).result.Team->Id, closed);
}

// People on their way to a new team must look at it as it is when they arrive. Both teams swap
// their types before time moves on, so whatever was planned at the founding no longer fits.
TEST_F(TeamsTest, WhoComesToANewTeamDoesSoAsItIsThen) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann), other = Found(*ben, "closed");
    ann->Call(UpdateTeam, {{.Name = "Just Us", .Type = "closed", .Banner = "Bee", .RequiredLevel = 30}});
    ben->Call(UpdateTeam, {{.Name = "Come In", .Type = "open", .Banner = "Bee"}});
    service->Travel(6 * 3600);
    // Ann's team was open at first, but nobody walks in: they ask, and only those with level 30 or
    // more. Ben's was closed at first and now fills without any request.
    EXPECT_EQ(ann->Call(GetTeam).result.Team->MembersCount, 1) << "she lets people in";
    const auto requests = ann->Call(GetJoinTeamRequests).result.JoinRequests;
    EXPECT_GT(requests.size(), 3u);
    for (auto& request : requests) EXPECT_GE(LevelOf(*request.Profile), 30) << request.Profile->UserName;
    EXPECT_GT(ben->Call(GetTeam).result.Team->MembersCount, 10);
    EXPECT_TRUE(ben->Call(GetJoinTeamRequests).result.JoinRequests.empty());
}

// As long as a player leads the team, the decision is hers, and Ben waits the whole day. When the
// team passes to somebody whom nobody plays, the old request must be decided too, not only those
// that come later.
TEST_F(TeamsTest, WhoHasAskedIsLetInAlsoIfTheOwnerHasLeft) {
    for (const bool leaves : {true, false}) {  // or gives it to one whom nobody plays
        // The flag becomes part of the names, as "Ann true" and "Ann false", so each pass has
        // players of its own. Tilda differs as well, since the first one is still in the first
        // team.
        auto ann = Player(fmt::format("Ann {}", leaves)), ben = Player(fmt::format("Ben {}", leaves));
        const std::string team = Found(*ann, "closed"), tilda = leaves ? "other-9031" : "other-9032";
        service->teams->Enter(team, tilda, service->Now());
        EXPECT_TRUE(ben->Call(AskToJoinTeam, {team}).WasSuccessful());
        service->Travel(oneDay);
        // Asks for the id alone, as that is enough to see whether he has a team.
        EXPECT_FALSE(ben->Call(GetTeam, {.Fields = {"_id"}}).result.Team);
        EXPECT_TRUE(leaves ? ann->Call(LeaveTeam).WasSuccessful()
                           : ann->Call(ChangeTeamOwner, {tilda}).WasSuccessful());
        service->Travel(100);
        const auto his = ben->Call(GetTeam, {.Fields = {"_id"}}).result.Team;
        EXPECT_TRUE(his && his->Id == team) << leaves;
    }
}

// With Tilda as its owner nobody answers requests by hand, so the team has to let people in by
// itself: Ben, who asks, and several others within six hours.
TEST_F(TeamsTest, AClosedTeamGrowsAlsoIfNobodyWhoPlaysLeadsIt) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann, "closed");
    service->teams->Enter(team, "other-9031", service->Now());
    EXPECT_TRUE(ann->Call(LeaveTeam).WasSuccessful());
    EXPECT_TRUE(ben->Call(AskToJoinTeam, {team}).WasSuccessful());
    service->Travel(6 * 3600);
    const auto his = ben->Call(GetTeam).result.Team;
    ASSERT_TRUE(his);
    EXPECT_GT(his->MembersCount, 5);
}

// Zeno has greeted them, so answers to him are planned when he leaves. No line of others may name
// him afterwards; what begins with "Zeno: " is his own or about him, and stays.
TEST_F(TeamsTest, NobodyWelcomesWhoHasLeft) {
    auto ann = Player("Ann"), zeno = Player("Zeno");
    const std::string team = OpenTeams(*ann)[0].Id;
    for (auto* phone : {ann.get(), zeno.get()}) {
        phone->Call(JoinTeam, {team});
        phone->Call(SendTeamChatMessage, {"Hello?"});
    }
    zeno->Call(LeaveTeam);
    service->Travel(60);
    for (auto& words : Words(ann->Call(GetTeamChat).result))
        EXPECT_TRUE(!words.contains("Zeno") || words.starts_with("Zeno: ")) << words;
}

// The answer got lost, and he tries again much later.
TEST_F(TeamsTest, WhoIsWhereHeWantsToBeIsToldSo) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann), other = Found(*ben);
    auto eve = Player("Eve");
    // In the second pass the team is closed and Eve would be refused if she weren't in it. As she
    // is there already, she is told yes.
    for (const bool isClosed : {false, true}) {
        ann->Call(UpdateTeam, {{.Name = "Night Owls", .Type = isClosed ? "closed" : "open", .Banner = "Moon"}});
        EXPECT_TRUE(eve->Call(JoinTeam, {team}).WasSuccessful()) << isClosed;
        service->Travel(700);
    }
    EXPECT_EQ(eve->Call(JoinTeam, {other}).errorInfo, refusals::inTeam);
    // Ann asks for the same name and banner that her team has, and gets that team instead of a
    // refusal. Another name is refused, and so is Eve with the same name, because she didn't found
    // it.
    EXPECT_EQ(Found(*ann), team) << "he has founded it";
    EXPECT_EQ(ann->Call(CreateTeam, {{.Name = "Early Birds", .Banner = "Bee"}}).errorInfo, refusals::inTeam);
    EXPECT_EQ(eve->Call(CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).errorInfo, refusals::inTeam);
    // The second time she is in no team any more, which is what she wants, so it succeeds.
    for (int i = 0; i < 2; ++i, service->Travel(700)) EXPECT_TRUE(eve->Call(LeaveTeam).WasSuccessful()) << i;
    EXPECT_FALSE(eve->Call(GetTeam).result.Team);

    ASSERT_TRUE(eve->Call(JoinTeam, {other}).WasSuccessful());
    // Removing Eve again succeeds, since she was in his team and is gone. Ann never was, so this
    // can't be a repeated call.
    for (int i = 0; i < 2; ++i, service->Travel(700))
        EXPECT_TRUE(ben->Call(RemoveTeamMember, {ids["Eve"]}).WasSuccessful()) << i;
    EXPECT_FALSE(ben->Call(RemoveTeamMember, {ids["Ann"]}).WasSuccessful()) << "she was never his";
}

// Saying yes twice is one yes, both for an owner and for an invited player. This holds only while
// the one who came in is still there: after Ben and Eve have left, the same ids are not found.
TEST_F(TeamsTest, WhoSaysYesOnceMoreIsToldSo) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve");
    const std::string team = Found(*ann, "closed");
    ASSERT_TRUE(ben->Call(AskToJoinTeam, {team}).WasSuccessful());
    const std::string request = ann->Call(GetJoinTeamRequests).result.JoinRequests.at(0).Id;
    ASSERT_TRUE(ann->Call(CreateInviteToTeam, {ids["Eve"]}).WasSuccessful());
    const std::string invitation = eve->Call(GetInvitesToTeam).result.Invites.at(0).Id;
    for (int i = 0; i < 2; ++i, service->Travel(700)) {
        EXPECT_TRUE(ann->Call(AcceptTeamJoinRequest, {request}).WasSuccessful()) << i;
        EXPECT_TRUE(eve->Call(AcceptInviteToTeam, {invitation}).WasSuccessful()) << i;
    }
    // Ben is a member by now and names his own request, which has been granted; still only the
    // owner is answered.
    EXPECT_EQ(ben->Call(AcceptTeamJoinRequest, {request}).code, ReturnCode::NotAllowedOperation) << "it isn't his team";
    for (auto* phone : {ben.get(), eve.get()}) phone->Call(LeaveTeam);
    EXPECT_EQ(ann->Call(AcceptTeamJoinRequest, {request}).code, ReturnCode::NotFound);
    EXPECT_EQ(eve->Call(AcceptInviteToTeam, {invitation}).code, ReturnCode::NotFound);
}

TEST_F(TeamsTest, WhatIsSaidIsShortAndNotTooMuch) {
    auto ann = Player("Ann");
    Found(*ann);
    // Nothing but blanks is nothing, and it is refused before it counts as a line.
    EXPECT_EQ(ann->Call(SendTeamChatMessage, {" \n "}).code, ReturnCode::InvalidOrMissingDataInBody);
    std::string song;
    for (int i = 0; i < 400; ++i) song += "ö";
    EXPECT_TRUE(ann->Call(SendTeamChatMessage, {song}).WasSuccessful());
    // The limit is in characters, and "ö" has two bytes in UTF-8. So twice as many bytes are left,
    // and no letter is cut in half.
    EXPECT_EQ(ann->Call(GetTeamChat).result.Messages.back().Text, song.substr(0, 2 * mostChatCharacters));
    int heard = 0;
    // Ten lines a minute are allowed. The song was the first, so 9 of these 20 are heard; after 61
    // seconds she may talk again.
    for (int i = 0; i < 20; ++i) heard += ann->Call(SendTeamChatMessage, {fmt::format("Hey {}", i)}).WasSuccessful();
    EXPECT_EQ(heard, 9);
    service->Travel(61);
    EXPECT_TRUE(ann->Call(SendTeamChatMessage, {"Sorry"}).WasSuccessful());
}

TEST_F(TeamsTest, NamesOfTeamsAreNames) {
    auto ann = Player("Ann");
    // Nothing, too short, too short once the blanks are cut off, pretending to speak for the
    // makers, marks for bold print, and too long.
    for (const char* name : {"", "ab", "  a  ", "The Admins", "[b]old[/b]", "Very much longer than a name may be"})
        EXPECT_FALSE(ann->Call(CreateTeam, {{.Name = name, .Banner = "Bee"}}).WasSuccessful()) << name;
    EXPECT_TRUE(ann->Call(CreateTeam, {{.Name = " Früh & Spät ", .Banner = "Bee"}}).WasSuccessful());
    EXPECT_EQ(ann->Call(GetTeam).result.Team->Name, "Früh & Spät");
    // Counted in characters, not bytes: the name of two signs is enough for a minimum of 2, and
    // the one with a single sign is not, though it takes three bytes.
    service->Configure("Teams", Json::Object{{"Minimum Team Name Length", 2}});
    EXPECT_TRUE(ann->Call(UpdateTeam, {{.Name = "花園", .Banner = "Bee"}}).WasSuccessful());
    EXPECT_FALSE(ann->Call(UpdateTeam, {{.Name = "花", .Banner = "Bee"}}).WasSuccessful());
    service->Configure("Teams", Json::Object{{"Minimum Team Name Length", 5}});
    // The minimum is now 5, but the name stays as it was and only the type changes. A team must
    // not be locked out of its settings because a rule came later than its name.
    EXPECT_TRUE(ann->Call(UpdateTeam, {{.Name = "花園", .Type = "closed", .Banner = "Bee"}}).WasSuccessful());
}

// Every step is repeated at once after a lost answer and must then succeed without happening
// twice. Tried again much later, sending and taking are refused.
TEST_F(TeamsTest, LivesAreAskedForOnceAndGivenOnceAndTakenOnce) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann);
    ben->Call(JoinTeam, {team});
    // The first answer is lost each time: the game asks again.
    const auto twice = [&](TestPhone& phone, auto endpoint, auto wanted) {
        // The call is lost on the way back only: the service has done it, and the phone doesn't
        // know.
        engine::WebLose();
        phone.Call(endpoint, wanted);
        engine::WebOk();
        return phone.Call(endpoint, wanted);
    };
    const auto asked = twice(*ann, RequestLivesInTeam, RequestLivesInTeamParameters{.Amount = 5});
    ASSERT_TRUE(asked.WasSuccessful()) << asked.errorInfo;
    const std::string id = asked.result.LivesRequest->Id;
    const auto pleas = ben->Call(GetTeamChat).result.LifeRequests;
    // Two calls have asked, but there is one plea of hers in the chat.
    EXPECT_EQ(std::ranges::count(pleas, ids["Ann"], [](auto& plea) { return plea.Profile->Id; }), 1);
    service->Travel(3600);
    EXPECT_EQ(ann->Call(RequestLivesInTeam, {.Amount = 5}).code, ReturnCode::NotAllowedOperation) << "too early";

    EXPECT_EQ(ann->Call(SendLifeInTeam, {id}).errorInfo, refusals::noLifeRequest) << "nobody helps himself";
    EXPECT_TRUE(twice(*ben, SendLifeInTeam, SendLifeInTeamParameters{id}).WasSuccessful());
    service->Travel(700);
    EXPECT_EQ(ben->Call(SendLifeInTeam, {id}).errorInfo, refusals::lifeSentBefore);

    const auto lives = ann->Call(GetProfileInbox).result.ProfileInbox;
    const auto giver = [](const InboxGetResultProfileInbox& item) { return item.Sender->UserName; };
    const auto his = std::ranges::find(lives, "Ben", giver);
    ASSERT_NE(his, lives.end());
    // Ben has sent twice and she has one life from him; others in the team may have sent some too,
    // which is why they are told apart by the giver.
    EXPECT_EQ(std::ranges::count(lives, "Ben", giver), 1);
    EXPECT_EQ(ben->Call(UseProfileInboxItem, {his->Id}).code, ReturnCode::NotAllowedOperation) << "it is not his";
    EXPECT_TRUE(twice(*ann, UseProfileInboxItem, InboxUseItemParameters{his->Id}).WasSuccessful());
    service->Travel(700);
    EXPECT_EQ(ann->Call(UseProfileInboxItem, {his->Id}).code, ReturnCode::NotAllowedOperation);
}

TEST_F(TeamsTest, WhoComesBackAfterDaysHasTheLivesThatHeAskedFor) {
    // Each pass has its own player, "Ann1" and "Ann12". Both must find exactly the five lives they
    // asked for: the team sends no more than that, and twelve days don't let them spoil.
    for (const int days : {1, 12}) {
        auto ann = Player(fmt::format("Ann{}", days));
        ann->Call(JoinTeam, {OpenTeams(*ann)[0].Id});
        ann->Call(RequestLivesInTeam, {.Amount = 5});
        service->Travel(days * oneDay + 60);
        // The badge is asked for first, as the game does on its map. Asking for the inbox alone
        // might hide that this call has to make the team catch up as well.
        ann->Call(GetInboxNewItemsCount);  // he is still on the map
        EXPECT_EQ(ann->Call(GetProfileInbox).result.ProfileInbox.size(), 5u) << days;
    }
}

// Follows a request for boosters through its whole life: no claim without help, one claim days
// later, and in the end nothing left of it in the tables.
TEST_F(TeamsTest, BoostersAreClaimedOnce) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann);
    const auto asked =
        ann->Call(RequestTierBoostersInTeam, {.Tiers = {{1, 15}, {40, 60}}, .Type = "BoosterBomb_Unlimited"});
    ASSERT_TRUE(asked.WasSuccessful()) << asked.errorInfo;
    const std::string id = asked.result.InventoryItemRequest->Id;
    EXPECT_FALSE(ann->Call(ClaimTierBoostersInTeam, {id}).WasSuccessful()) << "nobody has helped yet";
    ben->Call(JoinTeam, {team});
    service->Travel(5 * oneDay);  // she was away
    // After five days the request is closed to helpers, so Ben no longer sees it. Ann still does,
    // because she has to collect what it has brought.
    EXPECT_EQ(ann->Call(GetTeamChat).result.TierHelpRequests.at(0).Id, id);
    for (auto& other : ben->Call(GetTeamChat).result.TierHelpRequests) EXPECT_NE(other.Id, id) << "it has ended";
    const auto claimed = ann->Call(ClaimTierBoostersInTeam, {id});
    ASSERT_TRUE(claimed.WasSuccessful()) << claimed.errorInfo;
    EXPECT_GE(claimed.result.InventoryItemRequest->ReceivedHelps, 1);
    ann->Call(SendTeamChatMessage, {"Thank you!"});
    service->Travel(700);
    // The same player with what the first phone has kept, but without its memory of earlier calls.
    // The claim is then a new one and is refused.
    TestPhone second(*service, "Ann", ann->kept);  // started anew
    EXPECT_EQ(second.Call(ClaimTierBoostersInTeam, {id}).errorInfo, refusals::claimedBefore);
    service->Travel(11 * oneDay);
    // Looking at the chat is what clears old requests away, together with their helps.
    second.Call(GetTeamChat);
    EXPECT_FALSE(service->file.Find("SELECT id FROM plea WHERE id = ?", id)) << "the world doesn't grow for ever";
    EXPECT_FALSE(service->file.Find("SELECT plea FROM help WHERE plea = ?", id));
}

TEST_F(TeamsTest, AGiftIsForAllWhoWereThereAndOnceForEach) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve");
    const std::string team = Found(*ann);
    EXPECT_TRUE(ben->Call(JoinTeam, {team}).WasSuccessful());
    EXPECT_EQ(eve->Call(TeamGiftShareRequest, {"SeasonPassBought"}).code, ReturnCode::NotAllowedOperation);
    // A gift is for those who came before it was given; this second puts Ben clearly before it.
    service->Travel(1);
    const auto shared = ann->Call(TeamGiftShareRequest, {"SeasonPassBought"});
    ASSERT_TRUE(shared.WasSuccessful()) << shared.errorInfo;
    const std::string id = shared.result.Gift->Id;
    service->Travel(700);
    EXPECT_FALSE(ann->Call(TeamGiftShareRequest, {"SeasonPassBought"}).WasSuccessful()) << "one at a time";
    EXPECT_TRUE(eve->Call(JoinTeam, {team}).WasSuccessful());
    EXPECT_TRUE(eve->Call(GetTeamChat).result.ClaimableGifts.empty()) << "she came later";

    // The giver and the latecomer get the same answer as for a gift that doesn't exist.
    for (auto* other : {ann.get(), eve.get()})
        EXPECT_EQ(other->Call(GiftClaimRequest, {id}).errorInfo, refusals::noGift);
    engine::WebLose();
    ben->Call(GiftClaimRequest, {id});
    engine::WebOk();
    service->Travel(3600);
    EXPECT_TRUE(ben->Call(GiftClaimRequest, {id}).WasSuccessful()) << "the answer that got lost";
    // By sending something else Ben shows that he has gone on. The same claim was answered with
    // yes before, as his phone might have missed it; now it is a second try and is refused.
    ben->Call(SendTeamChatMessage, {"Thank you!"});
    service->Travel(700);
    EXPECT_EQ(ben->Call(GiftClaimRequest, {id}).errorInfo, refusals::giftTakenBefore);
    const auto gifts = ann->Call(GetTeamChat).result.ClaimableGifts;
    ASSERT_EQ(gifts.size(), 1u);
    // The giver sees her gift with who has taken it. Ben is there once, in spite of his three
    // claims.
    EXPECT_EQ(std::ranges::count(gifts[0].AlreadyClaimedIds, ids["Ben"]), 1);
    service->Travel(72 * 3600);
    EXPECT_TRUE(ann->Call(GetTeamChat).result.ClaimableGifts.empty());
    // How long a gift lasts is worked out when somebody looks, not written down with the gift. So
    // the one that was gone after 72 hours is back when 300 are allowed, and gone again below,
    // which lets Ann give anew.
    service->Configure("TeamGift", Json::Object{{"ExpirationTimeInHours", 300}});
    EXPECT_EQ(ann->Call(GetTeamChat).result.ClaimableGifts.size(), 1u) << "an operator lets them wait longer";
    service->Configure("TeamGift", Json::Object{{"ExpirationTimeInHours", 72}});
    EXPECT_TRUE(ann->Call(TeamGiftShareRequest, {"SeasonPassBought"}).WasSuccessful());
}

// He has heard of the second one only.
TEST_F(TeamsTest, WhoTakesTwoThingsHasBothAlsoIfAnAnswerGotLost) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve");
    const std::string team = Found(*ann);
    for (auto* other : {ben.get(), eve.get()}) other->Call(JoinTeam, {team});
    // Lets Ben and Eve be members for a second before anything is asked or given.
    service->Travel(1);
    const auto plea = ann->Call(RequestLivesInTeam, {.Amount = 5}).result.LivesRequest;
    std::vector<std::string> lives, gifts;
    for (auto* other : {ben.get(), eve.get()}) {
        other->Call(SendLifeInTeam, {plea->Id});
        gifts.push_back(other->Call(TeamGiftShareRequest, {"SeasonPassBought"}).result.Gift->Id);
    }
    for (auto& life : ann->Call(GetProfileInbox).result.ProfileInbox) lives.push_back(life.Id);
    // Loses the answer to the first thing, takes the second and then tries the first again. It
    // must be given again even though another call of the same kind was answered in between. It
    // serves lives and gifts alike, as both endpoints want just an id.
    const auto takeBoth = [&](auto endpoint, const std::vector<std::string>& ids) {
        ASSERT_GE(ids.size(), 2u);
        engine::WebLose();
        ann->Call(endpoint, {ids[0]});
        engine::WebOk();
        EXPECT_TRUE(ann->Call(endpoint, {ids[1]}).WasSuccessful());
        EXPECT_TRUE(ann->Call(endpoint, {ids[0]}).WasSuccessful()) << endpoint.path;
    };
    takeBoth(UseProfileInboxItem, lives);
    takeBoth(GiftClaimRequest, gifts);
}

// A lost answer to a question must not be kept and handed out later. Ben was in the team when he
// asked first, but not when he asks again.
TEST_F(TeamsTest, WhoDidNotHearWhichTeamHasHimIsToldHowItIsNow) {
    auto ann = Player("Ann"), ben = Player("Ben");
    ben->Call(JoinTeam, {Found(*ann)});
    service->Travel(60);
    engine::WebLose();
    ben->Call(GetTeam);
    engine::WebOk();
    ann->Call(RemoveTeamMember, {ids["Ben"]});
    EXPECT_FALSE(ben->Call(GetTeam).result.Team);
}

TEST_F(TeamsTest, OthersTryALevelSoManyTimes) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve"), kim = Player("Kim");
    const std::string team = Found(*ann);
    for (auto* other : {ben.get(), eve.get()}) ASSERT_TRUE(other->Call(JoinTeam, {team}).WasSuccessful());
    // Gives the id of the new request, or an empty text if it was refused.
    const auto ask = [&](int attempts) {
        const auto asked = ann->Call(CreateLevelHelpRequest, {"Main", 41, attempts}).result.LevelHelpRequest;
        return asked ? asked->Id : "";
    };
    // This really claims, so once it has said yes the reward is gone and the request closed.
    const auto claims = [&](const std::string& id) { return ann->Call(ClaimLevelHelpReward, {id}).WasSuccessful(); };
    std::string id = ask(2);
    ASSERT_FALSE(id.empty());
    EXPECT_EQ(ask(3), "") << "one at a time";
    EXPECT_EQ(ben->Call(GetTeamChat).result.LevelHelpRequests.at(0).LevelId, 41);
    EXPECT_FALSE(kim->Call(UpdateLevelHelpRequestAttempt, {id, true}).WasSuccessful()) << "she is no member";
    EXPECT_FALSE(ann->Call(UpdateLevelHelpRequestAttempt, {id, true}).WasSuccessful()) << "nobody helps himself";
    // Two attempts in all, not for each: Ben uses one, Eve the other, and both fail. Only then may
    // Ann claim, as no one can pass the level for her any more.
    EXPECT_TRUE(ben->Call(UpdateLevelHelpRequestAttempt, {id, false}).WasSuccessful());
    EXPECT_FALSE(claims(id)) << "Eve may still pass it";
    EXPECT_TRUE(eve->Call(UpdateLevelHelpRequestAttempt, {id, false}).WasSuccessful());
    EXPECT_TRUE(claims(id)) << "all attempts are used up";
    EXPECT_FALSE(ann->Call(GetLevelHelpRequestByProfile).result.LevelHelpRequest);

    id = ask(5);
    // With five attempts, one that succeeds is enough, though four are left.
    EXPECT_TRUE(eve->Call(UpdateLevelHelpRequestAttempt, {id, true}).WasSuccessful());
    EXPECT_TRUE(claims(id)) << "somebody has passed it";
}

// Somebody sends one phone after the other into his team, to have rewards from them.
TEST_F(TeamsTest, NewcomersAreWorthLittle) {
    auto ann = Player("Ann");
    const std::string team = Found(*ann);
    int presents = 0, helps = 0;
    // Each phone comes, gives, asks and leaves before the next. Those who are gone count like
    // those who are new, so leaving doesn't make room for more: Ann gets 5 of 12 presents and may
    // help 5 of 12.
    for (int i = 0; i < 12; ++i) {
        auto phone = Player(fmt::format("Phone {}", i));
        ASSERT_TRUE(phone->Call(JoinTeam, {team}).WasSuccessful());
        service->Travel(1);
        const auto gift = phone->Call(TeamGiftShareRequest, {"SeasonPassBought"}).result.Gift;
        const auto plea = phone->Call(RequestLivesInTeam, {.Amount = 5}).result.LivesRequest;
        ASSERT_TRUE(gift && plea);
        presents += ann->Call(GiftClaimRequest, {gift->Id}).WasSuccessful();
        helps += ann->Call(SendLifeInTeam, {plea->Id}).WasSuccessful();
        phone->Call(LeaveTeam);
    }
    EXPECT_EQ(presents, 5);
    EXPECT_EQ(helps, 5);
    // All others would see nothing else.
    Json::Array sources;
    for (int i = 0; i < 12; ++i) sources.push_back(Json::Object{{"Source", fmt::format("x{}", i)}});
    // The same source works once it is configured below, so it was refused for being unknown.
    EXPECT_FALSE(ann->Call(TeamGiftShareRequest, {"x0"}).WasSuccessful()) << "there is no such thing";
    service->Configure("TeamGift", Json::Object{{"TeamGifts", sources}});
    int given = 0;
    // Twelve different sources, so the rule of one gift at a time doesn't stop her; a limit of
    // five on her own gifts does.
    for (int i = 0; i < 12; ++i) given += ann->Call(TeamGiftShareRequest, {fmt::format("x{}", i)}).WasSuccessful();
    EXPECT_EQ(given, 5);
}

// Limits are for those who come with many phones.
TEST_F(TeamsTest, ThirtyFriendsHaveAGoodFirstDay) {
    std::vector<std::unique_ptr<TestPhone>> friends;
    for (int i = 0; i < mostTeamMembers; ++i) friends.push_back(Player(fmt::format("Friend {}", i)));
    const std::string team = Found(*friends[0], "closed");
    // All but the founder enter at the same time, past the closed door. As they have come
    // together, none is a newcomer to the other.
    for (auto& [name, id] : ids)
        if (name != "Friend 0") service->teams->Enter(team, id, service->Now());
    service->Travel(1);
    std::vector<std::string> lives, boosters, gifts;
    for (auto& one : friends) {
        // Ten lines is just what one may say in a minute, and each friend has that for himself.
        for (int i = 0; i < 10; ++i)
            EXPECT_TRUE(one->Call(SendTeamChatMessage, {fmt::format("{}!", i)}).WasSuccessful());
        EXPECT_TRUE(one->Call(CreateInviteToTeam, {"other-9031"}).WasSuccessful());
        lives.push_back(one->Call(RequestLivesInTeam, {.Amount = 5}).result.LivesRequest->Id);
        boosters.push_back(one->Call(RequestTierBoostersInTeam, {.Tiers = {{3, 15}, {8, 30}}, .Type = "x"})
                               .result.InventoryItemRequest->Id);
        gifts.push_back(one->Call(TeamGiftShareRequest, {"SeasonPassBought"}).result.Gift->Id);
    }
    // The first friend helps all others and takes all their gifts, and all of them help him. If
    // the limit for newcomers applied here, it would stop at the sixth.
    for (int i = 1; i < mostTeamMembers; ++i) {
        EXPECT_TRUE(friends[0]->Call(SendLifeInTeam, {lives[i]}).WasSuccessful()) << i;
        EXPECT_TRUE(friends[0]->Call(SendTierBoosterInTeam, {boosters[i]}).WasSuccessful()) << i;
        EXPECT_TRUE(friends[0]->Call(GiftClaimRequest, {gifts[i]}).WasSuccessful()) << i;
        EXPECT_TRUE(friends[i]->Call(SendTierBoosterInTeam, {boosters[0]}).WasSuccessful()) << i;
    }
}

TEST_F(TeamsTest, ManyNewPhonesAreNotManyFriends) {
    auto ann = Player("Ann");
    const std::string team = Found(*ann, "closed");
    // Makes Ann a member of old, so that the phones which come now are new beside her.
    service->Travel(oneDay);
    const std::string plea = ann->Call(RequestTierBoostersInTeam, {.Tiers = {{3, 15}, {8, 30}, {16, 60}}, .Type = "x"})
                                 .result.InventoryItemRequest->Id;
    const auto helps = [&](TestPhone& phone) {
        // Counts the helps that this phone is shown, which needn't be the same for each viewer.
        return phone.Call(GetTeamChat).result.TierHelpRequests.at(0).ReceivedItems.size();
    };
    std::vector<std::unique_ptr<TestPhone>> phones;
    for (int i = 0; i < 16; ++i) {
        phones.push_back(Player(fmt::format("Phone {}", i)));
        service->teams->Enter(team, ids[fmt::format("Phone {}", i)], service->Now());
        EXPECT_TRUE(phones[i]->Call(SendTierBoosterInTeam, {plea}).WasSuccessful());
        service->Travel(1);
    }
    // All 16 have helped, but only five newcomers count. The last phone isn't among them and sees
    // its own help besides, or its player would think it had been lost: 5 + 1 = 6.
    EXPECT_EQ(helps(*ann), 5u);
    EXPECT_EQ(helps(*phones[15]), 6u) << "he has helped";
    // After another day, 15 phones have stayed and count in full. The one that has left is within
    // the five that are allowed, so it is 16 again. When all have left, only five remain.
    phones[0]->Call(LeaveTeam);
    service->Travel(oneDay);
    EXPECT_EQ(helps(*ann), 16u) << "who stays is a friend";
    for (auto& phone : phones) phone->Call(LeaveTeam);
    EXPECT_EQ(ann->Call(ClaimTierBoostersInTeam, {plea}).result.InventoryItemRequest->ReceivedHelps, 5);
}

TEST_F(TeamsTest, StrangersDoNotWipeOutWhatWasSaid) {
    auto ann = Player("Ann"), eve = Player("Eve");
    const std::string team = Found(*ann, "closed");
    const auto say = [&](const std::string& who, int lines) {
        // Goes past the endpoint and its limit of ten lines a minute.
        for (int i = 0; i < lines; ++i) service->teams->Say(team, ids[who], "text", "Hi!", service->Now());
    };
    const auto said = [&](const std::string& who) {
        return std::ranges::count(ann->Call(GetTeamChat).result.Messages, ids[who],
                                  [](auto& one) { return one.Sender->Id; });
    };
    // A chat keeps 1000 lines. Ann is in her own team for less than a day, but with no one else
    // there to protect she may fill it.
    say("Ann", 1100);
    EXPECT_EQ(said("Ann"), 1000) << "also on the first day";
    service->Travel(oneDay);
    service->teams->Enter(team, ids["Eve"], service->Now());
    say("Eve", 1100);
    service->teams->Leave(ids["Eve"], service->Now());
    EXPECT_EQ(said("Ann"), 500);
    EXPECT_EQ(said("Eve"), 500);
}

TEST_F(TeamsTest, LongFacesMakeNoLongChat) {
    auto ann = Player("Ann"), ben = Player("Ben");
    // About 1930 characters for each picture. If each of the 901 lines carried one, that would be
    // over 1.7 million, more than the limit below; so a picture has to come once for each sender.
    const std::string team = Found(*ann, "closed"),
                      picture = "https://lh3.googleusercontent.com/" + std::string(1900, 'a');
    for (auto* each : {&ann, &ben}) (*each)->Call(UpdateProfile, {.Avatar = AvatarDTO{"google", picture}});
    service->teams->Enter(team, ids["Ben"], service->Now());
    service->teams->Say(team, ids["Ben"], "text", "Hi!", service->Now());
    for (int i = 0; i < 900; ++i) service->teams->Say(team, ids["Ann"], "text", "Hi!", service->Now());
    const auto chat = ann->Call(GetTeamChat).result;
    EXPECT_LT(JsonSerializer::Encode(chat).size(), 1'500'000u);
    EXPECT_TRUE(chat.Messages.back().Sender->Avatar) << "games show it with all that she has said";
    // Finds the first line with this text, which is Ben's, as he spoke before Ann did. His face
    // must come with it, however many of her lines follow.
    const auto bens = std::ranges::find(chat.Messages, "Hi!", &ChatMessageDTO::Text);
    EXPECT_TRUE(bens->Sender->Avatar) << "his only word is older than all of hers";
    EXPECT_EQ((bens + 1)->Sender->UserName, "Ann");
}

// At most 50 open invitations from one sender; the ten beyond that are refused. After a month the
// unanswered ones no longer count, or somebody whose friends never answer could invite nobody any
// more.
TEST_F(TeamsTest, NobodyIsFloodedWithLetters) {
    auto ann = Player("Ann");
    const std::string team = Found(*ann, "closed");
    int invited = 0;
    for (int i = 0; i < 60; ++i)
        invited += ann->Call(CreateInviteToTeam, {fmt::format("other-{}", 100'000 + i)}).WasSuccessful();
    EXPECT_EQ(invited, 50);

    service->Travel(31 * oneDay);
    EXPECT_TRUE(ann->Call(CreateInviteToTeam, {"other-200000"}).WasSuccessful()) << "some never answer";
}

// Somebody lets hundreds of new phones ask, and invite.
TEST_F(TeamsTest, StrangersWhoKnockHideNoFriend) {
    auto ann = Player("Ann"), ben = Player("Ben"), eve = Player("Eve");
    const std::string team = Found(*ann, "closed");
    Found(*ben, "closed");
    // After a day Eve and Ben are no longer new players. The strangers and leaders below are made
    // later and so are.
    service->Travel(oneDay);
    ann->Call(GetTeam);  // others have asked, too
    // How many had asked before, which depends on the world; only what is added to it is compared.
    const auto before = ann->Call(GetJoinTeamRequests).result.JoinRequests.size();
    EXPECT_TRUE(eve->Call(AskToJoinTeam, {team}).WasSuccessful());
    EXPECT_TRUE(ben->Call(CreateInviteToTeam, {ids["Eve"]}).WasSuccessful());
    for (int i = 0; i < 40; ++i) Player(fmt::format("Stranger {}", i))->Call(AskToJoinTeam, {team});
    for (int i = 0; i < 15; ++i) {
        auto leader = Player(fmt::format("Leader {}", i));
        Found(*leader, "closed");
        EXPECT_TRUE(leader->Call(CreateInviteToTeam, {ids["Eve"]}).WasSuccessful());
    }
    const auto requests = ann->Call(GetJoinTeamRequests).result.JoinRequests;
    const auto invitations = eve->Call(GetInvitesToTeam).result.Invites;
    // Eve and 25 of the 40 strangers are added. Strangers have a limited share of the list, so one
    // who has played longer is seen however many come after her.
    EXPECT_EQ(requests.size(), before + 26);
    EXPECT_EQ(std::ranges::count(requests, ids["Eve"], [](auto& one) { return one.Profile->Id; }), 1);
    // Ben and 15 new leaders have invited her, yet 11 invitations are shown, and his is one of
    // them.
    EXPECT_EQ(invitations.size(), 11u);
    EXPECT_EQ(std::ranges::count(invitations, ids["Ben"], [](auto& one) { return one.Inviter->Id; }), 1);
    const auto count = [&] { return std::ssize(ann->Call(GetJoinTeamRequests).result.JoinRequests); };
    EXPECT_EQ(ann->Call(GetInboxNewItemsCount).result.JoinRequests, count());
    EXPECT_EQ(eve->Call(GetInboxNewItemsCount).result.Invites, std::ssize(invitations));
    for (auto& request : requests) ann->Call(RejectTeamJoinRequest, {request.Id});
    // The 15 strangers who weren't shown are still kept and move up once the others are declined:
    // 40 - 25 = 15.
    EXPECT_EQ(count(), 15) << "the next ones come";
}

TEST_F(TeamsTest, StrangersWhoKnockPushOutOnlyEachOther) {
    const auto now = static_cast<int64_t>(service->Now());
    // There is no such team; keeping a knock doesn't ask for one. The friend began to play two
    // days ago, and his request is the oldest of all.
    service->teams->Keep({"team", "friend", "", now, now - 2 * oneDay});
    // Each stranger began to play in the second in which he asks, so each is new. Of 600 the
    // newest 500 stay, number 599 among them, while the older friend isn't touched.
    for (int i = 0; i < 600; ++i) service->teams->Keep({"team", fmt::format("stranger {}", i), "", now + i, now + i});
    const auto count = [&](const char* who) {
        return *service->file.Find("SELECT count(*) FROM knock WHERE team = 'team' AND profile LIKE ?", who);
    };
    EXPECT_EQ(count("friend"), "1");
    EXPECT_EQ(count("stranger %"), "500");
    EXPECT_EQ(count("stranger 599"), "1");
}

// A request is open for about a month: after 29 days it still stands in the way of a new one,
// after 31 it doesn't.
TEST_F(TeamsTest, WhoWasNotAnsweredForAMonthMayAskAgain) {
    auto ann = Player("Ann"), eve = Player("Eve");
    const std::string team = Found(*ann, "closed");
    EXPECT_TRUE(eve->Call(AskToJoinTeam, {team}).WasSuccessful());
    service->Travel(29 * oneDay);
    EXPECT_EQ(eve->Call(AskToJoinTeam, {team}).errorInfo, refusals::askedBefore);
    service->Travel(2 * oneDay);
    EXPECT_TRUE(eve->Call(AskToJoinTeam, {team}).WasSuccessful());
}

TEST_F(TeamsTest, EachBuysOneSeasonsTicketInASeason) {
    auto ann = Player("Ann");
    ann->Call(JoinTeam, {OpenTeams(*ann)[0].Id});
    // When each giver's gift was made, to tell a second gift from the same one seen again: a gift
    // can be claimed for days and so turns up on several mornings.
    std::map<std::string, std::string> last;  // by who gave it
    std::set<std::string> days;
    for (int day = 0; day < 28; ++day, service->Travel(oneDay))
        for (auto& gift : ann->Call(GetTeamChat).result.ClaimableGifts) {
            const std::string& who = gift.Profile->Id;
            if (last[who] == gift.CreatedAt) continue;
            // A giver seen with another time than before has given twice within these 28 days. The
            // set of days also refuses two gifts on one date, so that they are spread over the
            // season.
            EXPECT_EQ(last[who], "") << who;
            EXPECT_TRUE(days.insert(gift.CreatedAt.substr(0, 10)).second) << gift.CreatedAt;
            last[who] = gift.CreatedAt;
        }
    EXPECT_GT(days.size(), 5u);
}

TEST_F(TeamsTest, OthersTalkAsTheirCountryDoes) {
    // Lines are listed by language, while a player has a country, and some codes mean something
    // else in each: AR is Arabic but also Argentina, CA is Catalan but also Canada.
    const Json topic =
        Json::Parse(R"({"EN": ["Yes!"], "DE": ["Ja!"], "FR": ["Oui !"], "AR": ["نعم!"], "CA": ["Sí!"]})");
    // So those two get English and not what their code would find. Austria speaks German, and
    // Italy, for which there are no lines, and an unknown country fall back to English.
    for (auto& [country, line] : std::map<std::string, std::string>{{"FR", "Oui !"},
                                                                    {"AT", "Ja!"},
                                                                    {"US", "Yes!"},
                                                                    {"IT", "Yes!"},
                                                                    {"AR", "Yes!"},
                                                                    {"CA", "Yes!"},
                                                                    {"", "Yes!"}})
        EXPECT_EQ(TeamLife::LinesFor(topic, country).at(0).Text(), line) << country;
}

// The wait is read from the configuration: 600 seconds here. After 500 she is refused, and this
// doesn't start the wait anew, as 100 more are enough.
TEST_F(TeamsTest, AnOperatorChoosesHowOftenOneMayAsk) {
    auto ann = Player("Ann");
    Found(*ann);
    service->Configure("Teams", Json::Object{{"Request Cooldown Duration", 600}});
    EXPECT_TRUE(ann->Call(RequestLivesInTeam, {.Amount = 5}).WasSuccessful());
    service->Travel(500);
    EXPECT_FALSE(ann->Call(RequestLivesInTeam, {.Amount = 4}).WasSuccessful());
    service->Travel(100);
    EXPECT_TRUE(ann->Call(RequestLivesInTeam, {.Amount = 5}).WasSuccessful());
}

// Deleting an account must reach the team as well: the member and his words have to go. Ben logs
// in first, as only an account can be deleted, and his profile with its team belongs to it from
// then on.
TEST_F(TeamsTest, WhoeverDeletesHisAccountIsGoneFromHisTeam) {
    auto ann = Player("Ann"), ben = Player("Ben");
    const std::string team = Found(*ann);
    ben->Call(JoinTeam, {team});
    ben->Call(SendTeamChatMessage, {"My secret"});
    ben->LogIn("ben");
    EXPECT_EQ(ben->Call(GetTeam).result.Team->Id, team) << "who logs in takes his profile along";
    // Copied before the phone forgets its user two lines below; the deletion is asked for with
    // this id.
    const std::string user = ben->user.Id;
    ben->Call(LogoutFromDeviceUser);
    ben->user = {};
    EXPECT_TRUE(ben->Call(UserDelete, {user}).WasSuccessful());
    for (auto& member : ann->Call(GetTeam).result.Team->Members) EXPECT_NE(member.UserName, "Ben");
    for (auto& message : ann->Call(GetTeamChat).result.Messages) EXPECT_NE(message.Text, "My secret");
}
