/*
 * Walks at random through the team endpoints: seven test phones ask a service in the same process,
 * whose clock is moved forward between their questions. The constructor fills `friends` and
 * `deeds`; the test then draws a friend and a deed for each step, or lets time pass if that friend
 * is away. After the step it compares the teams that friends are in with their copies from the
 * step before. The draws share one seeded generator, so a changed order of draws makes another
 * walk from the same seed.
 */
#include <random>

#include "engine/base/Durations.h"
#include "service/Others.h"
#include "service/ServiceTestTypes.h"
#include "service/Teams.h"

using namespace service;

namespace {

// Seven friends do in their teams whatever comes into their heads, for months and on a bad line. Then STEPS=50000 SEED=3 says
// how long, and which months.
class TeamsWalkTest : public ServiceTest {
protected:
    struct Friend {
        std::unique_ptr<TestPhone> phone;
        std::string id;
        std::string team = {};               // that he thinks of joining
        std::function<void()> unheard = {};  // a question whose answer got lost
        double awayUntil = 0;
    };

    TeamsWalkTest() {
        site = WebRequest::Serve(address, [this](const WebQuestion& question) {
            try {
                return service->Answer(question);
            } catch (const std::exception& error) {
                ADD_FAILURE() << question.path << ": " << error.what();
                return WebAnswer{500, {}, ""};
            }
        });
        for (const char* name : {"Ann", "Ben", "Dan", "Eve", "Kim", "Lea", "Tom"}) {
            auto phone = std::make_unique<TestPhone>(*service, name);
            const Json progress = Json::Object{{"userProgression", Json::Object{{"progress", 60}}}};
            const auto profile = phone->Call(CreateProfile, {.UserName = name, .PublicData = progress}).result.Profile;
            friends.push_back({std::move(phone), profile->Id});
        }
        AddWhatTheyDoWithTeams();
        AddWhatTheyDoInThem();
    }

    // From 0 to count - 1; count must be above 0. It takes the remainder itself, since the
    // standard leaves open how its distributions draw, and a seed would mean another walk with
    // another library.
    int Draw(int64_t count) { return static_cast<int>(random() % static_cast<uint64_t>(count)); }
    Friend& Anybody() { return friends[Draw(std::ssize(friends))]; }
    template <class T> std::string OneOf(const std::vector<T>& all, std::string T::* id) {
        return all.empty() ? "nothing" : all[Draw(std::ssize(all))].*id;
    }
    std::string SomeTeam() {
        const auto team = service->teams->TeamOf(Anybody().id);
        return team ? team->id : OneOf(Anybody().phone->Call(SearchTeam).result.Teams, &TeamDTO::Id);
    }
    std::string SomeMember(const std::string& team) {
        return OneOf(service->teams->MembersOf(team), &TeamMember::profile);
    }

    // He hears an answer, or asks again at some later time.
    template <class P, class R> void Ask(Friend& who, Endpoint<P, R> endpoint, std::type_identity_t<P> wanted = {}) {
        // Holds the friend by reference and may run much later from `unheard`, so `friends` must
        // not grow once the constructor is done. The parameters are a copy: a repeat names the
        // same team or request even if it is gone by then.
        const auto ask = [&who, endpoint, wanted] { who.phone->Call(endpoint, wanted); };
        // One question in six. A newer lost one replaces the older, and `WebOk` below ends the
        // loss before the next question.
        if (Draw(6) == 0) {
            engine::WebLose();
            who.unheard = ask;
        }
        ask();
        engine::WebOk();
    }

    template <class P, class R, class F> void Add(Endpoint<P, R> endpoint, F wanted) {
        // `wanted` runs when the deed is done, so it picks from the teams and requests of that
        // moment. It also runs before `Ask` can call `WebLose`, so the lists it fetches are not
        // the ones that get lost.
        deeds.push_back([this, endpoint, wanted](Friend& who) { Ask(who, endpoint, wanted(who)); });
    }

    void AddWhatTheyDoWithTeams() {
        const auto settings = [this](Friend&) {
            const std::string name = fmt::format("Team {}", Draw(9));
            return CreateTeamParameters{{.Name = name, .Type = Draw(2) == 0 ? "open" : "closed", .Banner = "Bee"}};
        };
        const auto team = [this](Friend& who) {
            // Two times in three he stays with the team he had in mind, so that asking, being
            // accepted and joining can meet in one team.
            if (who.team.empty() || Draw(3) == 0) who.team = SomeTeam();
            return TeamIdParameters{who.team};
        };
        const auto request = [this](Friend& who) {
            const auto all = who.phone->Call(GetJoinTeamRequests).result.JoinRequests;
            return RespondToTeamJoinRequestParameters{OneOf(all, &JoinRequestDTO::Id)};
        };
        const auto invitation = [this](Friend& who) {
            const auto all = who.phone->Call(GetInvitesToTeam).result.Invites;
            return RespondToTeamInviteParameters{OneOf(all, &TeamInviteDTO::Id)};
        };
        Add(CreateTeam, settings);
        Add(UpdateTeam, settings);
        Add(JoinTeam, team);
        Add(AskToJoinTeam, team);
        Add(AcceptTeamJoinRequest, request);
        Add(RejectTeamJoinRequest, request);
        Add(CreateInviteToTeam, [this](Friend&) {
            return CreateTeamInviteParameters{Draw(3) > 0 ? Anybody().id : SomeMember(SomeTeam())};
        });
        Add(AcceptInviteToTeam, invitation);
        Add(RejectInviteToTeam, invitation);
        Add(LeaveTeam, [](Friend&) { return NullParameters(); });
        Add(RemoveTeamMember, [this](Friend& who) {
            const auto his = service->teams->TeamOf(who.id);
            return RemoveTeamMemberParameters{his ? SomeMember(his->id) : "nobody"};
        });
        Add(ChangeTeamOwner, [this](Friend&) { return ChangeTeamOwnerParameters{Anybody().id}; });
    }

    void AddWhatTheyDoInThem() {
        Add(GetTeam, [](Friend&) { return GetTeamParameters(); });
        Add(GetInboxNewItemsCount, [](Friend&) { return TeamInboxGetNewCountParameters(); });
        Add(SendTeamChatMessage, [](Friend&) { return SendTeamChatMessageParameters{"Hello?"}; });
        Add(RequestTierBoostersInTeam,
            [](Friend&) { return RequestTierBoostersInTeamParameters{.Tiers = {{1, 15}, {4, 60}}, .Type = "x"}; });
        deeds.push_back([this](Friend& who) {
            for (auto& plea : who.phone->Call(GetTeamChat).result.TierHelpRequests)
                Ask(who, ClaimTierBoostersInTeam, {plea.Id}), Ask(who, SendTierBoosterInTeam, {plea.Id});
        });
        deeds.push_back([](Friend& who) {
            // Emptied before it runs, so it is repeated once. The repeat goes to the phone and not
            // through `Ask`, so it is not lost again.
            if (const auto again = std::exchange(who.unheard, {})) again();
        });
        deeds.push_back([this](Friend& who) {
            // Just under 80 days at most, which is beyond the 21 and the 60 days that
            // `ExpectAFitOwner` looks at.
            if (Draw(4) == 0) who.awayUntil = service->Now() + Draw(80 * oneDay);
        });
        for (const int64_t longest : {600, oneDay / 2, 4 * oneDay})
            deeds.push_back([this, longest](Friend&) { service->Travel(Draw(longest)); });
        deeds.push_back([this](Friend&) {
            if (Draw(10) == 0) service->Travel(Draw(90 * oneDay));
        });
    }

    static bool IsPlayed(const std::string& profile) { return !OtherPlayer::OfProfile(profile); }

    // It is a friend who was there lately, if there is one: once the last owner has left, and when a day ends without him.
    void ExpectAFitOwner(const Team& before, const Team& team, const std::vector<TeamMember>& members) {
        const auto owner = std::ranges::find(members, team.owner, &TeamMember::profile);
        ASSERT_NE(owner, members.end()) << "who leads a team is in it";
        const int64_t now = service->Now(), end = team.livedUntil;
        const bool hasLeft = IsPlayed(before.owner) && !IsPlayed(team.owner);
        const bool isDayOver = before.livedUntil / oneDay != end / oneDay;
        // He still leads at a day's end, though unseen for 21 days. With `end` on day 100 and an
        // owner last seen on day 79, a friend in the team since day 80 and seen on day 87 should
        // have taken over, so the check below fails.
        const bool isGone = isDayOver && IsPlayed(team.owner) && owner->seen <= end - 21 * oneDay;
        for (auto& member : members) {
            // Who joined at or after the time up to which the team has lived could not yet be
            // chosen.
            if (!IsPlayed(member.profile) || member.since >= end) continue;
            EXPECT_FALSE(hasLeft && member.seen > now - 60 * oneDay);
            EXPECT_FALSE(isGone && member.seen > end - 14 * oneDay && member.since <= end - 14 * oneDay);
        }
    }

    std::vector<Friend> friends;
    std::vector<std::function<void(Friend&)>> deeds;
    std::mt19937 random{static_cast<unsigned>(getenv("SEED") ? atoi(getenv("SEED")) : 1)};
};

}  // namespace

TEST_F(TeamsWalkTest, WhateverFriendsDoTheirTeamsAreSound) {
    const int steps = getenv("STEPS") ? atoi(getenv("STEPS")) : 500;
    std::map<std::string, Team> teams;  // in which they are
    for (int step = 0; step < steps && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        if (Friend& who = Anybody(); who.awayUntil < service->Now())
            deeds[Draw(std::ssize(deeds))](who);
        else
            service->Travel(Draw(oneDay));
        // Filled anew in each step, so a team that the friends have left drops out and is not held
        // against an old copy later.
        const auto before = std::exchange(teams, {});
        for (auto& one : friends) {
            const auto team = service->teams->TeamOf(one.id);
            if (!team || !teams.emplace(team->id, *team).second) continue;
            const auto members = service->teams->MembersOf(team->id);
            EXPECT_LE(members.size(), static_cast<size_t>(mostTeamMembers));
            // A team not seen in the last step stands in for its own past, so neither a change of
            // owner nor a day's end is found in it.
            ExpectAFitOwner(before.contains(team->id) ? before.at(team->id) : *team, *team, members);
        }
    }
}
